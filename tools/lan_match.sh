#!/usr/bin/env bash
# Four machines play the demo skirmish against each other, without pictures. On the way the first one, which hosts,
# is killed, or something else happens; the others must go on and keep the same world. Each machine has a network
# namespace of its own where that is to be had, else a port of its own.
#
#   tools/lan_match.sh [options] [build folder] [frames to play after that]
#
#   --leave    the first machine isn't killed but leaves
#   --two      a second machine is killed at the same moment
#   --load     the first machine is killed while all are loading
#   --late     instead, one machine takes a quarter of a minute longer to load
#   --freeze   instead, one machine stands still for five seconds
#   --world    instead, the world of one machine changes by itself; the others must send it away
#   --end      the others play to the end of the match
#   --bad      the network loses 5 % of the datagrams, delays them by 100 to 140 ms, so that they overtake each
#              other, and repeats 1 % of them seconds later; HVN_LINE="5 100 40 1" has other numbers
#   --long     eight machines play for 20 minutes (HVN_MINUTES) at the players' pace over the bad network. The host
#              is killed after a third of the time, another machine after two thirds. In the second half of the
#              time, the memory of the others must not grow by more than a twentieth
set -u
event=kill end= all=(1 2 3 4)
options=()
while [[ ${1:-} == --* ]]; do
    case $1 in
        --leave | --two | --load | --late | --freeze | --world) event=${1#--} ;;
        --end) end=yes ;;
        --bad) export HVN_LINE="${HVN_LINE:-5 100 40 1}" ;;
        --long)
            event=long all=(1 2 3 4 5 6 7 8)
            export HVN_LINE="${HVN_LINE:-5 100 40 1}"
            ;;
        *) echo "unknown option $1" && exit 1 ;;
    esac
    options+=("$1")
    shift
done
build=$(realpath "${1:-build/dev}")
frames=${2:-800}
patience=${HVN_PATIENCE:-180} # seconds for one step
[ -x "$build/halvorn" ] && [ -d "$build/Data" ] || { echo "build the targets halvorn and demo_data"; exit 1; }

if [ -z "${HVN_LAN:-}" ]; then
    if unshare -rn ip link add hvn0 type bridge 2>/dev/null; then
        HVN_LAN=bridge exec unshare -rn "$0" "${options[@]}" "$build" "$frames"
    fi
    export HVN_LAN=ports
fi
[ $HVN_LAN = bridge ] || [ -z "${HVN_LINE:-}" ] || { echo "a bad network needs network namespaces"; exit 1; }
[ -z "${HVN_LINE:-}" ] || [ -x "$build/src/tools/badswitch/badswitch" ] || { echo "build the target badswitch"; exit 1; }

work=$(mktemp -d)
machines=() programs=()
end() {
    for pid in "${programs[@]}" "${machines[@]}"; do kill -9 "$pid" 2>/dev/null; done
    wait 2>/dev/null
    if [ -n "${HVN_KEEP:-}" ]; then echo "kept $work"; else rm -rf "$work"; fi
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
    if [ -n "${HVN_LINE:-}" ]; then
        ip link set "hvn$1" up
    else
        ip link set "hvn$1" master hvn0 up
    fi
    enter="nsenter -t $! -n"
    $enter ip link set lo up
    $enter ip addr add "10.77.0.$1/24" dev eth0
    $enter ip link set eth0 up
    address=10.77.0.$1:6112
}

# Eight players in real time, on a map whose mission script lets nobody lose.
prepare_long_match() { # folder
    sed -i 's/4p_demo/8p_demo/; s/GetClientCount() == 3/GetClientCount() == 7/' "$1/demo_host.lua"
    sed -i '/app_fixedframerate/d' "$1/demo_start.lua"
    cat >"$1/Data/Scenarios/MP/8p_demo.vesk" <<'END'
homes = {}
function KeepAlive()
    for i = 1, World_GetPlayerCount() do
        local player = World_GetPlayerAt(i)
        local squads = Player_GetSquads(player)
        homes[i] = homes[i] or squads[1] and Squad_GetPosition(squads[1])
        if homes[i] and #squads < 3 then
            Squad_Spawn(Mission_Blueprint(player, "rifles"), player, homes[i])
        end
        if Player_GetVictoryPoints(player) < 100 then
            Player_AddResource(player, 1, 100)
        end
    end
end
function OnInit() Rule_Add(KeepAlive) end
END
}

