#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Replaces a file by the new version next to it. Arguments: its path, the permissions of a file that is new, and those
# that an existing one may keep, as decimal numbers.

import sys

from prelude import *

if len(sys.argv) < 4:
    fail(2, u'Missing parameters')

try:
    replace_file(sys.argv[1], int(sys.argv[2]), int(sys.argv[3]))
except Exception as e:
    fail(3, e)
