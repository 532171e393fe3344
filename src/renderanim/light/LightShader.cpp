/*
 * Finds out which lights a shader can take and brings them into its parameters. A scan of the
 * passes yields capabilities, which decide the kind of slot that a light gets, its own or the
 * harmonics. A layout, built once from the shader's parameter structure, then copies a filled
 * LightParameters into a buffer as plain runs of bytes. The remaining functions rank light types,
 * weaken point lights with distance and add lights to spherical harmonics.
 */
#include "renderanim/light/LightShader.h"

#include <algorithm>
#include <cstring>

#include "kits/calc/Vector.h"
#include "kits/draw/Shader.h"
#include "kits/draw/SphericalLight.h"
#include "kits/fault/Fault.h"

namespace ra
{
namespace
{
/// The names by which shaders declare lights.
struct Keys
{
    static const Keys& Get()
    {
        // Made at the first call, so the dictionary isn't asked for keys before something needs
        // them.
        static const Keys keys;
        return keys;
    }

    Dictionary::Key directions[MaxLightSlots], directionColours[MaxLightSlots];
    Dictionary::Key pointPositions[MaxLightSlots], pointColours[MaxLightSlots];
    Dictionary::Key harmonics = Make("SHLight");
    Dictionary::Key activePointLights = Make("PointLightActive");
    Dictionary::Key pointLightMap = Make("g_texPointLightMap"), pointLightMap2 = Make("g_texPointLightmap");

private:
    Keys()
    {
        for (int i = 0; i < MaxLightSlots; ++i)
        {
            directions[i] = Make(Fault::Format("DirLight%d_Dir", i));
            directionColours[i] = Make(Fault::Format("DirLight%d_Diffuse", i));
            pointPositions[i] = Make(Fault::Format("PointLight%d_Position_AttenStart", i));
            pointColours[i] = Make(Fault::Format("PointLight%d_Diffuse_AttenInvRange", i));
        }
    }
    static Dictionary::Key Make(std::string_view text) { return Dictionary::Instance().GetKey(text); }
};

/// Slots have no gaps: what comes behind a missing one doesn't count.
int CountDeclared(const sp::Shader& shader, int pass, const Dictionary::Key (&keys)[MaxLightSlots])
{
    // With slots 0, 1 and 3 declared the count is 2. Only the given keys are looked at, so a
    // direction or position stands for its whole slot.
    int count = 0;
    while (count < MaxLightSlots && shader.PassDeclares(pass, keys[count]))
    {
        ++count;
    }
    return count;
}
}

// Slots and harmonics mode take the larger value, so the result covers the most demanding pass,
// and a pass with fewer slots may get more lights than it declares. Folding needs the consent of
// both sides: a single refusal holds for the whole result.
void LightCapabilities::Merge(const LightCapabilities& other)
{
    for (int i = 0; i < LightTypeCount; ++i)
    {
        slots[i] = std::max(slots[i], other.slots[i]);
    }
    slots[LightInfo::Harmonics] = std::min(slots[LightInfo::Harmonics], 1);
    harmonicsMode = std::max(harmonicsMode, other.harmonicsMode);
    canFoldLights = canFoldLights && other.canFoldLights;
}

bool LightCapabilities::FindSlotType(uint32_t lightType, uint32_t& slotType) const
{
    // A slot of the light's own type wins over folding. This asks only whether the type has slots
    // at all, not whether one is still unoccupied. Free passes without any slot, and on false
    // slotType keeps its old value.
    if (lightType == LightInfo::Free || (lightType < LightTypeCount && slots[lightType] > 0))
    {
        slotType = lightType;
        return true;
    }
    const bool folds = lightType == LightInfo::Directional || lightType == LightInfo::Point;
    if (folds && canFoldLights && slots[LightInfo::Harmonics] > 0)
    {
        slotType = LightInfo::Harmonics;
        return true;
    }
    return false;
}

LightCapabilities ScanLightCapabilities(const sp::Shader& shader, int64_t passId)
{
    const Keys& keys = Keys::Get();
    LightCapabilities all;
    for (int pass = 0; pass < shader.GetPassCount(); ++pass)
    {
        // A negative passId takes in all passes. Where no pass matches, the result stays as a
        // default LightCapabilities.
        if (passId >= 0 && shader.GetPassId(pass) != passId)
        {
            continue;
        }
        LightCapabilities one;
        one.slots[LightInfo::Directional] = CountDeclared(shader, pass, keys.directions);
        one.slots[LightInfo::Point] = CountDeclared(shader, pass, keys.pointPositions);
        if (shader.PassDeclares(pass, keys.harmonics))
        {
            one.slots[LightInfo::Harmonics] = 1;
            one.harmonicsMode = 2;
        }
        // Sampling either point light map rules out folding for this pass, and through Merge for
        // all passes scanned with it, directional lights included.
        one.canFoldLights =
            !shader.PassSamples(pass, keys.pointLightMap) && !shader.PassSamples(pass, keys.pointLightMap2);
        all.Merge(one);
    }
    return all;
}

int getLightTypeComplexity(uint32_t type)
{
    // Indexed by the light type's value, so the order must follow that of the types in LightInfo.
    constexpr int complexity[LightTypeCount] = {1, 2, 3, 0, 4};
    if (type >= LightTypeCount)
    {
        dbErrorfAux("getLightTypeComplexity: Unknown light type");
        return -1;
    }
    return complexity[type];
}

int GetLightPriority(uint32_t type)
{
    // Simpler types get the larger number: complexity 1 gives 40, complexity 4 gives 10.
    return 50 - 10 * getLightTypeComplexity(type);
}

LightParameterLayout::LightParameterLayout(const RunTimeStruct::Layout& layout)
{
    const Keys& keys = Keys::Get();
    const RunTimeStruct::TypeInfo* vector3 = RunTimeStruct::GetTypeInfo_Math_Vector3f();
    const RunTimeStruct::TypeInfo* vector4 = RunTimeStruct::GetTypeInfo_Math_Vector4f();
    // Records one member to copy. A member that is absent, of another type or with too few
    // elements is left out, and Write then never touches it. An array is taken as one run, so its
    // elements must lie type->size apart on both sides.
    const auto add = [&](size_t from, Dictionary::Key key, const RunTimeStruct::TypeInfo* type,
                         int count = 1) {
        const RunTimeStruct::Layout::Member* member = layout.FindMember(key);
        if (!member || member->type != type || member->count < count)
        {
            return;
        }
        const Part part{from, member->offset, size_t(type->size) * size_t(count)};
        // Joins runs that adjoin in both source and target: 16 bytes from 0 to 64, then 16 from 16
        // to 80, become one copy of 32. Only the last part is compared, so adding in rising order
        // of offsets keeps the list short; another order would still copy correctly.
        if (Part* last = mParts.empty() ? nullptr : &mParts.back();
            last && last->from + last->size == part.from && last->to + last->size == part.to)
        {
            last->size += part.size;
            return;
        }
        mParts.push_back(part);
    };
    using Directional = LightParameters::Directional;
    using Point = LightParameters::Point;
    for (size_t i = 0; i < MaxLightSlots; ++i)
    {
        const size_t light = offsetof(LightParameters, directionalLights) + i * sizeof(Directional);
        add(light + offsetof(Directional, direction), keys.directions[i], vector3);
        add(light + offsetof(Directional, colour), keys.directionColours[i], vector4);
    }
    for (size_t i = 0; i < MaxLightSlots; ++i)
    {
        const size_t light = offsetof(LightParameters, pointLights) + i * sizeof(Point);
        add(light + offsetof(Point, position), keys.pointPositions[i], vector4);
        add(light + offsetof(Point, colour), keys.pointColours[i], vector4);
    }
    add(offsetof(LightParameters, harmonics), keys.harmonics, vector4, 7);
    add(offsetof(LightParameters, activePointLights), keys.activePointLights, vector4);
}

// The buffer must have the layout that this object was built from, as the offsets are used without
// a check.
void LightParameterLayout::Write(const LightParameters& lights, RunTimeStruct::Buffer& buffer) const
{
    const auto* from = reinterpret_cast<const unsigned char*>(&lights);
    auto* to = static_cast<unsigned char*>(buffer.GetMemberPtr(0)); // lies at the start
    for (const Part& part : mParts)
    {
        std::memcpy(to + part.to, from + part.from, part.size);
    }
}

float GetPointLightStrength(const LightInfo& light, const Math::Vector3f& place)
{
    const float distance = Math::Length(place - light.position);
    const float range = light.attenuationEnd - light.attenuationStart;
    // Avoids dividing by a range of almost nothing, or a negative one. Such a light has a hard
    // edge: full strength inside attenuationStart, none from there on.
    if (range < 0.000001f)
    {
        return distance < light.attenuationStart ? 1 : 0;
    }
    // Falls linearly: with start 2 and end 10, a distance of 4 gives 1 - 2 / 8 = 0.75, and beyond
    // 10 it stays 0.
    return 1 - std::clamp((distance - light.attenuationStart) / range, 0.0f, 1.0f);
}

// Adds to what harmonics already holds, so several lights can be summed; the caller must set the
// start values. Types other than directional and point change nothing.
void ApproximateLightSH(Math::Vector3f (&harmonics)[9], const LightInfo& light, const Math::Vector3f& place,
                        float scale)
{
    Math::Vector3f direction, colour{light.colour.x, light.colour.y, light.colour.z};
    if (light.type == LightInfo::Directional)
    {
        direction = MathPrim::RotateByQuaternion({0, 0, 1}, light.orientation);
    }
    else if (light.type == LightInfo::Point)
    {
        // Seen from this one place, the point light acts as a directional one, shining from the
        // light towards the place with the strength it has there. The result therefore suits only
        // the surroundings of the place.
        direction = MathPrim::NormalizeSnapped(place - light.position);
        colour *= GetPointLightStrength(light, place);
    }
    else
    {
        return;
    }
    Math::Vector3f projected[9];
    sp::ProjectLight(direction, colour * scale, projected);
    for (int i = 0; i < 9; ++i)
    {
        harmonics[i] += projected[i];
    }
}
}
