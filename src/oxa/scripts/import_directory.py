#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Makes a temporary directory for an archive that is to be uploaded, and prints its path.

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
