-- The last match once more: halvorn -Init demo_replay.lua -exec demo_watch.lua

function SCRIPT_Before()
    SetGamePlayback("playback:temp.rec")
    return true
end
