#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the state of the board's network connection, on images with wicd.

import socket
import sys

from prelude import *
from prelude_network import *

NOT_CONNECTED, CONNECTING, CONNECTED_WIRELESS, CONNECTED_WIRED, SUSPENDED = range(5)


def get_network_name():
    try:
        wireless = get_wicd('.wireless')
        return wireless.GetCurrentNetwork(wireless.GetIwconfig()).split('"')[0]
    except Exception:
        return ''


def get_connection():
    status, name, kind = '-', None, None
    try:
        daemon = get_wicd()
        state, details = daemon.GetConnectionStatus()[:2]
        if state == NOT_CONNECTED:
            status = 'Not connected'
        elif state == CONNECTING:
            status = u'Connecting ({0})...'.format(details[0][:1].upper() + details[0][1:])
        elif state == CONNECTED_WIRELESS:
            name, kind = daemon.GetWirelessInterface(), WIRELESS
            network = get_network_name()
            status = u'Connected to ' + network if network else '-'
        elif state == CONNECTED_WIRED:
            name, kind = daemon.GetWiredInterface(), WIRED
            status = 'Connected'
        elif state == SUSPENDED:
            status = 'Suspended'
        else:
            status = 'Unknown ({0})'.format(state)
    except Exception:
        pass
    return status, describe_interface(name, kind)


try:
    hostname = socket.gethostname()
    gateway = get_gateway()[0]
except Exception:
    sys.exit(1)

status, interface = get_connection()
print_json({'cstat_hostname': hostname or None, 'cstat_status': status, 'cstat_intf_active': interface,
            'cstat_gateway': gateway, 'cstat_dns': get_name_servers()})
