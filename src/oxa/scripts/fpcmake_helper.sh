#!/bin/sh
# Lets fpcmake write the makefile of a directory, then runs make there with the arguments that follow the directory.
set -e
export FPCDIR=/usr/lib/fpc/default
cd "$1"
shift
fpcmake
exec make $*
