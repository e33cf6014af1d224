#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Reboots the board ("1") or shuts it down ("2").

import subprocess
import sys

from prelude import *

has_systemd = get_image_version() >= (1, 4)

if len(sys.argv) != 2:
    fail(1, u'Invalid number of arguments provided')

if sys.argv[1] == '1':
    command = '/bin/systemctl reboot' if has_systemd else '/sbin/init 6'
elif sys.argv[1] == '2':
    command = '/bin/systemctl poweroff' if has_systemd else '/sbin/halt'
else:
    fail(1, u'Unknown command')

subprocess.call(command + ' &> /dev/null', shell=True)
