#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the logs in a directory with their sizes as compressed JSON.

import os
import sys

from prelude import *

if len(sys.argv) < 2 or not os.path.isdir(sys.argv[1]):
    fail(2, u'Missing or invalid parameters')

try:
    logs = {}
    for name in list_directory(sys.argv[1]):
        path = os.path.join(sys.argv[1], name)
        if name.endswith(('_stdout.log', '_stderr.log')) and os.path.isfile(path) and not os.path.islink(path):
            with if_still_there():
                logs[name] = os.lstat(path).st_size
    print_packed(logs)
except Exception as e:
    fail(3, e)
