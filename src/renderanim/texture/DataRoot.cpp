#include "renderanim/texture/DataRoot.h"

#include "kits/vault/Path.h"

namespace ra
{
namespace
{
std::string& Root()
{
    static std::string root = "Data:";
    return root;
}
}

void SetDataRoot(const char* root)
{
    Root() = root ? root : "";
}

const std::string& GetDataRoot()
{
    return Root();
}

std::string AddDataRoot(const char* path)
{
    return fs::HasAlias(path) ? path : Root() + path;
}

bool ResolveTexturePath(const char* path, std::string& out)
{
    out.clear();
    fs::PathParts parts;
    std::string full;
    if (!path || !*path || !fs::SplitPath(AddDataRoot(path), parts) ||
        !fs::MakePath(full, parts.drive, parts.directory, parts.name, ""))
    {
        return false;
    }
    fs::Canonicalize(full);
    out = full;
    return true;
}
}
