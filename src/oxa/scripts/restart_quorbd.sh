#!/bin/sh
# Restarts the device daemon. A client that is connected through it loses its connection.
exec /etc/init.d/quorbd restart
