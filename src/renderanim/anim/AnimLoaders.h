#pragma once

#include <typeinfo>

#include "renderanim/GenericRegisterLoader.h"
#include "renderanim/anim/Anim.h"

namespace ra
{
using AnimLoaders = GenericRegisterLoader<Anim, ObjectBag, dbChannel("ANIM")>;

/// What the loaders of all kinds share: one class, in one data chunk that carries the animation's name.
template<class AnimType, uint32_t ChunkId, uint32_t Version> class AnimLoad : public AnimLoaders::Loader
{
public:
    uint32_t GetChunkId() const final { return ChunkId; }
    bool Handles(const Anim& anim) const final { return typeid(anim) == typeid(AnimType); }

    std::unique_ptr<Anim> Load(Chunky& chunky, ObjectBag&) const final
    {
        const Chunky::ChunkHeader header = chunky.ReadDataChunk(ChunkId, Version);
        std::unique_ptr<Anim> anim = Read(chunky, header.GetName());
        chunky.PopChunk();
        return anim;
    }

    void Save(Chunky& chunky, const Anim& anim) const final
    {
        chunky.WriteDataChunkName(ChunkId, Version, anim.GetName() ? anim.GetName() : "");
        Write(chunky, static_cast<const AnimType&>(anim));
        chunky.PopChunk();
    }

protected:
    virtual std::unique_ptr<AnimType> Read(Chunky& chunky, const char* name) const = 0;
    virtual void Write(Chunky& chunky, const AnimType& anim) const = 0;
};

/// CMPS, DATA, MTRX and PHAN. AnimLoaders::ClearLoaders takes them away again.
void RegisterAnimLoaders();
}
