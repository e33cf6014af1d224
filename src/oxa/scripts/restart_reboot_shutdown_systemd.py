#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Reboots the board ("1") or shuts it down ("2").

import subprocess
import sys


def fail(message):
    sys.stderr.write(message)
    sys.exit(1)


with open('/etc/qn_image_version') as version_file:
    image_version = tuple(int(part) for part in version_file.read().split(' ')[0].split('.'))

if len(sys.argv) != 2:
    fail('Invalid number of arguments provided')

has_systemd = image_version >= (1, 4)

if sys.argv[1] == '1':
    command = '/bin/systemctl reboot' if has_systemd else '/sbin/init 6'
elif sys.argv[1] == '2':
    command = '/bin/systemctl poweroff' if has_systemd else '/sbin/halt'
else:
    fail('Unknown command')

subprocess.call(command + ' &> /dev/null', shell=True)
