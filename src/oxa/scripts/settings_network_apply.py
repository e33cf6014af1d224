#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Activates new settings of wicd, which were written next to the old ones, and connects. Arguments: the interface, the
# one that was used before, and "wireless" or "wired".

import os
import subprocess
import sys
import time

from prelude import *
from prelude_network import *

SETTINGS = ['/etc/wicd/{0}-settings.conf'.format(name) for name in ['manager', 'wireless', 'wired']]


def call(seconds, *command):
    if run(*command) != 0:
        sys.exit(1)
    time.sleep(seconds)


arguments = get_arguments()
if len(arguments) < 3 or arguments[2] not in ['wireless', 'wired']:
    sys.exit(1)
interface, previous, kind = arguments[:3]
check_interface(interface)
go_on_alone()
if all(os.path.exists(path + '.new') for path in SETTINGS):
    for path in SETTINGS:
        take_over(path, 0o500)

if previous not in ['', 'None']:
    with open(os.devnull, 'w') as nowhere:
        if subprocess.call(['/sbin/ifconfig', previous, 'down'], stderr=nowhere) == 0:
            time.sleep(1)

call(5, '/usr/bin/wicd-cli', '--' + kind, '-x')
call(8 if kind == 'wireless' else 5, '/usr/sbin/service', 'wicd', 'restart')
if kind == 'wired':
    call(0, '/usr/bin/wicd-cli', '--wired', '-c', '-n0')
