-- The largest match of the demo: four against four on the whole valley. armies.vesk fills it.

function SCRIPT_Before()
    SetGameSkirmishMP("8p_battle")
    SetRandomSeed(1)
    SetTeamsByRace(true)
    return true
end

function SCRIPT_Connect()
    for player = 0, 7 do
        if player > 0 then
            SetPlayerToAI(player)
        end
        SetPlayerName(player, "Player " .. (player + 1))
        SetPlayerRace(player, player < 4 and "allies" or "axis")
        SetPlayerReady(player)
    end
end
