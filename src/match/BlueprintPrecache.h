#pragma once

#include <string>
#include <vector>

class PropertyBagGroup;
struct GameInfo;

/// Models that a match will need sooner or later, loaded while the load screen is up.
///
/// "Data:Game\precache.lua" names them for all matches, "<scenario>_precache.lua" more for one:
///
///   forceprecache = { ebpfolders = { "ebps\\halvorn" }, abpfiles = { "art\\models\\flag" } }
///   army_forceprecache = { { name = "allies", ebpfolders = { ... }, abpfiles = { ... } } }
///   noprecache = { abpfolders = { "art\\models\\rare" } }
///
/// Blueprints in these folders are loaded only if a player of this match can get them.
namespace BlueprintPrecache
{
struct Army;

struct Request
{
    /// Adds what the file holds. False, with a trace, when it can't be read.
    bool Read(const std::string& path);

    std::vector<std::string> ebpFolders; // beginnings of names of entity blueprints
    std::vector<std::string> abpFiles;   // models
    std::vector<Army> armies;
    std::vector<std::string> noPrecacheAbpFolders; // beginnings of names of models
};

struct Army
{
    std::string name; // of a race
    Request request;
};

/// All models for the match, in the order of loading, each once. Everything is in lower case.
std::vector<std::string> ListModels(Request request, const GameInfo& info);

/// Loads a model into the cache. The match's visuals register it; without it nothing is loaded ahead.
using LoadModel = void (*)(const std::string& name);
void SetLoader(LoadModel load);

void Run(const GameInfo& info);
}
