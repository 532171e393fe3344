# Everything below src/ that decides what a frame of the simulation computes.
set(simulation_sources
    kits/calc/* kits/script/* kits/world/* kits/pack/* mods/* world/*
    terrain/ground/* terrain/mesh/* terrain/Terrain.* terrain/*Deformation* terrain/TerrainMeshBuilder.*
    terrain/TerrainIO.* terrain/cover/GroundParts.h match/lockstep/CommandCodec.*)
