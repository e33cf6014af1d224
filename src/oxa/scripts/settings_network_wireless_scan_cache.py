#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the wireless networks that wicd has found before.

from prelude import *
from prelude_network import *

print_json(get_wicd_networks(get_wicd('.wireless')))
