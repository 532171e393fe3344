#pragma once

#include <cstddef>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

class LuaConfig;

/// Helpers of those who read data files.
namespace LuaRead
{
/// What a reader throws when a file lacks something that it needs; the code that started the load catches it.
struct Exception : std::runtime_error
{
    using std::runtime_error::runtime_error;
};

[[noreturn]] void ThrowMissingTable(std::string_view name);
[[noreturn]] void ThrowMissingVariable(std::string_view name);

// A text of the current table that must be there.
std::string GetString(const LuaConfig& config, std::string_view name);
std::u16string GetWString(const LuaConfig& config, std::string_view name);
}

/// Appends the texts at 1, 2, ... of a table up to the first key without one. The result is how many; 0 when
/// the name is no table.
size_t LuaReadStringList(LuaConfig& config, std::string_view table, std::vector<std::string>& texts);

/// The same for numbers, at most `count`.
size_t LuaReadFloatList(std::string_view table, LuaConfig& config, float* numbers, size_t count);
