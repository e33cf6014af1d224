#!/bin/sh
# Runs make in a directory, with the arguments that follow it.
set -e
cd "$1"
shift
exec make $*
