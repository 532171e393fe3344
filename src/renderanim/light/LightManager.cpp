#include "renderanim/light/LightManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "kits/calc/Hash.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/draw/DrawItem.h"
#include "kits/draw/Shader.h"
#include "kits/draw/Texture.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "renderanim/light/LightProbeGrid.h"
#include "renderanim/light/LightmapTexture.h"

using ra::LightInfo;

namespace
{
std::unique_ptr<LightManager> current;

/// Between 0 and 1, in 16 bits: how much a light matters at a place.
uint32_t GetImportance(const LightInfo& light, const Math::Vector3f& place)
{
    float value = 0.299f * light.colour.x + 0.587f * light.colour.y + 0.114f * light.colour.z;
    switch (light.type)
    {
    case LightInfo::Directional:
    case LightInfo::Free:
        break;
    case LightInfo::Point:
        value *= ra::GetPointLightStrength(light, place);
        break;
    case LightInfo::Harmonics:
        return 0;
    default:
        dbErrorfAux("Unsupported light type");
        return 0;
    }
    return uint32_t(std::lround(std::clamp(value, 0.0f, 1.0f) * 65535));
}

float GetBrightness(const LightInfo& light)
{
    return 0.299f * light.colour.x + 0.587f * light.colour.y + 0.114f * light.colour.z;
}

uint32_t GetChecksum(const LightInfo& light)
{
    uint32_t sum = 0;
    const auto add = [&sum](const auto& value) { sum = Crc32Update(sum, &value, sizeof value); };
    add(light.type);
    add(light.position);
    add(light.orientation);
    add(light.colour);
    add(light.attenuationStart);
    add(light.attenuationEnd);
    add(light.coneAngles);
    for (const Math::Vector3f& coefficient : light.harmonics)
    {
        add(coefficient);
    }
    add(light.flag);
    add(light.shadowTextures);
    add(light.cubeShadowTexture);
    return sum;
}

bool Touch(const MathPrim::Spheref& a, const MathPrim::Spheref& b)
{
    const float reach = a.radius + b.radius;
    return reach * reach > Math::LengthSquared(a.centre - b.centre);
}

/// The constants from which shaders compute light from all around.
void MakeShaderHarmonics(const Math::Vector3f (&c)[9], Math::Vector4f (&out)[7])
{
    const auto channel = [](const Math::Vector3f& v, int k) {
        if (k == 0)
        {
            return v.x;
        }
        if (k == 1)
        {
            return v.y;
        }
        return v.z;
    };
    for (int k = 0; k < 3; ++k)
    {
        const auto at = [&](int i) { return channel(c[i], k); };
        out[k] = {-0.325735f * at(3), -0.325735f * at(1), 0.325735f * at(2),
                  0.28209478f * at(0) - 0.07884789f * at(6)};
        out[3 + k] = {0.2731371f * at(4), -0.2731371f * at(5), 0.2365436777472496f * at(6),
                      -0.2731371f * at(7)};
    }
    out[6] = {0.13656855f * c[8].x, 0.13656855f * c[8].y, 0.13656855f * c[8].z, 1};
}
}

namespace ra
{
bool LightInfo::operator==(const LightInfo& other) const
{
    const auto same = [](const auto& a, const auto& b) { return std::memcmp(&a, &b, sizeof a) == 0; };
    return type == other.type && same(position, other.position) && same(orientation, other.orientation) &&
           same(colour, other.colour) && attenuationStart == other.attenuationStart &&
           attenuationEnd == other.attenuationEnd && same(coneAngles, other.coneAngles) &&
           harmonics.size() == other.harmonics.size() &&
           std::equal(harmonics.begin(), harmonics.end(), other.harmonics.begin(), same);
}

bool LightInfo::IsActive() const
{
    switch (type)
    {
    case Directional:
    case Point:
    case Free:
        return colour.x + colour.y + colour.z != 0;
    case Harmonics:
        return !harmonics.empty();
    default:
        return false;
    }
}
}

// Life ------------------------------------------------------------------------------------------------------

LightManager::LightManager() = default;
LightManager::~LightManager() = default;

bool LightManager::Create()
{
    if (current)
    {
        return false;
    }
    current.reset(new LightManager);
    return true;
}

void LightManager::Destroy()
{
    current.reset();
}

LightManager* LightManager::Instance()
{
    return current.get();
}

// Lights ----------------------------------------------------------------------------------------------------

