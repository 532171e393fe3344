#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "kits/pack/ModInterface.h"

class PropertyBagGroup;
struct RaceBag;

/// What a mod says of itself in its module file. The form is described at ModInterface.
struct ModuleFile
{
    struct Race
    {
        std::string name, blueprint;
        const RaceBag* bag = nullptr; // null when the blueprint can't be used
    };

    struct Choice
    {
        LocString name;
        int32_t amount = 0; // what the choice stands for, its index when the file gives nothing
    };

    struct Option
    {
        uint32_t id = 0; // four characters, the first in the highest byte
        LocString name;
        std::vector<Choice> choices;
        int32_t defaultChoice = 0;
    };

    struct WinCondition
    {
        std::string name;
        LocString text;
        uint32_t id = 0;
    };

    ModDescription description;
    std::vector<std::string> aliases;
    std::vector<Race> races;
    std::vector<Option> options;
    std::vector<WinCondition> winConditions;
    std::vector<ScenarioPackEntry> scenarioPacks;
    uint32_t checksum = 0; // of this file and of all property groups

    /// Reads "Data:Mods\<name>.module"; the property groups must be loaded. False, with a warning, when the
    /// file is missing or broken.
    bool Read(const std::string& name);

    /// The mod's name or an alias, in any letter case.
    bool AnswersTo(std::string_view name) const;
};
