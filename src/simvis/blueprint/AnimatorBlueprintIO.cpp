#include "simvis/blueprint/AnimatorBlueprintIO.h"

#include <algorithm>
#include <unordered_map>

#include "kits/core/DataFile.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "kits/vault/Services.h"
#include "physics/blueprints/BluePrintIO.h"
#include "physics/blueprints/BluePrintResource.h"
#include "renderanim/model/ModelFiles.h"
#include "simvis/blueprint/AnimatorBlueprint.h"

namespace
{
constexpr const char* ModelTable = "model";
constexpr const char* AttributeTable = "simvis_attributes";

std::unordered_map<std::string, KeyValueContainer>& GetDefaultsByFile()
{
    static std::unordered_map<std::string, KeyValueContainer> defaults;
    return defaults;
}

std::string GetAbpPath(std::string name)
{
    fs::SetAlias(name, "Data");
    fs::SetExtension(name, "ABP");
    fs::Canonicalize(name);
    return name;
}

/// The files that are being read, outermost first: a blueprint may not be a part of itself.
std::vector<std::string> openAbpFiles;

struct OpenAbpFile
{
    explicit OpenAbpFile(const std::string& path) { openAbpFiles.push_back(path); }
    ~OpenAbpFile() { openAbpFiles.pop_back(); }
};

/// True when there is such a model, or one that stands in for it.
bool LoadModel(AnimatorBlueprint& blueprint, std::string name)
{
    fs::SetAlias(name, "data");
    fs::Canonicalize(name);
    Inv::ResourceRef model;
    const bool isLoaded = ra::FetchRenderModel(name.c_str(), model);
    fs::SetExtension(name, Phy::BluePrintIO::Extension);
    const bool hasPhysics = !Plat::Options::Exist("nophysics") && FilePath::GetFileType(name) == FilePlain;
    blueprint.AddModel(model, hasPhysics ? Inv::Warehouse::GetResource(name.c_str(), Phy::BluePrintTypeInfo())
                                         : Inv::ResourceRef());
    return isLoaded;
}

bool LoadNestedBlueprint(AnimatorBlueprint& blueprint, const std::string& name)
{
    const std::string path = GetAbpPath(name);
    if (std::ranges::count(openAbpFiles, path) > 0)
    {
        dbTimeStampedTracefAux("The .abp file [%s] is a part of itself.", path);
        return false;
    }
    blueprint.AddAnimatorBlueprint(FetchAnimatorBlueprint(path.c_str()));
    return true;
}

/// True when a model came of it.
bool LoadModelBlueprints(const std::string& name, LuaConfig& state, AnimatorBlueprint& blueprint)
{
    if (!state.TableExists(ModelTable))
    {
        return false;
    }
    const std::string folder = name.substr(0, name.find_last_of("\\/") + 1);
    bool hasModel = false;
    state.PushTable(ModelTable);
    for (auto entry = state.IterateBegin(); entry != state.IterateEnd(); ++entry)
    {
        std::string text;
        if (entry.GetType() != LuaConfig::String || !entry.GetString(text))
        {
            dbTimeStampedTracefAux("Non-string found in \"%s\" table in .abp file [%s]", ModelTable, name);
            continue;
        }
        text = folder + text.substr(0, fs::MaxPath);
        hasModel |=
            fs::HasExtension(text, "abp") ? LoadNestedBlueprint(blueprint, text) : LoadModel(blueprint, text);
    }
    state.PopTable();
    return hasModel;
}

bool ParseAbp(const std::string& name, AnimatorBlueprint& blueprint)
{
    const std::string path = GetAbpPath(name);
    if (FilePath::GetFileType(path) == FilePlain)
    {
        const OpenAbpFile open(path);
        if (DataFile state(path); state.IsLoaded())
        {
            SimVisAttributes::Load(name, blueprint.GetAttributes(), state);
            const bool hasModel = LoadModelBlueprints(name, state, blueprint);
            state.TellUnread();
            return hasModel;
        }
        dbTimeStampedTracefAux("Failed to parse .abp file [%s].", path);
    }
    LuaConfig empty;
    SimVisAttributes::Load(name, blueprint.GetAttributes(), empty);
    return false;
}
}

std::unique_ptr<AnimatorBlueprint> AnimatorBlueprintIO::Create(const char* name)
{
    std::string path = name ? name : "";
    fs::Canonicalize(path);
    auto blueprint = std::make_unique<AnimatorBlueprint>();
    if (!Load(*blueprint, path))
    {
        return nullptr;
    }
    blueprint->SetName(path.c_str());
    return blueprint;
}

bool AnimatorBlueprintIO::Load(AnimatorBlueprint& blueprint, const std::string& name)
{
    AssertMainThread();
    blueprint.Clear();
    if (name.empty())
    {
        return false;
    }
    if (!ParseAbp(name, blueprint))
    {
        std::string model = name;
        if (fs::HasExtension(model, "abp"))
        {
            fs::SetExtension(model, "");
        }
        LoadModel(blueprint, model);
    }
    return true;
}

void AnimatorBlueprintIO::Preload(const char* name)
{
    LoadScheduler::AddFileToSharedBatch(GetAbpPath(name));
}

void SimVisAttributes::Load(std::string path, KeyValueContainer& attributes, LuaConfig& state)
{
    if (!fs::HasAlias(path))
    {
        fs::SetAlias(path, "data");
    }
    fs::Canonicalize(path);
    if (const KeyValueContainer* defaults = GetFolderDefaults(path))
    {
        attributes.CopyFrom(*defaults);
    }
    KeyValueContainerIO::Load(attributes, state, AttributeTable);
}

const KeyValueContainer* SimVisAttributes::GetFolderDefaults(const std::string& path)
{
    const size_t separator = path.rfind('\\');
    if (separator == std::string::npos)
    {
        return nullptr;
    }
    const std::string folder = path.substr(0, separator), file = folder + "\\defaultsimvisattributes.lua";
    const auto [entry, isNew] = GetDefaultsByFile().try_emplace(file);
    KeyValueContainer& defaults = entry->second;
    if (!isNew)
    {
        return &defaults;
    }
    if (const KeyValueContainer* inherited = GetFolderDefaults(folder))
    {
        defaults.CopyFrom(*inherited);
    }
    if (const std::unique_ptr<ByteStream> stream = FilePath::OpenStream(file, StreamRead))
    {
        KeyValueContainerIO::Load(defaults, *stream, AttributeTable);
    }
    return &defaults;
}

void SimVisAttributes::ForgetFolderDefaults()
{
    GetDefaultsByFile().clear();
}
