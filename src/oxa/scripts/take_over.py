#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Replaces a file by the one that was written beside it: its path, and the permissions as a decimal number if it is new.

import sys

from prelude import *

if len(sys.argv) < 3:
    fail(2, u'Missing parameters')

try:
    take_over(sys.argv[1], int(sys.argv[2]))
except Exception as e:
    fail(3, e)
