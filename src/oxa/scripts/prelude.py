# Functions shared by the other scripts. A copy of this file replaces their line "from prelude import *".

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


# Converts a file name, which can be any bytes on Linux, to valid text. Invalid UTF-8 is replaced, or raises a
# UnicodeError if errors is 'strict'. Python 2 has bytes here, and its decode() accepts lone surrogates.
def to_text(name, errors='replace'):
    if isinstance(name, bytes):
        name = name.decode('utf-8', errors)
    return name.encode('utf-16-le', 'surrogatepass').decode('utf-16-le', errors)


# Returns whether the viewer can send the name back to refer to its file, i.e. whether it is UTF-8.
def is_text(name):
    try:
        to_text(name, 'strict')
        return True
    except UnicodeError:
        return False


def list_directory(path):
    return [name for name in os.listdir(path) if is_text(name)]


# Skips the rest of the block if a file is missing: programs may remove theirs meanwhile, or replace them by symlinks.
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


# Encodes arguments for Python 2, which can only pass ASCII texts by itself.
def encode(command):
    return [text if isinstance(text, str) else text.encode('utf-8') for text in command]


# Discards the command's output: it would mix with the script's, and after the viewer has gone, writing it would fail.
def run(*command):
    with open(os.devnull, 'w') as nowhere:
        return subprocess.call(encode(command), stdout=nowhere)


def get_output(*command):
    process = subprocess.Popen(encode(command), stdout=subprocess.PIPE, stderr=subprocess.PIPE)
    return process.communicate()[0].decode('utf-8', 'replace')


# Replaces a file atomically. The new file gets its mode, and its owner if given, before its content.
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


# Opens a folder. Fails if another user's program has put a symlink in its place.
def open_directory(path):
    return os.open(path, os.O_RDONLY | os.O_DIRECTORY | os.O_NOFOLLOW)


# Runs the block in a folder that other users can write to. They could replace any folder in a path between a check and
# its use, but not the current directory: bare names stay in it.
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


# Returns the owner and the target of a symlink in the current folder, or None if it isn't one. Others could replace it
# by one of root's between the two calls, so the results only count if they stay the same.
def read_link(name):
    answers = set()
    try:
        for _ in range(10):
            link = os.lstat(name)
            answers.add((link.st_uid if stat.S_ISLNK(link.st_mode) else None, os.readlink(name)))
    except OSError:
        return None
    return answers.pop() if len(answers) == 1 else None


# Changes to a folder, through the symlinks that follow() accepts. Raises ValueError if there is another one in the path.
def enter(folder):
    if folder.startswith('/'):
        os.chdir('/')
    for name in folder.split('/'):
        if name:
            name = follow(name)
            if os.path.islink(name) and os.path.exists(name):
                raise ValueError('The symlink {0!r} belongs to another user than its target'.format(name))
            new = open_directory(name)
            os.fchdir(new)
            os.close(new)


# Follows the symlinks from a name in the current folder. Changes to the folder of the target, and returns its name
# there. A symlink is only followed if it belongs to root or to the owner of its target.
def follow(name):
    for _ in range(40):
        link = read_link(name)
        if not link:
            break
        user, target, folder = link[0], link[1].rstrip('/'), os.open('.', os.O_RDONLY)
        try:
            enter(os.path.dirname(target))
            is_valid = user in [0, os.lstat(os.path.basename(target)).st_uid]
        except (OSError, RuntimeError, ValueError):  # a broken link, a loop, or an invalid link in its path
            is_valid = False
        if not is_valid:
            os.fchdir(folder)
        os.close(folder)
        if not is_valid:
            break
        name = os.path.basename(target)
    return name


# Replaces a file by the new version next to it, which has the suffix ".new". An existing file keeps its owner, and its
# permissions as far as mask allows them. A new one gets mode.
def replace_file(path, mode, mask=0o777):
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
        mode, owner = old.st_mode & mask & 0o777, (old.st_uid, old.st_gid)  # without setuid and setgid
    write_file(name, text, mode, owner)


# Returns directory and suffix for each kind of openHAB file that users write.
def get_openhab_kinds():
    base = '/etc/openhab2/' if get_image_version() >= (1, 10) else '/etc/openhab/configurations/'
    return {'items': (base + 'items', '.items'),
            'sitemaps': (base + 'sitemaps', '.sitemap'),
            'rules': (base + 'rules', '.rules'),
            'persistence': (base + 'persistence', '.persist'),
            'scripts': (base + 'scripts', '.script'),
            'transform': (base + 'transform', '.transform')}


# Returns the access point's interface: empty before the first setup, None if the file doesn't contain it.
def get_ap_interface():
    interface = None
    with open('/etc/hostapd/hostapd.conf') as config:
        for line in config:
            parts = line.strip().split('=')
            if len(parts) == 2 and parts[0].strip() == 'interface':
                interface = parts[1].strip()
    return interface
