#include <charconv>
#include <lua.hpp>
#include <sstream>

#include "kits/calc/NearestName.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "tools/makedata/Check.h"

namespace
{
std::string ReadText(const std::string& path)
{
    const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
    std::string text(stream ? size_t(stream->GetLength()) : 0, ' ');
    text.resize(stream ? stream->Read(text.data(), text.size()) : 0);
    constexpr std::string_view mark = "\xEF\xBB\xBF"; // of some editors; the game passes over it
    return text.starts_with(mark) ? text.substr(mark.size()) : text;
}

bool IsRemark(const std::string& script, size_t at)
{
    const size_t line = script.rfind('\n', at) + 1;
    return std::string_view(script).substr(line, at - line).find("--") != std::string_view::npos;
}

/// Calls for each text in quotes among the arguments of the function.
template<class Visit>
void ForEachName(const std::string& script, const std::string& function, const Visit& visit)
{
    const std::string call = function + "(";
    for (size_t at = script.find(call); at != std::string::npos; at = script.find(call, at + 1))
    {
        if (IsRemark(script, at))
        {
            continue;
        }
        const size_t begin = at + call.size();
        std::istringstream names(script.substr(begin, script.find(')', begin) - begin));
        for (std::string between, name; std::getline(names, between, '"') && std::getline(names, name, '"');)
        {
            visit(name);
        }
    }
}
}

void CheckSyntax(MissingList& missing)
{
    for (const char* ending : {"lua", "vesk", "events", "abp", "camp", "info", "options", "module", "scenref",
                               "bdf", "gdf", "bsc", "fnt"})
    {
        for (const std::string& path : FilePath::FindFiles(std::string("Data:*.") + ending, true, 2))
        {
            const std::string text = ReadText(path);
            LuaConfig config(path);
            lua_State* L = config.GetLuaState();
            if (luaL_loadbuffer(L, text.data(), text.size(), ("@" + path).c_str()) != 0)
            {
                missing.AddFault(lua_tostring(L, -1));
            }
        }
    }
}

void CheckScripts(MissingList& missing)
{
    for (const std::string& path : FilePath::FindFiles("Data:*.vesk", true, 2))
    {
        const std::string text = ReadText(path);
        ForEachName(text, "Mission_PlayCinematic", [&](const std::string& name) {
            missing.ExpectFile("Data:Scenarios/" + name + ".nis", path);
        });
        ForEachName(text, "import", [&](const std::string& name) {
            missing.ExpectFile(path.substr(0, path.find_last_of("/\\") + 1) + name, path);
        });
    }
}

void CheckTexts(MissingList& missing)
{
    for (const char* pattern : {"Data:*.lua", "Data:*.info", "Data:*.camp", "Data:*.options", "Data:*.vesk"})
    {
        for (const std::string& path : FilePath::FindFiles(pattern, true, 2))
        {
            const std::string text = ReadText(path);
            for (size_t at = text.find("\"$"); at != std::string::npos; at = text.find("\"$", at + 1))
            {
                const int id = std::atoi(text.c_str() + at + 2);
                if (id > 0 && !Localizer::HasString(id))
                {
                    missing.Add("text " + std::to_string(id), path);
                }
            }
        }
    }
}

void CheckTextNumbers(MissingList& missing)
{
    std::map<std::pair<std::string, int>, std::string> places; // by folder and number
    for (const std::string& path : FilePath::FindFiles("Data:Text/*.txt", true, 2))
    {
        std::istringstream lines(ReadText(path));
        int line = 0;
        for (std::string text; std::getline(lines, text);)
        {
            const std::string place = path + ":" + std::to_string(++line);
            const int id = std::atoi(text.c_str());
            const auto [first, isNew] =
                places.try_emplace({path.substr(0, path.find_last_of("/\\")), id}, place);
            if (id > 0 && !isNew)
            {
                missing.AddFault(place + ": the number " + std::to_string(id) + " belongs to the text of " +
                                 first->second + "; 9000 to 9999 are free for yours");
            }
        }
    }
}
