#pragma once

#include <string>
#include <vector>

#include "tools/makedata/modeller/Value.h"

/// One statement of a map's text: `hill { at = { 40, 10 }, radius = 30 }`.
struct MapWord
{
    std::string name, place; // place: "2p_mill.lua:12: hill"
    Modeller::Value fields;  // errors about them begin with the place
};

/// The Lua texts that say what maps are made of. Each lies beside the `.info` of its scenario.
namespace MapText
{
/// All maps, "Scenarios\MP\2p_demo", in alphabetical order.
std::vector<std::string> GetAll();

/// By its path, with either slash, or by its name alone. A file of the disk, "data/Scenarios/MP/2p_mill.lua",
/// stands for itself.
std::string Find(const std::string& given);

/// "2p_demo"
std::string GetName(const std::string& path);

/// Its statements in their order. Throws std::runtime_error with file and line when there is a word or a
/// field that doesn't exist, or a value of the wrong type.
std::vector<MapWord> Read(const std::string& path);
}
