#!/bin/sh
# Expands the first partition of the memory card to the end of the card. The file system is expanded at the next boot,
# before the board's daemons start.
set -e

start=$(cat /sys/block/mmcblk0/mmcblk0p1/start)

if [ -x /sbin/parted ]; then
    printf 'resizepart 1 -1s\nI\nquit\n' | /sbin/parted /dev/mmcblk0
else
    printf 'd\nn\np\n1\n%s\n\nw\n' "$start" | /sbin/fdisk /dev/mmcblk0
fi

script=$(tempfile)
cat > "$script" <<'END'
#!/bin/sh
### BEGIN INIT INFO
# Provides:          quorbv-expand-filesystem
# Required-Start:    $remote_fs $syslog
# Required-Stop:     $remote_fs $syslog
# Default-Start:     2 3 4 5
# Default-Stop:      0 1 6
# X-Start-Before:    oxaapid quorbd
# Short-Description: quorbv-expand-filesystem
# Description:       Finishes filesystem expansion before OXA Quorb API Daemon starts
### END INIT INFO

case "$1" in
    start)
        . /lib/lsb/init-functions
        log_daemon_msg "Finishes filesystem expansion" "quorbv-expand-filesystem"
        /sbin/resize2fs -p /dev/mmcblk0p1
        if [ -x /bin/systemctl ]; then
            systemctl disable quorbv-expand-filesystem
        else
            update-rc.d -f quorbv-expand-filesystem remove
        fi
        rm -f /etc/init.d/quorbv-expand-filesystem
        if [ -x /bin/systemctl ]; then
            systemctl daemon-reload
        fi
        log_end_msg 0
        ;;
    stop|restart|force-reload|status)
        ;;
    *)
        echo "Usage: $0 start" >&2
        exit 1
        ;;
esac
END
chmod 0755 "$script"
mv "$script" /etc/init.d/quorbv-expand-filesystem

if [ -x /bin/systemctl ]; then
    systemctl daemon-reload
    systemctl enable quorbv-expand-filesystem
else
    update-rc.d quorbv-expand-filesystem defaults
fi
