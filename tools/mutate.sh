#!/usr/bin/env bash
# Builds the tests that feed mutated input to the readers of files and packets, those with "Mutated" in their names,
# with the preset asan and runs them.
#
#   tools/mutate.sh [--rounds N] [--seed N] [test program...]
#
#   --rounds  N times as many mutations as the test suite makes
#   --seed    other mutations; the same number gives the same ones again
set -eu
cd "$(dirname "$0")/.."
export HVN_ROUNDS=1 HVN_SEED=1
while [[ ${1:-} == --* ]]; do
    case $1 in
        --rounds) HVN_ROUNDS=$2 ;;
        --seed) HVN_SEED=$2 ;;
        *) echo "unknown option $1" && exit 1 ;;
    esac
    shift 2
done
jobs=${HVN_JOBS:-$(nproc)}

cmake --preset asan >/dev/null
programs=("$@")
if [ $# = 0 ]; then
    for folder in $(grep -rlE '^TEST.*Mutated' tests | xargs dirname | sort -u); do
        [ "$folder" != tests/program ] || { programs+=(test_program) && continue; }
        layer=$(awk -v folder="${folder#tests/}" '$2 == folder { print $1 }' build/asan/layers.txt)
        programs+=("test_${layer:?$folder belongs to no layer}")
    done
fi
cmake --build --preset asan -j "$jobs" --target halvorn demo_data "${programs[@]}"

# Not through ctest, whose time limits are made for one round. A reader that never ends must fail, too.
run() {
    local output
    if output=$(timeout $((600 * HVN_ROUNDS)) "$(find build/asan/src -type f -name "$1" | xargs ls -t | head -n 1)" --gtest_filter='*Mutated*' 2>&1); then
        echo "passed: $1"
    else
        printf '%s\nFAILED: %s with --seed %s --rounds %s\n' "$(tail -n 100 <<<"$output")" "$1" "$HVN_SEED" "$HVN_ROUNDS"
        return 1
    fi
}
export -f run
printf '%s\n' "${programs[@]}" | xargs -P "$jobs" -n 1 bash -c 'run "$0"'
echo "all readers hold"
