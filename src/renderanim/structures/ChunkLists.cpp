#include "renderanim/structures/ChunkLists.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/structures/PanelMesh.h"

namespace ra
{
void ReadVectorList(Chunky& file, bool hasThree, float third, std::vector<Math::Vector3f>& vectors)
{
    if (hasThree)
    {
        return ReadList(file, vectors);
    }
    std::vector<Math::Vector2f> flat;
    ReadList(file, flat);
    vectors.clear();
    for (const Math::Vector2f& vector : flat)
    {
        vectors.push_back({vector.x, vector.y, third});
    }
}

void ReadBlendWeights(Chunky& file, bool arePacked, std::vector<uint32_t>& weights)
{
    if (arePacked)
    {
        return ReadList(file, weights);
    }
    weights.resize(file.ReadCount(4 * sizeof(float)));
    for (uint32_t& packed : weights)
    {
        float four[4];
        file.ReadArray(four, 4);
        packed = MeshLoadUtil::QuantizeBlendWeights(four);
    }
}

uint32_t ReadBoneCount(Chunky& file, const Mesh& mesh)
{
    const uint32_t count = file.ReadCount(2 * sizeof(Math::Matrix43f) + ShortestText);
    if (count > TriangleMesh::MaxBones)
    {
        RefuseMesh(mesh, "has too many bones");
    }
    return count;
}

void ReadBone(Chunky& file, StructureBone& bone)
{
    bone.bind = MeshLoadUtil::ReadMatrix(file);
    bone.offset = MeshLoadUtil::ReadMatrix(file);
    if (const std::string name = ReadMeshText(file); !name.empty())
    {
        bone.keys = BoneKeys::FromName(name);
    }
}

void WriteBone(Chunky& file, const StructureBone& bone)
{
    MeshLoadUtil::WriteMatrix(file, bone.bind);
    MeshLoadUtil::WriteMatrix(file, bone.offset);
    WriteKeyText(file, bone.keys.name);
}

void CheckPiece(const Mesh& mesh, const PieceGeometry& piece, size_t texCoordCount)
{
    const size_t count = piece.positions.size();
    for (const size_t size : {piece.normals.size(), piece.tangents.size(), piece.binormals.size(),
                              texCoordCount, piece.secondTexCoords.size(), piece.damageCoords.size(),
                              piece.blendIndices.empty() ? count : piece.blendIndices.size(),
                              piece.blendWeights.empty() ? count : piece.blendWeights.size()})
    {
        if (size != count)
        {
            RefuseMesh(mesh, "has lists of vertices that differ in length");
        }
    }
    if (count > 0 && !IsValidFloatArray(&piece.positions[0].x, 3 * count, FloatCheckFinite))
    {
        RefuseMesh(mesh, "has a position that is no number");
    }
    CheckIndices(mesh, piece.indices, count);
}

void CheckBoneList(const Mesh& mesh, std::span<const uint32_t> boneList)
{
    if (!boneList.empty() && std::ranges::max(boneList) >= std::max(mesh.GetBoneCount(), 1u))
    {
        RefuseMesh(mesh, "has a part that hangs on a bone that it doesn't have");
    }
}

void CheckPieceBones(const Mesh& group, PieceGeometry& piece, std::span<const uint32_t> boneList)
{
    for (size_t i = 0; i < piece.blendIndices.size(); ++i)
    {
        CheckBlendIndices(group, piece.blendIndices[i],
                          piece.blendWeights.empty() ? nullptr : &piece.blendWeights[i]);
    }
    CheckBoneList(group, boneList);
}
}
