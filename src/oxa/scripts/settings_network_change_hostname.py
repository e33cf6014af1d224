#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Gives the board another name: its old and its new one.

import os
import re
import stat
import subprocess
import sys

from prelude import *
from prelude_network import *

HOSTS = '/etc/hosts'
HOSTNAMECTL = '/usr/bin/hostnamectl'


# Lines are an address and names for it; what follows a "#" is a comment.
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
    # As Latin-1 each byte is a character of its own, and comes back as it was.
    new_hosts = rename_host(old_hosts.decode('latin-1'), old_name, new_name).encode('latin-1')
    write_file(HOSTS, new_hosts, mode)
    if run(HOSTNAMECTL, '--static', 'set-hostname', new_name) != 0:
        write_file(HOSTS, old_hosts, mode)
        sys.exit(1)
    with open(os.devnull, 'r+') as nowhere:
        subprocess.Popen(['/sbin/dhclient'], stdin=nowhere, stdout=nowhere, stderr=nowhere)
except Exception:
    sys.exit(1)
