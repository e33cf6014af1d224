#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the tree below a directory as compressed JSON: children "c", size "s", modification time "l" and mode "p", and
# "x", the number of children that were skipped because their names aren't UTF-8.

import os
import sys

from prelude import *


def walk(directory):
    entry = {'c': {}}
    for name in os.listdir(directory):
        if not is_text(name):
            entry['x'] = entry.get('x', 0) + 1
            continue
        path = os.path.join(directory, name)
        with if_still_there():
            status = os.lstat(path)
            if os.path.isdir(path):
                if os.path.islink(path):
                    continue
                child = walk(path)
            else:
                child = {'s': status.st_size}
            child['l'] = int(status.st_mtime)
            child['p'] = status.st_mode
            entry['c'][name] = child
    return entry


if len(sys.argv) < 2 or not os.path.isdir(sys.argv[1]):
    fail(2, u'Missing or invalid parameters')

try:
    print_packed(walk(sys.argv[1]))
except Exception as e:
    fail(3, e)
