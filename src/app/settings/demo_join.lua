-- Joins the match of demo_host.lua:
--     halvorn -Init demo_join.lua -host 10.0.0.1:6112 -name B -team 1 -exec demo_start.lua

function SCRIPT_Before()
    SetGameJoinIP(GetCommandLineString("host"))
    return true
end

function SCRIPT_Connect()
    local team = tonumber(GetCommandLineString("team"))
    UpdateLocalPlayerAndReadyUp(GetCommandLineString("name"), team == 0 and "allies" or "axis", team)
end
