#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Packs the given programs into "archive.qnrqa" in a new temporary directory, and prints the path of the directory.

import os
import sys
import tarfile
import tempfile

from prelude import *


# Pads a file with zeros if it gets shorter while it is packed: its length is already in the archive.
class PaddedFile(object):
    def __init__(self, source):
        self.source = source

    def read(self, length):
        return self.source.read(length).ljust(length, b'\0')


# The programs may be running, and may remove their files or replace them by symlinks to those of other users.
def add(path, name):
    with if_still_there():
        info = archive.gettarinfo(path, name)
        if info is None:  # a socket
            return
        if info.isreg():
            with os.fdopen(os.open(path, os.O_RDONLY | os.O_NOFOLLOW), 'rb') as source:
                archive.addfile(info, PaddedFile(source))
        else:
            archive.addfile(info)
        if info.isdir():
            with inside(path):
                for child in sorted(os.listdir('.')):
                    add(child, name + '/' + child)


if len(sys.argv) < 2:
    fail(1, u'Missing parameters')

try:
    directory = tempfile.mkdtemp(prefix='qnrqa-export-')
    os.chmod(directory, 0o755)
    version = os.path.join(directory, 'qnrqa-version')
    with open(version, 'w') as f:
        f.write('1')
    archive = tarfile.open(os.path.join(directory, 'archive.qnrqa'), 'w:gz')
    add(version, 'qnrqa-version')
    for identifier in sys.argv[1:]:
        os.stat('/home/qn/programs/' + identifier)  # fails if the whole program is missing
        add('/home/qn/programs/' + identifier, 'programs/' + identifier)
    archive.close()
except Exception as e:
    fail(2, e)

sys.stdout.write(directory)
