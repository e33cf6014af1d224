#!/usr/bin/env python2
from __future__ import print_function
import math
import time

for minute in range(60):
    print(time.strftime("%H:%M:%S"), "%.1f degrees" % (21 + 3 * math.sin(minute / 10.0)))
    time.sleep(1)
