#pragma once

#include <string>
#include <string_view>
#include <unordered_map>

/// What the text files of one language say.
struct TextFile
{
    std::unordered_map<int, std::u16string> texts;
    std::u16string date, time, decimal; // empty: not said

    /// Adds one file; its lines win over earlier ones. Lines that can't be understood are warnings 'LOC' with
    /// the name.
    void Read(std::string_view content, std::string_view name);

    /// Adds all files of a folder in the order of their names. False when there is none.
    bool ReadFolder(std::string_view folder);
};
