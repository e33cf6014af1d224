#!/bin/sh
/usr/bin/octave --version
