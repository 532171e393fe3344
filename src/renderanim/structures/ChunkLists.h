#pragma once

#include <span>
#include <vector>

#include "kits/vault/Chunky.h"
#include "renderanim/structures/StructureMesh.h"

// What the chunks of the structure meshes are made of. The readers throw std::runtime_error.
namespace ra
{
struct PieceGeometry;

inline constexpr size_t ShortestText = 4; // bytes

/// A count, and the elements as they lie in memory.
template<class T> void ReadList(Chunky& file, std::vector<T>& elements)
{
    elements.resize(file.ReadCount(sizeof(T)));
    file.ReadGenericStruct(elements.data(), elements.size() * sizeof(T));
}

template<class T> void WriteList(Chunky& file, const std::vector<T>& elements)
{
    file.WriteU32(uint32_t(elements.size()));
    file.WriteGenericStruct(elements.data(), elements.size() * sizeof(T));
}

/// Cut to size - 1 bytes.
template<size_t Size> std::string ReadCutText(Chunky& file)
{
    char text[Size];
    file.ReadString(text, Size);
    return text;
}

/// Old files store two components; the third is then the given one.
void ReadVectorList(Chunky& file, bool hasThree, float third, std::vector<Math::Vector3f>& vectors);

/// Old files store four floats for each vertex.
void ReadBlendWeights(Chunky& file, bool arePacked, std::vector<uint32_t>& weights);

uint32_t ReadBoneCount(Chunky& file, const Mesh& mesh);
void ReadBone(Chunky& file, StructureBone& bone);
void WriteBone(Chunky& file, const StructureBone& bone);

/// Refuses lists of unequal length, indices outside them and positions that are no numbers.
void CheckPiece(const Mesh& mesh, const PieceGeometry& piece, size_t texCoordCount);

/// Against the bones of the group that draws the piece.
void CheckPieceBones(const Mesh& group, PieceGeometry& piece, std::span<const uint32_t> boneList);
void CheckBoneList(const Mesh& mesh, std::span<const uint32_t> boneList);
}
