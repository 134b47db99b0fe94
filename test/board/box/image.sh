# Writes the files of a new board into the current folder.
set -e
box=$(dirname "$0")
mkdir -p bin boot dev etc/systemd/system lib64 opt proc root run/media sys/class/net/eth2 tmp usr/lib usr/local/bin \
  usr/share var/lib
cp "$BOARD_BOX_TOOLS"/bin/busybox /usr/bin/nohup /usr/bin/gdb /usr/bin/strace bin
bin/busybox --install bin
cp -r /usr/share/gdb usr/share
ln -s usr/lib lib
cp /lib64/ld-linux-x86-64.so.2 lib64

rm bin/dmesg
echo 'echo "rev:SR1.0 JTAGID[0x0bb3802f]"' >bin/dmesg
cp "$box/systemctl.sh" bin/systemctl
chmod +x bin/dmesg bin/systemctl
echo up >sys/class/net/eth2/operstate

# sshd cannot drop its rights here, so "root" is not the user 0.
echo root:x:1000:1000::/root:/bin/sh >etc/passwd
cp /run/desk/hostkey etc/hostkey
cp /run/desk/.ssh/id_ed25519.pub etc/keys
printf '%s\n' 'HostKey /etc/hostkey' 'AuthorizedKeysFile /etc/keys' 'StrictModes no' 'PidFile none' \
  'KexAlgorithms curve25519-sha256' 'MaxStartups 100' >etc/sshd_config
