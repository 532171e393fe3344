#include "kits/host/Options.h"

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/host/File.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <iterator>
#include <map>
#include <string_view>
#include <vector>

namespace Plat::Options
{

namespace
{
/// By lower-case name.
std::map<std::string, std::string>& Values()
{
    static auto& values = *new std::map<std::string, std::string>;
    return values;
}

std::string Key(std::string_view name)
{
    std::string key(name);
    Crt::StrLower(key);
    return key;
}

std::string ReadAll(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

std::vector<std::string> SplitFile(std::string_view text)
{
    std::vector<std::string> words;
    std::string word;
    bool quoted = false, inWord = false;
    const auto endWord = [&] {
        if (inWord)
        {
            words.push_back(std::move(word));
        }
        word.clear();
        inWord = false;
    };

    for (size_t i = 0; i < text.size(); ++i)
    {
        const char c = text[i];
        if (c == '\n' || c == '\r') // also ends a quote that was never closed
        {
            endWord();
            quoted = false;
        }
        else if (c == '"')
        {
            quoted = !quoted;
            inWord = true;
        }
        else if (!quoted && c == '#')
        {
            i = std::min(text.find_first_of("\r\n", i), text.size()) - 1;
        }
        else if (!quoted && (c == ' ' || c == '\t'))
        {
            endWord();
        }
        else
        {
            word += c;
            inWord = true;
        }
    }
    endWord();
    return words;
}

std::vector<std::string> SplitCommandLine()
{
    const std::string text = ReadAll("/proc/self/cmdline");
    std::vector<std::string> words;
    for (size_t start = 0; start < text.size();)
    {
        const size_t end = std::min(text.find('\0', start), text.size());
        words.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    if (!words.empty())
    {
        words.erase(words.begin()); // the program itself
    }
    return words;
}

bool IsValue(std::string_view word)
{
    return word.empty() || word[0] != '-' || (word.size() > 1 && word[1] >= '0' && word[1] <= '9');
}

void Take(const std::vector<std::string>& words, std::span<const std::string_view> switches)
{
    for (size_t i = 0; i < words.size(); ++i)
    {
        std::string_view name = words[i];
        const bool dashed = name.starts_with('-');
        name.remove_prefix(std::min(name.find_first_not_of('-'), name.size()));
        if (name.empty())
        {
            continue;
        }

        if (const size_t equals = name.find('='); equals != name.npos)
        {
            Values()[Key(name.substr(0, equals))] = name.substr(equals + 1);
        }
        else if (dashed && i + 1 < words.size() && IsValue(words[i + 1]) &&
                 std::ranges::count(switches, Key(name), Key) == 0)
        {
            Values()[Key(name)] = words[++i];
        }
        else
        {
            Values()[Key(name)].clear();
        }
    }
}

const std::string* Find(const char* name)
{
    const auto found = Values().find(Key(name));
    return found == Values().end() ? nullptr : &found->second;
}
}

bool Setup(const char* file, std::span<const std::string_view> switches)
{
    File::EnterFilesRoot();
    Values().clear();
    if (file && *file)
    {
        Take(SplitFile(ReadAll(File::ResolvePath(std::string_view(file)))), switches);
    }
    Take(SplitCommandLine(), switches);
    return true;
}

void Shutdown()
{
    Values().clear();
}

bool Exist(const char* name)
{
    return Find(name) != nullptr;
}

bool Get(const char* name, std::string& out)
{
    const std::string* value = Find(name);
    if (value)
    {
        out = *value;
    }
    return value;
}

bool Get(const char* name, std::u16string& out)
{
    const std::string* value = Find(name);
    if (value)
    {
        out = Fault::ToWide(*value);
    }
    return value;
}

bool Get(const char* name, char* out, size_t size)
{
    const std::string* value = Find(name);
    if (value && size)
    {
        Fault::FormatTo(out, size, "%s", *value);
    }
    return value;
}

bool Get(const char* name, char16_t* out, size_t size)
{
    const std::string* value = Find(name);
    if (value && size)
    {
        Fault::ToWide(*value, out, size);
    }
    return value;
}

bool Get(const char* name, int& out)
{
    const std::string* value = Find(name);
    if (!value)
    {
        return false;
    }
    const char* end = value->data() + value->size();
    int number = 0;
    const auto result = std::from_chars(value->data(), end, number);
    if (result.ec != std::errc() || result.ptr != end)
    {
        return false;
    }
    out = number;
    return true;
}

std::string Get(const char* name)
{
    const std::string* value = Find(name);
    return value ? *value : std::string();
}

void Set(const char* name, const char* value)
{
    Values()[Key(name)] = value;
}

void Remove(const char* name)
{
    Values().erase(Key(name));
}

}
