#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Deletes files, then directories with their contents. Arguments: a list of paths for each, as JSON.

import json
import os
import shutil
import sys

from prelude import *

if len(sys.argv) < 3:
    fail(2, u'Missing parameters')

try:
    files = json.loads(sys.argv[1])
    directories = json.loads(sys.argv[2])
except Exception as e:
    fail(3, e)

if not isinstance(files, list) or not isinstance(directories, list):
    fail(4, u'Invalid parameters')
files, directories = encode(files), encode(directories)


def skip_if_gone(function, path, info):
    with if_still_there():
        raise info[1]


for path in files:
    try:
        with if_still_there(), inside('.'):
            if os.getuid() == 0:  # other users could have put symlinks into the path
                enter(os.path.dirname(path))
                path = os.path.basename(path)
            os.remove(path)
    except Exception as e:
        fail(5, e)

for path in directories:
    try:
        if os.path.isdir(path):
            shutil.rmtree(path, onerror=skip_if_gone)
    except Exception as e:
        fail(6, e)
