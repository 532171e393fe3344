#include "kits/draw/PosedVertices.h"

namespace sp
{
namespace
{
Math::Vector3f Transform(const Math::Vector3f& v, const Math::Matrix43f& m, float w)
{
    return {v.x * m.row[0].x + v.y * m.row[1].x + v.z * m.row[2].x + w * m.row[3].x,
            v.x * m.row[0].y + v.y * m.row[1].y + v.z * m.row[2].y + w * m.row[3].y,
            v.x * m.row[0].z + v.y * m.row[1].z + v.z * m.row[2].z + w * m.row[3].z};
}

/// The matrices of one draw and how the vertices refer to them.
class Pose
{
public:
    Pose(const VertexSet& set, const RunTimeStruct::Buffer& parameters, bool singleBone)
        : mSet(set), mSingleBone(singleBone)
    {
        static const Dictionary::Key blendMatrix = Dictionary::Instance().GetKey("blendMatrix");
        const RunTimeStruct::TypeInfo* type = RunTimeStruct::GetTypeInfo_Math_Matrix43f();
        const RunTimeStruct::Layout* layout = parameters.GetLayout();
        const RunTimeStruct::Layout::Member* member = layout ? layout->FindMember(blendMatrix) : nullptr;
        const VertexSet::ComponentList& list = set.GetComponentList();
        if (member && list.IsUsed(ComponentBlendIndices) &&
            DataType_GetSize(list.Get(ComponentBlendIndices)) == 4)
        {
            mBones = static_cast<const Math::Matrix43f*>(parameters.GetVoidPtr({blendMatrix, 1, type}));
            mCount = mBones ? member->count : 0;
        }
        mHasWeights =
            list.IsUsed(ComponentBlendWeights) && DataType_GetSize(list.Get(ComponentBlendWeights)) == 4;
    }

    bool IsActive() const { return mCount > 0; }

    /// The weighted sum of the vertex's matrices.
    Math::Matrix43f GetMatrix(int vertex) const
    {
        uint32_t indices = 0, weights = 0x00FF0000; // all on the first
        mSet.ReadArray(ComponentBlendIndices, vertex, 1, &indices);
        if (mHasWeights && !mSingleBone)
        {
            mSet.ReadArray(ComponentBlendWeights, vertex, 1, &weights);
        }
        Math::Matrix43f sum{};
        for (int k = 0; k < 4; ++k)
        {
            const int bone = BlendIndex(indices, k);
            const float weight = float(BlendWeight(weights, k)) / 255.0f;
            if (weight == 0 || bone >= mCount)
            {
                continue;
            }
            for (int i = 0; i < 4; ++i)
            {
                sum.row[i].x += mBones[bone].row[i].x * weight;
                sum.row[i].y += mBones[bone].row[i].y * weight;
                sum.row[i].z += mBones[bone].row[i].z * weight;
            }
        }
        return sum;
    }

private:
    const VertexSet& mSet;
    const Math::Matrix43f* mBones = nullptr;
    int mCount = 0;
    bool mSingleBone, mHasWeights = false;
};

bool HasPositions(const VertexSet& set)
{
    const VertexSet::ComponentList& list = set.GetComponentList();
    return list.IsUsed(ComponentPosition) && DataType_GetSize(list.Get(ComponentPosition)) >= 12;
}

/// Turns one normal or tangent, in whichever form it is stored.
void TurnDirection(VertexSet& set, VertexComponent component, int vertex, const Math::Matrix43f& matrix)
{
    const DataType type = set.GetComponentList().Get(component);
    float v[4] = {};
    uint32_t word = 0;
    const bool bytes = type == TypeByte4 || type == TypeUByte4N;
    if (type == TypeFloat3 || type == TypeFloat4)
    {
        set.ReadArray(component, vertex, 1, v);
    }
    else if (type == TypeDec3N || bytes)
    {
        set.ReadArray(component, vertex, 1, &word);
        float unpacked[3];
        UnpackDec3N(word, unpacked);
        for (int i = 0; i < 3; ++i)
        {
            v[i] = bytes ? float(word >> (8 * i) & 255) / 127.5f - 1 : unpacked[i];
        }
    }
    else
    {
        return;
    }

    const Math::Vector3f turned = Transform({v[0], v[1], v[2]}, matrix, 0);
    const float packed[3] = {turned.x, turned.y, turned.z};
    std::copy_n(packed, 3, v);
    if (bytes)
    {
        word = Util_CompressVertexDir(turned) | (word & 0xFF000000u);
    }
    else if (type == TypeDec3N)
    {
        word = PackDec3N(packed) | (word & 0xC0000000u);
    }
    set.WriteArray(component, type == TypeFloat3 || type == TypeFloat4 ? static_cast<const void*>(v) : &word,
                   vertex, 1);
}
}

bool PosePositions(const VertexSet& set, const RunTimeStruct::Buffer& parameters, bool singleBone,
                   Math::Vector3f* out, int count)
{
    if (!HasPositions(set) || count < 0 || count > set.GetVertexCount())
    {
        return false;
    }
    const Pose pose(set, parameters, singleBone);
    for (int i = 0; i < count; ++i)
    {
        float position[4];
        set.ReadArray(ComponentPosition, i, 1, position);
        out[i] = {position[0], position[1], position[2]};
        if (pose.IsActive())
        {
            out[i] = Transform(out[i], pose.GetMatrix(i), 1);
        }
    }
    return true;
}

bool PoseVertices(const VertexSet& set, const RunTimeStruct::Buffer& parameters, bool singleBone,
                  VertexSet& destination)
{
    if (!HasPositions(set) || !(destination.GetComponentList() == set.GetComponentList()) ||
        !set.CopyBuffer(destination))
    {
        return false;
    }
    const Pose pose(set, parameters, singleBone);
    if (!pose.IsActive())
    {
        return true;
    }
    for (int i = 0; i < set.GetVertexCount(); ++i)
    {
        const Math::Matrix43f matrix = pose.GetMatrix(i);
        float position[4];
        set.ReadArray(ComponentPosition, i, 1, position);
        const Math::Vector3f moved = Transform({position[0], position[1], position[2]}, matrix, 1);
        position[0] = moved.x;
        position[1] = moved.y;
        position[2] = moved.z;
        destination.WriteArray(ComponentPosition, position, i, 1);
        for (const VertexComponent component : {ComponentNormal, ComponentBinormal, ComponentTangent})
        {
            if (set.GetComponentList().IsUsed(component))
            {
                TurnDirection(destination, component, i, matrix);
            }
        }
    }
    return true;
}
}
