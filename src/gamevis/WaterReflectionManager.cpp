#include "gamevis/WaterReflectionManager.h"

#include <memory>

#include "gamevis/MatchCamera.h"
#include "kits/fault/Fault.h"
#include "kits/host/Time.h"
#include "scene/weather/Atmosphere.h"
#include "terrain/WaterSurfaceSettings.h"
#include "viz/Manager.h"
#include "world/GEWorld.h"

namespace
{
class WaterReflectionManager : public Viz::Observer
{
public:
    explicit WaterReflectionManager(GEWorld& world) : mWorld(world) {}

private:
    void OnObjectAdded(Viz::Object&) override {}
    void OnObjectRemoved(Viz::Object&) override {}
    void Update(float seconds) override
    {
        WaterSurfaceSettings* water = WaterSurfaceSettings::Get();
        const ra::Atmosphere* atmosphere = mWorld.GetAtmosphere();
        if (!water || !atmosphere)
        {
            return;
        }
        water->Update(seconds, atmosphere->current.windAngle, atmosphere->current.windSpeed);
        if (const MatchCamera* camera = MatchCamera::Get())
        {
            water->SetScreenRect(camera->man.viewport);
        }
    }

    GEWorld& mWorld;
};

std::unique_ptr<WaterReflectionManager> currentManager;
}

bool WaterReflectionManagerSetup(GEWorld& world)
{
    dbTimeStampedTracefAux("GAME - WaterReflectionManagerSetup");
    const uint32_t start = Plat::Time::GetTimeMilliseconds();
    currentManager = std::make_unique<WaterReflectionManager>(world);
    if (Viz::Manager* manager = Viz::Manager::Get())
    {
        manager->AddObserver(currentManager.get());
    }
    dbTimeStampedTracefAux("GAME - WaterReflectionManagerSetup finished in %u ms",
                           Plat::Time::GetTimeMilliseconds() - start);
    return true;
}

void WaterReflectionManagerDestroy()
{
    currentManager.reset();
}
