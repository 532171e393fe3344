#include "frontend/menus/OptionTables.h"

namespace Options
{
namespace
{
constexpr int on = 2900, off = 2901, ultra = 2902, high = 2903, medium = 2904, low = 2905, custom = 2937;

std::vector<Item> OnOff(const std::string& name, int levelForOn = 0)
{
    return {{name + "_ON", on, 1, levelForOn}, {name + "_OFF", off, 0}};
}
}

const ListInfo& GetInfo(List list)
{
    static const ListInfo lists[ListCount] = {
        {"SquadControl", "drop_squad_control", OnOff("SQUAD_CONTROL")},
        {"StickySelection", "drop_stickysel", OnOff("STICKY_SELECTION")},
        {"SquadEventCues", "drop_squad_eventcues", OnOff("SQUAD_EVENT_CUES")},
        {"ShowPaths", "drop_show_paths", OnOff("SHOW_PATHS")},
        {"ShowSubtitles", "drop_show_subtitles", OnOff("SHOW_SUBTITLES")},
        {"PlayerColour", "drop_show_player_colour", OnOff("SHOW_PLAYERCOLOUR")},
        {nullptr,
         "drop_quality_setting",
         {{"SOUND_QUALITY_ULTRA", ultra, 4},
          {"SOUND_QUALITY_HIGH", high, 3},
          {"SOUND_QUALITY_MEDIUM", medium, 2},
          {"SOUND_QUALITY_LOW", low, 1},
          {"SOUND_QUALITY_CUSTOM", custom, 0}}},
        {"SoundFrequency",
         "drop_frequency",
         {{"PLAYBACK_44100", 2913, 44100}, {"PLAYBACK_22050", 2914, 22050}}},
        {"SoundVoices",
         "drop_voices",
         {{"VOICE_128", 2915, 128}, {"VOICE_64", 2918, 64}, {"VOICE_32", 2920, 32}}},
        {"SoundConfig",
         "drop_speaker_config",
         {{"SOUND_STEREO", 2922, 7},
          {"SOUND_HEADPHONES", 2923, 6},
          {"SOUND_5_1_DISCRETE", 2926, 3},
          {"SOUND_6_1_DISCRETE", 2927, 2},
          {"SOUND_7_1_DISCRETE", 2928, 1},
          {"SOUND_8_1_DISCRETE", 2929, 0}}},
        {"envReverbChannels",
         "drop_enviromental_reverb",
         {{"ENVREVERB_CHAN_0", 2933, 0}, {"ENVREVERB_CHAN_2", 2932, 2}}},
        {nullptr, "drop_resolution", {}},
        {"AntiAliasing", "drop_antialiasing", {}},
        {"ShaderQuality",
         "drop_shader_quality",
         {{"SHADER_QUALITY_ULTRA", ultra, 2, 4},
          {"SHADER_QUALITY_HIGH", high, 1, 2},
          {"SHADER_QUALITY_LOW", low, 0}}},
        {"ModelQuality",
         "drop_model_quality",
         {{"MODEL_QUALITY_HIGH", high, 1}, {"MODEL_QUALITY_LOW", low, 0}}},
        {"Shadows",
         "drop_shadows",
         {{"SHADOWS_HIGH", high, 3, 3},
          {"SHADOWS_MEDIUM", medium, 2, 2},
          {"SHADOWS_LOW", low, 1, 2},
          {"SHADOWS_OFF", off, 0}}},
        {"Reflections", "drop_reflections", {{"REFLECTIONS_FULL", high, 1, 2}, {"REFLECTIONS_LOW", low, 0}}},
        {"PostProcessing", "drop_post_processing", OnOff("POST_PROCESSING", 2)},
        {"ObjectScarring", "drop_object_scarring", OnOff("OBJECT_SCARRING", 2)},
        {"ribbons",
         "drop_building_detail",
         {{"BUILDING_DETAIL_HIGH", high, 1, 1}, {"BUILDING_DETAIL_LOW", low, 0}}},
        {"Physics",
         "drop_physics",
         {{"PHYSICS_HIGH", high, 3},
          {"PHYSICS_MEDIUM", medium, 2},
          {"PHYSICS_LOW", low, 1},
          {"PHYSICS_OFF", off, 0}}},
        {"TextureDetail",
         "drop_texture_detail",
         {{"TEXTURE_DETAIL_ULTRA", ultra, 0, 0, 1},
          {"TEXTURE_DETAIL_HIGH", high, 1},
          {"TEXTURE_DETAIL_MED", medium, 2},
          {"TEXTURE_DETAIL_LOW", low, 3}}},
        {"TreeDetail",
         "drop_tree_quality",
         {{"TREE_DETAIL_HIGH", high, 0, 2}, {"TREE_DETAIL_MED", medium, 1, 2}, {"TREE_DETAIL_LOW", low, 2}}},
        {"TerrainDetail",
         "drop_terrain_detail",
         {{"TERRAIN_DETAIL_ULTRA", ultra, 0, 4},
          {"TERRAIN_DETAIL_HIGH", high, 1, 2},
          {"TERRAIN_DETAIL_MED", medium, 2, 2},
          {"TERRAIN_DETAIL_LOW", low, 3}}},
        {"EffectsFidelity",
         "drop_effects_fidelity",
         {{"EFFECTS_FIDELITY_ULTRA", ultra, 3, 3},
          {"EFFECTS_FIDELITY_HIGH", high, 2, 2},
          {"EFFECTS_FIDELITY_MED", medium, 1, 2},
          {"EFFECTS_FIDELITY_LOW", low, 0, 0, 0}}},
        {"EffectsDensity",
         "drop_effects_density",
         {{"EFFECTS_DENSITY_ULTRA", ultra, 3},
          {"EFFECTS_DENSITY_HIGH", high, 2},
          {"EFFECTS_DENSITY_MED", medium, 1},
          {"EFFECTS_DENSITY_LOW", low, 0}}},
        {"RainDetail",
         "drop_rain_detail",
         {{"RAIN_DETAIL_HIGH", high, 2}, {"RAIN_DETAIL_LOW", low, 1}, {"RAIN_DETAIL_OFF", off, 0}}},
    };
    return lists[list];
}

const SliderInfo& GetInfo(Slider slider)
{
    static constexpr SliderInfo sliders[SliderCount] = {
        {"MasterVolume", "master_volume", 255}, {"MusicVolume", "music_volume", 255},
        {"SpeechVolume", "speech_volume", 255}, {"SfxVolume", "sfx_volume", 255},
        {"MouseScroll", "mouse", 255},          {"ScreenGamma", "brightness", 13},
        {"ModelDetail", "model_detail", 511}};
    return sliders[slider];
}
}
