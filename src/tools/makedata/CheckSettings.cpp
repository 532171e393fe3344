#include "kits/script/LuaConfig.h"
#include "kits/vault/FilePath.h"
#include "physics/world/GlobalDataStore.h"
#include "renderanim/image/Image.h"
#include "renderanim/texture/TextureConfig.h"
#include "scene/camera/CameraOperator.h"
#include "scene/weather/Atmosphere.h"
#include "simvis/blueprint/AnimatorBlueprint.h"
#include "simvis/blueprint/AnimatorBlueprintIO.h"
#include "terrain/paint/pages/RenderTargets.h"
#include "tools/makedata/Check.h"
#include "tools/makedata/Models.h"

void CheckSettings(MissingList&)
{
    // Some have readers of their own, below. The others belong to menus and HUD, which don't run here.
    for (const char* pattern : {"Data:*.lua", "Data:OnlineConfig/*.lua", "Data:Art/ObjectScars/*.lua"})
    {
        for (const std::string& path : FilePath::FindFiles(pattern, false, 2))
        {
            LuaConfig config;
            LuaConfigSave::LoadLua(config, path);
        }
    }
    CameraOperator().LoadSettings("Data:camera.lua");
    Dirt::TT::LoadCompositorSizes();
    TextureConfig::Startup();
    TextureConfig::Shutdown();
    Phy::GlobalDataStore globals;
    Phy::LoadPhysicsGlobals(globals);
    for (const std::string& path :
         FilePath::FindFiles("Data:Art/Scenarios/Presets/Atmosphere/*.lua", true, 2))
    {
        ra::Atmosphere().Load(path.c_str(), 1);
    }
}

void CheckMovies(MissingList& missing)
{
    for (const std::string& path : FilePath::FindFiles("Data:Movies/*.lua", false, 2))
    {
        LuaConfig file;
        std::string movie, audio;
        if (LuaConfigSave::LoadLua(file, path) && file.GetString("movie", movie))
        {
            missing.ExpectFile("Data:Movies/" + movie, path);
        }
        if (file.GetString("audio", audio) && !audio.empty())
        {
            missing.ExpectSound(audio, path);
        }
    }
}

void CheckPictures(MissingList&)
{
    for (const char* pattern : {"Data:Art/*.tga", "Data:Art/*.dds", "Data:Art/*.jpg", "Data:Art/*.bmp"})
    {
        for (const std::string& path : FilePath::FindFiles(pattern, true, 2))
        {
            Image::Load(path.c_str(), IT_KeepFileType);
        }
    }
}

void CheckBlueprints(MissingList&)
{
    const ModelLibrary library;
    for (const std::string& path : FilePath::FindFiles("Data:Art/Models/*.abp", true, 2))
    {
        AnimatorBlueprintIO::Create(path.c_str());
    }
    SimVisAttributes::ForgetFolderDefaults();
}
