#include "renderanim/texture/TextureConfig.h"

#include "kits/calc/Text.h"
#include "kits/core/DataFile.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Assert.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"

namespace
{
constexpr const char* FileName = "Data:TextureConfig.lua";

struct Directory
{
    std::string text;
    std::vector<uint32_t> values;
};

struct Config
{
    std::vector<std::vector<Directory>> details; // by "textureDetail"
    std::vector<int> directories;                // pushed
};

std::unique_ptr<Config>& Instance()
{
    static std::unique_ptr<Config> config;
    return config;
}

std::string Unify(std::string text)
{
    for (char& c : text)
    {
        c = c == '/' ? '\\' : ToLowerAscii(c);
    }
    return text;
}

/// Calls for the tables "1", "2", ... of the current table while they are entered.
template<class Visit> void ForEachTable(LuaConfig& lua, Visit visit)
{
    for (int i = 1; lua.TableExists(std::to_string(i)) && lua.PushTable(std::to_string(i)); ++i)
    {
        visit();
        lua.PopTable();
    }
}

Directory ReadDirectory(const LuaConfig& lua)
{
    Directory directory;
    lua.GetString("dir", directory.text);
    directory.text = Unify(directory.text);
    double value = 0;
    for (int i = 1; lua.GetNumber(std::to_string(i), value); ++i)
    {
        directory.values.push_back(value >= 0 && value < 1000 ? uint32_t(value) : 0);
    }
    return directory;
}

/// The list for the current detail; null when there is none.
const std::vector<Directory>* GetDirectories()
{
    const Config* config = Instance().get();
    if (!config || config->details.empty())
    {
        return nullptr;
    }
    const int detail = int(SystemConfig::GetSetting("textureDetail"));
    return &config->details[std::min(size_t(std::max(detail, 0)), config->details.size() - 1)];
}
}

bool TextureConfig::Startup()
{
    AssertMainThread();
    auto config = std::make_unique<Config>();
    DataFile lua(FileName);
    if (lua.IsLoaded() && lua.TableExists("configurations") && lua.PushTable("configurations"))
    {
        ForEachTable(lua, [&] {
            std::vector<Directory>& list = config->details.emplace_back();
            ForEachTable(lua, [&] { list.push_back(ReadDirectory(lua)); });
        });
        lua.PopTable();
        lua.TellUnread();
    }
    Instance() = std::move(config);
    return true;
}

void TextureConfig::Release()
{
    Instance().reset();
}

void TextureConfig::Shutdown()
{
    Release();
}

int TextureConfig::FindDirectory(const char* name)
{
    const std::vector<Directory>* directories = GetDirectories();
    const std::string text = Unify(name ? name : "");
    for (size_t i = 0; directories && !text.empty() && i < directories->size(); ++i)
    {
        if (text.find((*directories)[i].text) != std::string::npos)
        {
            return int(i);
        }
    }
    return -1;
}

void TextureConfig::PushDirectory(int directory)
{
    AssertMainThread();
    if (Config* config = Instance().get())
    {
        config->directories.push_back(directory);
    }
}

void TextureConfig::PopDirectory()
{
    Config* config = Instance().get();
    if (config && !config->directories.empty())
    {
        config->directories.pop_back();
    }
}

uint32_t TextureConfig::GetValue(const char* nameOrNull, uint32_t column)
{
    const std::vector<Directory>* list = GetDirectories();
    const std::vector<int>* pushed = Instance() ? &Instance()->directories : nullptr;
    const int index = nameOrNull                   ? FindDirectory(nameOrNull)
                      : pushed && !pushed->empty() ? pushed->back()
                                                   : -1;
    if (!list || index < 0 || size_t(index) >= list->size() || column >= (*list)[size_t(index)].values.size())
    {
        return 0;
    }
    return (*list)[size_t(index)].values[column];
}
