#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Undoes an import_extract that has failed or was stopped. Argument: the directory into which it has unpacked.

import os
import re
import stat
import subprocess
import sys

from prelude import *

JOB_PATH = '/etc/init.d/oxaapid-program-import'


# Deletes a folder as root. It may belong to the user already, whose programs could put symlinks into it meanwhile.
def remove(folder):
    with inside(folder):
        for name in os.listdir('.'):
            if stat.S_ISDIR(os.lstat(name).st_mode):
                remove(name)
            else:
                os.remove(name)
    os.rmdir(folder)


if len(sys.argv) < 2:
    fail(2, u'Missing parameters')

try:
    if os.path.isdir(sys.argv[1]):
        remove(sys.argv[1])
    if os.path.isfile(JOB_PATH + '.new'):  # write_file was stopped before it renamed the file
        os.remove(JOB_PATH + '.new')
    if os.path.isfile(JOB_PATH):
        with open(JOB_PATH) as f:
            directories = re.findall("/home/qn/extracted-[^'/]+", f.read())
        if not any(os.path.isdir(directory) for directory in directories):  # else earlier imports await the next boot
            subprocess.call([JOB_PATH, 'start'])  # with nothing left to move, it only removes itself
except Exception as e:
    fail(3, e)
