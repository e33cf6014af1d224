#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Takes back what import_extract was doing when it was stopped: the path of the directory to which it unpacked.

import os
import re
import shutil
import subprocess
import sys

from prelude import *

JOB_PATH = '/etc/init.d/oxaapid-program-import'


def remove(path):
    """As root, though it may belong to the user already, whose programs could put links in there meanwhile."""
    directory = os.open(path, os.O_RDONLY | os.O_DIRECTORY | os.O_NOFOLLOW)
    os.fchown(directory, 0, 0)
    os.fchmod(directory, 0o700)
    os.fchdir(directory)
    for name in os.listdir('.'):
        if os.path.isdir(name) and not os.path.islink(name):
            shutil.rmtree(name)
        else:
            os.remove(name)
    os.chdir('/')
    os.rmdir(path)


if len(sys.argv) < 2:
    fail(2, u'Missing parameters')

try:
    if os.path.isdir(sys.argv[1]):
        remove(sys.argv[1])
    if os.path.isfile(JOB_PATH):
        with open(JOB_PATH) as f:
            directories = re.findall("/home/qn/extracted-[^'/]+", f.read())
        if not any(os.path.isdir(directory) for directory in directories):  # else earlier imports wait for the next boot
            subprocess.call([JOB_PATH, 'start'])  # has nothing left to move, and removes itself
except Exception as e:
    fail(3, e)
