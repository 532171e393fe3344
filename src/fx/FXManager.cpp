#include "fx/FXManager.h"

#include <algorithm>

#include "fx/FXCommands.h"
#include "fx/FXDefaultObjectManager.h"
#include "fx/FXLog.h"
#include "fx/FXResource.h"
#include "fx/data/EffectFile.h"
#include "fx/data/FXEnvironment.h"
#include "fx/data/FXObject.h"
#include "fx/render/FXDisplacementPass.h"
#include "fx/render/FXLensFlareRenderer.h"
#include "fx/render/FXRender.h"
#include "fx/types/FXClasses.h"
#include "kits/calc/Vector.h"
#include "kits/core/SystemConfig.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/host/Crt.h"
#include "kits/host/Options.h"
#include "kits/vault/FilePath.h"
#include "renderanim/texture/TexturePack.h"

namespace
{
constexpr const char* EmptyEffect = "badfx_empty";
constexpr const char* PhysicsCallback = "FXPhyWorldEnv";
constexpr uint32_t BestQuality = 3;

// Far more than any effect needs. Files that refer to each other could else make a tree without end.
constexpr size_t MaxFileNesting = 16;
constexpr int MaxTypesInTree = 1024;

constexpr const char* ChannelNames[] = {"FX Object Count",           "FX Frame Updated", "FX Frame Displayed",
                                        "FX Frame Meshes Displayed", "FX Frame Batches", "FX Frame Triangles",
                                        "FX Secondary Cull",         "FX Spawn Cull"};

std::string NormalizeEffectName(std::string_view name)
{
    std::string normal(name.substr(0, std::min<size_t>(name.find('\0'), 1023)));
    Crt::StrLower(normal);
    std::ranges::replace(normal, '/', '\\');
    return normal;
}

bool FitsBudget(const FXType& type, int& budget)
{
    for (int i = 0; i < type.GetChildCount(); ++i)
    {
        if (const FXType* child = type.GetChild(i); child && (--budget < 0 || !FitsBudget(*child, budget)))
        {
            return false;
        }
    }
    return true;
}
}

/// Hands changed settings on to the manager.
class FXCallback : public SystemConfig::Callback
{
public:
    explicit FXCallback(FXManager& manager)
        : mManager(manager),
          mHandle(SystemConfig::RegisterCallback(this, {KeyOf("EffectsDensity"), KeyOf("EffectsFidelity")}))
    {}
    ~FXCallback() override { SystemConfig::UnregisterCallback(mHandle); }

    void OnSettingChanged(Dictionary::Key key, uint32_t, uint32_t value) override
    {
        if (key == KeyOf("EffectsDensity"))
        {
            mManager.ApplyDensity(value);
        }
        else
        {
            mManager.ApplyFidelity(value);
        }
    }

private:
    FXManager& mManager;
    int mHandle;
};

// Life ------------------------------------------------------------------------------------------------------

bool FXManager::Initialize()
{
    AssertMainThread();
    Assert(!sInstance);
    RegisterEffectClasses();
    sInstance = new FXManager;
    if (sInstance->TypeLoad(EmptyEffect))
    {
        return true;
    }
    ShutDown();
    return false;
}

void FXManager::ShutDown()
{
    AssertMainThread();
    delete sInstance; // live effects look for it as they go
    sInstance = nullptr;
}

FXManager::FXManager()
    : mObjects(FXDefaultObjectManager::Create()), mSettings(std::make_unique<FXCallback>(*this))
{
    mDensity = int(std::min(SystemConfig::GetSetting("EffectsDensity"), BestQuality));
    Limits limits = GetLimits(mDensity);
    Plat::Options::Get("FXnear", limits.near);
    Plat::Options::Get("FXfar", limits.far);
    Plat::Options::Get("FXRenderLimit", limits.drawn);
    Plat::Options::Get("FXObjectLimit", limits.alive);
    limits.alive = std::clamp(limits.alive, 0, int(FXMemory::MostBlocks));
    FXMemory::Create(uint32_t(limits.alive));
    mLimits = limits;

    FXCommands::Register();
    FXRender::Create();
    FXDisplacementPass::Create();
    FXLensFlareRenderer::Create();
    ApplyFidelity(SystemConfig::GetSetting("EffectsFidelity"));
    CreateTextures();
    RestoreSwitches();
}

