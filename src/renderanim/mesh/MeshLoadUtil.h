#pragma once

#include <memory>

#include "kits/calc/Types.h"

class ByteStreamAdapter;
namespace sp
{
class IndexSet;
class VertexSet;
}

/// Vertex and index sets as records inside the data chunk of a mesh. The readers throw std::runtime_error for
/// a damaged record.
namespace ra::MeshLoadUtil
{
void WriteVertexSet(ByteStreamAdapter& stream, const sp::VertexSet& vertices);

/// interleaved: as WriteVertexSet writes it; else one component after the other, as in old files. Blend
/// weights that are stored as floats become bytes.
std::unique_ptr<sp::VertexSet> ReadVertexSet(ByteStreamAdapter& stream, bool interleaved);

void WriteIndexSet(ByteStreamAdapter& stream, const sp::IndexSet& indices);
std::unique_ptr<sp::IndexSet> ReadIndexSet(ByteStreamAdapter& stream);

/// Four bytes that sum to 255, the influences 0 to 3 as red, green, blue and alpha.
MathPrim::PackedColour QuantizeBlendWeights(const float (&weights)[4]);

void WriteMatrix(ByteStreamAdapter& stream, const Math::Matrix43f& matrix);
Math::Matrix43f ReadMatrix(ByteStreamAdapter& stream); // refuses elements that are no numbers
}
