#include "script/LuaDirtLib.h"

#include "kits/core/DebugRender.h"
#include "kits/core/LogFile.h"
#include "kits/fault/Fault.h"
#include "kits/world/World.h"
#include "renderanim/ViewSwitches.h"
#include "terrain/DebugSwitches.h"
#include "terrain/Terrain.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/ShellManager.h"
#include "terrain/cover/TerrainLitterManager.h"

namespace
{
/// Values that developers' scripts may set, though nothing reads them.
struct UnusedDirtSettings
{
    bool showsCollision = false, showsCollisionBoxes = false;
    int boxLevel = -1, levelLimit = 99, rootLevel = 6;
    unsigned layerLimit = 8;
    float maxError = 0.01f;
    std::string dumpName = "TerrainTexture.tga"; // the targets are dumped under names of their own
    MathPrim::Rect2i chunkRect{0, 0, 0, 0};
} unusedDirt;

Dirt::Terrain* FindDirtTerrain()
{
    return World::Current() ? dynamic_cast<Dirt::Terrain*>(World::Current()->GetTerrain()) : nullptr;
}

/// Calls `work` only if the terrain of the current world has that part.
template<class Part, class Owner, class Work>
void WithDirtPart(std::unique_ptr<Part> Owner::*part, const Work& work)
{
    if (Dirt::Terrain* terrain = FindDirtTerrain(); terrain && terrain->GetParts().*part)
    {
        work(*(terrain->GetParts().*part));
    }
}

void ShowDirtCollision(bool& setting, bool on)
{
    constexpr const char* display = "Dirt_Collision";
    setting = on;
    DebugRender::SetAutoClear(display, false);
    if (!on)
    {
        DebugRender::Clear(display);
    }
}

void DumpTerrainMaterials(const Dirt::TerrainMaterial& materials)
{
    LogFile file;
    file.Create("TerrainMaterials", ".txt");
    file.Write("Number of Terrain Materials : %d\n", materials.GetMaterialCount());
    for (uint32_t i = 0; i < materials.GetMaterialCount(); ++i)
    {
        file.Write("%s", materials.GetMaterialName(uint8_t(i)));
    }
}

void RefreshCompositors(Dirt::TT::TerrainTexture& texture, bool isFixedFunction)
{
    texture.GetComposite().GetTileCompositor().Refresh(isFixedFunction);
    texture.GetComposite().GetSplatCompositor().Refresh(isFixedFunction);
}

/// Only method 0 exists: it resets the debug switches.
void SetDirtRenderMethod(int method)
{
    if (Dirt::Terrain* terrain = FindDirtTerrain(); method == 0 && terrain && terrain->GetTileCompositor())
    {
        terrain->GetParts().terrainTexture->switches = {};
        terrain->GetTileCompositor()->SetEnabled(true);
        terrain->renderMode = 0;
    }
}

void ReloadTexturePacks(Dirt::TT::TerrainTexture& texture)
{
    Dirt::TT::RenderComposite& composite = texture.GetComposite();
    composite.ApplyPackSizes();
    composite.GetSplatCompositor().ReloadTextures();
    composite.GetStripCompositor().Rebuild();
}

void ToggleShellFilter(Dirt::ShellManager& shells)
{
    shells.anisotropic = !shells.anisotropic;
    dbTimeStampedTracefAux("SHELLS -- Anisotrophic filtering is now %s.", shells.anisotropic ? "on" : "off");
}
}

void LuaDirtLib::BindSwitches(LuaConfig& state)
{
    Bind(state, "dirt_debugtoggle", [](const char* name) { Dirt::DebugSwitches::ToggleSwitch(name); });
    Bind(state, "dirt_debugset", [](const char* name, bool on) { Dirt::DebugSwitches::SetSwitch(name, on); });
    Bind(state, "dirt_showstats", Dirt::TerrainStatistics::SetEnabled);
    Bind(state, "dirt_showoverlay", [](bool on) {
        if (Dirt::Terrain* terrain = FindDirtTerrain())
        {
            terrain->GetTerrainOverlay()->SetShown(on);
        }
    });
}

