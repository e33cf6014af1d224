#!/bin/sh
/usr/bin/mono --version
