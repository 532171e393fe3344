#pragma once

#include <string>
#include <vector>

#include "kits/tone/Tone.h"

/// Sounds that belong to a place, wind and water, and run as long as the mission does.
///
/// A file names them: "<scenario>_AmbientAudio.vesk" beside the scenario, else
/// "AmbientAudioDefaultPresets.vesk" in its folder or in one above, up to "scenarios".
///
///     AmbientAudio = { "ambient/wind" }
class AmbientAudio
{
public:
    enum Source
    {
        None,
        OfScenario,
        Default
    };

    ~AmbientAudio() { Clear(); }

    /// scenario: its path without extension. Ends what was there before.
    Source Load(const std::string& scenario);

    /// Those that don't play already.
    void Start();
    void Clear();

private:
    struct Preset
    {
        std::string name;
        tonekit::ContainerRef sound;
    };

    bool LoadFile(const std::string& path);

    std::vector<Preset> mPresets;
};
