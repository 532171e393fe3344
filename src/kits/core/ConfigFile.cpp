#include "kits/core/ConfigFile.h"

#include "kits/fault/Format.h"
#include "kits/fault/Utf.h"
#include "kits/host/Crt.h"
#include "kits/vault/FilePath.h"

#include <charconv>
#include <vector>

namespace
{
constexpr std::string_view Blanks = " \t\r";

std::string_view Trim(std::string_view text)
{
    const size_t first = text.find_first_not_of(Blanks);
    if (first == text.npos)
    {
        return {};
    }
    return text.substr(first, text.find_last_not_of(Blanks) - first + 1);
}

/// True for the head of a section.
bool ParseSection(std::string_view line, std::string_view& name)
{
    line = Trim(line);
    if (line.size() < 2 || line.front() != '[' || line.back() != ']')
    {
        return false;
    }
    name = Trim(line.substr(1, line.size() - 2));
    return true;
}

/// False for comments and lines without a key.
bool ParseKey(std::string_view line, std::string_view& key, std::string_view& value)
{
    line = Trim(line);
    const size_t equals = line.find('=');
    if (equals == line.npos || equals == 0 || line[0] == ';' || line[0] == '#')
    {
        return false;
    }
    key = Trim(line.substr(0, equals));
    value = Trim(line.substr(equals + 1));
    if (value.size() >= 2 && value.front() == '"' && value.back() == '"')
    {
        value = value.substr(1, value.size() - 2);
    }
    return true;
}

std::string MakeLine(std::string_view key, std::string_view value)
{
    std::string text(value);
    for (char& c : text)
    {
        if (c == '\n' || c == '\r' || c == '\0')
        {
            c = ' ';
        }
    }
    const bool quoted = Trim(text) != text || (!text.empty() && text.front() == '"');
    return Fault::Format(quoted ? "%s = \"%s\"" : "%s = %s", key, text);
}

bool ReadWhole(std::string_view path, std::string& text)
{
    const std::unique_ptr<ByteStream> file = FilePathHDRaw::UnaliasedFileOpen(path, StreamRead);
    if (!file)
    {
        return false;
    }
    text.resize(file->GetLength());
    return file->Read(text.data(), text.size()) == text.size();
}
}

struct ConfigFile::Data
{
    std::vector<std::string> lines;
    std::string path;
    std::string section;

    /// The line of the key in the chosen section, or the number of lines. `end` is where a new key belongs:
    /// behind the last line of the section that is not blank; 0 in a file without the section.
    size_t Find(std::string_view wanted, std::string_view& value, size_t& end) const
    {
        bool inside = section.empty();
        end = 0;
        for (size_t i = 0; i < lines.size(); ++i)
        {
            std::string_view name;
            if (ParseSection(lines[i], name))
            {
                inside = Crt::StrICmp(name, section) == 0;
            }
            else if (inside && ParseKey(lines[i], name, value) && Crt::StrICmp(name, wanted) == 0)
            {
                return i;
            }
            if (inside && !Trim(lines[i]).empty())
            {
                end = i + 1;
            }
        }
        return lines.size();
    }
};

ConfigFile::ConfigFile(const char*) : mData(std::make_unique<Data>()) {}

ConfigFile::~ConfigFile() = default;
ConfigFile::ConfigFile(ConfigFile&& other) noexcept = default;
ConfigFile& ConfigFile::operator=(ConfigFile&& other) noexcept = default;

bool ConfigFile::Load(std::string_view path)
{
    mData->path = path;
    mData->lines.clear();
    std::string text;
    if (!ReadWhole(path, text))
    {
        return false;
    }
    std::string_view rest = text;
    if (rest.starts_with("\xEF\xBB\xBF"))
    {
        rest.remove_prefix(3);
    }
    while (!rest.empty())
    {
        const size_t end = std::min(rest.find('\n'), rest.size());
        std::string_view line = rest.substr(0, end);
        if (line.ends_with('\r'))
        {
            line.remove_suffix(1);
        }
        mData->lines.emplace_back(line);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return true;
}

bool ConfigFile::Load(std::u16string_view path)
{
    return Load(Fault::ToNarrow(path));
}

bool ConfigFile::Save(const char16_t* path)
{
    const std::string target = path ? Fault::ToNarrow(path) : mData->path;
    const std::unique_ptr<ByteStream> file = FilePathHDRaw::UnaliasedFileOpen(target, StreamWrite);
    if (!file)
    {
        return false;
    }
    std::string text;
    for (const std::string& line : mData->lines)
    {
        text += line;
        text += '\n';
    }
    const bool written = file->Write(text.data(), text.size()) == text.size();
    return file->Close() && written;
}

void ConfigFile::SetSection(std::string_view name, char*, int)
{
    mData->section = Trim(name);
}

bool ConfigFile::GetString(std::string_view key, char* out, size_t size) const
{
    std::string value;
    if (!GetString(key, value))
    {
        return false;
    }
    Fault::FormatTo(out, size, "%s", value);
    return true;
}

bool ConfigFile::GetString(std::string_view key, std::string& out) const
{
    std::string_view value;
    size_t end;
    if (mData->Find(key, value, end) == mData->lines.size())
    {
        return false;
    }
    out = value;
    return true;
}

bool ConfigFile::GetInt(std::string_view key, int32_t& out) const
{
    std::string value;
    if (!GetString(key, value))
    {
        return false;
    }
    int32_t number;
    const char* last = value.data() + value.size();
    const auto [end, error] = std::from_chars(value.data(), last, number);
    if (error != std::errc() || end != last)
    {
        return false;
    }
    out = number;
    return true;
}

void ConfigFile::SetString(std::string_view key, std::string_view value)
{
    std::vector<std::string>& lines = mData->lines;
    std::string_view old;
    size_t end;
    const size_t found = mData->Find(key, old, end);
    if (found < lines.size())
    {
        lines[found] = MakeLine(key, value);
        return;
    }
    if (end == 0 && !mData->section.empty())
    {
        lines.push_back("[" + mData->section + "]");
        end = lines.size();
    }
    lines.insert(lines.begin() + ptrdiff_t(end), MakeLine(key, value));
}

void ConfigFile::SetInt(std::string_view key, int32_t value)
{
    SetString(key, std::to_string(value));
}
