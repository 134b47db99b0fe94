#!/bin/sh
# As much of systemd as the board link asks for. The unit is the last argument.
for unit; do :; done
unit=${unit%.service}
pidfile=/run/$unit.mainpid
pid=$(cat "$pidfile" 2>/dev/null) && kill -0 "$pid" 2>/dev/null || pid=0

case $1 in
  start | enable)
    [ "$pid" = 0 ] || exit 0
    line=$(sed -n 's/^ExecStart=//p' "/etc/systemd/system/$unit.service") || exit 5
    eval "nohup $(printf '%s' "$line" | sed 's/\([%$\\]\)\1/\1/g') >/dev/null 2>&1 </dev/null &"
    echo $! >"$pidfile" ;;
  stop)
    [ "$pid" = 0 ] || { kill "$pid"; while kill -0 "$pid" 2>/dev/null; do sleep 0.05; done; }
    rm -f "$pidfile" ;;
  show) echo "$pid" ;;
  is-active)
    [ "$pid" = 0 ] && state=inactive || state=active
    [ "$2" = --quiet ] || echo $state
    [ $state = active ] ;;
esac
