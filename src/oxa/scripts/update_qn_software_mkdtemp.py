#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Creates a temporary directory for the packages of an update, and prints its path.

import os
import sys
import tempfile

directory = tempfile.mkdtemp()
os.mkdir(os.path.join(directory, 'bindings'))
sys.stdout.write(directory)
