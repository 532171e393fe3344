#include "script/LuaGameEngine.h"

#include <charconv>

#include "kits/core/DebugRender.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "kits/task/Scheduler.h"
#include "kits/vault/Path.h"
#include "kits/world/PropertyBags.h"
#include "renderanim/PlayerColours.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/anim/Pose.h"
#include "renderanim/scars/ScarManager.h"
#include "renderanim/structures/MergedMesh.h"
#include "renderanim/texture/TextureBuilder.h"
#include "scene/GameView.h"
#include "scene/LocalAOManager.h"
#include "scene/OverlayScene.h"
#include "scene/RenderConfig.h"
#include "scene/SceneList.h"
#include "scene/ShadowScene.h"
#include "scene/SuperScreenshot.h"
#include "viz/Manager.h"

namespace
{
/// What a command of the console gets, or nothing.
struct Argument
{
    bool AsSwitch(bool old) const { return isGiven ? text != "0" : !old; }

    bool isGiven = false;
    bool isText = false; // or a number; false for a truth value
    std::string text{};
};
}

template<> struct LuaBinding::ParmTraits<Argument>
{
    static bool Pop(Argument& out, lua_State* L, int index)
    {
        const char* text = nullptr;
        bool isOn = false;
        out.isText = ParmTraits<const char*>::Pop(text, L, index) && text;
        out.isGiven = out.isText || PopBool(L, index, isOn);
        out.text.assign(out.isText ? text : isOn ? "1" : "0");
        return true;
    }
    static const char* GetTypeName() { return "any"; }
};

namespace
{
const char* Describe(bool isOn)
{
    return isOn ? "enabled" : "disabled";
}

void SetCulling(bool isAggressive)
{
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->SetAggressiveCulling(isAggressive);
    }
    dbTimeStampedTracefAux("VIZ -- Aggressive culling %s.", isAggressive ? "ENABLED" : "DISABLED");
}

void SetShrubsDetail(const Argument& detail)
{
    RenderConfig& config = RenderConfig::Get();
    if (!detail.isText)
    {
        config.SetShrubsDetail(1 - config.GetShrubsDetail());
    }
    else if (detail.text == "low" || detail.text == "high")
    {
        config.SetShrubsDetail(detail.text == "high");
    }
}

/// Only letters that every file system takes, and none that leads to another folder.
std::string GetFileName(const char* textureName)
{
    std::string path = textureName;
    fs::Canonicalize(path);
    const size_t end = path.find_last_of("/\\:");
    std::string name = end == path.npos ? path : path.substr(end + 1);
    std::replace_if(
        name.begin(), name.end(), [](char c) { return c < ' ' || std::strchr("<>\"|?*", c); }, '_');
    return name;
}

void SaveTexture(sp::Texture& texture, size_t number)
{
    const std::string own = GetFileName(texture.GetName());
    const std::string name =
        own.empty() ? Fault::Format("%08d", number) : Fault::Format("%08d_%s", number, own);
    const std::string path = Fault::Format("screen:TextureDump/%s.txq", name);
    dbTimeStampedTracefAux(own.empty() ? "             Filename unrecoverable, saving as '%s.txq'."
                                       : "             Saving as '%s.txq'.",
                           name);
    try
    {
        ra::SaveTextureToFile(&texture, path.c_str());
    }
    catch (const std::runtime_error& error)
    {
        dbTimeStampedTracefAux("             Failed to save texture '%s': %s", path, error.what());
    }
}

void DumpResources(const Argument& name, const Argument& kinds)
{
    if (!name.isText)
    {
        dbTimeStampedTracefAux("Usage: sp_dumpresources(\"nameToMatch\" [, resourceTypesMask])");
        dbTimeStampedTracefAux(
            " Masks: 1:texture, 2:shader, 4:vertex set, 8:index set, 16: occlusion query.");
        return;
    }
    sp::Device* device = sp::Device::Instance();
    int mask = 31; // all kinds, unless a number says otherwise
    if (kinds.isText)
    {
        std::from_chars(kinds.text.data(), kinds.text.data() + kinds.text.size(), mask);
    }
    const std::vector<sp::Object*> objects =
        device ? device->FindObjects(name.text.c_str(), mask) : std::vector<sp::Object*>();
    for (size_t i = 0; i < objects.size(); ++i)
    {
        dbTimeStampedTracefAux("SP OBJECT -- %s", objects[i]->GetName());
        if (auto* texture = dynamic_cast<sp::Texture*>(objects[i]))
        {
            SaveTexture(*texture, i);
        }
    }
}
}

