#!/bin/sh
# Runs make in the directory $1 with the other arguments.
set -e
cd "$1"
shift
exec make $*
