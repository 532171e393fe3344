#include "tools/panelcheck/Stage.h"

#include <cstdlib>

#include "kits/draw/Device.h"
#include "kits/host/Window.h"
#include "kits/panel/ScreenManager.h"
#include "renderanim/texture/Screenshot.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "text/FontTypefaceWin.h"
#include "ui/Movie.h"

Stage::Stage(int width, int height)
{
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    Plat::Window::Setup();
    Plat::Window::SetWindowSize(0, 0, width, height);
    sp::Device::InspectDevices({});
    if (!sp::Device::Setup(sp::Device::GetDeviceList().front(), "Data:Shaders", {}) ||
        sp::Device::Instance()->IsNull() ||
        !sp::Device::Instance()->SetMode({.width = uint32_t(width), .height = uint32_t(height)}))
    {
        throw std::runtime_error("there is nothing to draw with");
    }
    FontDB::Create();
    FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryWin>());
    FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
    FontDB::Instance()->LoadAll();
    ra::MovieManager::Initialize();
}

Stage::~Stage()
{
    ra::MovieManager::Shutdown();
    FontDB::Destroy();
    Inv::Shutdown();
    sp::Device::Shutdown();
    Plat::Window::Shutdown();
}

void Stage::Draw()
{
    sp::Device& device = *sp::Device::Instance();
    device.BeginFrame();
    device.Clear(sp::ClearAll, 0xFF000000, 1, 0);
    UI::ScreenManager::i()->Draw(0);
    device.EndFrame();
}

bool Stage::Save(const std::string& path) const
{
    return ra::GrabScreenshot(path.c_str(), 0, 0);
}
