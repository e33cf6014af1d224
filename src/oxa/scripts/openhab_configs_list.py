#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the names of the user's openHAB files as JSON, grouped by kind.

import json
import os
import sys

from prelude import *

try:
    names = {}
    for kind, (directory, suffix) in get_openhab_kinds().items():
        names[kind] = [name for name in list_directory(directory) if name.endswith(suffix)]
except Exception as e:
    fail(2, e)

sys.stdout.write(json.dumps(names, separators=(',', ':')))