ra::LightHandle LightManager::AddLight(const LightInfo& light)
{
    const std::lock_guard lock(mQueueMutex);
    LightHandle handle{mNextSerial++, 0};
    if (mFreeIndexes.empty())
    {
        handle.index = mIndexCount++;
    }
    else
    {
        handle.index = mFreeIndexes.back();
        mFreeIndexes.pop_back();
    }
    mAdded.push_back({handle, light});
    return handle;
}

void LightManager::RemoveLight(LightHandle light)
{
    if (light)
    {
        const std::lock_guard lock(mQueueMutex);
        mRemoved.push_back(light);
    }
}

LightManager::Light* LightManager::Find(LightHandle light)
{
    return light && light.index < mLights.size() && mLights[light.index].serial == light.serial
               ? &mLights[light.index]
               : nullptr;
}

const LightInfo* LightManager::GetLight(LightHandle light) const
{
    const Light* found = Find(light);
    return found ? &found->info : nullptr;
}

/// Takes new values over and tells where the light reaches.
void LightManager::StoreLight(Light& light, const LightInfo& info, LightHandle handle)
{
    light.info = info;
    light.stamp = ++mStamp;
    light.checksum = GetChecksum(info);

    constexpr float everywhere = 10000;
    const auto bounds =
        std::lower_bound(mBounds.begin(), mBounds.end(), handle.serial,
                         [](const Bounds& entry, uint32_t serial) { return entry.light.serial < serial; });
    bounds->isActive = info.IsActive();
    bounds->sphere = info.type == LightInfo::Point
                         ? MathPrim::Spheref{info.position, info.attenuationEnd}
                         : MathPrim::Spheref{{0, 0, 0}, info.type == LightInfo::Spot ? 0 : everywhere};
}

bool LightManager::UpdateLight(LightHandle handle, const LightInfo& info)
{
    Light* light = Find(handle);
    if (!light)
    {
        return false;
    }
    if (!(light->info == info))
    {
        StoreLight(*light, info, handle);
        mHaveLightsChanged = true;
    }
    else
    {
        // shadow textures don't change which objects the light reaches
        std::copy(std::begin(info.shadowTextures), std::end(info.shadowTextures), light->info.shadowTextures);
    }
    return true;
}

void LightManager::ProcessPendingLights()
{
    AssertMainThread();
    std::vector<Pending> added;
    std::vector<LightHandle> removed;
    {
        const std::lock_guard lock(mQueueMutex);
        added.swap(mAdded);
        removed.swap(mRemoved);
        mLights.resize(std::max<size_t>(mLights.size(), mIndexCount));
    }
    for (const Pending& item : added)
    {
        Light& light = mLights[item.light.index];
        light.serial = item.light.serial;
        const auto place = std::lower_bound(
            mBounds.begin(), mBounds.end(), item.light.serial,
            [](const Bounds& entry, uint32_t serial) { return entry.light.serial < serial; });
        mBounds.insert(place, {item.light, {}, false});
        StoreLight(light, item.info, item.light);
        mHaveLightsChanged = true;
    }
    for (const LightHandle handle : removed)
    {
        Light* light = Find(handle);
        if (!light)
        {
            continue;
        }
        *light = Light();
        ++mStamp; // its place is free for others
        mHaveLightsChanged = true;
        const std::lock_guard lock(mQueueMutex);
        mFreeIndexes.push_back(handle.index);
    }
    if (!removed.empty())
    {
        std::erase_if(mBounds, [this](const Bounds& entry) { return !Find(entry.light); });
    }
}

void LightManager::SetViewFrustum(const MathPrim::Frustum& frustum)
{
    mFrustum = frustum;
    mHaveLightsChanged = true;
}

ra::LightHandle LightManager::FindMainDirectionalLight() const
{
    for (const Bounds& entry : mBounds)
    {
        const LightInfo& light = mLights[entry.light.index].info;
        if (light.type == LightInfo::Directional && light.shadowTextures[0] && light.shadowTextures[1])
        {
            return entry.light;
        }
    }
    return {};
}

// Point lights ----------------------------------------------------------------------------------------------

void LightManager::SetPointLightShadows(const ra::PointLightShadows* shadows)
{
    mShadows = shadows;
    mHaveLightsChanged = true;
}

