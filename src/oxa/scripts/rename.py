#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Renames a file or directory. Arguments: the old and the new path, and optionally "replace" to overwrite the new one.

import os
import sys

from prelude import *

if len(sys.argv) < 3:
    fail(2, u'Missing parameters')

try:
    if sys.argv[3:] != ['replace'] and os.path.lexists(sys.argv[2]):
        raise ValueError('This name already exists')
    os.rename(sys.argv[1], sys.argv[2])
except Exception as e:
    fail(3, e)
