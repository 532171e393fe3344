#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "fx/data/FXHandle.h"
#include "fx/data/FXObjectManagerInterface.h"
#include "fx/data/FXRepository.h"
#include "fx/render/FXTextures.h"
#include "kits/core/StatGraph.h"

class FXCallback;
class FXLog;

/// The effects: loads their types by name, spawns them, and owns what moves and draws them. Main thread.
///
///     const FXHandle smoke = manager.Spawn("wreck_smoke", place);
///     smoke.Start(manager.GetObjectManager());
///
/// Names are paths below "Data:ART\FX\" without extension, in any case and with any slashes.
class FXManager : private FXTypeSource
{
public:
    /// False when not even the effect that stands in for missing ones can be loaded.
    static bool Initialize();
    static void ShutDown();
    static FXManager* Instance() { return sInstance; } // null outside the two

    // Types. They stay until Reset. -------------------------------------------------------------------------

    /// Null for "", and with cacheOnly for one that is not loaded.
    FXBase* TypeGet(std::string_view name, bool cacheOnly = false);
    FXBase* TypeGetPrepared(std::string_view name);

    /// An empty effect stands in for one that can't be loaded, which is warned about once.
    FXBase* TypeLoad(std::string_view name);

    /// Null for one that can't be loaded.
    FXBase* LoadType(const std::string& name) override;

    /// Through the warehouse, like everything that a match loads ahead.
    static void Preload(const char* name);

    // Live effects ------------------------------------------------------------------------------------------

    /// The caller gives it its size and starts it. A null handle when spawning is off, the effect is not
    /// worth it at that distance and load, or the pool is full.
    FXHandle Spawn(std::string_view name, const Math::Matrix43f& transform);

    void SetSpawningEnabled(bool isEnabled) { mIsSpawningEnabled = isEnabled; }
    bool IsSpawningEnabled() const { return mIsSpawningEnabled; }

    /// While the ground starts its own actions: their effects are ambient.
    void SetTerrainActionsRunning(bool areRunning) { mAreTerrainActionsRunning = areRunning; }
    bool AreTerrainActionsRunning() const { return mAreTerrainActionsRunning; }

    FXObjectManagerInterface& GetObjectManager() const { return *mObjects; }

    /// All effects of the old one go. Null: a default one.
    void SetObjectManager(std::unique_ptr<FXObjectManagerInterface> objects);

    /// Every live effect and every type goes.
    void Reset();

    void SetWind(const Math::Vector3f& wind);

    // Quality, 0 to 3; it follows the system's settings. ----------------------------------------------------

    void ApplyDensity(uint32_t density);
    void ApplyFidelity(uint32_t fidelity); // the number of texture pages follows with CreateTextures
    int GetDensity() const { return mDensity; }
    int GetFidelity() const { return mFidelity; }

    /// Starts the texture pack anew. Answers the size of a texel.
    float CreateTextures();
    FXTextures& GetTextures() { return mTextures; }

    // The frame ---------------------------------------------------------------------------------------------

    void BeginFrame();
    void CreateStatChannels();
    void DestroyStatChannels();
    void ReportStats();

    // For the physics of effects. ---------------------------------------------------------------------------

    /// Is called once a frame during a match. Replaces the one before.
    void AddPhyWorldEnv(std::function<void()> step);
    void RemovePhyWorldEnv();
    void CallEnvironments() const;

    /// Reset sets a state of theirs to true while it works, and then back. Both may be empty.
    void SetResetHooks(std::function<bool()> get, std::function<void(bool)> set);

    // For those who look for a fault. -----------------------------------------------------------------------

    void EnableLog(bool isEnabled);
    FXLog* GetLog() const { return mLog.get(); } // null while it is off
    void DumpLog();
    void DumpTextures();
    void SetDebugShader(bool isOn);

    /// As at the start: effects spawn unless the option "nofx" is there, with their own shaders and no log.
    void RestoreSwitches();

private:
    struct Limits
    {
        int near, far; // from these distances on effects get medium and low detail
        int drawn;     // with so many in a frame they get less
        int alive;     // and with so many in all
        int mostLod;
    };

    struct EnvironmentCallback
    {
        std::string name;
        std::function<void()> call;
    };

    FXManager();
    ~FXManager() override;

    static Limits GetLimits(int density);
    uint8_t ChooseLod(const Math::Vector3f& position) const;
    std::vector<FXPtr<FXBase>>::iterator FindPlace(const std::string& name);
    FXPtr<FXBase> ReadFile(const std::string& name);

    static inline FXManager* sInstance = nullptr;

    FXTextures mTextures;
    std::vector<FXPtr<FXBase>> mTypes; // by name
    std::vector<std::string> mLoading; // files that are being read, the innermost last
    std::set<std::string> mUnloadable;
    std::unique_ptr<FXObjectManagerInterface> mObjects;

    Limits mLimits{};
    int mDensity = 3, mFidelity = 3;
    std::unique_ptr<FXCallback> mSettings;
    bool mIsSpawningEnabled = true, mAreTerrainActionsRunning = false;

    std::vector<EnvironmentCallback> mEnvironments;
    std::function<bool()> mGetResetState;
    std::function<void(bool)> mSetResetState;

    std::vector<StatGraph::Handle> mChannels;
    std::unique_ptr<FXLog> mLog;
};