/// The strongest point lights in sight, as many as there are shadow maps.
void LightManager::FindShadowedLights()
{
    if (!mHaveLightsChanged && mShadowedFrame == mFrame)
    {
        return;
    }
    mHaveLightsChanged = false;
    mShadowedFrame = mFrame;

    constexpr float farthestReach = 20, leastInfluence = 1.1920929e-07f;
    std::vector<std::pair<float, LightHandle>> found;
    const uint32_t count = mShadows ? mShadows->CubeMapCount() : 0;
    for (const Bounds& entry : mBounds)
    {
        LightInfo& light = mLights[entry.light.index].info;
        if (count == 0 || light.type != LightInfo::Point || light.attenuationEnd > farthestReach)
        {
            continue;
        }
        light.cubeShadowTexture = 0;
        const float distance = Math::Length(light.position - mFrustum.world[4]);
        const float influence = light.attenuationEnd / std::max(distance, 1e-6f) * GetBrightness(light);
        if (influence > leastInfluence && mFrustum.IntersectsSphere(entry.sphere))
        {
            found.emplace_back(influence, entry.light);
        }
    }
    std::stable_sort(found.begin(), found.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    found.resize(std::min<size_t>(found.size(), count));

    std::vector<LightHandle> lights;
    for (const auto& [influence, handle] : found)
    {
        sp::Texture* texture = mShadows->CubeTexture(uint32_t(lights.size()));
        texture = texture ? texture : mShadows->FallbackTexture();
        mLights[handle.index].info.cubeShadowTexture = texture ? texture->GetHandle() : 0;
        lights.push_back(handle);
    }
    if (lights != mShadowed)
    {
        mShadowed.swap(lights);
        ++mShadowedStamp;
    }
}

uint32_t LightManager::GetShadowedLightCount()
{
    FindShadowedLights();
    return uint32_t(mShadowed.size());
}

ra::LightHandle LightManager::GetShadowedLight(uint32_t index)
{
    FindShadowedLights();
    return index < mShadowed.size() ? mShadowed[index] : LightHandle();
}

LightmapTexture& LightManager::GetPointLightMap()
{
    if (!mPointLightMap)
    {
        mPointLightMap = std::make_unique<LightmapTexture>();
    }
    return *mPointLightMap;
}

void LightManager::RenderPointLightMap()
{
    std::vector<LightmapTexture::PointLight> lights;
    for (const Bounds& entry : mBounds)
    {
        const LightInfo& light = mLights[entry.light.index].info;
        if (light.type == LightInfo::Point && light.attenuationEnd > 0)
        {
            lights.push_back(
                {light.position, light.colour.x, light.colour.y, light.colour.z, light.attenuationEnd});
        }
    }
    GetPointLightMap().Render(lights);
}

// Lit objects -----------------------------------------------------------------------------------------------

LightManager::LitObjectHandle LightManager::AddLitObject(RequirementsHandle requirements,
                                                         const MathPrim::Spheref& bounds)
{
    AssertMainThread();
    const std::lock_guard lock(mObjectMutex);
    const LitObjectHandle handle = mObjects.Allocate();
    LitObject& object = *mObjects.Get(handle);
    object.requirements = requirements;
    object.bounds = bounds;
    return handle;
}

void LightManager::RemoveLitObject(LitObjectHandle object)
{
    AssertMainThread();
    const std::lock_guard lock(mObjectMutex);
    mObjects.Release(object);
}

void LightManager::AddCandidate(LitObject& object, LightHandle handle, const Math::Vector3f& centre)
{
    const Light& light = mLights[handle.index];
    const uint32_t rank = uint32_t(ra::GetLightPriority(light.info.type)) << 24 |
                          GetImportance(light.info, centre) << 8 | (light.stamp & 255);
    object.candidates.push_back({handle, rank, light.info.type, false});
}

/// Every light that touches the sphere; those with shadows first.
void LightManager::CollectCandidates(LitObject& object, const MathPrim::Spheref& sphere)
{
    object.candidates.clear();
    object.shadowedReach = {};
    for (uint32_t i = 0; i < LitObject::MaxShadowedLights; ++i)
    {
        if (const Light* light = Find(object.shadowed[i]))
        {
            AddCandidate(object, object.shadowed[i], sphere.centre);
            object.shadowedReach[i] =
                Touch(sphere, {light->info.position, light->info.attenuationEnd}) ? 1.0f : 0.0f;
        }
    }
    for (const Bounds& entry : mBounds)
    {
        const auto& shadowed = object.shadowed;
        if (entry.isActive && Touch(sphere, entry.sphere) &&
            std::find(shadowed.begin(), shadowed.end(), entry.light) == shadowed.end())
        {
            AddCandidate(object, entry.light, sphere.centre);
        }
    }
}

/// The same for objects on which the same shines: without point lights, which light each place in another
/// way. With one it is 0.
uint32_t LightManager::GetHash(const std::vector<LitObject::Candidate>& candidates) const
{
    uint32_t hash = 1;
    for (const LitObject::Candidate& candidate : candidates)
    {
        const Light& light = mLights[candidate.light.index];
        if (light.info.type == LightInfo::Point)
        {
            return 0;
        }
        hash = Crc32Update(hash, &light.checksum, sizeof light.checksum);
    }
    return hash;
}

bool LightManager::UpdateLitObject(const Math::Matrix43f& transform, bool fades, LitObjectHandle handle)
{
    if (!mIsSelectionEnabled || !mObjects.IsValidHandle(handle))
    {
        return false;
    }
    LitObject& object = *mObjects.Get(handle);
    if (object.frame == mFrame)
    {
        return false;
    }
    FindShadowedLights();
    bool hasChanged = false;
    if (object.shadowedStamp != mShadowedStamp)
    {
        object.shadowedStamp = mShadowedStamp;
        std::array<LightHandle, LitObject::MaxShadowedLights> shadowed{};
        std::copy_n(mShadowed.begin(), std::min<size_t>(mShadowed.size(), LitObject::MaxShadowedLights),
                    shadowed.begin());
        hasChanged = shadowed != object.shadowed;
        object.shadowed = shadowed;
    }
    object.frame = mFrame;
    object.fades = std::exchange(object.isFading, false);
    if (object.fades)
    {
        object.version = ++mLastVersion;
    }
    if (!hasChanged && object.stamp == mStamp &&
        std::memcmp(&transform, &object.transform, sizeof transform) == 0)
    {
        return false;
    }

    object.transform = transform;
    object.stamp = mStamp;
    object.centre = MathPrim::TransformPoint(object.bounds.centre, transform);
    CollectCandidates(object, {object.centre, object.bounds.radius});
    const uint32_t hashBefore = std::exchange(object.hash, GetHash(object.candidates));
    const bool isSame = object.hash != 0 && object.hash == hashBefore && !object.shadowed[0];
    AssignSlots(object);
    if (isSame)
    {
        return false;
    }
    if (mHarmonicsSource)
    {
        mHarmonicsSource->GetHarmonics(object.centre, object.harmonics);
    }
    object.fades = fades;
    object.version = ++mLastVersion;
    for (LitObject::Binding& binding : object.bindings)
    {
        binding.isNew = true;
    }
    return true;
}

/// The best lights get the places that the object's shaders have.
void LightManager::AssignSlots(LitObject& object)
{
    std::sort(object.candidates.begin(), object.candidates.end(), [](const auto& a, const auto& b) {
        return a.rank != b.rank ? a.rank > b.rank : a.light.serial < b.light.serial;
    });
    const ra::LightCapabilities* requirements = mRequirements.Get(object.requirements);
    ra::LightCapabilities left = requirements ? *requirements : ra::LightCapabilities();
    for (LitObject::Candidate& candidate : object.candidates)
    {
        candidate.isDropped =
            !left.FindSlotType(mLights[candidate.light.index].info.type, candidate.slotType);
        if (!candidate.isDropped && candidate.slotType != LightInfo::Harmonics)
        {
            --left.slots[candidate.slotType];
        }
    }
}

void LightManager::FetchLitObject(LitObjectHandle handle, int drawsBefore) const
{
    if (!mIsBindingEnabled)
    {
        return;
    }
    if (drawsBefore == 4)
    {
        mObjects.Fetch(handle);
    }
    else if (const LitObject* object = drawsBefore == 3 ? mObjects.Get(handle) : nullptr)
    {
        Prefetch(object->bindings.data(), object->bindings.empty() ? 0 : sizeof(LitObject::Binding));
        Prefetch(object->candidates.data(), 1);
    }
}

void LightManager::SetCurrentLitObject(LitObjectHandle object)
{
    Assert(!sp::Device::Instance() || sp::Device::Instance()->MayDraw());
    if (mIsBindingEnabled && mObjects.IsValidHandle(object)) // otherwise no draw asks for it
    {
        mCurrent = object;
    }
}

// What shaders take -----------------------------------------------------------------------------------------

LightManager::RequirementsHandle LightManager::AllocateLightRequirements()
{
    return mRequirements.Allocate();
}

bool LightManager::ReleaseLightRequirements(RequirementsHandle requirements)
{
    return mRequirements.Release(requirements);
}

bool LightManager::BeginLightRequirements(RequirementsHandle requirements)
{
    ra::LightCapabilities* record = mRequirements.Get(requirements);
    if (!record)
    {
        return false;
    }
    *record = ra::LightCapabilities();
    mFilled = requirements;
    return true;
}

void LightManager::PrepareShaderLights(const sp::Shader& shader)
{
    ra::LightCapabilities* record = mRequirements.Get(mFilled);
    if (!record)
    {
        return;
    }
    const uint32_t name = Dictionary::Instance().GetKey(shader.GetName()).value;
    auto place = mCapabilitiesByName.find(name);
    if (place == mCapabilitiesByName.end())
    {
        place = mCapabilitiesByName.emplace(name, ra::ScanLightCapabilities(shader)).first;
    }
    record->Merge(place->second);
}

const ra::LightCapabilities& LightManager::GetCapabilities(const sp::DrawItem& item)
{
    const uint32_t id = item.GetShaderId();
    auto place = mCapabilitiesById.find(id);
    if (place == mCapabilitiesById.end())
    {
        place = mCapabilitiesById.emplace(id, ra::ScanLightCapabilities(*item.GetShader(), id)).first;
    }
    return place->second;
}

// Draws -----------------------------------------------------------------------------------------------------

void LightManager::BindLightsToShader(sp::DrawItem& item)
{
    LitObject* object = mIsBindingEnabled ? mObjects.Get(mCurrent) : nullptr;
    if (!object || !item.GetShader())
    {
        return;
    }
    if (object->version == 0) // it is drawn without a choice of lights
    {
        object->version = ++mLastVersion;
    }
    sp::DrawMemory* memory = item.GetMemory();
    if (memory && memory->lights == object->version)
    {
        return; // a mesh instance keeps what its last draw was given
    }

    const std::pair lights(object->version, item.GetShaderId());
    if (mParametersOf != lights) // the meshes of an object mostly have the same shader
    {
        LitObject::Binding& binding = FindBinding(*object, item);
        CollectBound(*object, *binding.capabilities);
        UpdateBanks(*object, binding);
        MakeParameters(*object, *binding.capabilities);
        mBound.clear();
        mParametersOf = lights;
    }
    WriteParameters(item.GetParameterBuffer());
    if (memory)
    {
        memory->SetLights(object->version);
    }
}

LightManager::LitObject::Binding& LightManager::FindBinding(LitObject& object, const sp::DrawItem& item)
{
    const uint32_t shader = item.GetShaderId();
    const auto place = std::ranges::find(object.bindings, shader, &LitObject::Binding::shader);
    if (place != object.bindings.end())
    {
        return *place;
    }
    const ra::LightCapabilities& capabilities = GetCapabilities(item);
    LitObject::Binding& binding = object.bindings.emplace_back(shader, &capabilities);
    for (const uint32_t type : {LightInfo::Directional, LightInfo::Point})
    {
        if (capabilities.slots[type] > 0)
        {
            binding.banks[type].emplace(uint32_t(capabilities.slots[type]));
        }
    }
    object.fades = false; // nothing was there that could fade
    return binding;
}

void LightManager::WriteParameters(RunTimeStruct::Buffer& buffer)
{
    if (!buffer.GetLayout())
    {
        return;
    }
    auto place = mLayouts.find(buffer.GetLayoutID());
    if (place == mLayouts.end())
    {
        place = mLayouts.emplace(buffer.GetLayoutID(), *buffer.GetLayout()).first;
    }
    place->second.Write(mParameters, buffer);
}

/// First what gets a place of its own in the shader, then all that joins the light from all around.
void LightManager::CollectBound(const LitObject& object, const ra::LightCapabilities& capabilities)
{
    mBound.clear();
    const auto isBound = [this](LightHandle light) {
        return std::any_of(mBound.begin(), mBound.end(),
                           [light](const BoundLight& bound) { return bound.handle == light; });
    };
    for (const uint32_t type : {LightInfo::Directional, LightInfo::Point})
    {
        int places = capabilities.slots[type];
        for (const LitObject::Candidate& candidate : object.candidates)
        {
            const LightInfo* light = GetLight(candidate.light);
            if (places > 0 && light && !candidate.isDropped && candidate.slotType == type)
            {
                mBound.push_back({candidate.light, light, type, 1});
                --places;
            }
        }
    }
    if (capabilities.harmonicsMode != 2)
    {
        return;
    }
    bool hasSky = false;
    for (const LitObject::Candidate& candidate : object.candidates)
    {
        const LightInfo* light = GetLight(candidate.light);
        if (!light || candidate.isDropped || isBound(candidate.light))
        {
            continue;
        }
        const bool isSky = light->type == LightInfo::Harmonics;
        const bool isFolded = light->type == LightInfo::Directional || light->type == LightInfo::Point;
        if ((isSky && !hasSky) || (isFolded && capabilities.canFoldLights))
        {
            mBound.push_back({candidate.light, light, LightInfo::Harmonics, 1});
            hasSky = hasSky || isSky;
        }
    }
}

/// Keeps the places of lights from one choice to the next, so that a change doesn't flicker.
void LightManager::UpdateBanks(LitObject& object, LitObject::Binding& binding)
{
    if (std::exchange(binding.version, object.version) != object.version)
    {
        if (object.fades)
        {
            FadeBanks(object, binding);
        }
        else
        {
            FillBanks(binding);
        }
        binding.isNew = false;
    }
    for (BoundLight& bound : mBound)
    {
        const ra::LightBank* bank = object.fades ? binding.GetBank(bound.slotType) : nullptr;
        if (const ra::LightBank::Slot* slot = bank ? bank->Find(bound.handle) : nullptr)
        {
            bound.weight = slot->weight;
        }
    }
}

void LightManager::FillBanks(LitObject::Binding& binding)
{
    for (std::optional<ra::LightBank>& bank : binding.banks)
    {
        if (bank)
        {
            bank->Clear();
        }
    }
    for (const BoundLight& bound : mBound)
    {
        if (ra::LightBank* bank = binding.GetBank(bound.slotType))
        {
            bank->Offer(bound.handle);
        }
    }
}

void LightManager::FadeBanks(LitObject& object, LitObject::Binding& binding)
{
    struct Validator final : ra::LightValidator
    {
        explicit Validator(const LightManager& manager) : manager(manager) {}
        bool IsValid(LightHandle light) const override { return manager.Find(light); }
        const LightManager& manager;
    };

    for (const uint32_t type : {LightInfo::Directional, LightInfo::Point})
    {
        ra::LightBank* bank = binding.GetBank(type);
        if (!bank)
        {
            continue;
        }
        if (binding.isNew)
        {
            object.isFading |= bank->Validate(Validator(*this));
            for (const BoundLight& bound : mBound)
            {
                object.isFading |=
                    bound.slotType == type ? bank->Offer(bound.handle) : bank->Leave(bound.handle);
            }
        }
        object.isFading |= bank->Update();
    }
}

/// The lights of each type fill its slots in the shader from the first on, the strongest first: that is their
/// order in mBound. Those for which there was none are added to the light from all around.
void LightManager::MakeParameters(const LitObject& object, const ra::LightCapabilities& capabilities)
{
    mParameters = {};
    mParameters.activePointLights = object.shadowedReach;
    int directional = 0, point = 0;
    Math::Vector3f harmonics[9] = {};
    for (const BoundLight& bound : mBound)
    {
        const LightInfo* light = bound.light;
        if (bound.slotType == LightInfo::Harmonics)
        {
            if (light->type == LightInfo::Harmonics)
            {
                for (size_t i = 0; i < std::min<size_t>(light->harmonics.size(), 9); ++i)
                {
                    harmonics[i] += light->harmonics[i];
                }
            }
            else
            {
                ra::ApproximateLightSH(harmonics, *light, object.centre, 1);
            }
            continue;
        }
        if (bound.weight == 0)
        {
            continue;
        }
        const Math::Vector4f colour = light->colour * bound.weight;
        if (bound.slotType == LightInfo::Directional)
        {
            mParameters.directionalLights[directional++] = {
                MathPrim::RotateByQuaternion({0, 0, 1}, light->orientation), colour};
            continue;
        }
        const float range = light->attenuationEnd - light->attenuationStart;
        mParameters.pointLights[point++] = {
            {light->position.x, light->position.y, light->position.z, light->attenuationStart},
            {colour.x, colour.y, colour.z, range > 0.001f ? 1 / range : 1000000.0f}};
    }

    if (capabilities.harmonicsMode == 2)
    {
        if (mHarmonicsSource)
        {
            for (int i = 0; i < 9; ++i)
            {
                harmonics[i] += object.harmonics[i];
            }
        }
        MakeShaderHarmonics(harmonics, mParameters.harmonics);
    }
}
