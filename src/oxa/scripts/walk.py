#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints what is below a directory as compressed JSON: children "c", size "s", modification time "l" and mode "p".

import json
import os
import sys
import zlib


def fail(code, message):
    getattr(sys.stderr, 'buffer', sys.stderr).write(message.encode('utf-8'))
    sys.exit(code)


def walk(directory):
    entry = {'c': {}}
    for name in os.listdir(directory):
        path = os.path.join(directory, name)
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
    text = json.dumps(walk(sys.argv[1]), separators=(',', ':'))
except Exception as e:
    fail(3, u'{0}'.format(e))

getattr(sys.stdout, 'buffer', sys.stdout).write(zlib.compress(text.encode('utf-8')))
