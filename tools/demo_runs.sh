#!/usr/bin/env bash
# Two computer players fight the demo's skirmish to its end without a display; then the recording is played back.
# usage: demo_runs.sh <build folder>
# Each of the two may take five times HVN_PATIENCE seconds.
set -u
cd "$1"
home=$(mktemp -d)
trap 'rm -rf "$home"' EXIT

fail() {
    tail -n 40 "$home/log"
    echo "demo: $1"
    exit 1
}
run() {
    XDG_DATA_HOME="$home" timeout $((${HVN_PATIENCE:-180} * 5)) \
        ./halvorn -noappwindow -nulldevice -nosound -forceactive -multiple_instances \
        -service 127.0.0.1:1 -dev -pressanykey "$@" >"$home/log" 2>&1 || fail "exit code $?"
}

run -Init demo_skirmish.lua -exec demo_start.lua -gameendexec demo_end.lua
[ "$(grep -c "' has won" "$home/log")" = 1 ] || fail "not one winner"
[ -s "$home/Halvorn/playback/temp.rec" ] || fail "no recording"
echo "demo: $(grep -o "'.*' has won" "$home/log")"

run -Init demo_replay.lua -exec demo_watch.lua
grep -q "Ending mission (Game over)" "$home/log" || fail "the recording did not come to its end"
! grep -q "out of sync" "$home/log" || fail "the recording differs from the match"
echo "demo: the recording gives the same match"
