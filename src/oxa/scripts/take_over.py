#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Replaces a file by the one that was written beside it: its path, and as decimal numbers the permissions if it is new,
# and those that it may keep if it isn't.

import sys

from prelude import *

if len(sys.argv) < 4:
    fail(2, u'Missing parameters')

try:
    take_over(sys.argv[1], int(sys.argv[2]), int(sys.argv[3]))
except Exception as e:
    fail(3, e)
