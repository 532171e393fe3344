// Functions with which missions and developers change how the world is rendered.

#include "app/GameAppData.h"
#include "dca/ActionDatabase.h"
#include "fx/FXManager.h"
#include "kits/calc/Camera.h"
#include "kits/calc/Vector.h"
#include "kits/core/Inv.h"
#include "kits/fault/Fault.h"
#include "kits/pack/HostInterfaces.h"
#include "kits/script/LuaSandbox.h"
#include "kits/vault/FilePath.h"
#include "kits/world/vesk/LuaTraits.h"
#include "match/GameObj.h"
#include "match/GameVis.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/texture/TextureSet.h"
#include "scene/FogOfWar.h"
#include "scene/GameView.h"
#include "scene/SceneList.h"
#include "scene/ScreenFade.h"
#include "scene/SuperScreenshot.h"
#include "scene/WorldScene.h"
#include "scene/weather/Atmosphere.h"
#include "scene/weather/RainSplashes.h"
#include "script/LuaGameMisc.h"
#include "terrain/Terrain.h"
#include "ui/CursorManager.h"
#include "world/GEWorld.h"

namespace
{
GameVis* FindVisuals(GameObj& match)
{
    return match.GetVis();
}

// Cards ---------------------------------------------------------------------------------------------------

ScreenFade::CardRecord MakeCard(const char* image, float from, float to, float seconds)
{
    ScreenFade::CardRecord card;
    Fault::FormatTo(card.texture, std::size(card.texture), "%s", image);
    card.startAlpha = from;
    card.endAlpha = to;
    card.seconds = seconds;
    return card;
}

ScreenFade* FindFade(GameObj& match)
{
    return match.GetVis() ? match.GetVis()->GetScreenFade() : nullptr;
}

// Weather -------------------------------------------------------------------------------------------------

/// From the world: a mission's OnInit runs before there is a view.
ra::Atmosphere* FindAtmosphere(const GameObj& match)
{
    return match.GetGameWorld() ? match.GetGameWorld()->GetAtmosphere() : nullptr;
}

void LoadAtmosphere(GameObj& match, const char* file, float seconds)
{
    ra::Atmosphere* atmosphere = FindAtmosphere(match);
    if (atmosphere && !atmosphere->Load(file, seconds))
    {
        luax_print(LuaBinding::GetContext(), "Game_LoadAtmosphere: the file has errors: %s", file);
    }
}

void TriggerLightning(GameObj& match)
{
    if (ra::Atmosphere* atmosphere = FindAtmosphere(match))
    {
        atmosphere->lightningTrigger = true;
    }
}

/// A view that is made later reads the file by itself.
void ReloadRainSplashes(GameVis& visuals)
{
    if (GameView* view = visuals.GetView())
    {
        view->GetRainSplashes().ReloadConfig();
    }
}

// Fog of war ----------------------------------------------------------------------------------------------

/// Scripts may not change what players see in a match against other people.
bool MayChangeFog()
{
    const GameObj* match = GameObj::Get();
    if (!match || !match->IsRunning())
    {
        LuaBinding::RaiseError("GameObj not valid");
    }
    return match->IsCampaign();
}

template<uint8_t FogOfWarSettings::*member> void SetIntensity(int value)
{
    if (MayChangeFog())
    {
        FogOfWarSettings::Get().*member = uint8_t(value);
    }
}

void EnableTint(bool on)
{
    if (MayChangeFog())
    {
        FogOfWarSettings::Get().tint = on;
    }
}

// For developers ------------------------------------------------------------------------------------------

/// The layers of the ground texture; null without a match or a renderer.
Dirt::TT::RenderComposite* FindGroundLayers()
{
    GameObj* match = GameObj::Get();
    const GameView* view = match && match->GetVis() ? match->GetVis()->GetView() : nullptr;
    auto* terrain = view ? dynamic_cast<Dirt::Terrain*>(view->GetTerrain()) : nullptr;
    Dirt::TT::TerrainTexture* texture = terrain ? terrain->GetParts().terrainTexture.get() : nullptr;
    return texture ? &texture->GetComposite() : nullptr;
}

void SetDesignerSplatsVisible(bool isVisible)
{
    ViewSwitches::Get().designerSplats = isVisible;
    if (Dirt::TT::RenderComposite* layers = FindGroundLayers())
    {
        layers->GetSplatCompositor().ShowDesignerSplats(isVisible);
    }
}

void ReloadTextures()
{
    CursorManager* cursors = CursorManager::Instance();
    std::vector<CursorListEntry> list;
    if (cursors && CursorManager::Load(list))
    {
        for (const CursorListEntry& entry : list)
        {
            cursors->ReplaceCursor(entry.name.c_str(), entry.hotspotX, entry.hotspotY);
        }
    }
    Inv::ResourceTypeInfo& type = ra::TextureSetTypeInfo();
    for (unsigned i = 0; i < Inv::Warehouse::GetResourcesCount(type.GetTypeName()); ++i)
    {
        Inv::Warehouse::Reload(Inv::Warehouse::GetResource(type.GetTypeName(), i), type);
    }
    if (Dirt::TT::RenderComposite* layers = FindGroundLayers())
    {
        layers->GetSplatCompositor().ReloadTextures();
        layers->GetStripCompositor().Rebuild();
    }
    if (dca::ActionDatabase* actions = dca::ActionDatabase::Instance())
    {
        actions->Reload();
        actions->PrecacheAll();
    }
}

/// With the next frame that is drawn.
void TakeSuperScreenshot()
{
    static bool isWanted = false;
    SceneList* scenes = SceneList::Get();
    if (!scenes || !scenes->FindScene("WorldScene"))
    {
        return;
    }
    isWanted = true;
    scenes->AddPostRender([] {
        auto* scene = dynamic_cast<WorldScene*>(SceneList::Get()->FindScene("WorldScene"));
        if (std::exchange(isWanted, false) && scene && scene->active)
        {
            SuperScreenshot::Capture(*scene,
                                     Fault::Format("Super%u", GameAppData::Get()->renderedFrames).c_str());
        }
    });
}
}

