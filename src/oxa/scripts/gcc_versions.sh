#!/bin/sh
/usr/bin/gcc --version
/usr/bin/g++ --version
