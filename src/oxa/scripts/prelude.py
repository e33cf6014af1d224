# What the other scripts share. Each gets a copy of this in the place of its line "from prelude import *".

import json
import sys
import zlib


def fail(code, message):
    getattr(sys.stderr, 'buffer', sys.stderr).write(u'{0}'.format(message).encode('utf-8'))
    sys.exit(code)


def print_packed(value):
    text = json.dumps(value, separators=(',', ':'))
    getattr(sys.stdout, 'buffer', sys.stdout).write(zlib.compress(text.encode('utf-8')))
