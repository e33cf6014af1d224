#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Activates new settings of wicd, which were written next to the old ones, and connects. If that fails, the old ones are
# restored. Arguments: the interface, the one that was used before, and "wireless" or "wired".

import os
import subprocess
import sys
import time

from prelude import *
from prelude_network import *

SETTINGS = ['/etc/wicd/{0}-settings.conf'.format(name) for name in ['manager', 'wireless', 'wired']]


def call(seconds, *command):
    if run(*command) != 0:
        raise RuntimeError(' '.join(command) + ' failed')
    time.sleep(seconds)


# Raises e.g. for a wrong key. wicd connects to no other network by itself, so the board would stay unreachable.
def wait_until_connected(interface):
    for _ in range(90):
        if describe_interface(interface, None)['name']:  # it has an address
            return
        time.sleep(1)
    raise RuntimeError('The board could not connect to the network')


def connect(interface, previous, kind):
    if previous not in ['', 'None']:
        with open(os.devnull, 'w') as nowhere:
            if subprocess.call(['/sbin/ifconfig', previous, 'down'], stderr=nowhere) == 0:
                time.sleep(1)
    call(5, '/usr/bin/wicd-cli', '--' + kind, '-x')
    call(8 if kind == 'wireless' else 5, '/usr/sbin/service', 'wicd', 'restart')
    if kind == 'wired':
        call(0, '/usr/bin/wicd-cli', '--wired', '-c', '-n0')
    wait_until_connected(interface)


# Makes wicd connect as it would after a boot with the old settings.
def restore(settings):
    for path in settings:
        write_file(path + '.new', settings[path], 0o600)
        replace_file(path, 0o500)
    run('/usr/sbin/service', 'wicd', 'restart')


arguments = get_arguments()
if len(arguments) < 3 or arguments[2] not in ['wireless', 'wired']:
    sys.exit(1)
check_interface(arguments[0])
continue_in_background()
old_settings = {}
if all(os.path.exists(path + '.new') for path in SETTINGS):
    for path in SETTINGS:
        with open(path, 'rb') as settings_file:
            old_settings[path] = settings_file.read()
try:
    for path in old_settings:
        replace_file(path, 0o500)
    connect(*arguments[:3])
except Exception as e:
    restore(old_settings)
    fail(1, e)
