#!/bin/sh
# Builds the Lazarus projects in the directory $1 with the other arguments.
set -e
export FPCDIR=/usr/lib/fpc/default
cd "$1"
shift
exec lazbuild $* *.lpi
