#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Changes the board's hostname. Arguments: the old and the new name.

import os
import re
import stat
import subprocess
import sys

from prelude import *
from prelude_network import *

HOSTS = '/etc/hosts'
HOSTNAMECTL = '/usr/bin/hostnamectl'


# Replaces a name in /etc/hosts. A line has an address and its names. A "#" begins a comment.
def rename_host(text, old_name, new_name):
    lines = text.split('\n')
    for i, line in enumerate(lines):
        entry, mark, comment = line.partition('#')
        address, names = re.match(r'([ \t]*[^ \t]*)(.*)', entry, re.DOTALL).groups()
        words = [new_name if word == old_name else word for word in re.split(r'([ \t\r]+)', names)]
        lines[i] = address + ''.join(words) + mark + comment
    return '\n'.join(lines)


arguments = get_arguments()
if len(arguments) < 2 or not os.path.exists(HOSTS) or not os.path.exists(HOSTNAMECTL):
    sys.exit(1)
old_name, new_name = arguments[:2]
if old_name == new_name:
    sys.exit(0)
if not re.match(r'(?!-)[A-Za-z0-9-]{1,63}(?<!-)\Z', new_name):
    sys.exit(1)

try:
    mode = stat.S_IMODE(os.stat(HOSTS).st_mode)
    with open(HOSTS, 'rb') as hosts_file:
        old_hosts = hosts_file.read()
    # Latin-1 maps each byte to one character, so all bytes survive the conversion.
    new_hosts = rename_host(old_hosts.decode('latin-1'), old_name, new_name).encode('latin-1')
    write_file(HOSTS, new_hosts, mode)
    if run(HOSTNAMECTL, '--static', 'set-hostname', new_name) != 0:
        write_file(HOSTS, old_hosts, mode)
        sys.exit(1)
    with open(os.devnull, 'r+') as nowhere:
        subprocess.Popen(['/sbin/dhclient'], stdin=nowhere, stdout=nowhere, stderr=nowhere)
except Exception:
    sys.exit(1)