start() { # number, options
    local folder=$work/$1 port= address=${addresses[$1]} enter=${enters[$1]}
    mkdir -p "$folder/Data"
    ln -s "$build"/Data/* "$folder/Data/"
    rm "$folder/Data/Scenarios"
    cp -rs "$build/Data/Scenarios" "$folder/Data/"
    if [ $event = world ] && [ $1 = 3 ]; then # a mission script that only this machine has
        echo 'function OnInit() Rule_AddOneShot(function() Player_AddResource(World_GetPlayerAt(3), 0, 500) end, 20) end' \
            >"$folder/Data/Scenarios/MP/4p_demo.vesk"
    fi
    cp "$build"/{OstraHVN.ini,Locale.ini} "$build"/demo_*.lua "$folder/"
    [ $event != long ] || prepare_long_match "$folder"
    [ $HVN_LAN = bridge ] || port="-port ${address#*:}"
    (cd "$folder" && XDG_DATA_HOME=$folder/user exec $enter "$build/halvorn" -noappwindow -nulldevice -nosound \
        -forceactive -dev -pressanykey -multiple_instances -fastload $port "${@:2}" \
        -exec demo_start.lua -gameendexec demo_end.lua) >"$folder/log" 2>&1 &
    programs+=($!)
}

frame() { grep -o 'Network - frame \[[0-9]*' "$work/$1/log" 2>/dev/null | tail -1 | grep -o '[0-9]*$' || echo 0; }
checksum() { grep -o "Network - frame \[$2\] checksum.*" "$work/$1/log" | tail -1 | grep -o '\[[0-9A-F]*\]$'; }
fail() {
    echo "FAILED: $1"
    for i in "${all[@]}"; do echo "--- machine $i"; tail -n "${HVN_LINES:-12}" "$work/$i/log"; done
    exit 1
}
wait_for_frame() { # machine, frame
    local until=$((SECONDS + patience))
    while [ $SECONDS -lt $until ]; do
        [ "$(frame "$1")" -ge "$2" ] && return
        sleep 0.2
    done
    fail "machine $1 has not come to frame $2"
}

wait_for_load() {
    local until=$((SECONDS + patience))
    for i in "$@"; do
        until grep -q 'GAME -- \*\*\* Beginning' "$work/$i/log"; do
            [ $SECONDS -lt $until ] || fail "machine $i does not load"
            sleep 0.02
        done
    done
}
hold() { # machine, seconds
    kill -STOP "${programs[$1 - 1]}"
    sleep "$2"
    kill -CONT "${programs[$1 - 1]}"
}

# In kB: what the program has written to, without the files that it has mapped.
memory() { awk '/^RssAnon/ { print $2 }' "/proc/${programs[$1 - 1]}/status"; }

play_long() {
    local minutes=${HVN_MINUTES:-20} minute step machine now=0
    local -a halfway
    going=("${all[@]}")
    for ((minute = 1; minute <= minutes; ++minute)); do
        for ((step = 0; step < 6; ++step)); do
            now=$((now + 80))
            for machine in "${going[@]}"; do wait_for_frame "$machine" $now; done
        done
        echo -n "minute $minute after $SECONDS s, MB:"
        for machine in "${going[@]}"; do
            echo -n " $(($(memory "$machine") / 1024))"
            [ $minute != $(((minutes + 1) / 2)) ] || halfway[machine]=$(memory "$machine")
        done
        echo
        if [ $minute = $((minutes / 3)) ]; then
            kill -9 "${programs[0]}"
            going=(2 3 4 5 6 7 8)
        elif [ $minute = $((minutes * 2 / 3)) ]; then
            kill -9 "${programs[5]}"
            going=(2 3 4 5 7 8)
        fi
    done
    for machine in "${going[@]}"; do
        [ "$(memory "$machine")" -le $((halfway[machine] * 21 / 20)) ] ||
            fail "machine $machine has grown from ${halfway[machine]} to $(memory "$machine") kB"
    done
    ! grep "Sync Error Detected" "$work"/*/log || fail "a world has differed"
    frames=0
}

[ $HVN_LAN = ports ] || { ip link add hvn0 type bridge && ip link set hvn0 up && ip link set lo up; }
addresses=() enters=()
for i in "${all[@]}"; do
    add_machine $i
    addresses[i]=$address enters[i]=$enter
done
if [ -n "${HVN_LINE:-}" ]; then
    "$build/src/tools/badswitch/badswitch" $HVN_LINE "${all[@]/#/hvn}" &
    machines+=($!)
fi
start 1 -Init demo_host.lua
for i in "${all[@]:1}"; do
    at=(-host "${addresses[1]}")
    [ $i != 4 ] || [ $HVN_LAN = ports ] || [ -n "${HVN_LINE:-}" ] || at=() # finds the match by itself
    start $i -Init demo_join.lua "${at[@]}" -team $(((i + 1) % 2))
done

case $event in
load | late) wait_for_load 2 3 4 ;;
*) wait_for_frame 2 160 ;;
esac
going=(2 3 4) # who must go on
case $event in
kill | load) kill -9 "${programs[0]}" ;;
leave)
    kill -TERM "${programs[0]}"
    wait "${programs[0]}" || fail "machine 1 left with exit code $?"
    ;;
two)
    kill -9 "${programs[0]}" "${programs[1]}"
    going=(3 4)
    ;;
late)
    for _ in 1 2 3 4; do # never so long that the others give it up
        hold 3 4
        sleep 0.05
    done
    going=(1 2 3 4)
    ;;
freeze)
    hold 3 5
    going=(1 2 3 4)
    ;;
world) going=(1 2 4) ;;
long) play_long ;;
esac
then=$(frame "${going[0]}")
echo "$event: after frame $then"
if [ -n "$end" ]; then
    for i in "${going[@]}"; do wait "${programs[i - 1]}" || fail "machine $i ended with exit code $?"; done
    for i in "${going[@]}"; do grep -h "has won" "$work/$i/log"; done | sort | uniq -c
else
    for i in "${going[@]}"; do wait_for_frame $i $((then + frames)); done
fi

last=$(for i in "${going[@]}"; do frame $i; done | sort -n | head -1)
result=0
for i in "${all[@]}"; do
    common=$last
    if [[ " ${going[*]} " != *" $i "* ]]; then # until it was gone
        common=$(frame $i)
        [ $event != world ] && [ "$common" != 0 ] || continue
    fi
    echo "machine $i: frame $(frame $i), checksum of frame $common: $(checksum $i "$common")"
    [ "$(checksum $i "$common")" = "$(checksum "${going[0]}" "$common")" ] || result=1
done
[ $result = 0 ] || fail "the worlds differ"
if [ $event = world ]; then
    grep -h 'differs since frame' "$work/1/log" || fail "nobody has noticed the other world"
fi
echo "the same world everywhere"
