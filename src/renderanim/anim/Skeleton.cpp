#include "renderanim/anim/Skeleton.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "kits/calc/Extras.h"
#include "kits/calc/Vector.h"
#include "kits/fault/Fault.h"
#include "kits/vault/Chunky.h"
#include "renderanim/ChannelNames.h"

namespace ra
{
namespace
{
constexpr uint32_t SkeletonFolder = dbChannel("SKEL"), BoneChunk = dbChannel("BONE");
constexpr uint32_t BoneVersion = 7;

// Far more than any model has; laying a pose out takes the square of it in time.
constexpr uint32_t MaxStoredBones = 4096;

void ZeroTinyElements(Math::Matrix43f& matrix)
{
    for (Math::Vector3f& row : matrix.row)
    {
        for (float* element : {&row.x, &row.y, &row.z})
        {
            *element = std::fabs(*element) < 1e-10f ? 0 : *element;
        }
    }
}

void SkipWords(Chunky& chunky, int count)
{
    for (int i = 0; i < count; ++i)
    {
        chunky.ReadU32();
    }
}

void ReadBone(Chunky& chunky, Skeleton& skeleton)
{
    const Chunky::ChunkHeader header = chunky.ReadDataChunk(BoneChunk, BoneVersion);
    const uint32_t version = header.GetVersion();
    const int parent = chunky.ReadI32();
    SkipWords(chunky, version == 1 ? 4 : 1);
    Math::Matrix43f local;
    chunky.ReadGenericStruct(&local, sizeof local);
    SkipWords(chunky, (version <= 3 ? 6 : 0) + (version <= 2 || version >= 5 ? 1 : 0));
    if (version <= 5)
    {
        ZeroTinyElements(local);
    }
    if (!MathPrim::IsValidRotation(local) ||
        !MathPrim::IsOrthonormalBasis(local.row[0], local.row[1], local.row[2]))
    {
        Matrix43::Orthonormalize(local);
    }
    if (!IsValidFloatArray(&local.row[0].x, 12, FloatCheckFinite))
    {
        throw std::runtime_error(Fault::Format("Bone [%s] has an invalid transform.", header.GetName()));
    }
    Bone& bone = skeleton.AddBone(header.GetName(), parent, local);
    if (version >= 7)
    {
        CustomAttributes::Read(chunky, bone.attributes);
    }
    chunky.PopChunk();
}
}

Bone& Skeleton::AddBone(std::string_view name, int parent, const Math::Matrix43f& local)
{
    const bool hasParent = parent >= 0 && size_t(parent) < mBones.size();
    return mBones.emplace_back(
        Bone{{}, KeyOf(name), MakeKeyf(BoneChannelFormat, name), hasParent ? parent : -1, local});
}

void Skeleton::FinishSkeleton()
{
    for (Bone& bone : mBones)
    {
        bone.model = bone.parent < 0 ? bone.local : bone.local * GetBone(size_t(bone.parent)).model;
        ZeroTinyElements(bone.model);
    }
}

void Skeleton::SortBones()
{
    decltype(mBones) sorted;
    std::vector<int> newIndex(mBones.size(), -1);
    const auto place = [&](size_t i, int parent) {
        newIndex[i] = int(sorted.size());
        sorted.emplace_back(mBones[i]).parent = parent;
    };
    for (size_t i = 0; i < mBones.size(); ++i)
    {
        if (mBones[i].parent < 0)
        {
            place(i, -1);
        }
    }
    while (sorted.size() < mBones.size())
    {
        const size_t before = sorted.size();
        for (size_t i = 0; i < mBones.size(); ++i)
        {
            if (newIndex[i] < 0 && newIndex[size_t(mBones[i].parent)] >= 0)
            {
                place(i, newIndex[size_t(mBones[i].parent)]);
            }
        }
        if (sorted.size() == before)
        {
            place(size_t(std::ranges::find(newIndex, -1) - newIndex.begin()), -1);
        }
    }
    mBones = std::move(sorted);
}

int Skeleton::FindBone(Dictionary::Key name) const
{
    const auto found = std::ranges::find(mBones, name, &Bone::name);
    return found == mBones.end() ? -1 : int(found - mBones.begin());
}

std::unique_ptr<Skeleton> ReadSkeleton(Chunky& chunky)
{
    chunky.ReadFolderChunk(SkeletonFolder, 3);
    chunky.ReadDataChunk(dbChannel("INFO"), 1);
    const uint32_t count = chunky.ReadU32();
    chunky.PopChunk();
    if (count > MaxStoredBones)
    {
        throw std::runtime_error(Fault::Format("The skeleton claims %u bones.", count));
    }
    auto skeleton = std::make_unique<Skeleton>();
    skeleton->ReserveBones(count);
    for (uint32_t i = 0; i < count; ++i)
    {
        ReadBone(chunky, *skeleton);
    }
    chunky.PopChunk();
    skeleton->FinishSkeleton();
    return skeleton;
}

void WriteSkeleton(Chunky& chunky, const Skeleton& skeleton)
{
    chunky.WriteFolderChunk(SkeletonFolder, 3);
    chunky.WriteDataChunk(dbChannel("INFO"), 1);
    chunky.WriteU32(uint32_t(skeleton.GetBoneCount()));
    chunky.PopChunk();
    for (const Bone& bone : skeleton)
    {
        chunky.WriteDataChunkName(BoneChunk, BoneVersion, Dictionary::Instance().GetString(bone.name));
        chunky.WriteI32(bone.parent);
        chunky.WriteU32(0); // not read
        chunky.WriteGenericStruct(&bone.local, sizeof bone.local);
        chunky.WriteF32(0); // not read
        CustomAttributes::Write(chunky, bone.attributes);
        chunky.PopChunk();
    }
    chunky.PopChunk();
}
}
