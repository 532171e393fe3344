#pragma once

#include <cstdint>
#include <span>

/// What the options offer: each list and slider with its setting and its widget. The options of a match show
/// some of them, in widgets of their own.
namespace Options
{
enum List : size_t
{
    SquadControl,
    StickySelection,
    SquadEventCues,
    ShowPaths,
    ShowSubtitles,
    PlayerColour,
    SoundQuality, // stands for the next two
    SoundFrequency,
    SoundVoices,
    SoundConfig,
    Reverb,
    Resolution, // its items' data are indices of DisplayModeChoice::List
    AntiAliasing,
    ShaderQuality,
    ModelQuality,
    Shadows,
    Reflections,
    PostProcessing,
    ObjectScarring,
    BuildingDetail,
    Physics,
    TextureDetail,
    TreeDetail,
    TerrainDetail,
    EffectsFidelity,
    EffectsDensity,
    RainDetail,
    ListCount
};

enum Slider : size_t
{
    MasterVolume,
    MusicVolume,
    SpeechVolume,
    SfxVolume,
    VolumeCount,
    MouseScroll = VolumeCount,
    Brightness,
    ModelDetail,
    SliderCount
};

struct Item
{
    const char* name; // behind the list's prefix
    int textId;
    uint32_t value;

    // The capability of the render device that it needs.
    int level = 0;
    int memoryClass = 2; // counts only in a small address space
};

struct ListInfo
{
    List list;
    const char* setting; // null: it has none of its own
    const char* widget;
    const char* prefix;          // of its items' names
    std::span<const Item> items; // the richest first; none where the device tells them
    bool isOnVideoPage = false;
};

struct SliderInfo
{
    Slider slider;
    const char* setting;
    const char* name; // behind "slider_bar_" and "slider_bttn_"
    float scale;      // the value at the right end
};

const ListInfo& GetInfo(List list);
const SliderInfo& GetInfo(Slider slider);
}
