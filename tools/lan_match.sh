#!/usr/bin/env bash
# Four machines play the demo skirmish against each other, without pictures. On the way the first one, which hosts,
# is killed; the others must go on and keep the same world. Each machine has a network namespace of its own where
# that is to be had, else a port of its own.
#
#   tools/lan_match.sh [build folder] [frames to play after the kill]
set -u
build=$(realpath "${1:-build/dev}")
frames=${2:-800}

if [ -z "${HVN_LAN:-}" ]; then
    if unshare -rn ip link add hvn0 type bridge 2>/dev/null; then
        HVN_LAN=bridge exec unshare -rn "$0" "$build" "$frames"
    fi
    export HVN_LAN=ports
fi

work=$(mktemp -d)
machines=() programs=()
end() {
    for pid in "${programs[@]}" "${machines[@]}"; do kill -9 "$pid" 2>/dev/null; done
    wait 2>/dev/null
    rm -rf "$work"
}
trap end EXIT
trap 'exit 1' INT TERM

# Sets `address` and `enter`, the command that runs something on machine $1.
add_machine() {
    if [ $HVN_LAN = ports ]; then
        address=127.0.0.1:$((6200 + $1)) enter=
        return
    fi
    unshare -n sleep infinity &
    machines+=($!)
    until [ "$(readlink /proc/$!/ns/net)" != "$(readlink /proc/$$/ns/net)" ]; do sleep 0.05; done
    ip link add "hvn$1" type veth peer name eth0 netns $!
    ip link set "hvn$1" master hvn0 up
    enter="nsenter -t $! -n"
    $enter ip link set lo up
    $enter ip addr add "10.77.0.$1/24" dev eth0
    $enter ip link set eth0 up
    address=10.77.0.$1:6112
}

start() { # number, options
    local folder=$work/$1 port=
    mkdir -p "$folder/Data"
    ln -s "$build"/Data/* "$folder/Data/"
    cp "$build"/{OstraHVN.ini,Locale.ini} "$build"/demo_*.lua "$folder/"
    [ $HVN_LAN = bridge ] || port="-port ${address#*:}"
    (cd "$folder" && XDG_DATA_HOME=$folder/user exec $enter "$build/halvorn" -noappwindow -nulldevice -nosound \
        -forceactive -dev -pressanykey -multiple_instances -fastload $port "${@:2}" \
        -exec demo_start.lua) >"$folder/log" 2>&1 &
    programs+=($!)
}

frame() { grep -o 'Network - frame \[[0-9]*' "$work/$1/log" 2>/dev/null | tail -1 | grep -o '[0-9]*$' || echo 0; }
checksum() { grep -o "Network - frame \[$2\] checksum.*" "$work/$1/log" | tail -1 | grep -o '\[[0-9A-F]*\]$'; }
fail() {
    echo "FAILED: $1"
    for i in 1 2 3 4; do echo "--- machine $i"; tail -n "${HVN_LINES:-12}" "$work/$i/log"; done
    exit 1
}
wait_for_frame() { # machine, frame
    for ((i = 0; i < 1200; ++i)); do
        [ "$(frame "$1")" -ge "$2" ] && return
        sleep 0.1
    done
    fail "machine $1 has not come to frame $2"
}

[ $HVN_LAN = ports ] || { ip link add hvn0 type bridge && ip link set hvn0 up && ip link set lo up; }
add_machine 1
host=$address
start 1 -Init demo_host.lua
for i in 2 3 4; do
    add_machine $i
    start $i -Init demo_join.lua -host "$host" -name "Player$i" -team $(((i + 1) % 2))
done

wait_for_frame 2 160
kill -9 "${programs[0]}"
killed=$(frame 1)
echo "machine 1, the host, was killed after frame $killed"
for i in 2 3 4; do wait_for_frame $i $((killed + frames)); done

last=$(for i in 2 3 4; do frame $i; done | sort -n | head -1)
result=0
for i in 1 2 3 4; do
    common=$last
    [ $i != 1 ] || common=$killed
    echo "machine $i: frame $(frame $i), checksum of frame $common: $(checksum $i "$common")"
    [ "$(checksum $i "$common")" = "$(checksum 2 "$common")" ] || result=1
done
[ $result = 0 ] || fail "the worlds differ"
echo "the same world everywhere"
