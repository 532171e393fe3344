#include "kits/script/LuaRead.h"

#include "kits/fault/Format.h"
#include "kits/script/LuaConfig.h"

void LuaRead::ThrowMissingTable(std::string_view name)
{
    throw Exception(Fault::Format("missing table '%s'", name));
}

void LuaRead::ThrowMissingVariable(std::string_view name)
{
    throw Exception(Fault::Format("missing variable '%s'", name));
}

std::string LuaRead::GetString(const LuaConfig& config, std::string_view name)
{
    std::string text;
    if (!config.GetString(name, text))
    {
        ThrowMissingVariable(name);
    }
    return text;
}

std::u16string LuaRead::GetWString(const LuaConfig& config, std::string_view name)
{
    std::u16string text;
    if (!LCGetWString(config, name, text))
    {
        ThrowMissingVariable(name);
    }
    return text;
}

namespace
{
/// Calls read(key) for "1", "2", ... until it answers false; gives the number of answers that were true.
template<class Read> size_t ReadList(LuaConfig& config, std::string_view table, Read read)
{
    if (!config.TableExists(table) || !config.PushTable(table))
    {
        return 0;
    }
    size_t count = 0;
    while (read(std::to_string(count + 1)))
    {
        ++count;
    }
    config.PopTable();
    return count;
}
}

size_t LuaReadStringList(LuaConfig& config, std::string_view table, std::vector<std::string>& texts)
{
    return ReadList(config, table, [&](const std::string& key) {
        std::string text;
        const bool isText = config.GetString(key, text);
        if (isText)
        {
            texts.push_back(std::move(text));
        }
        return isText;
    });
}

size_t LuaReadFloatList(std::string_view table, LuaConfig& config, float* numbers, size_t count)
{
    return ReadList(config, table, [&, left = count](const std::string& key) mutable {
        double number = 0;
        if (left == 0 || !config.GetNumber(key, number))
        {
            return false;
        }
        --left;
        *numbers++ = float(number);
        return true;
    });
}
