#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Lets the access point's clients reach the internet through the board's mobile modem. Installed by settings_ap_apply,
# which fills in the interface, and run by a timer.

import os
import subprocess
import time

from prelude import *
from prelude_network import *
from prelude_modems import *

ACCESS_POINT = '@INTERFACE@'


def iptables(*arguments):
    with open(os.devnull, 'w') as nowhere:
        subprocess.call(['/sbin/iptables'] + list(arguments), stdout=nowhere, stderr=nowhere)


# With a wrong driver, hostapd ends soon after its start, and may be started again and again.
def is_access_point_running():
    process = get_output('pidof', 'hostapd')
    time.sleep(3)
    return process != '' and get_output('pidof', 'hostapd') == process


# An access point has no wired network. But until it works, a cable is the only way to reach the board.
cables = [active for active, connection in get_active_connections()
          if connection['type'] in ['ethernet', '802-3-ethernet']]
if cables and is_access_point_running():
    for active in cables:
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
