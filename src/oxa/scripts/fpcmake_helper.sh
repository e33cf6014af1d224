#!/bin/sh
# Creates a makefile in the directory $1 with fpcmake, and runs make there with the other arguments.
set -e
export FPCDIR=/usr/lib/fpc/default
cd "$1"
shift
fpcmake
exec make $*
