#!/bin/sh
echo "update-rc.d $*" >>/var/log/calls
[ "$1" != -f ] || shift
case $2 in
remove | disable) exec rm -f "/var/lib/boot-jobs/$1" ;;
*) exec touch "/var/lib/boot-jobs/$1" ;;
esac