FXManager::~FXManager()
{
    FXCommands::Unregister();
    mObjects->DestroyAll(); // first: they still have to do with the renderers
    FXLensFlareRenderer::Destroy();
    FXDisplacementPass::Destroy();
    FXRender::Destroy();
    Reset();
    mObjects.reset();
    DestroyStatChannels();
    FXMemory::Destroy();
    FXSetWind({0, 0, 0});
}

void FXManager::SetObjectManager(std::unique_ptr<FXObjectManagerInterface> objects)
{
    mObjects->DestroyAll();
    mObjects = objects ? std::move(objects) : FXDefaultObjectManager::Create();
}

void FXManager::Reset()
{
    const bool stateBefore = mGetResetState && mGetResetState();
    if (mSetResetState)
    {
        mSetResetState(true);
    }

    mObjects->DestroyAll();
    if (mLog)
    {
        mLog = std::make_unique<FXLog>();
    }
    Inv::Warehouse::Flush(FXResourceTypeInfo::Instance()); // or preloading would find them and load nothing
    for (const FXPtr<FXBase>& type : mTypes)
    {
        type->Unprepare();
    }
    mTypes.clear();
    mUnloadable.clear();
    // While somebody still holds a type, the memory waits for the next time.
    if (FXType::GetLiveTypeCount() == 0)
    {
        FXAllocator::Clear();
    }

    if (mSetResetState)
    {
        mSetResetState(stateBefore);
    }
}

// Types -----------------------------------------------------------------------------------------------------

std::vector<FXPtr<FXBase>>::iterator FXManager::FindPlace(const std::string& name)
{
    return std::ranges::lower_bound(mTypes, std::string_view(name), {}, [](const FXPtr<FXBase>& type) {
        return std::string_view(type->GetName());
    });
}

FXBase* FXManager::TypeGet(std::string_view name, bool cacheOnly)
{
    const std::string normal = NormalizeEffectName(name);
    if (const auto place = FindPlace(normal); place != mTypes.end() && (*place)->GetName() == normal)
    {
        return place->Get();
    }
    return cacheOnly || normal.empty() ? nullptr : TypeLoad(normal);
}

FXBase* FXManager::TypeGetPrepared(std::string_view name)
{
    FXBase* type = TypeGet(name);
    if (type)
    {
        type->PrepareIfNeeded();
    }
    return type;
}

FXBase* FXManager::TypeLoad(std::string_view name)
{
    AssertMainThread();
    const std::string normal = NormalizeEffectName(name);
    const bool hasFailedBefore = mUnloadable.contains(normal);
    FXBase* type = LoadType(normal);
    if (mTextures.TakeLoadError())
    {
        dbWarningfAux(ArtChannel, "TypeLoad: Error occurred loading fx file '%s'.", normal);
    }
    if (type)
    {
        return type;
    }
    if (!hasFailedBefore)
    {
        dbWarningfAux(ArtChannel, "TypeLoad: Error, cannot load fx file '%s'.", normal);
    }
    if (normal == EmptyEffect)
    {
        return nullptr;
    }
    type = TypeGet(EmptyEffect);
    if (!type && !hasFailedBefore)
    {
        dbWarningfAux(ArtChannel, "TypeLoad: Error, BADFX could not be loaded.");
    }
    return type;
}

