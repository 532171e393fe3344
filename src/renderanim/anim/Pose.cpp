#include "renderanim/anim/Pose.h"

#include <algorithm>
#include <atomic>
#include <cstring>

#include "kits/calc/Vector.h"
#include "kits/fault/Assert.h"
#include "renderanim/ViewSwitches.h"
#include "renderanim/anim/PlayList.h"
#include "renderanim/anim/Rotation.h"
#include "renderanim/anim/Skeleton.h"

namespace ra
{
namespace
{
constexpr float LeastRemainingWeight = 0.001f;
constexpr float BigHeadScale = 4;

using Layers = std::span<const PlayState* const>;

TransformSample SplitMatrix(const Math::Matrix43f& matrix)
{
    TransformSample parts{MathPrim::QuaternionFromMatrix(matrix), matrix.row[3]};
    Quaternion::Normalize(parts.rotation);
    return parts;
}

float SampleLayer(const PlayState& layer, uint32_t channel, TransformSample& value)
{
    return layer.anim->SampleTransform(channel, layer.position, layer.context, value);
}

float SampleLayer(const PlayState& layer, uint32_t channel, float& value)
{
    return layer.anim->SampleFloat(channel, layer.position, layer.context, value);
}

float SampleLayer(const PlayState& layer, uint32_t channel, Math::Vector4f& value)
{
    return layer.anim->SampleVector4(channel, layer.position, layer.context, value);
}

// A share of the way from one value to another.

TransformSample Mix(const TransformSample& from, const TransformSample& to, float share)
{
    return InterpolateTransform(from, to, share);
}

float Mix(float from, float to, float share)
{
    return from + (to - from) * share;
}

Math::Vector4f Mix(const Math::Vector4f& from, const Math::Vector4f& to, float share)
{
    return from + (to + from * -1) * share;
}

// Add a share of the way from the base to the sample.

void Accumulate(TransformSample& out, const TransformSample& base, const TransformSample& sample, float share)
{
    const TransformLanes before(out), from(base), to(sample);
    const Lanes turn = MultiplyRotations(from.rotation * Lanes{-1, -1, -1, 1}, to.rotation);
    out = TransformLanes(MultiplyRotations(before.rotation, share == 1 ? turn : ScaleRotation(turn, share)),
                         before.translation + (to.translation - from.translation) * share);
}

void Accumulate(float& out, float base, float sample, float share)
{
    out += (sample - base) * share;
}

void Accumulate(Math::Vector4f& out, const Math::Vector4f& base, const Math::Vector4f& sample, float share)
{
    out = out + (sample + base * -1) * share;
}

template<class Value> Value BlendMember(Layers layers, size_t member, const Value& base)
{
    Value out = base;
    bool isAtBase = true;
    float remaining = 1;
    for (const PlayState* layer : layers)
    {
        if (member >= layer->channelMap.size() || layer->channelMap[member] == NoChannel)
        {
            continue;
        }
        Value sample = base;
        const float channelWeight = SampleLayer(*layer, uint32_t(layer->channelMap[member]), sample);
        if (channelWeight == 0)
        {
            continue;
        }
        const float share = std::min(channelWeight * layer->weight * layer->fade, remaining);
        if (isAtBase)
        {
            out = share == 1 ? sample : Mix(base, sample, share);
        }
        else
        {
            Accumulate(out, base, sample, share);
        }
        isAtBase = false;
        remaining = std::min(remaining, std::max(remaining - share, layer->floor));
        if (remaining <= LeastRemainingWeight)
        {
            break;
        }
    }
    return out;
}

template<class Value>
void BlendPlainMember(Layers layers, size_t index, const PoseBinding::Member& member,
                      const std::byte* basePose, std::byte* pose)
{
    const Value& base = *reinterpret_cast<const Value*>(basePose + member.offset);
    *reinterpret_cast<Value*>(pose + member.offset) = BlendMember(layers, index, base);
}

/// The matrix of a bone that stands so in its parent.
void PlaceInParent(const TransformSample& local, const Math::Matrix43f& parent, Math::Matrix43f& out)
{
    // The parent's rows, each with a number of the next one in its last lane.
    Lanes blocks[3];
    std::memcpy(blocks, &parent, sizeof blocks);
    const Lanes x = blocks[0], y = __builtin_shuffle(blocks[0], blocks[1], LaneOrder{3, 4, 5, 6}),
                z = __builtin_shuffle(blocks[1], blocks[2], LaneOrder{2, 3, 4, 5}),
                origin = __builtin_shuffle(blocks[2], LaneOrder{1, 2, 3, 3});

    // The rotation's matrix as sums of products, 2xx for instance: the diagonal, and what lies beside it.
    const Lanes turn = ToLanes(local.rotation), twice = turn + turn, squares = turn * twice;
    const Lanes diagonal = 1 - __builtin_shuffle(squares, LaneOrder{1, 0, 0, 3}) -
                           __builtin_shuffle(squares, LaneOrder{2, 2, 1, 3});
    const Lanes mixed =
        __builtin_shuffle(turn, LaneOrder{0, 0, 1, 3}) * __builtin_shuffle(twice, LaneOrder{2, 1, 2, 3});
    const Lanes spin = turn[3] * __builtin_shuffle(twice, LaneOrder{1, 2, 0, 3});
    const Lanes sum = mixed + spin, difference = mixed - spin; // of xz and wy, xy and wz, yz and wx

    const Lanes rows[4] = {
        diagonal[0] * x + sum[1] * y + difference[0] * z, difference[1] * x + diagonal[1] * y + sum[2] * z,
        sum[0] * x + difference[2] * y + diagonal[2] * z,
        local.translation.x * x + local.translation.y * y + local.translation.z * z + origin};
    const Lanes packed[3] = {__builtin_shuffle(rows[0], rows[1], LaneOrder{0, 1, 2, 4}),
                             __builtin_shuffle(rows[1], rows[2], LaneOrder{1, 2, 4, 5}),
                             __builtin_shuffle(rows[2], rows[3], LaneOrder{2, 4, 5, 6})};
    std::memcpy(&out, packed, sizeof packed);
}

void BlendMatrixMember(Layers layers, size_t index, const PoseBinding& binding, std::byte* pose)
{
    const PoseBinding::Member& member = binding.members[index];
    const auto getMatrix = [pose](const PoseBinding::Member& of) -> Math::Matrix43f& {
        return *reinterpret_cast<Math::Matrix43f*>(pose + of.offset);
    };
    const TransformSample local = BlendMember(layers, index, member.base);
    const Math::Matrix43f& parent =
        member.parent >= 0 ? getMatrix(binding.members[size_t(member.parent)]) : Math::Identity43;
    Math::Matrix43f& matrix = getMatrix(member);
    PlaceInParent(local, parent, matrix);
    if (member.isHead && ViewSwitches::Get().bigHeads)
    {
        for (Math::Vector3f& axis : std::span(matrix.row).first(3))
        {
            axis *= BigHeadScale;
        }
    }
}

PoseBinding::Kind GetMemberKind(const RunTimeStruct::TypeInfo* type)
{
    using Kind = PoseBinding::Kind;
    if (type == RunTimeStruct::GetTypeInfo_Math_Matrix43f())
    {
        return Kind::Matrix;
    }
    if (type == RunTimeStruct::GetTypeInfo_float())
    {
        return Kind::Float;
    }
    if (type == RunTimeStruct::GetTypeInfo_Math_Vector4f())
    {
        return Kind::Vector4;
    }
    return Kind::Other;
}
}

PoseBinding BuildPoseBinding(const RunTimeStruct::Buffer& referencePose, const Skeleton* skeleton)
{
    PoseBinding binding;
    const RunTimeStruct::Layout* layout = referencePose.GetLayout();
    if (!layout)
    {
        return binding;
    }
    const Dictionary::Key head = KeyOf("bone:MetaRig_Head");
    for (int i = 0; i < layout->GetMemberCount(); ++i)
    {
        PoseBinding::Member member{GetMemberKind(layout->GetMember(i).type), layout->GetMember(i).key == head,
                                   layout->GetMember(i).offset};
        if (member.kind == PoseBinding::Kind::Matrix)
        {
            member.base = SplitMatrix(*static_cast<const Math::Matrix43f*>(referencePose.GetMemberPtr(i)));
        }
        binding.members.push_back(member);
    }

    const auto findMatrix = [&](const Bone& bone) {
        const int index = layout->GetMemberIndex(bone.poseKey);
        return index >= 0 && binding.members[size_t(index)].kind == PoseBinding::Kind::Matrix ? index : -1;
    };
    for (size_t i = 0; skeleton && i < skeleton->GetBoneCount(); ++i)
    {
        const Bone& bone = skeleton->GetBone(i);
        const int own = findMatrix(bone);
        if (bone.parent >= 0 && own >= 0)
        {
            binding.members[size_t(own)].parent = findMatrix(skeleton->GetBone(size_t(bone.parent)));
            binding.members[size_t(own)].base = SplitMatrix(bone.local);
        }
    }
    return binding;
}

void CollectActiveLayers(const PlayList& playList, std::vector<const PlayState*>& layers)
{
    layers.clear();
    for (size_t i = 0; i < playList.GetCount(); ++i)
    {
        if (const PlayState& state = playList.GetState(i); state.weight != 0)
        {
            layers.push_back(&state);
        }
    }
}

void EvaluatePose(const PoseBinding& binding, Layers layers, const RunTimeStruct::Buffer& basePose,
                  RunTimeStruct::Buffer& pose, const BitArray& mask)
{
    Assert(pose.GetLayoutID() == basePose.GetLayoutID());
    const auto* from = static_cast<const std::byte*>(basePose.GetMemberPtr(0));
    auto* to = static_cast<std::byte*>(pose.GetMemberPtr(0));
    for (size_t i = 0; i < binding.members.size(); ++i)
    {
        const PoseBinding::Member& member = binding.members[i];
        switch (mask.Get(uint32_t(i)) ? member.kind : PoseBinding::Kind::Other)
        {
        case PoseBinding::Kind::Matrix:
            BlendMatrixMember(layers, i, binding, to);
            break;
        case PoseBinding::Kind::Float:
            BlendPlainMember<float>(layers, i, member, from, to);
            break;
        case PoseBinding::Kind::Vector4:
            BlendPlainMember<Math::Vector4f>(layers, i, member, from, to);
            break;
        case PoseBinding::Kind::Other:
            break;
        }
    }
}
}
