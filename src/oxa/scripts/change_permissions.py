#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Changes the permissions of a file. Arguments: its path, and the mode as a decimal number.

import os
import sys

from prelude import *

if len(sys.argv) < 3:
    fail(2, u'Missing parameters')

try:
    # chmod() would change the target of the symlink.
    if os.path.islink(sys.argv[1]):
        raise ValueError('The permissions of a symlink cannot be changed')
    os.chmod(sys.argv[1], int(sys.argv[2]))
except Exception as e:
    fail(3, e)