bool LuaGameEngine::RegisterFunctions(LuaConfig& state)
{
    BindView(state);
    BindResources(state);
    BindModels(state);
    BindShadows(state);
    BindReflections(state);
    BindEffects(state);
    return true;
}

void LuaGameEngine::BindView(LuaConfig& state)
{
    const auto flipBoth = [](bool(&flags)[2]) { flags[0] = flags[1] = !flags[0]; };
    Bind(state, "VIS_OccCullToggleOBB", &ViewSwitches::Flip<&ViewSwitches::occluderBoxes>);
    Bind(state, "VIS_Wireframe", [flipBoth] { flipBoth(ViewSwitches::Get().wireframe); });
    Bind(state, "VIS_Overdraw", [flipBoth] { flipBoth(ViewSwitches::Get().overdraw); });
    Bind(state, "VIS_TeamColour", &ViewSwitches::Flip<&ViewSwitches::teamColours>);
    BindTool(state, "SS_Interval", [](unsigned milliseconds) {
        dbTimeStampedTracefAux("SUPERSCREENSHOT -- Set capture interval to %d ms.", milliseconds);
        ViewSwitches::Get().screenshotInterval = milliseconds;
    });
    Bind(state, "SS_Individual", [](bool isOn) {
        dbTimeStampedTracefAux("SUPERSCREENSHOT -- Individual frame saving is %s.", Describe(isOn));
        ViewSwitches::Get().savesEachScreenshot = isOn;
    });
    BindTool(state, "LAO_Dump", [] {
        if (const LocalAOManager* shades = LocalAOManager::Get())
        {
            shades->Dump();
        }
    });
    Bind(state, "LAO_ForceRefresh", [] {
        if (LocalAOManager* shades = LocalAOManager::Get())
        {
            shades->refresh[0] = shades->refresh[1] = true;
        }
    });
    Bind(state, "Cull_SetAggressive", SetCulling);
    Bind(state, "Cull_ToggleAggressive", [] {
        const Viz::Manager* manager = Viz::Manager::Get();
        SetCulling(manager && !manager->GetAggressiveCulling());
    });
    Bind(state, "scene_togglestatgraph", [] {
        if (SceneList* scenes = SceneList::Get())
        {
            scenes->ToggleStatGraph();
        }
    });
    Bind(state, "thread_enablefork", XThread::SetEnableFork);
}

void LuaGameEngine::BindResources(LuaConfig& state)
{
    Bind(state, "ra_mergedMeshAllowSplit", &ViewSwitches::Flip<&ViewSwitches::mergedMeshesMaySplit>);
    Bind(state, "ra_mergedMeshForceSplit", &ViewSwitches::Flip<&ViewSwitches::mergedMeshesSplit>);
    Bind(state, "shrubs_detail_toggle", SetShrubsDetail);
    BindTool(state, "sp_dumpresources", DumpResources);
    BindTool(state, "texture_statsdump", ra::LogTextureUsage);
    BindTool(state, "reload_property_group", [](const char* name) {
        if (!MayKnow("reload_property_group")) // an error would end the script for developers only
        {
            return;
        }
        RequireOwnSimulation("reload_property_group");
        if (!PropertyBagGroupManager::Instance()->ReloadGroup(name))
        {
            Say("reload_property_group", "there is no such group, or its file has errors");
        }
    });
}

void LuaGameEngine::BindModels(LuaConfig& state)
{
    const auto flipDisplay = [](const char* display, const char* report) {
        return [=] {
            const bool isShown = !DebugRender::GetDisplay(display);
            DebugRender::SetDisplay(display, isShown);
            dbTimeStampedTracefAux(report, Describe(isShown));
        };
    };
    const auto flip = [](bool ViewSwitches::*flag, const char* report) {
        return [=] {
            if (ra::ObjectScar::Manager::Instance())
            {
                bool& isOn = ViewSwitches::Get().*flag;
                isOn = !isOn;
                dbTimeStampedTracefAux(report, Describe(isOn));
            }
        };
    };
    Bind(state, "os_toggledebugspheres",
         flipDisplay(ra::ObjectScar::DebugSpheres, "OBJECTSCAR -- Debug spheres %s."));
    Bind(state, "os_toggledebuglines",
         flipDisplay(ra::ObjectScar::DebugLines, "OBJECTSCAR -- Debug lines %s."));
    Bind(state, "os_cleardebug", [] {
        DebugRender::Clear(ra::ObjectScar::DebugLines);
        DebugRender::Clear(ra::ObjectScar::DebugSpheres);
    });
    Bind(state, "os_togglerender", flip(&ViewSwitches::scars, "OBJECTSCAR -- Rendering %s."));
    Bind(state, "os_togglegc", flip(&ViewSwitches::scarCollection, "OBJECTSCAR -- Garbage collection %s."));
    Bind(state, "os_togglegcnotification",
         flip(&ViewSwitches::scarCollectionReports, "OBJECTSCAR -- Garbage collection notification %s."));
    Bind(state, "ee_bigheadmode", &ViewSwitches::Flip<&ViewSwitches::bigHeads>);
}

