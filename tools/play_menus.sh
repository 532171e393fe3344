#!/usr/bin/env bash
# Plays the menus in real windows, with real clicks and keys, from a first start in an empty user folder.
#
#   tools/play_menus.sh [build folder]
#
# One program sets up a skirmish in the lobby, saves, leaves, loads from the history and quits. Then two programs meet
# through the browser, play, come back and play again; that takes network namespaces and is left out without them.
# Every step waits for its line in the log, for HVN_PATIENCE seconds at most.
# With HVN_KEEP=1 the folder with logs and user folders stays.
set -u
build=$(realpath "${1:-build/dev}")
work=$(mktemp -d)
size=1024x768
patience=${HVN_PATIENCE:-180} # seconds for one step

helpers=()
declare -A program display enter seen # by player; seen: lines of his log that have been waited past
end() {
    for pid in "${program[@]}"; do kill -9 "$pid" 2>/dev/null; done
    for pid in "${helpers[@]}"; do kill "$pid" 2>/dev/null; done
    wait 2>/dev/null
    if [ -n "${HVN_KEEP:-}" ]; then echo "kept $work"; else rm -rf "$work"; fi
}
trap end EXIT
trap 'exit 1' INT TERM

fail() {
    echo "FAILED: $1"
    for each in "${!program[@]}"; do
        echo "--- $each"
        tail -n 25 "$work/$each/log"
    done
    exit 1
}

# Programs ------------------------------------------------------------------------------------------------------------

# Sets `command` to what runs something in the namespaces of the process that the arguments start.
hold_namespace() {
    "$@" sleep infinity &
    helpers+=($!)
    until [ "$(cat /proc/$!/comm 2>/dev/null)" = sleep ]; do
        kill -0 $! 2>/dev/null || return 1
        sleep 0.02
    done
    command="nsenter -t $! -U -n --preserve-credentials"
    $command ip link set lo up
}

# Two machines with a cable between them.
connect() {
    hold_namespace unshare -rn || return 1
    enter[$1]=$command
    hold_namespace $command unshare -n || return 1
    enter[$2]=$command
    ${enter[$1]} ip link add eth0 type veth peer name eth0 netns "${helpers[-1]}" || return 1
    local number=1 each
    for each in "$@"; do
        ${enter[$each]} ip addr add "10.78.0.$((number++))/24" dev eth0
        ${enter[$each]} ip link set eth0 up
    done
}

# All that follows is done by this player.
as() { who=$1; }

start() {
    as "$1"
    local folder=$work/$who
    mkdir -p "$folder"
    if [ -z "${display[$who]:-}" ]; then
        Xvfb -displayfd 3 -screen 0 "${size}x24" -nolisten tcp -noreset 3>"$folder/display" 2>/dev/null &
        helpers+=($!)
        until [ -s "$folder/display" ]; do
            kill -0 $! 2>/dev/null || fail "Xvfb does not start"
            sleep 0.05
        done
        display[$who]=:$(cat "$folder/display")
    fi
    : >"$folder/log"
    seen[$who]=0
    env -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER DISPLAY="${display[$who]}" XDG_DATA_HOME="$folder/user" \
        LIBGL_ALWAYS_SOFTWARE=1 ${enter[$who]:-} "$build/halvorn" -window -nomovies -nosound -multiple_instances \
        -service 127.0.0.1:1 >"$folder/log" 2>&1 &
    program[$who]=$!
    opens FE_mm_01
    x search --sync --onlyvisible --name . windowmove 0 0 windowfocus --sync # what a window manager would do
}

quit() {
    click FE_mm_01 bttn_quit
    opens QuitPromptDialog
    click QuitPromptDialog btn_exit
    expect "GameApp::Quit"
    wait "${program[$who]}" || fail "$who has quit with exit code $?"
    unset "program[$who]"
}

# Watching ------------------------------------------------------------------------------------------------------------

# Whether the text comes into the log within so many seconds, behind what was found last.
comes() {
    local until=$((SECONDS + $2)) line alive
    while true; do
        kill -0 "${program[$who]}" 2>/dev/null && alive=yes || alive=
        line=$(tail -n "+$((seen[$who] + 1))" "$work/$who/log" | grep -anF -m 1 -- "$1" | cut -d: -f1)
        [ -z "$line" ] || break
        [ -n "$alive" ] || fail "$who has ended before '$1'"
        [ $SECONDS -lt $until ] || return 1
        sleep 0.05
    done
    seen[$who]=$((seen[$who] + line))
}
expect() { comes "$1" $patience || fail "$who has waited in vain for '$1'"; }
opens() { expect "screen '$1' opens"; }
closes() { expect "screen '$1' closes"; }

# Acting --------------------------------------------------------------------------------------------------------------

x() { DISPLAY=${display[$who]} xdotool "$@"; }
say() { x type --delay 5 -- "$1" && x key Return; }
click_at() { x mousemove "$1" "$2" click 1; }

# Sets left, top, right and bottom.
find_widget() {
    read -r left top right bottom < <("$build/src/tools/panelcheck/panelcheck" --data "$build/Data" --size $size \
        --where "$1" "$2" 2>/dev/null) || fail "the screen $1 has no $2"
}

# In its middle, or so far from its left top corner.
click() {
    find_widget "$1" "$2"
    click_at $((left + ${3:-(right - left) / 2})) $((top + ${4:-(bottom - top) / 2}))
}

