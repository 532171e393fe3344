-- Joins the match of demo_host.lua on the same network, or with "-host 10.0.0.1:6112" the one at that address:
--     halvorn -Init demo_join.lua -team 1 -dev -exec demo_start.lua

function SCRIPT_Before()
    if IsCommandLineOptionSet("host") then
        SetGameJoinIP(GetCommandLineString("host"))
    else
        SetGameJoin("demo", 60)
    end
    return true
end

function SCRIPT_Connect()
    local team = tonumber(GetCommandLineString("team"))
    UpdateLocalPlayerAndReadyUp("", team == 0 and "allies" or "axis", team)
end
