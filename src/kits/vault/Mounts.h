#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/vault/FilePath.h"

/// One source below an alias.
struct Mount
{
    std::string alias; // lower case, without ':'
    std::string name;
    int priority;
    std::shared_ptr<FilePathSource> source;
};

/// The table behind FilePath: which sources stand below which alias. What it gives out stays usable while
/// another thread changes it.
namespace Mounts
{
using List = std::vector<Mount>;

bool Add(std::string_view alias, std::string_view name, int priority, std::unique_ptr<FilePathSource> source);
bool Remove(std::string_view alias, std::string_view name);

/// All mounts in the order in which they are asked.
std::shared_ptr<const List> GetAll();

/// Those of one alias, in the same order.
List Find(std::string_view alias);

/// Splits "alias:rest". False without alias.
bool Split(std::string_view path, std::string_view& alias, std::string_view& rest);
}
