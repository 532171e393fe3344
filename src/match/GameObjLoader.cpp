#include "match/GameObjLoader.h"

#include <functional>
#include <map>
#include <span>
#include <vector>

#include "dca/ActionDatabase.h"
#include "kits/core/Inv.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Options.h"
#include "kits/host/Time.h"
#include "kits/panel/ScreenManager.h"
#include "kits/pool/MemStats.h"
#include "match/GameObjSteps.h"
#include "match/MatchSound.h"

namespace
{
using EntryPointer = std::unique_ptr<InitList::Entry>;

/// Entries that other layers have registered to run before and after a step.
struct Guests
{
    std::vector<EntryPointer> before, after;
};

/// By the name of the step.
std::map<std::string, Guests>& GetGuests()
{
    static std::map<std::string, Guests> guests;
    return guests;
}

/// One entry of the load list: the match's own work and the guests around it. All of it runs in one frame,
/// unless a part needs more.
class Step final : public InitList::Entry
{
public:
    /// own may be null.
    Step(const char* name, EntryPointer own) : mName(name), mOwn(std::move(own)) {}

    InitList::LoadResult Load() override
    {
        if (mWork.empty())
        {
            CollectWork();
        }
        while (mLoaded < mWork.size())
        {
            const InitList::LoadResult result = LoadPart(*mWork[mLoaded]);
            if (result == InitList::Failed)
            {
                Unload();
            }
            if (result != InitList::Done)
            {
                return result;
            }
            ++mLoaded;
        }
        return InitList::Done;
    }

    void Unload() override
    {
        while (mLoaded > 0)
        {
            mWork[--mLoaded]->Unload();
        }
        mWork.clear();
    }

    float Progress() override
    {
        return mLoaded < mWork.size() ? (float(mLoaded) + mWork[mLoaded]->Progress()) / float(mWork.size())
                                      : 0;
    }

    void Abort() override
    {
        if (mLoaded < mWork.size())
        {
            mWork[mLoaded]->Abort();
        }
        Unload();
    }

private:
    void CollectWork()
    {
        const Guests& guests = GetGuests()[mName];
        for (const EntryPointer& entry : guests.before)
        {
            mWork.push_back(entry.get());
        }
        if (mOwn)
        {
            mWork.push_back(mOwn.get());
        }
        for (const EntryPointer& entry : guests.after)
        {
            mWork.push_back(entry.get());
        }
    }

    /// Damaged data end the load, not the program.
    InitList::LoadResult LoadPart(InitList::Entry& entry)
    {
        try
        {
            return entry.Load();
        }
        catch (const std::exception& error)
        {
            dbTimeStampedTracefAux("GAME -- load step '%s': %s", mName, error.what());
            return InitList::Failed;
        }
    }

    const std::string mName;
    EntryPointer mOwn;
    std::vector<InitList::Entry*> mWork; // while it loads, and until it has unloaded
    size_t mLoaded = 0;
};

/// Loads what waits in the warehouse, for a while in each frame.
class QueuedResources final : public InitList::Entry
{
public:
    static constexpr uint32_t SliceMilliseconds = 150;

    QueuedResources() { Reset(); }

    InitList::LoadResult Load() override
    {
        const uint32_t start = Plat::Time::GetTimeMilliseconds();
        do
        {
            mRemaining = Inv::Warehouse::LoadResources(1);
        } while (mRemaining > 0 && Plat::Time::GetTimeMilliseconds() - start < SliceMilliseconds);
        if (mLoadCount < mRemaining)
        {
            dbTimeStampedTracefAux("GameObjLoader - upgrading load_count from %u to %u", mLoadCount,
                                   mRemaining);
            mLoadCount = mRemaining;
        }
        if (mRemaining > 0)
        {
            return InitList::NotFinished;
        }
        Reset();
        Trace("LOAD_DONE");
        return InitList::Done;
    }

    void Unload() override
    {
        Trace("Unload");
        Reset();
    }