namespace
{
auto Show(ViewSwitches::Overlay& overlay)
{
    return [&overlay](const Argument& isOn) { overlay.isShown = isOn.AsSwitch(overlay.isShown); };
}

auto Place(ViewSwitches::Overlay& overlay)
{
    return [&overlay](float x, float y) {
        overlay.x = x;
        overlay.y = y;
    };
}

auto Resize(ViewSwitches::Overlay& overlay)
{
    return [&overlay](float size) { overlay.size = size; };
}

/// A command for a render mode that this renderer doesn't have.
auto Note(const char* command)
{
    return [command](const Argument& value) {
        dbTimeStampedTracefAux("%s: '%s' changes nothing", command, value.text);
    };
}
}

void LuaGameEngine::BindShadows(LuaConfig& state)
{
    ViewSwitches::Overlay& overlay = ViewSwitches::Get().shadows;
    Bind(state, "shadowmap_toggle", [](const Argument& isOn) {
        bool& isOff = ShadowSettings::Get().isOff;
        isOff = !isOn.AsSwitch(!isOff);
    });
    Bind(state, "shadowmap_toggle_pcf", [](const Argument& isOn) {
        RenderConfig& config = RenderConfig::Get();
        config.SetShadowFiltering(isOn.AsSwitch(config.GetShadowFiltering() != 0));
    });
    Bind(state, "shadowmap_display", Show(overlay));
    Bind(state, "shadowmap_display_position", Place(overlay));
    Bind(state, "shadowmap_display_size", Resize(overlay));
    Bind(state, "shadowmap_resolution", [](unsigned pixels) {
        ShadowSettings::Get().resolution = pixels == 0 ? 0 : std::clamp(pixels, 64u, 4096u);
    });
    Bind(state, "shadowmap_toggle_distance_override", [](const Argument& isOn) {
        bool& isOverridden = ShadowSettings::Get().farMap.override;
        isOverridden = isOn.AsSwitch(isOverridden);
    });
    Bind(state, "shadowmap_set_distance_override", [](float start, float end) {
        constexpr float farthest = 10000;
        ShadowSettings::Range& range = ShadowSettings::Get().farMap;
        range.start = start > 0 ? std::min(start, farthest) : 0;
        range.end = end > range.start ? std::min(end, farthest) : range.start;
    });
    for (const char* command :
         {"shadowmap_lock_frustum", "shadowmap_frustum_in_shadow", "shadowmap_grid",
          "shadowmap_display_colour", "shadowmap_depth_bias", "shadowmap_normal_bias",
          "shadowmap_toggle_textureformat", "shadowmap_cubemap_resolution", "shadowmap_set_max_cubemaps",
          "shadowmap_set_near_clip", "shadowmap_PCSS_set_lightsize", "shadowmap_PCSS_set_scenescale",
          "shadowmap_PCSS_set_penumbraclamp", "shadowmap_PCSS_set_searchsamples",
          "shadowmap_PCSS_set_filtersamples"})
    {
        Bind(state, command, Note(command));
    }
}

void LuaGameEngine::BindReflections(LuaConfig& state)
{
    ViewSwitches::Overlay& overlay = ViewSwitches::Get().reflections;
    const auto enable = [](const Argument& isOn) {
        bool& isReflecting = RenderConfig::Get().waterReflection;
        isReflecting = isOn.AsSwitch(isReflecting);
    };
    Bind(state, "water_reflection_change_mode", [](const Argument& mode) {
        uint32_t& level = ViewSwitches::Get().reflectionLevel;
        level = !mode.isGiven ? 3 - level : mode.text == "2" ? 2 : 1;
    });
    Bind(state, "water_reflection_enable", enable);
    Bind(state, "water_reflection_toggle", enable);
    Bind(state, "water_reflection_display", Show(overlay));
    Bind(state, "water_reflection_display_position", Place(overlay));
    Bind(state, "water_reflection_display_size", Resize(overlay));
    for (const char* command :
         {"water_reflection_debug_display", "water_reflection_debug_update", "water_reflection_view_distance",
          "water_reflection_optimisation_level", "water_reflection_max_object_distance_to_water",
          "water_reflection_force_refresh_sky_color"})
    {
        Bind(state, command, Note(command));
    }
}
