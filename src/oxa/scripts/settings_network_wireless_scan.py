#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Scans for wireless networks with wicd. Arguments: the interface for the scan, and the one to use afterwards.

import sys
import time

from prelude import *
from prelude_network import *


def use_interface(name):
    edit_section(WICD_MANAGER_SETTINGS, 'Settings', {'wireless_interface': name})
    if run('/usr/sbin/service', 'wicd', 'restart') != 0:
        raise RuntimeError('wicd did not restart')
    time.sleep(10)


arguments = get_arguments()
if len(arguments) < 2:
    sys.exit(1)
check_interface(arguments[0])
check_texts(arguments)
continue_in_background()
try:
    use_interface(arguments[0])
    wireless = get_wicd('.wireless')
    wireless.Scan(True)
    networks = get_wicd_networks(wireless)
finally:
    use_interface(arguments[1])
print_json(networks)
