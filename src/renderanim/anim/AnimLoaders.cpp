#include "renderanim/anim/AnimLoaders.h"

#include "dca/KeyText.h"
#include "renderanim/anim/KeyFramedAnim.h"
#include "renderanim/anim/MatrixAnim.h"

namespace ra
{
namespace
{
template<class AnimType, uint32_t ChunkId> class KeysLoad : public AnimLoad<AnimType, ChunkId, 1>
{
    std::unique_ptr<AnimType> Read(Chunky& chunky, const char* name) const override
    {
        auto anim = std::make_unique<AnimType>(name, chunky.ReadF32());
        anim->ReadChannels(chunky);
        return anim;
    }

    void Write(Chunky& chunky, const AnimType& anim) const override
    {
        chunky.WriteF32(anim.GetDuration());
        anim.WriteChannels(chunky);
    }
};

using CompressedAnimLoad = KeysLoad<CompressedAnim, dbChannel("CMPS")>;
using KeyFramedAnimLoad = KeysLoad<KeyFramedAnim, DataChunkId>;

class MatrixAnimLoad : public AnimLoad<MatrixAnim, dbChannel("MTRX"), 1>
{
    std::unique_ptr<MatrixAnim> Read(Chunky& chunky, const char* name) const override
    {
        std::string channel;
        chunky.ReadString(channel);
        const MatrixAnim::Drive drive{KeyOf(channel),
                                      dca::ReadKey(chunky),
                                      {chunky.ReadF32(), chunky.ReadF32(), chunky.ReadF32()},
                                      chunky.ReadF32()};
        return std::make_unique<MatrixAnim>(name, drive);
    }

    void Write(Chunky& chunky, const MatrixAnim& anim) const override
    {
        const MatrixAnim::Drive& drive = anim.GetDrive();
        chunky.WriteString(Dictionary::Instance().GetString(drive.channel));
        dca::WriteKey(chunky, drive.variable);
        chunky.WriteGenericStruct(&drive.axis, sizeof drive.axis);
        chunky.WriteF32(drive.factor);
    }
};

class ProceduralAnimStubLoad : public AnimLoad<ProceduralAnimStub, dbChannel("PHAN"), 3>
{
    std::unique_ptr<ProceduralAnimStub> Read(Chunky&, const char* name) const override
    {
        return std::make_unique<ProceduralAnimStub>(name);
    }

    void Write(Chunky&, const ProceduralAnimStub&) const override {}
};
}

void RegisterAnimLoaders()
{
    AnimLoaders::RegisterLoader(std::make_unique<CompressedAnimLoad>());
    AnimLoaders::RegisterLoader(std::make_unique<KeyFramedAnimLoad>());
    AnimLoaders::RegisterLoader(std::make_unique<MatrixAnimLoad>());
    AnimLoaders::RegisterLoader(std::make_unique<ProceduralAnimStubLoad>());
}
}
