#include "tools/makedata/Check.h"

#include <cstdio>
#include <lua.hpp>
#include <sstream>

#include "dca/ActionDatabase.h"
#include "kits/calc/NearestName.h"
#include "kits/fault/Fault.h"
#include "kits/pack/ModInterface.h"
#include "kits/panel/NullRenderProxy.h"
#include "kits/panel/ScreenManager.h"
#include "kits/phrase/Localizer.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"
#include "kits/vault/FilePath.h"
#include "kits/vault/Path.h"
#include "match/campaign/CampaignDesc.h"
#include "mods/halvorn/Library.h"
#include "renderanim/image/Image.h"
#include "renderanim/texture/TextureBuilder.h"
#include "terrain/Terrain.h"
#include "terrain/cover/GrassManager.h"
#include "tools/makedata/Commands.h"
#include "tools/makedata/Models.h"
#include "ui/SubtitleTrack.h"
#include "world/WorldManager.h"

namespace
{
/// Files without which the program does not start.
void CheckNeededFiles(MissingList& missing)
{
    for (const char* path :
         {"Data:Font/dejavusans.ttf", "Data:Font/dejavusansmono.ttf", "Data:Font/UI.fnt",
          "Data:Art/UI/MissingUI.txq", "Data:UI/AppRestartingForm.lua", "Data:Shaders/simple.glsl"})
    {
        missing.ExpectFile(path, "the program");
    }
}

void CheckFonts(MissingList& missing)
{
    for (const std::string& path : FilePath::FindFiles("Data:Font/*.fnt", false, 2))
    {
        LuaConfig font;
        std::string file;
        if (!LuaConfigSave::LoadLua(font, path) || !font.TableExists("font") || !font.PushTable("font"))
        {
            missing.Add("the table \"font\"", path);
        }
        else if (font.GetString("file", file))
        {
            missing.ExpectFile("Data:Font/" + file, path);
        }
    }
}

void CheckPointers(MissingList& missing)
{
    const std::string list = "Data:Art/Cursor/cursorlist.lua";
    LuaConfig config;
    if (FilePath::GetFileType(list) != FilePlain || !LuaConfigSave::LoadLua(config, list) ||
        !config.TableExists("cursorlist") || !config.PushTable("cursorlist"))
    {
        return missing.Add(list, "the program");
    }
    for (auto entry = config.IterateBegin(); entry != config.IterateEnd(); ++entry)
    {
        std::string name;
        config.PushTable(entry.GetName());
        config.GetString("TGAName", name);
        config.PopTable();
        const std::string path = "Data:Art/Cursor/" + name + ".tga";
        const std::unique_ptr<Image> image = Image::Load(path.c_str(), 0);
        if (!image || image->Width() != 32 || image->Height() != 32)
        {
            missing.Add(path + " of 32 x 32 pixels", list);
        }
    }
}

/// Notes every texture that the screens ask for.
class ScreenTextures : public NullRenderProxy
{
public:
    explicit ScreenTextures(MissingList& missing) : mMissing(missing) {}
    std::string screen;

