#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Packs programs into the file "archive.qnrqa" of a new temporary directory, and prints that directory.

import os
import sys
import tarfile
import tempfile

from prelude import *


# A file that gets shorter while it is packed ends with zeros: its length stands in the archive already.
class PaddedFile(object):
    def __init__(self, source):
        self.source = source

    def read(self, length):
        return self.source.read(length).ljust(length, b'\0')


# Programs may run meanwhile, and remove their files, or put links to those of others into their places.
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
        os.stat('/home/qn/programs/' + identifier)  # one that is gone as a whole is a failure
        add('/home/qn/programs/' + identifier, 'programs/' + identifier)
    archive.close()
except Exception as e:
    fail(2, e)

sys.stdout.write(directory)
