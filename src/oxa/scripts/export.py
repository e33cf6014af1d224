#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Packs programs into the file "archive.qnrqa" of a new temporary directory, and prints that directory.

import os
import sys
import tarfile
import tempfile

from prelude import *

if len(sys.argv) < 2:
    fail(1, u'Missing parameters')

try:
    directory = tempfile.mkdtemp(prefix='qnrqa-export-')
    os.chmod(directory, 0o755)
    version = os.path.join(directory, 'qnrqa-version')
    with open(version, 'w') as f:
        f.write('1')
    archive = tarfile.open(os.path.join(directory, 'archive.qnrqa'), 'w:gz')
    archive.add(version, 'qnrqa-version')
    for identifier in sys.argv[1:]:
        archive.add('/home/qn/programs/' + identifier, 'programs/' + identifier)
    archive.close()
except Exception as e:
    fail(2, e)

sys.stdout.write(directory)