FXBase* FXManager::LoadType(const std::string& name)
{
    const std::string normal = NormalizeEffectName(name);
    if (FXBase* loaded = TypeGet(normal, true); loaded || normal.empty() || mUnloadable.contains(normal))
    {
        return loaded;
    }
    if (mLoading.size() >= MaxFileNesting || std::ranges::count(mLoading, normal) > 0)
    {
        dbWarningfAux(ArtChannel, "Effect '%s' refers to '%s' in a circle or too deep.", mLoading.back(),
                      normal);
        return nullptr;
    }

    mLoading.push_back(normal);
    const FXPtr<FXBase> type = ReadFile(normal);
    mLoading.pop_back();
    if (!type)
    {
        mUnloadable.insert(normal);
        return nullptr;
    }
    type->SetName(KeyOf(normal));
    mTypes.insert(FindPlace(normal), type);
    type->OnLoaded(mObjects.get());
    return type.Get();
}

FXPtr<FXBase> FXManager::ReadFile(const std::string& name)
{
    const std::string path = FXGetFilePath(name);
    const bool isName = name.find('.') == name.npos; // a dot is fatal in the name of a type
    const std::unique_ptr<ByteStream> stream = isName ? FilePath::OpenStream(path, StreamRead) : nullptr;
    if (!stream)
    {
        dbWarningfAux(ArtChannel, "Failed to open '%s'", path);
        return {};
    }
    try
    {
        FXPtr<FXBase> root = fx::ReadRootObject(*stream, *this);
        int budget = MaxTypesInTree;
        if (const auto* type = dynamic_cast<FXType*>(root.Get()); type && !FitsBudget(*type, budget))
        {
            throw fs::StreamException("it consists of too many effects");
        }
        return root;
    }
    catch (const fs::StreamException& error)
    {
        dbWarningfAux(ArtChannel, "Failed to read '%s': %s", path, error.what());
        return {};
    }
}

void FXManager::Preload(const char* name)
{
    if (sInstance && name && *name)
    {
        Inv::Warehouse::GetResource(name, FXResourceTypeInfo::Instance());
    }
}

// Live effects ----------------------------------------------------------------------------------------------

uint8_t FXManager::ChooseLod(const Math::Vector3f& position) const
{
    const float distanceSq = Math::LengthSquared(position - mObjects->GetCameraPosition());
    const auto isWithin = [distanceSq](int limit) { return distanceSq < float(limit) * float(limit); };
    int lod = isWithin(mLimits.near) ? FXLodHigh : isWithin(mLimits.far) ? FXLodMedium : FXLodLow;

    const FXRender* renderer = FXRender::Instance();
    const int drawn = renderer ? renderer->GetCounters().objectsBefore : 0;
    if (drawn >= mLimits.drawn || FXObject::GetLiveCount() >= mLimits.alive)
    {
        lod = std::max<int>(lod / 2, FXLodLow);
    }
    return uint8_t(std::min(lod, mLimits.mostLod));
}

FXHandle FXManager::Spawn(std::string_view name, const Math::Matrix43f& transform)
{
    AssertMainThread();
    auto* type = mIsSpawningEnabled ? dynamic_cast<FXType*>(TypeGetPrepared(name)) : nullptr;
    if (!type)
    {
        return {};
    }
    if (FXObject::GetLiveCount() >= mLimits.alive)
    {
        mObjects->Trim();
    }
    const uint8_t lod = ChooseLod(transform.row[3]);
    FXObject* object = lod & type->lodMask ? type->CreateObject(nullptr, lod) : nullptr;
    if (!object)
    {
        return {};
    }
    object->SetTransform(transform);
    mObjects->Register(*object, nullptr);
    if (mLog)
    {
        mLog->CountSpawn(*object);
    }
    return FXMemory::MakeHandle(object);
}

void FXManager::SetWind(const Math::Vector3f& wind)
{
    FXSetWind(wind);
}

// Quality ---------------------------------------------------------------------------------------------------

FXManager::Limits FXManager::GetLimits(int density)
{
    constexpr Limits byDensity[] = {{46, 100, 200, 2000, FXLodMedium},
                                    {46, 100, 500, 4000, FXLodHigh},
                                    {46, 100, 1000, 6000, FXLodHigh},
                                    {46, 100, 2000, 10000, FXLodHigh}};
    return byDensity[density];
}

void FXManager::ApplyDensity(uint32_t density)
{
    mDensity = int(std::min(density, BestQuality));
    mLimits = GetLimits(mDensity);
}

