#!/usr/bin/env bash
# What ./check has no time for: some hours. Every step runs, whatever became of the others; what they print is in
# build/nightly/STEP.log.
#
#   tools/nightly.sh [step...]
#
#   asan    all tests and a match, with the sanitizers for addresses and undefined behaviour
#   tsan    the tests and matches, alone and on a network, with the thread sanitizer
#   mutate  every reader of files and packets on ten times as much mutated input, on another each day
#   long    eight programs for 20 minutes on a bad network
set -u
cd "$(dirname "$0")/.."
jobs=${HVN_JOBS:-$(nproc)}
export HVN_PATIENCE=${HVN_PATIENCE:-600}
# The search for leaks crashes at times when it looks into what the graphics driver keeps for each thread.
export ASAN_OPTIONS="intercept_tls_get_addr=0 ${ASAN_OPTIONS:-}"

build() { # preset, target...
    cmake --preset "$1" && cmake --build --preset "$1" -j "$jobs" --target "${@:2}"
}

asan() {
    build asan all && ctest --preset asan -j "$jobs" && tools/demo_runs.sh build/asan
}

tsan() {
    export TSAN_OPTIONS="ignore_noninstrumented_modules=1 ${TSAN_OPTIONS:-}" # the graphics driver is no part of it
    build tsan all || return
    # It keeps memory for each Lua error, and takes long for whole matches: see docs/building.md.
    ctest --preset tsan -j "$jobs" -E '^(kit_script|kit_world|script|gamevis)(_|$)' &&
        tools/demo_runs.sh build/tsan && tools/lan_match.sh build/tsan 160
}

mutate() {
    tools/mutate.sh --rounds 10 --seed "$(date +%Y%m%d)"
}

long() {
    build release halvorn demo_data badswitch && tools/lan_match.sh --long build/release
}

[ $# -gt 0 ] || set -- asan tsan mutate long
for step in "$@"; do
    [[ $step =~ ^(asan|tsan|mutate|long)$ ]] || { echo "there is no step $step" && exit 1; }
done
mkdir -p build/nightly
status=0
for step in "$@"; do
    if $step >"build/nightly/$step.log" 2>&1 </dev/null; then
        echo "passed: $step"
    else
        echo "FAILED: $step, see build/nightly/$step.log"
        status=1
    fi
done
exit $status
