# What decides the course of a match. A file belongs here when two machines that differ in it would compute different
# frames from the same orders. So who may order, who is removed and who takes over count, but neither the HUD nor the
# computer players: their orders reach all machines alike.
set(simulation_sources
    kits/calc/* kits/script/* kits/world/* kits/pack/* world/*
    mods/halvorn/Cinematics.* mods/halvorn/MatchPlayer.* mods/halvorn/ScriptLibraries.* mods/halvorn/Simulation.*
    mods/halvorn/StartingForces.* mods/halvorn/VictoryRules.*
    match/lockstep/CommandCodec.* match/setup/GameInfoMod.*
    match/SimulationController.* match/DepartedStations.* match/GameObjPlayers.* match/GameObjSteps.*
    terrain/ground/* terrain/Terrain.* terrain/*Deformation* terrain/TerrainIO.* terrain/cover/GroundParts.h)
