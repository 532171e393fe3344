#include "terrain/WaterSurfaceSettings.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Assert.h"
#include "renderanim/texture/TextureBuilder.h"
#include "renderanim/texture/TextureSet.h"

const WaterSurfaceSettings::Slot WaterSurfaceSettings::NormalSlot{"WaterReflection_NormalMap",
                                                                  "Default Normal Map", 0x7F007F00};
const WaterSurfaceSettings::Slot WaterSurfaceSettings::WindColourSlot{
    "WaterReflection_ColourWindTexture", "Default Wind Colour Texture", 0xFF5C4729};
const WaterSurfaceSettings::Slot WaterSurfaceSettings::FoamSlot{"WaterReflection_FoamMap",
                                                                "Default Foam Texture", 0xFFFFFFFF};

namespace
{
std::unique_ptr<WaterSurfaceSettings> current;

template<size_t N> void SetParameter(const char* name, sp::ParamType type, const float (&values)[N])
{
    if (sp::Device* device = sp::Device::Instance())
    {
        device->SetGlobalVariable(KeyOf(name), type, values);
    }
}

Inv::ResourceRef MakePlainTexture(const char* name, MathPrim::PackedColour colour)
{
    ColourImage image(1, 1);
    image.data[0] = colour;
    sp::Texture* texture = TextureBuilder::CreateFromImage(image);
    if (!texture)
    {
        return {};
    }
    texture->SetName(name);
    ra::TextureSet* set = ra::TextureSet::Create(texture);
    set->SetName(name);
    return Inv::Warehouse::AddHiddenResource(set, ra::TextureSetTypeInfo());
}

/// Into the frame of the wind and back: the angle's sign decides.
Math::Vector2f Turn(const Math::Vector2f& v, float sine, float cosine)
{
    return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine};
}
}

bool WaterSurfaceSettings::Create()
{
    const bool isNew = !current;
    if (isNew)
    {
        current = std::make_unique<WaterSurfaceSettings>();
    }
    return isNew;
}

void WaterSurfaceSettings::Destroy()
{
    current.reset();
}

WaterSurfaceSettings* WaterSurfaceSettings::Get()
{
    return current.get();
}

WaterSurfaceSettings::WaterSurfaceSettings()
{
    SetLook({});
}

WaterSurfaceSettings::~WaterSurfaceSettings()
{
    SetOcean(false);
}

bool WaterSurfaceSettings::SetTexture(const Slot& slot, const char* name, std::string& storedName,
                                      Inv::ResourceRef& texture)
{
    AssertMainThread();
    const std::string wanted = name; // may be the stored one
    storedName.clear();
    const bool isFound = !wanted.empty() && ra::LoadTextureSet(wanted.c_str(), texture);
    if (isFound)
    {
        storedName = wanted;
    }
    else
    {
        texture = MakePlainTexture(slot.plainName, slot.plainColour);
    }
    if (sp::Device* device = sp::Device::Instance())
    {
        const ra::TextureSet* set = texture.Data<ra::TextureSet>();
        device->SetGlobalTexture(KeyOf(slot.parameter), set ? set->GetTexture() : nullptr);
    }
    return isFound || wanted.empty();
}

bool WaterSurfaceSettings::SetNormalMap(const char* name)
{
    return SetTexture(NormalSlot, name, mLook.normalMap, mNormalMap);
}

bool WaterSurfaceSettings::SetWindColourTexture(const char* name)
{
    return SetTexture(WindColourSlot, name, mLook.windColourTexture, mWindColourTexture);
}

bool WaterSurfaceSettings::SetFoamMap(const char* name)
{
    return SetTexture(FoamSlot, name, mLook.foamMap, mFoamMap);
}

void WaterSurfaceSettings::SetBumpiness(float value)
{
    mLook.bumpiness = value;
    const sp::Device* device = sp::Device::Instance();
    const int level = device ? device->GetInfo().currentLevel : 0;
    const float capped = std::min(value, 1.0f);
    const float shown[1] = {level == 2 ? capped * 0.25f : level == 3 ? capped : value};
    SetParameter("WaterReflection_SurfaceBumpiness", sp::ParamFloat, shown);
}

void WaterSurfaceSettings::SetOcean(bool on)
{
    mLook.ocean = on;
    sp::Device* device = sp::Device::Instance();
    if (!device || on == mIsOceanOn)
    {
        return;
    }
    mIsOceanOn = on;
    if (on)
    {
        device->SetOption(KeyOf("ocean"), KeyOf("on"));
    }
    else
    {
        device->ClearOption(KeyOf("ocean"));
    }
}

void WaterSurfaceSettings::SetLook(const Look& look)
{
    const Look wanted = look;
    SetNormalMap(wanted.normalMap.c_str());
    SetWindColourTexture(wanted.windColourTexture.c_str());
    SetFoamMap(wanted.foamMap.c_str());
    SetBumpiness(wanted.bumpiness);
    SetSurfaceSpeed(wanted.surfaceSpeed);
    SetOcean(wanted.ocean);
    SetReflectionMargin(wanted.reflectionMargin);
}

void WaterSurfaceSettings::SetScreenRect(const MathPrim::Rect2f& rect)
{
    mScreenRect = rect;
    SetParameter("WaterReflection_ScreenScaleOffset", sp::ParamVector4f,
                 {rect.xmax - rect.xmin, rect.ymax - rect.ymin, rect.xmin, rect.ymin});
}

void WaterSurfaceSettings::Update(float seconds, float windAngle, float windSpeed)
{
    AssertMainThread();
    const float angle = windAngle * (Math::Pi / 180), lastAngle = mLastWindAngle * (Math::Pi / 180);
    const float sine = std::sin(angle), cosine = std::cos(angle);
    const float distance = mLook.surfaceSpeed * windSpeed * seconds;
    Math::Vector2f step{distance * sine, distance * cosine};
    if (Math::Length(step) > 0)
    {
        // while the wind turns the waves slow down: otherwise the pattern would jump
        const Math::Vector2f jump =
            Turn(mOffset, sine, cosine) - Turn(mOffset, std::sin(lastAngle), std::cos(lastAngle));
        step = step * std::clamp(1 - 6 * Math::Length(jump) / Math::Length(step), 0.0f, 1.0f);
    }
    const auto advance = [&](const Math::Vector2f& offset, const Math::Vector2f& by) {
        const Math::Vector2f along = Turn(offset + by, sine, cosine);
        return Turn({std::fmod(along.x, 1.0f), std::fmod(along.y, 1.0f)}, -sine, cosine);
    };
    mOffset = advance(mOffset, step);
    mSlowOffset = advance(mSlowOffset, step * 0.5f);

    SetParameter("WaterReflection_WindDirection", sp::ParamVector3f, {sine, cosine, 0});
    SetParameter("WaterReflection_SurfaceOffset", sp::ParamVector4f,
                 {mOffset.x, mOffset.y, mSlowOffset.x, mSlowOffset.y});
    SetScreenRect(mScreenRect);
    SetOcean(mLook.ocean); // for a device that came later
    mLastWindAngle = windAngle;
}
