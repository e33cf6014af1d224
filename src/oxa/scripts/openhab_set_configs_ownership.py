#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Makes the user "openhab" the owner of openHAB's configuration files.

import grp
import os
import pwd
import stat

from prelude import *

if get_image_version() >= (1, 10):
    places = [('/etc/openhab2/services', '.cfg'), ('/var/lib/openhab2/etc', '.cfg')]
else:
    places = [('/etc/openhab/configurations', '.cfg'), ('/etc/openhab', '.xml')]

try:
    user = pwd.getpwnam('openhab').pw_uid
    group = grp.getgrnam('openhab').gr_gid
    for directory, suffix in places + list(get_openhab_kinds().values()):
        enter(os.path.dirname(directory))
        folder = follow(os.path.basename(directory))
        if os.path.islink(folder):  # could lead to other users' files, as could symlinks in the folder
            continue
        with inside(folder):
            for name in os.listdir('.'):
                if name.endswith(suffix) and stat.S_ISREG(os.lstat(name).st_mode):
                    os.lchown(name, user, group)
except Exception as e:
    fail(2, e)
