#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "kits/calc/Camera.h"
#include "renderanim/light/LitObject.h"

class LightmapTexture;

namespace sp
{
class DrawItem;
class Shader;
class Texture;
}

namespace ra
{
class LightProbeGrid;

/// The shadow maps of point lights.
class PointLightShadows
{
public:
    virtual ~PointLightShadows() = default;
    virtual uint32_t CubeMapCount() const = 0; // 0: such lights throw no shadows
    virtual sp::Texture* CubeTexture(uint32_t index) const = 0;
    virtual sp::Texture* FallbackTexture() const = 0; // where a light has no map of its own
};
}

/// All dynamic lights of the world, and which of them reach what is drawn.
///
/// To draw a lit object, call UpdateLitObject, then SetCurrentLitObject around its draws; each draw calls
/// BindLightsToShader before it is submitted. Lights may come and go on any thread; all else belongs to the
/// main thread.
class LightManager
{
public:
    using LightHandle = ra::LightHandle;
    using LightInfo = ra::LightInfo;
    using LitObjectHandle = HandleList<ra::LitObject>::Handle;
    using RequirementsHandle = ra::LightRequirementsHandle;

    /// False when there is one already.
    static bool Create();
    static void Destroy();
    static LightManager* Instance(); // null before Create and after Destroy
    ~LightManager();

    // Lights ------------------------------------------------------------------------------------------------

    // Any thread. Both take effect with the next ProcessPendingLights.
    LightHandle AddLight(const LightInfo& light);
    void RemoveLight(LightHandle light);

    /// False for a light that is gone or not yet there.
    bool UpdateLight(LightHandle light, const LightInfo& info);
    const LightInfo* GetLight(LightHandle light) const; // null for the same

    /// Once a frame, and after the sun has changed.
    void ProcessPendingLights();
    void NextFrame() { ++mFrame; }
    void SetViewFrustum(const MathPrim::Frustum& frustum);

    /// The sun: the first directional light with shadows.
    LightHandle FindMainDirectionalLight() const;

    // Point lights that throw shadows, the strongest first. Past the end: no light.
    uint32_t GetShadowedLightCount();
    LightHandle GetShadowedLight(uint32_t index);

    /// Draws the point lights from above, for what takes their light from a texture.
    void RenderPointLightMap();
    LightmapTexture& GetPointLightMap();

    // Lit objects. Add and Remove: any thread.
    // ---------------------------------------------------------------

    /// The sphere is in the object's own space.
    LitObjectHandle AddLitObject(RequirementsHandle requirements, const MathPrim::Spheref& bounds);
    void RemoveLitObject(LitObjectHandle object);

    /// Chooses the object's lights, once a frame at most. fades: what is chosen anew comes gradually. True
    /// when the choice was made anew.
    bool UpdateLitObject(const Math::Matrix43f& transform, bool fades, LitObjectHandle object);

    /// Asks for the memory that its next draw reads: with 4, the number of draws until then, to 1.
    void FetchLitObject(LitObjectHandle object, int drawsBefore) const;

    void SetCurrentLitObject(LitObjectHandle object);
    void ClearCurrentLitObject() { mCurrent = {}; }

    // What the shaders of one owner take, together.
    // ----------------------------------------------------------

    RequirementsHandle AllocateLightRequirements();
    bool ReleaseLightRequirements(RequirementsHandle requirements);

    // Begin, a call for each shader, End. False for an invalid handle.
    bool BeginLightRequirements(RequirementsHandle requirements);
    void PrepareShaderLights(const sp::Shader& shader);
    void EndLightRequirements() { mFilled = {}; }

    // Draws -------------------------------------------------------------------------------------------------

    /// Writes the lights of the current lit object into the draw's parameters.
    void BindLightsToShader(sp::DrawItem& item);

    void SetBindingEnabled(bool isEnabled) { mIsBindingEnabled = isEnabled; }
    bool IsBindingEnabled() const { return mIsBindingEnabled; }
    void SetSelectionEnabled(bool isEnabled) { mIsSelectionEnabled = isEnabled; }
    bool IsSelectionEnabled() const { return mIsSelectionEnabled; }

