#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Lets the access point's clients reach the internet through the board's mobile modem. Installed by settings_ap_apply,
# which fills in the interface, and run by a timer.

import os
import subprocess

from prelude import *
from prelude_network import *
from prelude_modems import *

ACCESS_POINT = '@INTERFACE@'


def call(*command):
    with open(os.devnull, 'w') as nowhere:
        return subprocess.call(command, stdout=nowhere, stderr=nowhere)


def iptables(*arguments):
    call('/sbin/iptables', *arguments)


# Disconnects wired networks while the access point is running. If it isn't, e.g. because of a wrong driver, they are
# the only way to reach the board.
if call('pidof', 'hostapd') == 0:
    for active, connection in get_active_connections():
        if connection['type'] in ['ethernet', '802-3-ethernet']:
            get_nm().DeactivateConnection(active)

imei = read_marker()[0]
modem = find_modem(imei) if imei else None
device = find_uplink(modem) if modem else None
if device is not None:
    uplink = str(get_nm_property(device, '.Device', 'IpInterface'))
    iptables('-t', 'nat', '-D', 'POSTROUTING', '-o', uplink, '-j', 'MASQUERADE')
    iptables('-t', 'nat', '-A', 'POSTROUTING', '-o', uplink, '-j', 'MASQUERADE')
    iptables('-D', 'FORWARD', '-i', ACCESS_POINT, '-j', 'ACCEPT')
    iptables('-A', 'FORWARD', '-i', ACCESS_POINT, '-j', 'ACCEPT')
