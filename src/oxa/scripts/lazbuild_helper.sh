#!/bin/sh
# Builds the Lazarus projects of a directory, with the arguments that follow it.
set -e
export FPCDIR=/usr/lib/fpc/default
cd "$1"
shift
exec lazbuild $* *.lpi
