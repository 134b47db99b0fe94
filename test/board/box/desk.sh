# The desk: where tests and Pelm run beside the board, in namespaces of their own. `desk.sh <tools> <command…>`
set -e
export BOARD_BOX_TOOLS="$1"; shift
export PATH="$PATH:/usr/sbin:/sbin"
ip link set lo up

# All that the box writes is in memory, and gone with the desk.
mount -t tmpfs none /run
mkdir -p /run/desk/.ssh /tmp/.X11-unix
# A display on this desk would take a number that is in use outside.
mount -t tmpfs none /tmp/.X11-unix

# ssh takes its home from here, not from HOME.
# It is laid over the whole folder: a file that somebody replaces outside would lose what is mounted on it.
mkdir /run/desk/etc
echo 'root:x:0:0::/run/desk:/bin/sh' >/run/desk/etc/passwd
mount -t overlay none -o lowerdir=/run/desk/etc:/etc /etc
echo 'ControlPath /run/desk/login' >/run/desk/.ssh/config
for key in .ssh/id_ed25519 hostkey; do ssh-keygen -q -t ed25519 -N '' -f /run/desk/$key; done

mount -t binfmt_misc none /proc/sys/fs/binfmt_misc
sed "s|/usr/libexec[^:]*|$BOARD_BOX_TOOLS/usr/bin/qemu-aarch64-static|" \
  "$BOARD_BOX_TOOLS/usr/lib/binfmt.d/qemu-aarch64.conf" >/proc/sys/fs/binfmt_misc/register

# The shell stays: as the first process it has to collect the orphans.
"$@"
exit $?
