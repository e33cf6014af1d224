"""All users of the board are one and the same here, so it is only noted who gets a file."""
import os


def chown(path, uid, gid, **options):
    if not isinstance(path, int):
        os.lstat(path)  # which fails as chown would
    with open("/var/log/calls", "a") as calls:
        calls.write("chown %d:%d %s\n" % (uid, gid, path))


os.chown = os.lchown = os.fchown = chown
