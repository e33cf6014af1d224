"""Only logs changes of a file's owner, because all users of the board are the same user in the sandbox."""
import os


def chown(path, uid, gid, **options):
    if not isinstance(path, int):
        os.lstat(path)  # fails like chown
    with open("/var/log/calls", "a") as calls:
        calls.write("chown %d:%d %s\n" % (uid, gid, path))


os.chown = os.lchown = os.fchown = chown