void LuaDirtLib::BindSettings(LuaConfig& state)
{
    Bind(state, "dirt_showquadtree", [](int) {});
    Bind(state, "dirt_showcollision", [](bool on) { ShowDirtCollision(unusedDirt.showsCollision, on); });
    Bind(state, "dirt_showcollisionaabb",
         [](bool on) { ShowDirtCollision(unusedDirt.showsCollisionBoxes, on); });
    Bind(state, "dirt_aabbvislevel", [](int level) { unusedDirt.boxLevel = level; });
    Bind(state, "dirt_clearaabbvis", [] { DebugRender::Clear("QuadAABBTree"); });
    Bind(state, "dirt_setlayerlimit", [](unsigned limit) { unusedDirt.layerLimit = limit; });
    Bind(state, "dirt_setlod", [](int limit) { unusedDirt.levelLimit = limit; });
    Bind(state, "dirt_setmaxerror", [](float error) { unusedDirt.maxError = error; });
    Bind(state, "dirt_rootlevel", [](int level) { unusedDirt.rootLevel = level; });
    Bind(state, "dirt_setdebugchunkrect", [](int a, int b, int c, int d) {
        unusedDirt.chunkRect = {a, b, c, d};
    });
}

void LuaDirtLib::BindPainting(LuaConfig& state)
{
    constexpr auto texturePart = &Dirt::TerrainParts::terrainTexture;
    Bind(state, "dirt_setdumptexturename", [](const char* name) { unusedDirt.dumpName = name; });
    Bind(state, "dirt_dumpterraintexture", [] { ViewSwitches::Get().wantsGroundTextures = true; });
    Bind(state, "dirt_water_update_with_tight_aabb",
         [](bool on) { ViewSwitches::Get().tightWaterBounds = on; });
    Bind(state, "dirt_setcompositorsize", [](unsigned index, unsigned width, unsigned height) {
        WithDirtPart(texturePart, [&](auto& texture) { texture.SetCompositorSize(index, width, height); });
    });
    Bind(state, "dirt_fixedfunctioncompositor",
         [](bool on) { WithDirtPart(texturePart, [&](auto& texture) { RefreshCompositors(texture, on); }); });
    Bind(state, "dirt_setrendermethod", SetDirtRenderMethod);
    Bind(state, "dirt_reloadtexturepacks", [] { WithDirtPart(texturePart, ReloadTexturePacks); });
    Bind(state, "dirt_dumpterrainmaterials",
         [] { WithDirtPart(&Dirt::TerrainParts::terrainMaterial, DumpTerrainMaterials); });
}

void LuaDirtLib::BindCover(LuaConfig& state)
{
    using Dirt::TerrainParts;
    Bind(state, "shells_reload",
         [] { WithDirtPart(&TerrainParts::shellManager, [](auto& shells) { shells.Init(true); }); });
    Bind(state, "shells_toggle_anisotrophic",
         [] { WithDirtPart(&TerrainParts::shellManager, ToggleShellFilter); });
    Bind(state, "grass_reload",
         [] { WithDirtPart(&TerrainParts::grassManager, [](auto& grass) { grass.ReloadBlades(); }); });
    Bind(state, "grass_save_texture",
         [] { WithDirtPart(&TerrainParts::grassManager, [](auto& grass) { grass.SaveTexturePage(); }); });
    Bind(state, "grass_replace", [](const char* oldName, const char* newName) {
        WithDirtPart(&TerrainParts::grassManager, [&](auto& grass) { grass.ReplaceType(oldName, newName); });
    });
    Bind(state, "grass_cleanup", [](int type) {
        WithDirtPart(&TerrainParts::grassManager, [&](auto& grass) { grass.ClearTypeFromCells(type); });
    });
    Bind(state, "grass_remove", [](const char* name) {
        WithDirtPart(&TerrainParts::grassManager, [&](auto& grass) { grass.RemoveType(name); });
    });
    Bind(state, "terrainlitter_maxobjects", [](int count) {
        if (count >= 0)
        {
            WithDirtPart(&TerrainParts::litterManager,
                         [&](auto& litter) { litter.SetMaxObjects(uint32_t(count)); });
        }
    });
}

bool LuaDirtLib::RegisterFunctions(LuaConfig& state)
{
    BindSwitches(state);
    BindSettings(state);
    BindPainting(state);
    BindCover(state);
    return true;
}
