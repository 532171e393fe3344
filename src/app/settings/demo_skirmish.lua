-- A skirmish without menus: halvorn -Init demo_skirmish.lua -exec demo_start.lua -gameendexec demo_end.lua
-- The first player is the one of this machine.

function SCRIPT_Before()
    SetGameSkirmishMP("2p_demo")
    AddWinCondition("victory_points")
    return true
end

function SCRIPT_Connect()
    SetPlayerName(0, "A")
    SetPlayerRace(0, "allies")
    SetPlayerReady(0)
    SetPlayerToAI(1)
    SetPlayerName(1, "B")
    SetPlayerRace(1, "axis")
    SetPlayerReady(1)
end
