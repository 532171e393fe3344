#!/usr/bin/env bash
# How often the computer player of a higher difficulty beats a lower one, and how long each needs for a player who does
# nothing. They play whole matches without a window, with different seeds and from both sides of the map.
# usage: opponents.sh <build folder> [matches of each pair on each map [matches at once]]
# HVN_MAPS names the maps, HVN_PAIRS the pairs, as in "3:2 0:-"; - does nothing.
set -u
build=$(realpath "$1")
matches=${2:-64}
processes=${3:-3}
maps=${HVN_MAPS:-2p_demo 2p_hamlet}
pairs=${HVN_PAIRS:-1:0 2:1 3:2 0:- 1:- 2:- 3:-}
export build
work=$(mktemp -d)
export work
trap 'rm -rf "$work"' EXIT

# Prints: map, pair, "won", "lost" or "undecided" for the first of the pair, simulated seconds.
play() { # map, pair, seed
    local folder first=${2%:*} second=${2#*:} seats
    folder=$(mktemp -d "$work/XXXXXX")
    # The seats change with each seed. A player who does nothing has to sit in the first one.
    if (($3 % 2)) || [ "$second" = - ]; then seats="$second $first"; else seats="$first $second"; fi
    set -- "$1" "$2" "$3" $seats
    cat >"$folder/match.lua" <<END
function SCRIPT_Before()
    SetGameSkirmishMP("$1")
    AddWinCondition("victory_points")
    SetRandomSeed($3)
    return true
end
function SCRIPT_Connect()
    SetPlayerName(0, "$4") SetPlayerRace(0, "allies") SetPlayerReady(0)
    SetPlayerToAI(1) SetPlayerAIDifficulty(1, $5)
    SetPlayerName(1, "$5") SetPlayerRace(1, "axis") SetPlayerReady(1)
end
END
    echo "app_fixedframerate(8)" >"$folder/start.lua"
    [ "$4" = - ] ||
        echo "Misc_AIControlLocalPlayer() Mission_SetLevel(World_GetPlayerAt(1), $4)" >>"$folder/start.lua"
    cd "$build" || exit 1
    XDG_DATA_HOME="$folder" timeout ${HVN_PATIENCE:-180} ./halvorn -noappwindow -nulldevice -nosound -forceactive -multiple_instances \
        -fastload -service 127.0.0.1:1 -dev -pressanykey -Init "$folder/match.lua" -exec "$folder/start.lua" \
        -gameendexec demo_end.lua >"$folder/log" 2>&1
    local winner seconds
    winner=$(grep -ao "'.' has won" "$folder/log" | head -n 1 | cut -c 2)
    seconds=$(grep -a "Total render, sim time" "$folder/log" | sed 's/.*, \([0-9]*\).*/\1/')
    case $winner in "$first") winner=won ;; "$second") winner=lost ;; *) winner=undecided ;; esac
    echo "$1 $2 $winner ${seconds:-0}"
    [ -n "${HVN_KEEP:-}" ] && cp "$folder/log" "$HVN_KEEP/$1-$2-$3.log"
    rm -rf "$folder"
}
export -f play

for map in $maps; do
    for pair in $pairs; do
        for ((seed = 1; seed <= matches; ++seed)); do echo "$map $pair $seed"; done
    done
done | xargs -P "$processes" -L 1 bash -c 'play "$@"' play >"$work/results"

sort "$work/results" | awk '
    { match_ = $1 " " $2; if (!(match_ in played)) order[++count] = match_
      ++played[match_]; won[match_] += $3 == "won"; undecided[match_] += $3 == "undecided"; seconds[match_] += $4 }
    END { for (i = 1; i <= count; ++i) { m = order[i]
        printf "%-20s won %3d of %3d (%3d %%), undecided %d, %4d s on average\n", m, won[m], played[m],
            100 * won[m] / played[m], undecided[m], seconds[m] / played[m] } }'
