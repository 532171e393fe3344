-- Four machines, two sides, no menus. This one hosts; the others start with demo_join.lua:
--     halvorn -Init demo_host.lua -dev -exec demo_start.lua

function SCRIPT_Before()
    SetGameHost("4p_demo", "demo")
    return true
end

-- Again and again until the match begins.
function SCRIPT_Connect()
    UpdateLocalPlayerAndReadyUp("", "allies", 0)
    if GetClientCount() == 3 and AllPlayersReady() then
        StartMultiplayer()
    end
end
