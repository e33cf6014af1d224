#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the board's time in seconds since 1970, its local time, and the name of its time zone.

import os
import sys
import time


# Names such as "Etc/GMT-2" have the opposite sign: this one is "UTC+2".
def convert_from_posix(name):
    name = name.replace('Etc/', '')
    if name.startswith(('GMT+', 'GMT-')):
        offset = -int(name[3:])
        return 'UTC' + ('+' if offset > 0 else '') + str(offset)
    return name


def get_zone_name():
    try:
        import tzlocal
        return str(tzlocal.get_localzone())
    except Exception:
        pass
    try:
        if not os.path.islink('/etc/localtime'):
            return 'not set'
        return convert_from_posix(os.readlink('/etc/localtime').split('/zoneinfo/')[-1])
    except Exception:
        return 'could not be queried'


now = int(time.time())
local = time.localtime(now)
offset = -(time.altzone if local.tm_isdst > 0 else time.timezone) // 60
sign = '-' if offset < 0 else '+'

sys.stdout.write('{0}\n'.format(now))
sys.stdout.write(time.strftime('%Y-%m-%dT%H:%M:%S', local) +
                 '{0}{1:02d}:{2:02d}\n'.format(sign, abs(offset) // 60, abs(offset) % 60))
sys.stdout.write(get_zone_name() + '\n')
