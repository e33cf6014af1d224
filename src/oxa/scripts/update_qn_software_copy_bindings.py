#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Replaces the board's bindings for a language. Arguments: the directory with unpacked bindings, and their name.

import os
import shutil
import sys

from prelude import *

if len(sys.argv) != 3:
    fail(1, 'Wrong number of parameters provided')

directory, name = sys.argv[1:]
source = os.path.join(directory, name)
target = '/usr/quenlo/bindings/' + name

if name in os.listdir(directory) and os.path.isdir(source) and os.path.isdir(target):
    new_target = target + '.new'
    if os.path.isdir(new_target):
        shutil.rmtree(new_target)
    shutil.copytree(source, new_target, symlinks=True)
    shutil.rmtree(target)
    os.rename(new_target, target)
