#include "kits/vault/Mounts.h"

#include "kits/vault/Path.h"

namespace Mounts
{
namespace
{
struct Table
{
    std::mutex mutex;
    std::shared_ptr<const List> mounts = std::make_shared<List>();
};

Table& Get()
{
    static Table& table = *new Table; // files are still opened while the program ends
    return table;
}

std::string Key(std::string_view alias)
{
    std::string key(alias);
    if (!key.empty() && key.back() == ':')
    {
        key.pop_back();
    }
    fs::Canonicalize(key);
    return key;
}

bool RemoveFrom(List& mounts, const std::string& alias, std::string_view name)
{
    return std::erase_if(mounts,
                         [&](const Mount& mount) { return mount.alias == alias && mount.name == name; }) > 0;
}
}

bool Add(std::string_view alias, std::string_view name, int priority, std::unique_ptr<FilePathSource> source)
{
    std::string key = Key(alias);
    if (key.empty() || !source)
    {
        return false;
    }

    std::lock_guard lock(Get().mutex);
    auto mounts = std::make_shared<List>(*Get().mounts);
    RemoveFrom(*mounts, key, name);
    auto place = std::find_if(mounts->begin(), mounts->end(),
                              [&](const Mount& mount) { return mount.priority <= priority; });
    mounts->insert(place, {key, std::string(name), priority, std::move(source)});
    Get().mounts = std::move(mounts);
    return true;
}

bool Remove(std::string_view alias, std::string_view name)
{
    std::lock_guard lock(Get().mutex);
    auto mounts = std::make_shared<List>(*Get().mounts);
    if (!RemoveFrom(*mounts, Key(alias), name))
    {
        return false;
    }
    Get().mounts = std::move(mounts);
    return true;
}

std::shared_ptr<const List> GetAll()
{
    std::lock_guard lock(Get().mutex);
    return Get().mounts;
}

List Find(std::string_view alias)
{
    List found;
    std::string key = Key(alias);
    std::shared_ptr<const List> all = GetAll();
    for (const Mount& mount : *all)
    {
        if (mount.alias == key)
        {
            found.push_back(mount);
        }
    }
    return found;
}

bool Split(std::string_view path, std::string_view& alias, std::string_view& rest)
{
    if (!fs::HasAlias(path))
    {
        return false;
    }
    size_t colon = path.find(':');
    alias = path.substr(0, colon);
    rest = path.substr(colon + 1);
    return true;
}
}
