#pragma once

#include <string>
#include <vector>

#include "fx/data/FXBase.h"

class FXTypeSource;
class FXVariant;
class LuaConfig;

/// Reads effect data from Lua tables, as people write it:
///
///     effect = {
///         class = "FXRingType",
///         Duration = 2, Billboard = true, Lighting = "None",
///         Radius = {{0, 0.5}, {0.2, 1.5}, {1, 2}, mode = "smooth"},   -- keys: time and value
///         Offset = {0, 1, 0}, Colour = 0x80FFFFFF,                    -- curves that don't change
///         Shader = {name = "fxshader_alpha", tex0 = "puff"},          -- what it owns
///         SpawnFx = "sparks",                                         -- another effect
///     }
///
/// Everything throws LuaRead::Exception for a text that makes no sense, a misspelt name included.
class FXPropertyReader
{
public:
    FXPropertyReader(LuaConfig& text, FXTypeSource& types) : mText(text), mTypes(types) {}

    /// The table of that name within the current one. defaultClass: for a table that names none; may be null.
    FXPtr<FXBase> ReadObject(const std::string& table, FXBase* parent, const char* defaultClass = nullptr);

    /// Nothing happens when the current table doesn't mention the property.
    void Read(FXProperty& property, FXBase& owner);

private:
    class TableScope;

    void ReadNode(FXProperty& property, FXBase& owner);
    FXVariant ReadValue(const FXProperty& property);
    int ReadChoice(const std::string& name, const std::vector<const char*>& choices);
    template<class Value> Value Get(const std::string& name);
    template<class Value> FXVariant ReadCurve(const std::string& name);
    void RefuseUnknownNames(const FXBase& object);
    [[noreturn]] void Fail(const std::string& name, const std::string& reason) const;

    LuaConfig& mText;
    FXTypeSource& mTypes;
    std::vector<std::string> mTables; // that have been entered
};
