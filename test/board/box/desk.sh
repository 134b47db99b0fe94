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
mkdir -p /run/desk/etc/ssh
echo 'root:x:0:0::/run/desk:/bin/sh' >/run/desk/etc/passwd
# The machine's own may include files whose owner is nobody here, which ssh refuses.
: >/run/desk/etc/ssh/ssh_config
# A container has mounts of its own in there, which nothing can be laid over.
mount -t overlay none -o lowerdir=/run/desk/etc:/etc /etc 2>/dev/null || mount --bind /run/desk/etc/passwd /etc/passwd
echo 'ControlPath /run/desk/login' >/run/desk/.ssh/config
for key in .ssh/id_ed25519 hostkey; do ssh-keygen -q -t ed25519 -N '' -f /run/desk/$key; done

mount -t binfmt_misc none /proc/sys/fs/binfmt_misc
# A program for ARM has this number at byte 18.
printf '%s\n' ":aarch64:M:18:\xb7\x00::$BOARD_BOX_TOOLS/usr/bin/qemu-aarch64-static:OPF" \
  >/proc/sys/fs/binfmt_misc/register

# The shell stays: as the first process it has to collect the orphans.
"$@"
exit $?
