# What the other scripts share. Each gets a copy of this in the place of its line "from prelude import *".

import contextlib
import errno
import json
import os
import stat
import subprocess
import sys
import zlib


def fail(code, message):
    getattr(sys.stderr, 'buffer', sys.stderr).write(u'{0}'.format(message).encode('utf-8'))
    sys.exit(code)


# What Linux calls a name can be any bytes. What isn't UTF-8 is replaced, or raises a UnicodeError if errors is 'strict'.
# Python 2 has bytes here and lets halves of surrogate pairs through, which are no UTF-8 either.
def to_text(name, errors='replace'):
    if isinstance(name, bytes):
        name = name.decode('utf-8', errors)
    return name.encode('utf-16-le', 'surrogatepass').decode('utf-16-le', errors)


# Whether a name leads back to its file when the viewer sends it.
def is_text(name):
    try:
        to_text(name, 'strict')
        return True
    except UnicodeError:
        return False


def list_directory(path):
    return [name for name in os.listdir(path) if is_text(name)]


# For what is done with a file that its program may remove meanwhile, or replace by a link: the rest is skipped then.
@contextlib.contextmanager
def if_still_there():
    try:
        yield
    except EnvironmentError as e:
        if e.errno not in (errno.ENOENT, errno.ENOTDIR, errno.ELOOP):
            raise


def print_packed(value):
    text = json.dumps(value, separators=(',', ':'))
    getattr(sys.stdout, 'buffer', sys.stdout).write(zlib.compress(text.encode('utf-8')))


def get_image_version():
    with open('/etc/qn_image_version') as version_file:
        return tuple(int(part) for part in version_file.read().split()[0].split('.'))


# Python 2 passes on only ASCII by itself.
def encode(command):
    return [text if isinstance(text, str) else text.encode('utf-8') for text in command]


def run(*command):
    return subprocess.call(encode(command))


def get_output(*command):
    process = subprocess.Popen(encode(command), stdout=subprocess.PIPE, stderr=subprocess.PIPE)
    return process.communicate()[0].decode('utf-8', 'replace')


# The file has its mode, and an owner other than root, before the first byte is in it, and is replaced as a whole.
def write_file(path, text, mode=0o644, owner=None):
    new_path = path + '.new'
    if os.path.lexists(new_path):
        os.remove(new_path)
    descriptor = os.open(new_path, os.O_WRONLY | os.O_CREAT | os.O_EXCL, mode)
    with os.fdopen(descriptor, 'wb') as new_file:
        if owner is not None:
            os.fchown(new_file.fileno(), *owner)
        os.fchmod(new_file.fileno(), mode)
        new_file.write(text if isinstance(text, bytes) else text.encode('utf-8'))
        new_file.flush()
        os.fsync(new_file.fileno())
    os.rename(new_path, path)


# The programs of others could put a link into the place of a folder.
def open_directory(path):
    return os.open(path, os.O_RDONLY | os.O_DIRECTORY | os.O_NOFOLLOW)


# For work where others may write. They can exchange each folder of a path between a check and what follows it, but not
# the current one: a bare name stays in it.
@contextlib.contextmanager
def inside(folder):
    new, before = open_directory(folder), os.open('.', os.O_RDONLY)
    os.fchdir(new)
    os.close(new)
    try:
        yield
    finally:
        os.fchdir(before)
        os.close(before)


# Who has made a link in the current folder, and where it leads; None if it is none. These are two questions, and others
# could exchange it for something of root's between them, so the answers count only if they stay the same.
def read_link(name):
    answers = set()
    try:
        for _ in range(10):
            link = os.lstat(name)
            answers.add((link.st_uid if stat.S_ISLNK(link.st_mode) else None, os.readlink(name)))
    except OSError:
        return None
    return answers.pop() if len(answers) == 1 else None


# Goes into a folder, through the links that count.
def enter(folder):
    if folder.startswith('/'):
        os.chdir('/')
    for name in folder.split('/'):
        if name:
            new = open_directory(follow(name))
            os.fchdir(new)
            os.close(new)


# Goes to where a name in the current folder leads by links, and returns the name there. A link counts only if it is
# root's, or if what it leads to belongs to whoever has made it.
def follow(name):
    for _ in range(40):
        link = read_link(name)
        if not link:
            break
        user, target, folder = link[0], link[1].rstrip('/'), os.open('.', os.O_RDONLY)
        try:
            enter(os.path.dirname(target))
            is_valid = user in [0, os.lstat(os.path.basename(target)).st_uid]
        except (OSError, RuntimeError):  # it leads nowhere, or in circles
            is_valid = False
        if not is_valid:
            os.fchdir(folder)
            break
        name = os.path.basename(target)
    return name


# What lies beside a file, as its path with ".new", comes into its place. Who owns it stays as it was, and who can read
# it, as far as the mask allows; the mode is for a file that is new.
def take_over(path, mode, mask=0o777):
    enter(os.path.dirname(path))
    name = os.path.basename(path)
    with os.fdopen(os.open(name + '.new', os.O_RDONLY | os.O_NOFOLLOW), 'rb') as new_file:
        if os.fstat(new_file.fileno()).st_uid != os.getuid():
            raise ValueError('{0}.new was replaced'.format(path))
        text = new_file.read()
    os.remove(name + '.new')
    name, owner = follow(name), None
    old = os.lstat(name) if os.path.lexists(name) else None
    if old and stat.S_ISREG(old.st_mode):
        mode, owner = old.st_mode & mask & 0o777, (old.st_uid, old.st_gid)  # without the bits to run as its owner
    write_file(name, text, mode, owner)


# Directory and suffix of each kind of file that openHAB's users write.
def get_openhab_kinds():
    base = '/etc/openhab2/' if get_image_version() >= (1, 10) else '/etc/openhab/configurations/'
    return {'items': (base + 'items', '.items'),
            'sitemaps': (base + 'sitemaps', '.sitemap'),
            'rules': (base + 'rules', '.rules'),
            'persistence': (base + 'persistence', '.persist'),
            'scripts': (base + 'scripts', '.script'),
            'transform': (base + 'transform', '.transform')}


# Of the access point. Empty before it is first set up; none if the file doesn't tell.
def get_ap_interface():
    interface = None
    with open('/etc/hostapd/hostapd.conf') as config:
        for line in config:
            parts = line.strip().split('=')
            if len(parts) == 2 and parts[0].strip() == 'interface':
                interface = parts[1].strip()
    return interface
