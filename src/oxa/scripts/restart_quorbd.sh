#!/bin/sh
# Restarts the Quorb Daemon. Clients that are connected through it lose their connections.
exec /etc/init.d/quorbd restart
