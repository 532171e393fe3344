#include "kits/vault/Path.h"

#include "kits/host/Crt.h"

namespace fs
{
namespace
{
bool IsSeparator(char c)
{
    return c == '\\' || c == '/';
}

/// Length of "alias:", 0 without one.
size_t AliasLength(std::string_view path)
{
    size_t at = path.find_first_of(":\\/");
    return at != path.npos && path[at] == ':' ? at + 1 : 0;
}

/// Where the last component begins.
size_t NameStart(std::string_view path)
{
    size_t at = path.find_last_of("\\/");
    return at == path.npos ? AliasLength(path) : at + 1;
}

/// Where the extension begins, the end of the path without one. A name may begin with a dot.
size_t ExtensionStart(std::string_view path)
{
    size_t name = NameStart(path);
    size_t dot = path.rfind('.');
    bool found = dot != path.npos && dot > name && path.substr(name) != "..";
    return found ? dot : path.size();
}

std::string_view WithoutLeading(std::string_view text, bool (*drop)(char))
{
    while (!text.empty() && drop(text.front()))
    {
        text.remove_prefix(1);
    }
    return text;
}

void AppendExtension(std::string& path, std::string_view ext)
{
    if (ext.empty() || ext == ".")
    {
        return;
    }
    if (ext.front() != '.')
    {
        path += '.';
    }
    path += ext;
}

void AppendAlias(std::string& path, std::string_view alias)
{
    path += alias;
    if (!alias.empty() && alias.back() != ':')
    {
        path += ':';
    }
}

void AppendComponent(std::string& path, std::string_view next)
{
    if (path.empty())
    {
        path = next;
        return;
    }
    next = WithoutLeading(next, IsSeparator);
    if (!IsSeparator(path.back()) && path.back() != ':' && !next.empty())
    {
        path += '\\';
    }
    path += next;
}

bool Accept(std::string& target, std::string&& result)
{
    if (result.size() >= size_t(MaxPath))
    {
        return false;
    }
    target = std::move(result);
    return true;
}
}

bool SplitPath(std::string_view path, PathParts& out)
{
    if (path.empty())
    {
        return false;
    }
    size_t alias = AliasLength(path), name = NameStart(path), ext = ExtensionStart(path);
    out = {std::string(path.substr(0, alias)), std::string(path.substr(alias, name - alias)),
           std::string(path.substr(name, ext - name)), std::string(path.substr(ext))};
    return true;
}

bool MakePath(std::string& out, std::string_view alias, std::string_view folder, std::string_view name,
              std::string_view ext)
{
    std::string path;
    AppendAlias(path, alias);
    if (!folder.empty())
    {
        AppendComponent(path, folder);
    }
    if (!name.empty())
    {
        AppendComponent(path, name);
    }
    AppendExtension(path, ext);
    return Accept(out, std::move(path));
}

bool HasAlias(std::string_view path)
{
    return AliasLength(path) > 0;
}

bool SetAlias(std::string& path, std::string_view alias)
{
    std::string result;
    AppendAlias(result, alias);
    result += std::string_view(path).substr(AliasLength(path));
    return Accept(path, std::move(result));
}

bool SetExtension(std::string& path, std::string_view ext)
{
    std::string result = path.substr(0, ExtensionStart(path));
    AppendExtension(result, ext);
    return Accept(path, std::move(result));
}

bool HasExtension(std::string_view path, std::string_view ext)
{
    auto isDot = [](char c) { return c == '.'; };
    std::string_view own = WithoutLeading(path.substr(ExtensionStart(path)), isDot);
    ext = WithoutLeading(ext, isDot);
    return Crt::StrICmp(own, ext) == 0;
}

bool SetFileName(std::string& path, std::string_view name)
{
    std::string result = path.substr(0, NameStart(path));
    result += name;
    return Accept(path, std::move(result));
}

bool AppendPath(std::string& folder, std::string_view path)
{
    std::string result = folder;
    AppendComponent(result, path);
    return Accept(folder, std::move(result));
}

bool MakeRelative(std::string& path, std::string_view folder)
{
    std::string own = path, base(folder);
    Normalize(own);
    Normalize(base);
    if (!base.empty() && base.back() == '\\')
    {
        base.pop_back();
    }
    if (Crt::StrICmp(std::string_view(own).substr(0, base.size()), base) != 0)
    {
        return false;
    }

    std::string_view rest = std::string_view(own).substr(base.size());
    bool complete = rest.empty() || rest.front() == '\\' || base.empty() || base.back() == ':';
    if (!complete)
    {
        return false;
    }
    return Accept(path, std::string(WithoutLeading(rest, IsSeparator)));
}

void Normalize(std::string& path)
{
    size_t alias = AliasLength(path);
    size_t length = alias;
    for (size_t i = alias; i < path.size(); ++i)
    {
        bool separator = IsSeparator(path[i]);
        bool superfluous = length > 0 && (path[length - 1] == '\\' || length == alias);
        if (separator && superfluous)
        {
            continue;
        }
        path[length++] = separator ? '\\' : path[i];
    }
    path.resize(length);
}

void Canonicalize(std::string& path)
{
    ResolveDots(path);
    Crt::StrLower(path);
}

void ResolveDots(std::string& path)
{
    Normalize(path);
    size_t alias = AliasLength(path);
    bool rooted = path.size() > alias && path[alias] == '\\';
    std::string_view rest = std::string_view(path).substr(alias + rooted);
    bool folder = !rest.empty() && rest.back() == '\\';

    std::vector<std::string_view> kept;
    while (!rest.empty())
    {
        size_t end = std::min(rest.find('\\'), rest.size());
        std::string_view part = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        if (part == "..")
        {
            if (!kept.empty() && kept.back() != "..")
            {
                kept.pop_back();
            }
            else if (!rooted)
            {
                kept.push_back(part);
            }
        }
        else if (part != "." && !part.empty())
        {
            kept.push_back(part);
        }
    }

    std::string result = path.substr(0, alias + rooted);
    for (size_t i = 0; i < kept.size(); ++i)
    {
        if (i > 0)
        {
            result += '\\';
        }
        result += kept[i];
    }
    if (folder && !kept.empty())
    {
        result += '\\';
    }
    path = std::move(result);
}

bool MatchesPattern(std::string_view name, std::string_view pattern)
{
    // The last '*' may take more whenever the rest doesn't fit.
    size_t n = 0, p = 0, star = pattern.npos, resume = 0;
    while (n < name.size())
    {
        if (p < pattern.size() && pattern[p] == '*')
        {
            star = p++;
            resume = n;
        }
        else if (p < pattern.size() &&
                 (pattern[p] == '?' || Crt::ToLower(pattern[p]) == Crt::ToLower(name[n])))
        {
            ++p;
            ++n;
        }
        else if (star != pattern.npos)
        {
            p = star + 1;
            n = ++resume;
        }
        else
        {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*')
    {
        ++p;
    }
    return p == pattern.size();
}

void BracketConvert(std::string&) {}
}
