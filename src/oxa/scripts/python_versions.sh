#!/bin/sh
/usr/bin/python2 --version
/usr/bin/python3 --version