    // Both may be null; the caller keeps them.
    void SetPointLightShadows(const ra::PointLightShadows* shadows);
    void SetHarmonicsSource(const ra::LightProbeGrid* source) { mHarmonicsSource = source; }

private:
    using LitObject = ra::LitObject;

    struct Light
    {
        uint32_t serial = 0; // 0: free
        LightInfo info;
        uint32_t stamp = 0;    // grows with every change
        uint32_t checksum = 0; // of all that shines
    };

    struct Bounds
    {
        LightHandle light;
        MathPrim::Spheref sphere;
        bool isActive;
    };

    struct Pending
    {
        LightHandle light;
        LightInfo info;
    };

    /// A light as a draw gets it.
    struct BoundLight
    {
        LightHandle handle;
        const LightInfo* light;
        uint32_t slotType;
        float weight;
    };

    LightManager();

    Light* Find(LightHandle light);
    const Light* Find(LightHandle light) const { return const_cast<LightManager*>(this)->Find(light); }
    void StoreLight(Light& light, const LightInfo& info, LightHandle handle);

    void FindShadowedLights();
    void AddCandidate(LitObject& object, LightHandle handle, const Math::Vector3f& centre);
    void CollectCandidates(LitObject& object, const MathPrim::Spheref& sphere);
    uint32_t GetHash(const std::vector<LitObject::Candidate>& candidates) const;
    void AssignSlots(LitObject& object);

    const ra::LightCapabilities& GetCapabilities(const sp::DrawItem& item);
    LitObject::Binding& FindBinding(LitObject& object, const sp::DrawItem& item);
    void CollectBound(const LitObject& object, const ra::LightCapabilities& capabilities);
    void UpdateBanks(LitObject& object, LitObject::Binding& binding);
    void FillBanks(LitObject::Binding& binding);
    void FadeBanks(LitObject& object, LitObject::Binding& binding);
    void MakeParameters(const LitObject& object, const ra::LightCapabilities& capabilities);
    void WriteParameters(RunTimeStruct::Buffer& buffer);

    // Shared with other threads
    std::recursive_mutex mQueueMutex;
    std::vector<Pending> mAdded;
    std::vector<LightHandle> mRemoved;
    std::vector<uint32_t> mFreeIndexes;
    uint32_t mIndexCount = 0; // given out so far; the table follows
    uint32_t mNextSerial = 1;
    std::recursive_mutex mObjectMutex;

    std::vector<Light> mLights;
    std::vector<Bounds> mBounds; // by serial
    uint32_t mStamp = 0;
    uint32_t mFrame = 1;
    MathPrim::Frustum mFrustum;

    const ra::PointLightShadows* mShadows = nullptr;
    const ra::LightProbeGrid* mHarmonicsSource = nullptr;
    std::vector<LightHandle> mShadowed;
    bool mHaveLightsChanged = true;
    uint32_t mShadowedFrame = 0; // when the list was made
    uint32_t mShadowedStamp = 0; // counts the lists

    HandleList<LitObject> mObjects;
    HandleList<ra::LightCapabilities> mRequirements;
    LitObjectHandle mCurrent;
    RequirementsHandle mFilled;
    std::unordered_map<uint32_t, ra::LightCapabilities> mCapabilitiesById;
    std::unordered_map<uint32_t, ra::LightCapabilities> mCapabilitiesByName;
    std::unordered_map<uint32_t, ra::LightParameterLayout> mLayouts;
    std::vector<BoundLight> mBound; // kept for its memory
    uint64_t mLastVersion = 0;      // of what shines on an object
    ra::LightParameters mParameters;
    std::pair<uint64_t, uint32_t> mParametersOf; // whose they are: version and shader
    bool mIsBindingEnabled = true, mIsSelectionEnabled = true;
    std::unique_ptr<LightmapTexture> mPointLightMap;
};