void FXManager::ApplyFidelity(uint32_t fidelity)
{
    mFidelity = int(std::min(fidelity, BestQuality));
    if (FXRender* renderer = FXRender::Instance())
    {
        renderer->SetFidelity(mFidelity);
    }
    FXDisplacementPass::Instance()->SetFidelity(mFidelity);
}

float FXManager::CreateTextures()
{
    const float texel = mTextures.CreatePack(mFidelity);
    if (FXRender* renderer = FXRender::Instance())
    {
        renderer->SetHalfTexelSize(texel / 2);
    }
    return texel;
}

// The frame -------------------------------------------------------------------------------------------------

void FXManager::BeginFrame()
{
    AssertMainThread();
    if (mLog)
    {
        mLog->BeginFrame();
    }
    if (FXRender* renderer = FXRender::Instance())
    {
        renderer->ResetFrameStats();
    }
    if (FXObjectManagerInterface::SpawnFilterInterface* filter = mObjects->GetSpawnFilter())
    {
        filter->NewFrame();
    }
}

void FXManager::CreateStatChannels()
{
    DestroyStatChannels();
    for (const char* name : ChannelNames)
    {
        mChannels.push_back(StatGraph::ChannelCreate(name));
    }
}

void FXManager::DestroyStatChannels()
{
    std::ranges::for_each(mChannels, StatGraph::ChannelDestroy);
    mChannels.clear();
}

void FXManager::ReportStats()
{
    const FXRender::Counters drawn =
        FXRender::Instance() ? FXRender::Instance()->GetCounters() : FXRender::Counters();
    const FXLog::Frame logged = mLog ? mLog->GetTotals() : FXLog::Frame();
    const FXObjectManagerInterface::SpawnFilterInterface* filter = mObjects->GetSpawnFilter();
    const int values[std::size(ChannelNames)] = {FXObject::GetLiveCount(),
                                                 logged.updated,
                                                 drawn.objects,
                                                 drawn.meshes,
                                                 drawn.batches,
                                                 drawn.triangles,
                                                 logged.culled,
                                                 filter ? int(filter->GetRejectCount()) : 0};
    for (size_t i = 0; i < mChannels.size(); ++i)
    {
        StatGraph::ChannelSubmit(mChannels[i], float(values[i]));
    }
}

// Physics ---------------------------------------------------------------------------------------------------

void FXManager::AddPhyWorldEnv(std::function<void()> step)
{
    RemovePhyWorldEnv();
    mEnvironments.push_back({PhysicsCallback, std::move(step)});
}

void FXManager::RemovePhyWorldEnv()
{
    std::erase_if(mEnvironments,
                  [](const EnvironmentCallback& entry) { return entry.name == PhysicsCallback; });
}

void FXManager::CallEnvironments() const
{
    for (const EnvironmentCallback& entry : std::vector(mEnvironments)) // one may remove itself
    {
        entry.call();
    }
}

void FXManager::SetResetHooks(std::function<bool()> get, std::function<void(bool)> set)
{
    mGetResetState = std::move(get);
    mSetResetState = std::move(set);
}

// Looking for faults ----------------------------------------------------------------------------------------

void FXManager::EnableLog(bool isEnabled)
{
    if (isEnabled != (mLog != nullptr))
    {
        mLog = isEnabled ? std::make_unique<FXLog>() : nullptr;
    }
}

void FXManager::DumpLog()
{
    if (mLog)
    {
        mLog->Dump();
        mLog->BeginFrame();
    }
    mTextures.GetPack()->DumpUsage("FX");
}

void FXManager::DumpTextures()
{
    mTextures.GetPack()->DumpPagesTxq("FX");
}

void FXManager::SetDebugShader(bool isOn)
{
    if (FXRender* renderer = FXRender::Instance())
    {
        renderer->SetUseDebugShader(isOn);
    }
}

void FXManager::RestoreSwitches()
{
    SetSpawningEnabled(!Plat::Options::Exist("nofx"));
    SetDebugShader(false);
    EnableLog(false);
}
