#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Renames a file or a directory: its old and its new path.

import os
import sys

from prelude import *

if len(sys.argv) < 3:
    fail(2, u'Missing parameters')

try:
    os.rename(sys.argv[1], sys.argv[2])
except Exception as e:
    fail(3, e)