# Again until the text is in the log: for buttons that the program enables a frame or two later, and for those of a
# networked match, which on a busy machine may lie below the vote on slow players.
insist() {
    local until=$((SECONDS + patience))
    while [ $SECONDS -lt $until ]; do
        if grep -aF "screen 'PlayerLagVoteForm'" "$work/$who/log" | tail -n 1 | grep -q opens; then
            click PlayerLagVoteForm ConfirmButton
        fi
        click "$2" "$3"
        comes "$1" 5 && return
    done
    fail "$who has clicked $3 in vain"
}

dismiss_tip() {
    opens ScreenTipPopup
    click ScreenTipPopup cmdDismiss
    closes ScreenTipPopup
}

open_browser() {
    click FE_mm_01 bttn_multiplayer
    opens OnlineSelectGame
    dismiss_tip
}

host() { # name, password
    click OnlineSelectGame HostButton
    dismiss_tip
    click OnlineGameCreate NameField
    x type --delay 5 -- "$1" && x key Tab
    say "$2"
    expect "as its host"
    dismiss_tip
}

select_first_game() {
    # It may have been listed while the tip was shown.
    seen[$who]=$(grep -an "screen 'OnlineSelectGame' opens" "$work/$who/log" | tail -n 1 | cut -d: -f1)
    expect "games listed: 1"
    seen[$who]=$(wc -l <"$work/$who/log")
    click OnlineSelectGame LANGameList 100 15
}

join_with() {
    insist "screen 'GamePasswordPopup' opens" OnlineSelectGame JoinButton
    say "$1"
}

begin_alone() {
    expect "Loading completed"
    insist "Starting mission" GameLoadScreen btnStart
}

pause() { insist "screen 'pause_menu' opens" halvorn_hud btnMenu; }

give_up() {
    insist "screen 'prompt_generic' opens" pause_menu bttn_quit_game
    insist "screen 'prompt_generic' closes" prompt_generic btn_accept
}

leave_match() { insist "Ending mission" halvorn_hud btnLeave; }

# Both have loaded the same match, and after ten seconds their worlds are the same.
play_together() {
    local sums=()
    for each in anna ben; do
        as $each
        expect "(2 Humans, 0 Computers)"
        expect "Network - frame [80] checksum"
        sums+=("$(sed -n "${seen[$who]}s/.*checksum //p" "$work/$who/log")")
    done
    [ "${sums[0]}" = "${sums[1]}" ] || fail "the worlds differ: ${sums[*]}"
    for each in anna ben; do
        as $each
        pause
        give_up
        leave_match
        opens OnlineSelectGame
        dismiss_tip
    done
}

# The two plays -------------------------------------------------------------------------------------------------------

play_alone() {
    start anna
    click FE_mm_01 bttn_skirmish
    expect "as its host"
    dismiss_tip
    insist "Starting game" OnlineGameSetup StartButton
    expect "(1 Humans, 1 Computers)"
    begin_alone

    pause
    click pause_menu bttn_save_game
    opens SaveGamePopup
    say Evening
    closes SaveGamePopup
    [ -n "$(find "$work/anna/user" -name '*.hvnsav')" ] || fail "there is no saved game"
    give_up
    leave_match
    opens FE_mm_01
    echo "a skirmish was set up, played and saved"

    open_browser
    click OstraOnlineTabs GameSavedTab
    dismiss_tip
    click GameHistory GameSortComboBox
    click_at $((left + 40)) $((bottom + 45)) # the second entry: skirmishes
    insist "Ending FE" GameHistory StartButton
    expect "Beginning mission" # not the recording
    begin_alone
    pause
    give_up
    leave_match
    opens OnlineSelectGame
    dismiss_tip
    click OnlineSelectGame BackButton
    opens FE_mm_01
    quit
    echo "it was loaded from the history"
}

play_in_two() {
    start anna
    open_browser
    host "Anna's game" secret
    click OnlineGameSetup 2v2_RadioButton
    expect "seats have changed"

    start ben
    open_browser
    select_first_game
    join_with guess
    expect R_PasswordMismatch
    opens MessageBoxPopup
    click MessageBoxPopup btnAccept
    closes MessageBoxPopup
    join_with secret
    expect "as its guest"
    dismiss_tip

    click OnlineGameSetup PlayersList_2 300 52 # the second seat; its menu opens with "Move here" under the pointer
    opens DynamicPopupMenu
    x click 1
    expect "ours is 5, with army 1"
    click OnlineGameSetup PlayersList_2 45 52 # its flag
    opens RaceSelectionPopup
    x mousemove_relative 40 88 click 1
    expect "ours is 5, with army 3"
    say "good luck"

    as anna
    expect "has said something"
    click OnlineGameSetup StartButton # ben isn't ready: a countdown
    as ben
    expect SMT_UpdateCountDown_To_Everyone
    play_together
    echo "two programs have met with a password, counted down and played"

    as ben
    host "Return match" ""
    as anna
    select_first_game
    insist "as its guest" OnlineSelectGame JoinButton
    dismiss_tip
    say "again?"
    as ben
    expect "has said something"
    click OnlineGameSetup StartButton
    as anna
    expect SMT_UpdateCountDown_To_Everyone
    play_together
    for each in anna ben; do
        as $each
        click OnlineSelectGame BackButton
        opens FE_mm_01
        quit
    done
    echo "they have come back and played again"
}

if connect anna ben 2>/dev/null; then
    play_alone
    play_in_two
else
    enter=()
    play_alone
    echo "no network namespaces here: two programs can't meet"
fi