void LuaGameMisc::BindView(LuaConfig& state)
{
    Bind(state, "Misc_EnableNightFlares",
         IfThere(FindVisuals, [](GameVis& visuals, float unused, float minimum, float maximum) {
             visuals.EnableNightFlares(unused, minimum, maximum);
         }));
    Bind(state, "Misc_DisableNightFlares",
         IfThere(FindVisuals, [](GameVis& visuals) { visuals.DisableNightFlares(); }));
    Bind(state, "Misc_SetAmbientFXVisibility",
         [](GameObj&, bool on) { ViewSwitches::Get().ambientEffects = on; });
    Bind(state, "Game_LoadAtmosphere", [](GameObj& match, const char* file, float seconds) {
        luax_spend(StepsForFile);
        if (FilePath::GetFileType(file) == FilePlain)
        {
            LoadAtmosphere(match, file, seconds);
        }
        else // a shared caller could ask each machine for files that only some have
        {
            FailHere("Game_LoadAtmosphere: file not found: %s", file);
        }
    });
    Bind(state, "Game_TriggerLightning", TriggerLightning);
    Bind(state, "RainSplashes_ReLoadConfig", IfThere(FindVisuals, ReloadRainSplashes));
    BindCards(state);
    BindLocal(state, "Misc_IsPosOnScreen", false, [](GameObj& match, Math::Vector3f place) {
        CameraInterface* camera = match.GetView().camera;
        return camera && camera->GetWorldCamera()->frustum.ContainsPoint(place);
    });
}

