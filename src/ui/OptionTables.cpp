#include "ui/OptionTables.h"

namespace Options
{
namespace
{
constexpr int on = 2900, off = 2901, ultra = 2902, high = 2903, medium = 2904, low = 2905, custom = 2937;

constexpr Item OnOff[] = {{"ON", on, 1}, {"OFF", off, 0}};
constexpr Item OnOffWithLevel2[] = {{"ON", on, 1, 2}, {"OFF", off, 0}};
constexpr Item HighLow[] = {{"HIGH", high, 1}, {"LOW", low, 0}};
constexpr Item HighLowWithLevel1[] = {{"HIGH", high, 1, 1}, {"LOW", low, 0}};

constexpr Item SoundQualities[] = {
    {"ULTRA", ultra, 4}, {"HIGH", high, 3}, {"MEDIUM", medium, 2}, {"LOW", low, 1}, {"CUSTOM", custom, 0}};
constexpr Item Frequencies[] = {{"44100", 2913, 44100}, {"22050", 2914, 22050}};
constexpr Item Voices[] = {{"128", 2915, 128}, {"64", 2918, 64}, {"32", 2920, 32}};
constexpr Item Speakers[] = {{"STEREO", 2922, 7},       {"HEADPHONES", 2923, 6},   {"5_1_DISCRETE", 2926, 3},
                             {"6_1_DISCRETE", 2927, 2}, {"7_1_DISCRETE", 2928, 1}, {"8_1_DISCRETE", 2929, 0}};
constexpr Item Reverbs[] = {{"0", 2933, 0}, {"2", 2932, 2}};

constexpr Item Shaders[] = {{"ULTRA", ultra, 2, 4}, {"HIGH", high, 1, 2}, {"LOW", low, 0}};
constexpr Item ShadowItems[] = {
    {"HIGH", high, 3, 3}, {"MEDIUM", medium, 2, 2}, {"LOW", low, 1, 2}, {"OFF", off, 0}};
constexpr Item ReflectionItems[] = {{"FULL", high, 1, 2}, {"LOW", low, 0}};
constexpr Item PhysicsItems[] = {{"HIGH", high, 3}, {"MEDIUM", medium, 2}, {"LOW", low, 1}, {"OFF", off, 0}};
constexpr Item Textures[] = {
    {"ULTRA", ultra, 0, 0, 1}, {"HIGH", high, 1}, {"MED", medium, 2}, {"LOW", low, 3}};
constexpr Item Trees[] = {{"HIGH", high, 0, 2}, {"MED", medium, 1, 2}, {"LOW", low, 2}};
constexpr Item Terrains[] = {
    {"ULTRA", ultra, 0, 4}, {"HIGH", high, 1, 2}, {"MED", medium, 2, 2}, {"LOW", low, 3}};
constexpr Item Fidelities[] = {
    {"ULTRA", ultra, 3, 3}, {"HIGH", high, 2, 2}, {"MED", medium, 1, 2}, {"LOW", low, 0, 0, 0}};
constexpr Item Densities[] = {{"ULTRA", ultra, 3}, {"HIGH", high, 2}, {"MED", medium, 1}, {"LOW", low, 0}};
constexpr Item RainItems[] = {{"HIGH", high, 2}, {"LOW", low, 1}, {"OFF", off, 0}};

constexpr ListInfo Lists[] = {
    {SquadControl, "SquadControl", "drop_squad_control", "SQUAD_CONTROL_", OnOff},
    {StickySelection, "StickySelection", "drop_stickysel", "STICKY_SELECTION_", OnOff},
    {SquadEventCues, "SquadEventCues", "drop_squad_eventcues", "SQUAD_EVENT_CUES_", OnOff},
    {ShowPaths, "ShowPaths", "drop_show_paths", "SHOW_PATHS_", OnOff},
    {ShowSubtitles, "ShowSubtitles", "drop_show_subtitles", "SHOW_SUBTITLES_", OnOff},
    {PlayerColour, "PlayerColour", "drop_show_player_colour", "SHOW_PLAYERCOLOUR_", OnOff},
    {SoundQuality, nullptr, "drop_quality_setting", "SOUND_QUALITY_", SoundQualities},
    {SoundFrequency, "SoundFrequency", "drop_frequency", "PLAYBACK_", Frequencies},
    {SoundVoices, "SoundVoices", "drop_voices", "VOICE_", Voices},
    {SoundConfig, "SoundConfig", "drop_speaker_config", "SOUND_", Speakers},
    {Reverb, "envReverbChannels", "drop_enviromental_reverb", "ENVREVERB_CHAN_", Reverbs},
    {Resolution, nullptr, "drop_resolution", "", {}, true},
    {AntiAliasing, "AntiAliasing", "drop_antialiasing", "", {}, true},
    {ShaderQuality, "ShaderQuality", "drop_shader_quality", "SHADER_QUALITY_", Shaders, true},
    {ModelQuality, "ModelQuality", "drop_model_quality", "MODEL_QUALITY_", HighLow, true},
    {Shadows, "Shadows", "drop_shadows", "SHADOWS_", ShadowItems, true},
    {Reflections, "Reflections", "drop_reflections", "REFLECTIONS_", ReflectionItems, true},
    {PostProcessing, "PostProcessing", "drop_post_processing", "POST_PROCESSING_", OnOffWithLevel2, true},
    {ObjectScarring, "ObjectScarring", "drop_object_scarring", "OBJECT_SCARRING_", OnOffWithLevel2, true},
    {BuildingDetail, "ribbons", "drop_building_detail", "BUILDING_DETAIL_", HighLowWithLevel1, true},
    {Physics, "Physics", "drop_physics", "PHYSICS_", PhysicsItems, true},
    {TextureDetail, "TextureDetail", "drop_texture_detail", "TEXTURE_DETAIL_", Textures, true},
    {TreeDetail, "TreeDetail", "drop_tree_quality", "TREE_DETAIL_", Trees, true},
    {TerrainDetail, "TerrainDetail", "drop_terrain_detail", "TERRAIN_DETAIL_", Terrains, true},
    {EffectsFidelity, "EffectsFidelity", "drop_effects_fidelity", "EFFECTS_FIDELITY_", Fidelities, true},
    {EffectsDensity, "EffectsDensity", "drop_effects_density", "EFFECTS_DENSITY_", Densities, true},
    {RainDetail, "RainDetail", "drop_rain_detail", "RAIN_DETAIL_", RainItems, true},
};

constexpr SliderInfo Sliders[] = {
    {MasterVolume, "MasterVolume", "master_volume", 255}, {MusicVolume, "MusicVolume", "music_volume", 255},
    {SpeechVolume, "SpeechVolume", "speech_volume", 255}, {SfxVolume, "SfxVolume", "sfx_volume", 255},
    {MouseScroll, "MouseScroll", "mouse", 255},           {Brightness, "ScreenGamma", "brightness", 13},
    {ModelDetail, "ModelDetail", "model_detail", 511}};

/// Each value has its row, and they come in the same order.
template<size_t Count, class Row, class Value>
constexpr bool IsComplete(const Row (&rows)[Count], Value Row::*value, Value end)
{
    for (size_t i = 0; i < Count; ++i)
    {
        if (rows[i].*value != Value(i))
        {
            return false;
        }
    }
    return Count == size_t(end);
}
static_assert(IsComplete(Lists, &ListInfo::list, ListCount));
static_assert(IsComplete(Sliders, &SliderInfo::slider, SliderCount));
}

const ListInfo& GetInfo(List list)
{
    return Lists[list];
}

const SliderInfo& GetInfo(Slider slider)
{
    return Sliders[slider];
}
}
