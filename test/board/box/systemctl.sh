#!/bin/sh
# As much of systemd as the board link asks for. The unit is the last argument.
for unit; do :; done
unit=${unit%.service}
pidfile=/run/$unit.mainpid
asked=/run/$unit.asked
find_pid() { pid=$(cat "$pidfile" 2>/dev/null) && kill -0 "$pid" 2>/dev/null || pid=0; }
find_pid

case $1 in
  start | enable)
    while [ -e "$asked" ] && [ "$pid" != 0 ]; do sleep 0.05; find_pid; done
    [ "$pid" = 0 ] || exit 0
    rm -f "$asked"
    setting() { sed -n "s/^$1=//p" "/etc/systemd/system/$unit.service"; }
    line=$(setting ExecStart) || exit 5
    place=$(setting WorkingDirectory)
    [ -n "$(setting User)" ] && home=$HOME || unset HOME
    [ "$place" != '-~' ] || place=-$home
    cd / && cd "$(printf %s "${place#-}" | sed 's/%%/%/g')" 2>/dev/null
    eval "nohup $(printf '%s' "$line" | sed 's/\([%$\\]\)\1/\1/g') >/dev/null 2>&1 </dev/null &"
    echo $! >"$pidfile" ;;
  stop)
    [ "$pid" = 0 ] || [ -e "$asked" ] || { : >"$asked"; kill "$pid"; }
    [ "$2" = --no-block ] || while [ "$pid" != 0 ]; do sleep 0.05; find_pid; done ;;
  show) echo "$pid" ;;
  is-active)
    state=active
    [ ! -e "$asked" ] || state=deactivating
    [ "$pid" != 0 ] || state=inactive
    [ "$2" = --quiet ] || echo $state
    [ $state = active ] ;;
esac
