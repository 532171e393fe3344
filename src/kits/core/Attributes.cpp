#include "kits/core/Attributes.h"

namespace
{
template<class Map> auto* Find(Map& map, std::string_view name)
{
    const auto found = map.find(name);
    return found == map.end() ? nullptr : &found->second;
}
}

bool KeyValueContainer::Check(std::string_view name) const
{
    return mNumbers.contains(name);
}

float KeyValueContainer::Retrieve(std::string_view name) const
{
    const float* value = Find(mNumbers, name);
    return value ? *value : 0;
}

bool KeyValueContainer::CheckString(std::string_view name) const
{
    return mTexts.contains(name);
}

const std::string& KeyValueContainer::RetrieveString(std::string_view name) const
{
    static const std::string& none = *new std::string;
    const std::string* value = Find(mTexts, name);
    return value ? *value : none;
}

void KeyValueContainer::Set(std::string_view name, float value)
{
    mNumbers.insert_or_assign(std::string(name), value);
}

void KeyValueContainer::Set(std::string_view name, std::string_view value)
{
    mTexts.insert_or_assign(std::string(name), std::string(value));
}

void KeyValueContainer::Clear()
{
    mNumbers.clear();
    mTexts.clear();
}

void KeyValueContainer::CopyFrom(const KeyValueContainer& other)
{
    *this = other;
}

bool KeyValueContainerIO::Load(KeyValueContainer& container, LuaConfig& state, const char* table)
{
    if (!state.TableExists(table) || !state.PushTable(table))
    {
        return false;
    }
    for (auto entry = state.IterateBegin(); entry != state.IterateEnd(); ++entry)
    {
        double number;
        bool truth;
        std::string text;
        if (entry.GetNumber(number))
        {
            container.Set(entry.GetName(), float(number));
        }
        else if (entry.GetBoolean(truth))
        {
            container.Set(entry.GetName(), truth ? 1.0f : 0.0f);
        }
        else if (entry.GetString(text))
        {
            container.Set(entry.GetName(), std::string_view(text));
        }
    }
    state.PopTable();
    return true;
}

bool KeyValueContainerIO::Load(KeyValueContainer& container, ByteStream& file, const char* table)
{
    LuaConfig state;
    return LuaConfigSave::LoadLua(state, file) && Load(container, state, table);
}
