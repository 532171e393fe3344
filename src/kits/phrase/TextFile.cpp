#include "kits/phrase/TextFile.h"

#include <algorithm>
#include <charconv>
#include <memory>

#include "kits/fault/Fault.h"
#include "kits/fault/Utf.h"
#include "kits/vault/FilePath.h"

namespace
{

std::u16string Unescape(std::string_view text)
{
    std::string out;
    out.reserve(text.size());
    for (size_t i = 0; i < text.size(); ++i)
    {
        const char next = text[i] == '\\' && i + 1 < text.size() ? text[i + 1] : 0;
        if (next == 'n' || next == 't' || next == '\\')
        {
            out += next == 'n' ? '\n' : next == 't' ? '\t' : '\\';
            ++i;
        }
        else
        {
            out += text[i];
        }
    }
    return Fault::ToWide(out);
}

}

void TextFile::Read(std::string_view content, std::string_view name)
{
    if (content.starts_with("\xEF\xBB\xBF"))
    {
        content.remove_prefix(3);
    }
    for (int number = 1; !content.empty(); ++number)
    {
        const size_t end = std::min(content.find('\n'), content.size());
        std::string_view line = content.substr(0, end);
        content.remove_prefix(std::min(end + 1, content.size()));
        if (line.ends_with('\r'))
        {
            line.remove_suffix(1);
        }
        if (line.empty() || line.front() == '#')
        {
            continue;
        }
        const size_t blank = std::min(line.find(' '), line.size());
        const std::string_view key = line.substr(0, blank);
        const std::string_view text = line.substr(std::min(blank + 1, line.size()));
        int id = 0;
        const auto [rest, error] = std::from_chars(key.data(), key.data() + key.size(), id);
        if (error == std::errc() && rest == key.data() + key.size() && id > 0)
        {
            texts[id] = Unescape(text);
        }
        else if (key == "date" || key == "time" || key == "decimal")
        {
            (key == "date" ? date : key == "time" ? time : decimal) = Unescape(text);
        }
        else
        {
            dbWarningfAux(dbChannel("LOC"), "%s(%d): a text needs a number in front of it", name, number);
        }
    }
}

bool TextFile::ReadFolder(std::string_view folder)
{
    bool hasFiles = false;
    for (const std::string& path : FilePath::FindFiles(Fault::Format("%s\\*.txt", folder), false, 2))
    {
        const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(path, StreamRead);
        if (!stream)
        {
            continue;
        }
        std::string content(stream->GetLength(), '\0');
        content.resize(stream->Read(content.data(), content.size()));
        Read(content, path);
        hasFiles = true;
    }
    return hasFiles;
}
