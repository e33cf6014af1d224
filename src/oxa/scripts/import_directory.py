#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Creates a temporary directory for the upload of an archive, and prints its path.

import os
import sys
import tempfile

from prelude import *

try:
    directory = tempfile.mkdtemp(prefix='qnrqa-import-')
    os.chmod(directory, 0o755)
except Exception as e:
    fail(2, e)

sys.stdout.write(directory)
