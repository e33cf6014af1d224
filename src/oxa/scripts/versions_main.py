#!/usr/bin/env python2
# -*- coding: utf-8 -*-
# Prints the versions of the daemons, the image and all bindings, one per line.

import re
import subprocess
import sys

BINDINGS = ['c', 'csharp', 'delphi', 'java', 'javascript', 'matlab', 'perl', 'php', 'python', 'ruby', 'shell', 'vbnet']

# Matches "2015-02-03: 2.1.1 (0123abc)" and "2.1.1:" in a changelog.
RELEASE = re.compile(r'(?:\d{4}-\d{2}-\d{2}:\s(\d+\.\d+\.\d+)\s\(|(\d+\.\d+\.\d+):)')


def get_bindings_version(name):
    version = 'Unknown'
    try:
        with open('/usr/quenlo/bindings/' + name + '/changelog.txt', 'rb') as changelog:
            for line in changelog.read().decode('utf-8', 'replace').split('\n'):
                release = RELEASE.match(line)
                if release is not None:
                    version = release.group(1) or release.group(2)
    except EnvironmentError:
        pass
    return version


for command in ['/usr/bin/quorbd --version', '/usr/bin/oxaapid --version', '/bin/cat /etc/qn_image_version']:
    subprocess.call(command, shell=True)

for name in BINDINGS:
    sys.stdout.write(get_bindings_version(name) + '\n')