    /// Never goes back: when more is queued on the way, the rest of the bar is shared anew.
    float Progress() override
    {
        if (mLoadCount == 0)
        {
            return 0;
        }
        const float done = 1 - float(mRemaining) / float(mLoadCount);
        const float progress = mBase + (1 - mBase) * done;
        if (mProgress > progress)
        {
            mLoadCount = mRemaining;
            mBase = mProgress;
        }
        mProgress = std::max(mProgress, progress);
        return mProgress;
    }

    void Abort() override
    {
        Trace("Abort");
        Inv::Warehouse::LoadResources(0, true);
        Reset();
    }

    /// The load list has two of these entries; the address tells them apart.
    void Trace(const char* what) const
    {
        dbTimeStampedTracefAux("GameObjLoader %08x - %s", uint32_t(uintptr_t(this)), what);
    }

private:
    void Reset()
    {
        Trace("resetting counters");
        mLoadCount = mRemaining = 0;
        mProgress = mBase = 0;
    }

    uint32_t mLoadCount = 0, mRemaining = 0;
    float mProgress = 0, mBase = 0;
};

/// Runs after the sound system has started.
void StartLoadSound()
{
    MatchSound::OnLoadBegins();
    MatchSound::PrecacheMusic();
}

void PrecacheActions()
{
    dca::ActionDatabase* actions = dca::ActionDatabase::Instance();
    if (actions && !Plat::Options::Exist("fastload") && !Plat::Options::Exist("noprecache"))
    {
        actions->Reload(); // there may be new files
        actions->PrecacheAll();
    }
}

/// Asking a model for its data completes its loading.
void TouchModels()
{
    constexpr const char* type = "Render Model";
    for (unsigned i = 0; i < Inv::Warehouse::GetResourcesCount(type); ++i)
    {
        if (const Inv::ResourceRef model = Inv::Warehouse::GetResource(type, i))
        {
            model->GetData();
        }
    }
}

void PreloadDeviceResources()
{
    if (sp::Device* device = sp::Device::Instance())
    {
        const uint32_t start = Plat::Time::GetTimeMilliseconds();
        device->PreloadResources();
        dbTimeStampedTracefAux("PreloadResources took %dms.", Plat::Time::GetTimeMilliseconds() - start);
    }
}

void ShowScreensReady()
{
    UI::ScreenManager::i()->Flush();
}

// How the table below names the match's own work.

using Work = GameObjSteps;

EntryPointer None(const Work&)
{
    return nullptr;
}

template<void (*Load)()> EntryPointer Call(const Work&)
{
    auto load = InitList::EntryLoadVoid(Load);
    return std::make_unique<InitList::EntryTemplate<decltype(load), void (*)()>>(load, &InitList::NoUnload);
}

EntryPointer LoadQueue(const Work&)
{
    auto loader = std::make_unique<QueuedResources>();
    loader->Trace("Created loader");
    return loader;
}

void NoUnload(Work&) {}

/// Names a part of the match's work by its member functions.
template<auto Begin, auto End> class WorkEntry final : public InitList::Entry
{
public:
    explicit WorkEntry(const Work& work) : mWork(work) {}
    InitList::LoadResult Load() override
    {
        return std::invoke(Begin, mWork) ? InitList::Done : InitList::Failed;
    }
    void Unload() override { std::invoke(End, mWork); }

private:
    Work mWork;
};

template<auto Begin, auto End = &NoUnload> EntryPointer Do(const Work& work)
{
    return std::make_unique<WorkEntry<Begin, End>>(work);
}

struct StepInfo
{
    const char* name;
    EntryPointer (*makeWork)(const Work&);
    float weight = 1;
};

constexpr StepInfo MatchSteps[] = {
    {"MemShrink", &Call<&MemShrink>},
    {"Sync Checking", &Do<&Work::StartSyncChecking, &Work::StopSyncChecking>},
    {"Profile Settings", &Call<[] {}>},
    {"FX Texture Pack", &None},
    {"Camera Settings", &None},
    {"Physics initialization", &None},
    {"Sound initialization", &Call<&StartLoadSound>},
    {"World Blueprint", &Do<&Work::CreateFactories, &Work::DestroyFactories>},
    {"SimVis System", &None},
    {"Initialize the MOD", &Do<&Work::CreateModGame, &Work::DestroyModGame>},
    {"CPU AI", &Do<&Work::CreateComputers, &Work::DestroyComputers>},
    {"Water Reflection Texture Manager", &None},
    {"Blueprint System", &Do<&Work::PrecacheBlueprints>},
    {"Load Actions", &Call<&PrecacheActions>},
    {"Session Precache", &Do<&Work::PrecacheScenario>},
    {"Load Resources - *** TEMP ***", &LoadQueue, 35},
    {"Session", &Do<&Work::CreateWorld, &Work::DestroyWorld>},
    {"Water Reflection Manager", &None},
    {"LocalAO System", &None},
    {"Player Setup", &Do<&Work::CreatePlayers, &Work::ForgetPlayers>},
    {"Vesk System", &Do<&Work::LoadMissionScripts>},
    {"Simulation", &Do<&Work::StartSimulation, &Work::StopSimulation>},
    {"UI System", &Do<&Work::StartInterface, &Work::StopInterface>},
    {"FX System", &None},
    {"Nis System", &None},
    {"LUA", &Do<&Work::AddConsoleLibraries, &Work::RemoveConsoleLibraries>},
    {"Vesk System Step 2", &Do<&Work::AddMissionLibraries, &Work::RemoveMissionLibraries>},
    {"CPU AI Init", &Do<&Work::StartComputers, &Work::StopComputers>},
    {"Vesk Init", &Do<&Work::StartMissionScript>},
    {"Load Resources", &LoadQueue, 10},
    {"PreDisplay", &Call<&ShowScreensReady>},
    {"NeuterModels", &Call<&TouchModels>},
    {"D3DPrecache", &Call<&PreloadDeviceResources>},
    {"MemShrink", &Call<&MemShrink>},
    {"Ambient Audio", &Do<&Work::LoadAmbientAudio, &Work::StopAmbientAudio>},
};

constexpr StepInfo CounterattackSteps[] = {
    {"Counterattack - Show Loading Screen", &Do<&Work::ShowLoadScreen>},
    {"Counterattack - Prepare Sim", &Do<&Work::PrepareCounterattack>},
    {"Counterattack - Reset UI", &Do<&Work::ResetInterface>},
    {"Counterattack - Prepare Script", &Do<&Work::PrepareCounterattackScript>},
    {"Counterattack - Save Game", &Do<&Work::SaveCounterattack>},
};

void Fill(InitList::Manager& list, std::span<const StepInfo> steps, const Work& work)
{
    for (const StepInfo& step : steps)
    {
        list.Register(new Step(step.name, step.makeWork(work)), step.name, step.weight);
    }
}

bool IsKnown(std::string_view name)
{
    const auto hasName = [&](const StepInfo& step) { return step.name == name; };
    return std::ranges::any_of(MatchSteps, hasName) || std::ranges::any_of(CounterattackSteps, hasName);
}
}

void GameObjLoader::Register(const char* stepName, Place place, std::unique_ptr<InitList::Entry> entry)
{
    Assert(!GameObj::Get() || !GameObj::Get()->IsRunning());
    if (!IsKnown(stepName))
    {
        dbFatalfAux("GAME -- there is no load step '%s'", stepName);
    }
    Guests& guests = GetGuests()[stepName];
    (place == Before ? guests.before : guests.after).push_back(std::move(entry));
}

void GameObjLoader::Clear()
{
    GetGuests().clear();
}

void GameObjLoader::RegisterSteps(const GameObjSteps& work, InitList::Manager& list,
                                  InitList::Manager& counterattack)
{
    Fill(list, MatchSteps, work);
    Fill(counterattack, CounterattackSteps, work);
}