    Inv::ResourceRef GetTexture(const char* name) override
    {
        mMissing.ExpectTexture(name, screen);
        return {};
    }
    Inv::ResourceRef GetTextureIfNamed(const char* name) override { return GetTexture(name); }

private:
    MissingList& mMissing;
};

void CheckScreens(MissingList& missing)
{
    ScreenTextures proxy(missing);
    UI::ScreenManager& manager = *UI::ScreenManager::i();
    manager.Initialize(&proxy, "DATA:Art\\UI\\", false);
    for (const std::string& path : FilePath::FindFiles("Data:UI/*.lua", false, 2))
    {
        fs::PathParts parts;
        fs::SplitPath(path, parts);
        proxy.screen = path;
        if (parts.name == "skin")
        {
            continue;
        }
        if (UI::Screen* screen = manager.LoadScreen(parts.name.c_str()))
        {
            manager.ActivateScreen(screen);
            manager.Draw(0);
            manager.UnloadScreen(screen);
            manager.Flush();
        }
        else
        {
            missing.Add("a screen that can be read", path);
        }
    }
    manager.Shutdown();
}

/// Commands that are not declared are warned about; here the sounds and marks that actions name are looked
/// for.
void CheckActions(MissingList& missing)
{
    if (!dca::CommandBPDatabase::Setup("Data:"))
    {
        return missing.Add("Data:CommandBPDatabase.lua", "the program");
    }
    dca::ActionDatabase::Setup("Data:art\\actions\\");
    for (const dca::Action& action : dca::ActionDatabase::Instance()->GetActions().GetActions())
    {
        for (const dca::Command& command : action.GetCommands())
        {
            const std::string by = std::string("the action ") + dca::GetString(action.GetName());
            const std::string thing = command.values.empty() ? "" : dca::GetString(command.values[0].literal);
            if (command.GetName() == "sound_attach")
            {
                missing.ExpectSound(thing, by);
            }
            else if (command.GetName() == "splat_attach" || command.GetName() == "splat_orphan")
            {
                missing.ExpectTexture("Data:Art/Scenarios/textures/splats/" + thing, by);
            }
            const auto& parameters = command.blueprint->parameters;
            for (size_t i = 0; i < std::min(parameters.size(), command.values.size()); ++i)
            {
                const std::string effect = dca::GetString(command.values[i].literal);
                if (parameters[i].name == "fx" && !effect.empty() && !effect.starts_with('%'))
                {
                    missing.ExpectEffect(effect, by);
                }
            }
        }
    }
    dca::ActionDatabase::Destroy();
    dca::CommandBPDatabase::Shutdown();
}

/// What the files of Attrib name outside of Attrib.
constexpr struct
{
    const char *folder, *bag, *field;
    void (MissingList::*expect)(const std::string& name, const std::string& by);
} Named[] = {
    {"ebps", "EntityExtInfo", "modelName", &MissingList::ExpectModel},
    {"ebps", "EntityExtInfo", "rider", &MissingList::ExpectModel},
    {"ebps", "EntityExtInfo", "icon", &MissingList::ExpectTexture},
    {"ebps", "EntityExtInfo", "deathAction", &MissingList::ExpectAction},
    {"ebps", "EntityExtInfo", "wreckAction", &MissingList::ExpectAction},
    {"ebps", "BuildingBag", "wallAction", &MissingList::ExpectAction},
    {"ebps", "BuildingBag", "roofAction", &MissingList::ExpectAction},
    {"sbps", "SquadBag", "icon", &MissingList::ExpectTexture},
    {"racebps", "RaceBag", "flagTexture", &MissingList::ExpectTexture},
    {"racebps", "RaceBag", "iconTexture", &MissingList::ExpectTexture},
    {"weapon", "WeaponBag", "fireAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "hitAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "armourAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "groundAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "waterAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "panelAction", &MissingList::ExpectAction},
    {"weapon", "WeaponBag", "killAction", &MissingList::ExpectAction},
    {"medalbps", "MedalBag", "image", &MissingList::ExpectTexture},
    {"medalbps", "MedalBag", "unawardedImage", &MissingList::ExpectTexture},
    {"medalbps", "MedalBag", "largeImage", &MissingList::ExpectTexture},
};

/// The files themselves are read with the mod: see CheckMod.
void CheckAttrib(MissingList& missing)
{
    missing.ExpectFile("Data:Art/Models/MissingMDQ.mdq", "the program");
    missing.ExpectFile("Data:Art/Models/MissingABP.abp", "the program");
    for (std::string path : FilePath::FindFiles("Data:Attrib/*.lua", true, 2))
    {
        fs::Canonicalize(path);
        LuaConfig config;
        config.SetOnAlert([](const char*) {}); // told already
        if (!LuaConfigSave::LoadLua(config, path) || !config.PushTable("Bags"))
        {
            continue;
        }
        for (const auto& thing : Named)
        {
            std::string name;
            const std::string folder = std::string("data:attrib\\") + thing.folder;
            if (!path.starts_with(folder) || !config.TableExists(thing.bag))
            {
                continue;
            }
            config.PushTable(thing.bag);
            if (config.GetString(thing.field, name) && !name.empty())
            {
                (missing.*thing.expect)(name, path + ", " + thing.field);
            }
            config.PopTable();
        }
    }
}

/// A scenario of a mod that doesn't exist is never listed.
void CheckScenarioMods(MissingList& missing)
{
    std::set<std::string> mods;
    for (const std::string& path : FilePath::FindFiles("Data:Mods/*.module", false, 2))
    {
        LuaConfig config;
        std::string name;
        LuaConfigSave::LoadLua(config, path);
        config.GetString("Name", name);
        mods.insert(name);
        std::vector<std::string> aliases;
        LuaReadStringList(config, "Aliases", aliases);
        mods.insert(aliases.begin(), aliases.end());
    }
    for (const std::string& path : FilePath::FindFiles("Data:Scenarios/*.info", true, 2))
    {
        LuaConfig config;
        config.SetOnAlert([](const char*) {}); // told by CheckMod
        std::string name;
        if (LuaConfigSave::LoadLua(config, path) && config.PushTable("HeaderInfo") &&
            config.GetString("modname", name) && !mods.contains(name))
        {
            NearestName nearest(name);
            for (const std::string& mod : mods)
            {
                nearest.Offer(mod);
            }
            missing.Add("mod " + name, path + nearest.Ask());
        }
    }
}

void ExpectMovie(MissingList& missing, const std::string& name, const std::string& by)
{
    if (!name.empty())
    {
        missing.ExpectFile("Data:Movies/" + name + ".lua", by);
    }
}

void CheckCampaigns(MissingList& missing)
{
    for (const std::string& path : FilePath::FindFiles("Data:Scenarios/SP/*.CAMP", false, 2))
    {
        CampaignDesc campaign;
        if (!LoadCampaignDescription(campaign, path, -1))
        {
            missing.AddFault(path + " can't be read");
        }
        missing.ExpectTexture(campaign.ui.enabledImage, path);
        missing.ExpectTexture(campaign.ui.hoverImage, path);
        ExpectMovie(missing, Dictionary::Instance().GetString(campaign.creditsMovie), path);
        for (const CampaignDesc::Mission& mission : campaign.missions)
        {
            ExpectMovie(missing, mission.sandmap, path);
            if (!mission.subtitleFile.empty())
            {
                missing.ExpectFile("Data:Movies/" + mission.subtitleFile, path);
                SubtitleTrack().Load(mission.subtitleFile);
            }
            if (!WorldManager::Get()->GetScenarioDesc(mission.mission, false, -1).IsNull())
            {
                continue;
            }
            NearestName nearest(mission.mission);
            for (const ScenarioDesc& scenario : WorldManager::Get()->GetAllScenarios())
            {
                nearest.Offer(scenario.baseName);
            }
            missing.Add("mission " + mission.mission, path + nearest.Ask());
        }
    }
}

/// The program warns of what is wrong with units, squads, weapons and scenarios when it reads them.
void CheckMod(MissingList& missing)
{
    RegisterModLibrary("OstraHvn", &CreateHalvornLibrary);
    ModInterface::Create(u"english");
    if (!ModInterface::i()->Initialize(u"OstraHvn", {}, false))
    {
        return missing.AddFault("the mod can't be opened");
    }
    WorldManager::Create();
    CheckCampaigns(missing);
    for (const ScenarioDesc& scenario : WorldManager::Get()->GetAllScenarios())
    {
        if (!scenario.music.empty())
        {
            missing.ExpectSound(scenario.music, scenario.GetDataPath() + ".info");
        }
        for (const ScenarioDesc::AtmosphereChoice& atmosphere : scenario.atmospheres)
        {
            missing.ExpectFile("Data:Art/Scenarios/Presets/Atmosphere/" + atmosphere.name + ".lua",
                               scenario.GetDataPath() + ".options");
        }
    }
    WorldManager::Destroy();
    ModInterface::i()->Shutdown(false);
}

/// What covers the ground is read with it: grass, litter and the rest.
void CheckGround(MissingList&)
{
    const ModelLibrary library;
    const std::unique_ptr<Dirt::Terrain> ground = Dirt::Terrain::Create(33, 33, 1, 1, 1);
    Dirt::GrassManager(ground->GetParts()).CreateForNewTerrain();
}

constexpr void (*Checks[])(MissingList&) = {CheckNeededFiles, CheckFonts,    CheckPointers, CheckScreens,
                                            CheckSounds,      CheckActions,  CheckMod,      CheckScenarioMods,
                                            CheckAttrib,      CheckScripts,  CheckTexts,    CheckTextNumbers,
                                            CheckCinematics,  CheckEffects,  CheckModels,   CheckGround,
                                            CheckSettings,    CheckPictures, CheckMovies,   CheckBlueprints};

/// Listens to the program while it reads the data for the checks.
class Listener
{
public:
    Listener() { dbSinkAdd(&Note, this); }
    ~Listener() { dbSinkRmv(&Note, this); }
    Listener(const Listener&) = delete;

    /// What the program has written into the log since the last call.
    void Report(MissingList& missing)
    {
        for (const std::string& line : std::exchange(mTraces, {}))
        {
            missing.AddFault(line);
        }
    }

    bool hasFaults = false;

private:
    static void Note(const dbRecord& record, void* self)
    {
        auto& listener = *static_cast<Listener*>(self);
        if (record.kind != dbRecord::Trace && record.kind != dbRecord::PlainTrace)
        {
            listener.hasFaults = true;
        }
        else if (std::ranges::none_of(Usual,
                                      [&](std::string_view usual) { return record.text.starts_with(usual); }))
        {
            listener.mTraces.emplace_back(record.text);
        }
    }

    /// Good data makes the program say no more than this.
    static constexpr std::string_view Usual[] = {"UI -- screen '", "ActionDatabase : [",
                                                 "PHYSICS -- Created node factory "};

    std::vector<std::string> mTraces;
};
}

void MissingList::Add(const std::string& what, const std::string& by)
{
    AddFault(what + " is missing, named by " + by);
}

void MissingList::AddFault(const std::string& line)
{
    if (mLines.insert(line).second)
    {
        dbWarningfAux(dbChannel("DATA"), "%s", line);
    }
}

void MissingList::ExpectFile(const std::string& path, const std::string& by)
{
    if (FilePath::GetFileType(path) != FilePlain)
    {
        Add(path, by);
    }
}

void MissingList::ExpectTexture(const std::string& name, const std::string& by)
{
    if (!name.empty() && !ra::TextureExists((fs::HasAlias(name) ? name : "Data:Art/UI/" + name).c_str()))
    {
        Add("texture " + name, by);
    }
}

void MissingList::ExpectModel(const std::string& name, const std::string& by)
{
    if (FilePath::GetFileType("Data:Art/Models/" + name + ".abp") != FilePlain)
    {
        ExpectFile("Data:Art/Models/" + name + ".mdq", by);
    }
}

void MissingList::ExpectSound(const std::string& name, const std::string& by)
{
    for (const char* extension : {".bsc", ".wav", ".ogg", ".flac"})
    {
        if (FilePath::GetFileType("Data:Sound/" + name + extension) == FilePlain)
        {
            return;
        }
    }
    Add("sound " + name, by);
}

void MissingList::ExpectAmong(const std::string& kind, const std::string& name, const std::string& folder,
                              const std::string& extension, const std::string& by)
{
    if (FilePath::GetFileType(folder + name + extension) == FilePlain)
    {
        return;
    }
    NearestName nearest(name);
    for (const std::string& path : FilePath::FindFiles(folder + "*" + extension, false, 2))
    {
        fs::PathParts parts;
        fs::SplitPath(path, parts);
        nearest.Offer(parts.name);
    }
    Add(kind + " " + name, by + nearest.Ask());
}

void MissingList::ExpectAction(const std::string& name, const std::string& by)
{
    ExpectAmong("action", name, "Data:Art/actions/", ".action", by);
}

void MissingList::ExpectEffect(const std::string& name, const std::string& by)
{
    ExpectAmong("effect", name, "Data:Art/FX/", ".bfx", by);
}

void CheckData(Arguments)
{
    Listener listener;
    MissingList missing;
    CheckSyntax(missing);
    if (!listener.hasFaults) // else much would only follow from that
    {
        for (const auto check : Checks)
        {
            check(missing);
            listener.Report(missing);
        }
    }
    if (listener.hasFaults)
    {
        throw FaultyData("the lines above name what is wrong with the data");
    }
    std::puts("nothing is missing");
}
