# Boots the board whose files are in the current folder, with a cable to the desk.
set -e
hostname board
ip link set lo up
echo 0 >/proc/sys/net/ipv4/ip_unprivileged_port_start
ip link add eth2 address 34:08:e1:00:00:01 type veth peer name cable netns /proc/1/ns/net
ip addr add 169.254.45.100/16 dev eth2
ip link set eth2 up
nsenter --net=/proc/1/ns/net sh -c 'ip addr add 169.254.45.1/16 dev cable; ip link set cable up'

mount -t proc none proc
mount --rbind /dev dev
mount --bind -o ro /usr/lib usr/lib
mount --bind -o ro "$BOARD_BOX_TOOLS/usr/lib/openssh" usr/lib/openssh
mount --bind -o ro "$BOARD_BOX_TOOLS" opt
cat /proc/sys/kernel/random/uuid >/run/desk/boot_id
mount --bind /run/desk/boot_id proc/sys/kernel/random/boot_id

export LD_LIBRARY_PATH=/opt/usr/lib/x86_64-linux-gnu
exec unshare --map-user=1000 --map-group=1000 -R . /opt/usr/sbin/sshd -De -f /etc/sshd_config
