#pragma once
#include "kits/core/Dictionary.h"
#include "kits/core/Inv.h"
#include "kits/core/RunTimeStruct.h"
#include <cstdint>
#include <map>
namespace ra
{
class MemoryStats;
class AnimContext
{
public:
    virtual ~AnimContext();
};
struct TransformSample
{
    Math::Quaternionf rotation;
    Math::Vector3f translation;
};
class Anim : public Inv::NamedResource
{
public: // memory from the pool "AnimStatic"; slot order kept
    virtual ~Anim();
    void OnSetName(const char*) override;
    virtual float GetDuration() const = 0;
    virtual uint32_t GetChannelCount() const = 0;
    virtual Dictionary::Key
        GetChannelKey(uint32_t) const = 0; // "bone:NAME", "material:..." ...; INVALID out of range
    virtual const RunTimeStruct::TypeInfo* GetChannelType(uint32_t) const = 0; // Matrix43f, float, Vector4f
    virtual float Sample(uint32_t ch, float t, int arg, void* value) const;    // dispatches to the next four
    virtual float
    SampleTransform(uint32_t, float, int,
                    TransformSample&) const; // value arrives PREFILLED with the base; overwrite it, return
                                             // the channel's weight; 0 = no contribution
    virtual float SampleFloat(uint32_t, float, int, float&) const;
    virtual float SampleVector4(uint32_t, float, int, Math::Vector4f&) const;
    virtual float SampleBool(uint32_t, float, int, bool&) const; // fourth sampler; no caller
    virtual void GetMemoryStats(MemoryStats&) const;
    int fileKind = 0;
    std::map<uint32_t, const int16_t*> remap;
};

Anim* ProceduralAnimStub(const char* name); // name only, duration 0, no channels
}
