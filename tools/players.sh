# Sourced by the scripts that play the program with clicks and keys; their first argument is the build folder.
# Each player has a display, a user folder and a log of his own.

build=$(realpath "${1:-build/dev}")
[ -x "$build/src/tools/panelcheck/panelcheck" ] || { echo "no whole build in $build"; exit 1; }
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

# All that follows is done by this player.
as() { who=$1; }

# Sets `number` to that of a new display. Xvfb could choose one itself, but without a lock: two servers in different
# network namespaces would take the same, and a program in a third one would reach either of them.
open_display() {
    local tries
    for tries in {1..20}; do
        number=$((100 + RANDOM % 900))
        Xvfb :$number -screen 0 "${size}x24" -nolisten tcp -noreset 2>/dev/null &
        helpers+=($!)
        while kill -0 $! 2>/dev/null; do
            if [ "$(tr -d ' ' 2>/dev/null <"/tmp/.X$number-lock")" = $! ] &&
                DISPLAY=:$number timeout 5 xdotool getdisplaygeometry >/dev/null 2>&1; then
                return
            fi
            sleep 0.05
        done
        unset 'helpers[-1]' # somebody else has this number
    done
    fail "Xvfb does not start"
}

start() { # player, options
    as "$1"
    local folder=$work/$who number
    mkdir -p "$folder"
    if [ -z "${display[$who]:-}" ]; then
        open_display
        display[$who]=:$number
    fi
    : >"$folder/log"
    seen[$who]=0
    env -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER DISPLAY="${display[$who]}" XDG_DATA_HOME="$folder/user" \
        LIBGL_ALWAYS_SOFTWARE=1 ${enter[$who]:-} "$build/halvorn" -window -nomovies -nosound -multiple_instances \
        "${@:2}" >"$folder/log" 2>&1 &
    program[$who]=$!
}

# The program shows its first screen.
greets_with() {
    opens "$1"
    local until=$((SECONDS + patience))
    until hold_focus; do [ $SECONDS -lt $until ] || fail "$who has no window"; done
}

# What a window manager would do. The focus never comes to a window that isn't shown yet.
hold_focus() {
    DISPLAY=${display[$who]} timeout 10 xdotool search --sync --onlyvisible --name . windowmove 0 0 windowfocus --sync
}

quit() {
    insist "screen 'QuitPromptDialog' opens" FE_mm_01 bttn_quit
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

x() { DISPLAY=${display[$who]} timeout "$patience" xdotool "$@" || fail "$who can't do '$*'"; }
say() { x type --delay 5 -- "$1" && x key Return; }
click_at() { x mousemove "$1" "$2" click 1; }

# Sets left, top, right and bottom.
declare -A places
find_widget() {
    [ -n "${places[$1 $2]:-}" ] || places[$1 $2]=$("$build/src/tools/panelcheck/panelcheck" --data "$build/Data" \
        --size $size --where "$1" "$2" 2>/dev/null) || fail "the screen $1 has no $2"
    read -r left top right bottom <<<"${places[$1 $2]}"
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

# By one of the main menu's buttons, which may be enabled a frame or two after it opens.
leave_menu() { insist "screen 'FE_mm_01' closes" FE_mm_01 "$1"; }

dismiss_tip() {
    opens ScreenTipPopup
    click ScreenTipPopup cmdDismiss
    closes ScreenTipPopup
}

pause() { insist "screen 'pause_menu' opens" halvorn_hud btnMenu; }

give_up() {
    insist "screen 'prompt_generic' opens" pause_menu bttn_quit_game
    insist "screen 'prompt_generic' closes" prompt_generic btn_accept
}

leave_match() { insist "Ending mission" halvorn_hud btnLeave; }
