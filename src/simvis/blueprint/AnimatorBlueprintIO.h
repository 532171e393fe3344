#pragma once

#include <memory>
#include <string>

class AnimatorBlueprint;
class KeyValueContainer;
class LuaConfig;

/// The file of an animator blueprint is Lua text with the extension ".abp":
///
///   model = { "tank", "parts/skirts", "crew.abp" }    -- models and other blueprints, from this folder on
///   simvis_attributes = { vehicle_physics = 1 }
///
/// Without a file, or without a model in it, the blueprint has the model of its own name. Main thread.
namespace AnimatorBlueprintIO
{
/// Not merged yet. Null for an empty name.
std::unique_ptr<AnimatorBlueprint> Create(const char* name);
bool Load(AnimatorBlueprint& blueprint, const std::string& name);

/// The file will be read soon.
void Preload(const char* name);
}

/// Attributes are inherited: "defaultsimvisattributes.lua" in a folder holds a table "simvis_attributes" for
/// all blueprints in and below that folder, and the nearest value counts.
namespace SimVisAttributes
{
/// Replaces the attributes by those of the folders above the file, and then those in the Lua state.
void Load(std::string path, KeyValueContainer& attributes, LuaConfig& state);

/// For the canonical path of a file; null when it lies in no folder. Each folder is read once.
const KeyValueContainer* GetFolderDefaults(const std::string& path);

/// When other data is mounted.
void ForgetFolderDefaults();
}