/// Images that are missing here and cards that have faded away must not be noticed by scripts which run on
/// other machines, too: these count their cards by themselves.
void LuaGameMisc::BindCards(LuaConfig& state)
{
    mSharedCards.clear();
    BindShared(state, "Misc_ScreenFadeStart",
               [this](GameObj& match, const char* image, float from, float to, float seconds) {
                   luax_spend(StepsForFile);
                   ScreenFade* fade = FindFade(match);
                   const uint32_t card = fade ? fade->AddCard(MakeCard(image, from, to, seconds)) : 0;
                   if (!IsCallerShared())
                   {
                       return static_cast<unsigned long>(card);
                   }
                   mSharedCards.push_back(card);
                   return static_cast<unsigned long>(mSharedCards.size());
               });
    Bind(state, "Misc_ScreenFadeRemove", [this](GameObj& match, unsigned long card) {
        if (ScreenFade* fade = FindFade(match))
        {
            fade->RemoveCard(FindCard(card));
        }
    });
    BindShared(state, "Misc_ScreenFadeChange",
               [this](GameObj& match, unsigned long card, float from, float to, float seconds) {
                   ScreenFade* fade = FindFade(match);
                   const bool isFound =
                       fade && fade->UpdateCard(FindCard(card), MakeCard("", from, to, seconds));
                   const bool isKnown = IsCallerShared() ? card - 1 < mSharedCards.size() : isFound;
                   return static_cast<unsigned long>(isKnown);
               });
}

uint32_t LuaGameMisc::FindCard(unsigned long card) const
{
    if (!IsCallerShared())
    {
        return uint32_t(card);
    }
    return card - 1 < mSharedCards.size() ? mSharedCards[card - 1] : 0;
}

void LuaGameMisc::BindFogOfWar(LuaConfig& state)
{
    using Fog = FogOfWarSettings;
    const auto bindQuestion = [&](const char* name, uint8_t Fog::*member) {
        BindLocal(state, name, int(Fog().*member), [=] { return int(Fog::Get().*member); });
    };
    Bind(state, "FOW_Toggle", [] { EnableTint(!Fog::Get().tint); });
    Bind(state, "FOW_EnableTint", EnableTint);
    BindLocal(state, "FOW_IsTintEnabled", Fog().tint, [] { return Fog::Get().tint; });
    Bind(state, "FOW_SetVisibleIntensity", SetIntensity<&Fog::visible>);
    Bind(state, "FOW_SetVisitedIntensity", SetIntensity<&Fog::visited>);
    Bind(state, "FOW_SetUnknownIntensity", SetIntensity<&Fog::unknown>);
    Bind(state, "FOW_SetOutsideIntensity", SetIntensity<&Fog::outside>);
    bindQuestion("FOW_GetVisibleIntensity", &Fog::visible);
    bindQuestion("FOW_GetVisitedIntensity", &Fog::visited);
    bindQuestion("FOW_GetUnknownIntensity", &Fog::unknown);
    bindQuestion("FOW_GetOutsideIntensity", &Fog::outside);
}

void LuaGameMisc::BindDeveloperView(LuaConfig& state)
{
    Bind(state, "Misc_ReloadUITextures", ReloadTextures);
    BindLocal(state, "Misc_GetCameraPos", Math::Vector3f{}, [](GameObj& match) {
        CameraInterface* camera = match.GetView().camera;
        return camera ? camera->GetPosition() : Math::Vector3f{};
    });
    Bind(state, "Misc_SuperScreenshot", TakeSuperScreenshot);
    Bind(state, "Misc_SpawnEffect", [](GameObj&, const char* name, float x, float y, float z) {
        if (FXManager* effects = FXManager::Instance(); effects && name)
        {
            effects->Spawn(name, Matrix43::FromTranslation({x, y, z})).Start(effects->GetObjectManager());
        }
    });
    Bind(state, "Misc_SetSuperScreenshotSize",
         [](unsigned tiles) { ViewSwitches::Get().superScreenshotTiles = tiles; });
    BindLocal(state, "Misc_GetDesignerSplatsVisibility", false,
              [] { return ViewSwitches::Get().designerSplats; });
    Bind(state, "Misc_SetDesignerSplatsVisibility", SetDesignerSplatsVisible);
}
