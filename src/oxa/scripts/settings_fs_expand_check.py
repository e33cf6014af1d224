#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the sizes of the card, partition and file system in sectors of 512 bytes, as JSON. Argument: the card's device.

import json
import os
import subprocess
import sys

from prelude import *


def read_size(path):
    with open('/sys/block/mmcblk0/' + path) as size_file:
        return int(size_file.read())


if len(sys.argv) < 2:
    fail(2, 'Missing parameters')

lsblk = subprocess.Popen(['/bin/lsblk', '-o', 'name', '-ln', sys.argv[1]], stdout=subprocess.PIPE, stderr=subprocess.PIPE)
devices, errors = [text.decode('utf-8', 'replace').strip() for text in lsblk.communicate()]

if lsblk.returncode != 0:
    fail(lsblk.returncode, 'Could not get block devices list' + (':\n\n' + errors if errors else ''))
if len(devices.split('\n')) != 2:  # the card and its partition
    fail(3, 'Found more than one partition, cannot resize this')

try:
    root = os.statvfs('/')
    sizes = {'card_size': read_size('size'),
             'ext3_size': root.f_blocks * root.f_frsize // 512,
             'p1_start': read_size('mmcblk0p1/start'),
             'p1_size': read_size('mmcblk0p1/size')}
except Exception as e:
    fail(4, e)

sys.stdout.write(json.dumps(sizes, separators=(',', ':')))
