#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the board's network interfaces, and the networks to which the wireless ones are connected.

import os
import re

import netifaces

from prelude import *
from prelude_network import *

ETHERNET = 1


def is_ethernet(folder):
    try:
        return int(read_text(folder + '/type')) == ETHERNET
    except (IOError, ValueError):
        return False


def get_link(name):
    link = {'name': name, 'status': False, 'essid': None, 'bssid': None}
    try:
        lines = get_output('/sbin/iwconfig', name).split('\n')
    except OSError:
        return link
    # The name of a network is untrusted, and may look like another part of this line. Some drivers add a nickname.
    state, _, network = lines[0].partition('ESSID:')
    if len(lines) > 1 and 'unassociated' not in state and 'off/any' not in state and not network.startswith('off/any'):
        quoted = re.match(r'"(.*?)"\s*(Nickname:".*"\s*)?$', network)
        link.update(status=True, essid=quoted.group(1) if quoted else None,
                    bssid=lines[1].split('Access Point: ')[-1].strip())
    return link


wireless, wired = [], []
for name in netifaces.interfaces():
    folder = '/sys/class/net/' + name
    if os.path.isdir(folder + '/wireless'):
        wireless.append(name)
    elif is_ethernet(folder) and name != 'lo' and not name.startswith('tun'):
        wired.append(name)

links = {name: get_link(name) for name in wireless}
print_json({'wireless': wireless or None, 'wired': wired or None, 'wireless_links': links or None})
