#include "tools/makedata/Commands.h"

std::span<const Command> GetCommands()
{
    static constexpr Command commands[] = {
        {"pictures", "icons, flags, pointers, backgrounds", MakePictures},
        {"grounds", "textures of ground and water, with gloss and bumps", MakeGrounds},
        {"splats", "what is painted onto the ground: road, patches, scorch marks, tracks", MakeSplats},
        {"cover", "textures of grass, shells and decals", MakeCoverPictures},
        {"scars", "soot, holes and chipped paint on what was hit", MakeScars},
        {"sounds", "weapons, engines, things that are hit, signals", MakeSounds, "sounds"},
        {"ambience", "NAME...: what is heard of a place: wind, rain, birds", MakeAmbience, "ambience_"},
        {"music", "NAME...: pieces of music", MakeMusic, "music_"},
        {"movies", "the films: start-up, behind the menus, credits", MakeMovies},
        {"effectpictures", "textures of smoke, fire and light", MakeEffectPictures},
        {"effects", "NAME...: effect files from their texts in Art/FX", MakeEffects, "fx_"},
        {"maps", "NAME...: scenarios and their pictures, from the texts beside their .info", MakeMaps,
         "map_"},
        {"map", "NAME: draws a map from above, with its slopes, ways and places, into Sheets", DrawMap},
        {"actions", "NAME...: what objects do, from the texts in Art/actions", MakeActions, "actions_"},
        {"cinematics", "NAME...: cinematics, from the texts in Art/Cinematics", MakeCinematics, "cinematic_"},
        {"models", "RECIPE...: meshes, textures and animations from Art/Recipes", MakeModels, "model_"},
        {"physics", "RECIPE...: bodies, joints and rigs from Art/Physics", MakePhysics, "physics"},
        {"sheet", "RECIPE [MERGED...]: draws the model's views and animations into Sheets", DrawSheet},
        {"pack", "NAME TITLE: the folder Packs/NAME as a scenario pack", MakePack},
        {"tidy", "removes what the build has made of texts that are gone", TidyData},
        {"check", "writes nothing; names what is referred to and missing", CheckData},
    };
    return commands;
}
