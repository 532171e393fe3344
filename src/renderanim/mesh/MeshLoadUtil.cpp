#include "renderanim/mesh/MeshLoadUtil.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <vector>

#include "kits/calc/Vector.h"
#include "kits/draw/IndexSet.h"
#include "kits/draw/VertexSet.h"
#include "kits/fault/Fault.h"
#include "kits/vault/ByteStream.h"

namespace ra::MeshLoadUtil
{
namespace
{
constexpr uint32_t ComponentMarker = 3; // stands between a component and its type, and means nothing
constexpr uint8_t InvalidBlendIndex = 255;

using ComponentList = sp::VertexSet::ComponentList;

struct StoredComponent
{
    size_t GetSize() const { return size_t(sp::DataType_GetSize(type)); }

    bool HasFloatWeights() const { return component == sp::ComponentBlendWeights && type == sp::TypeFloat4; }

    /// Interleaved files hold these in the byte order of colours, the device takes them in that of vectors.
    bool IsColourAsTexCoord() const { return component >= sp::ComponentTexCoord0 && type == sp::TypeByte4; }

    sp::VertexComponent component;
    sp::DataType type;
};

std::vector<StoredComponent> ReadComponents(ByteStreamAdapter& stream, ComponentList& list)
{
    std::vector<StoredComponent> components(stream.ReadCount(3 * sizeof(uint32_t)));
    for (StoredComponent& stored : components)
    {
        const uint32_t component = stream.ReadU32();
        stream.ReadU32();
        const uint32_t type = stream.ReadU32();
        if (component >= sp::ComponentCount || list.IsUsed(sp::VertexComponent(component)))
        {
            throw std::runtime_error(
                Fault::Format("Invalid or repeated vertex set component (%d)", component));
        }
        stored = {sp::VertexComponent(component), sp::DataType(type)};
        if (stored.GetSize() == 0)
        {
            throw std::runtime_error(Fault::Format("Unknown vertex set component type (%d)", type));
        }
        list.Set(stored.component, stored.type);
    }
    return components;
}

/// One component of all vertices, from a file's bytes into the set's.
void CopyComponent(const StoredComponent& stored, const uint8_t* from, size_t fromStride, uint8_t* to,
                   size_t toStride, size_t count)
{
    const size_t size = stored.GetSize();
    for (size_t i = 0; i < count; ++i, from += fromStride, to += toStride)
    {
        if (!stored.HasFloatWeights())
        {
            std::memcpy(to, from, size);
            continue;
        }
        float weights[4];
        std::memcpy(weights, from, sizeof weights);
        const MathPrim::PackedColour bytes = QuantizeBlendWeights(weights);
        std::memcpy(to, &bytes, sizeof bytes);
    }
}

void ExchangeRedAndBlue(uint8_t* element, size_t stride, size_t count)
{
    for (size_t i = 0; i < count; ++i, element += stride)
    {
        std::swap(element[0], element[2]);
    }
}

void ReplaceInvalidBlendIndices(uint8_t* element, size_t stride, size_t count)
{
    bool hasInvalid = false;
    for (size_t i = 0; i < count; ++i, element += stride)
    {
        hasInvalid |= std::count(element, element + 4, InvalidBlendIndex) > 0;
        std::replace(element, element + 4, InvalidBlendIndex, uint8_t(0));
    }
    if (hasInvalid)
    {
        dbWarningfAux(ArtChannel, "Invalid blend indices");
    }
}
}

void WriteVertexSet(ByteStreamAdapter& stream, const sp::VertexSet& vertices)
{
    std::vector<StoredComponent> components;
    for (int i = 0; i < sp::ComponentCount; ++i)
    {
        if (const auto component = sp::VertexComponent(i); vertices.GetComponentList().IsUsed(component))
        {
            components.push_back({component, vertices.GetComponentList().Get(component)});
        }
    }
    stream.WriteU32(uint32_t(components.size()));
    for (const StoredComponent& stored : components)
    {
        stream.WriteU32(uint32_t(stored.component));
        stream.WriteU32(ComponentMarker);
        stream.WriteU32(uint32_t(stored.type));
    }

    const auto count = size_t(vertices.GetVertexCount()), stride = size_t(vertices.GetByteStride());
    stream.WriteU32(uint32_t(count));
    stream.WriteU32(uint32_t(stride));
    if (count * stride == 0)
    {
        return;
    }
    std::vector<uint8_t> image(count * stride), elements;
    for (const StoredComponent& stored : components)
    {
        const size_t size = stored.GetSize();
        elements.resize(count * size);
        vertices.ReadArray(stored.component, 0, int(count), elements.data());
        if (stored.IsColourAsTexCoord())
        {
            ExchangeRedAndBlue(elements.data(), size, count); // as the reader will again
        }
        for (size_t i = 0; i < count; ++i)
        {
            std::memcpy(&image[i * stride + size_t(vertices.GetOffset(stored.component))],
                        &elements[i * size], size);
        }
    }
    stream.WriteArray(image.data(), image.size());
}

std::unique_ptr<sp::VertexSet> ReadVertexSet(ByteStreamAdapter& stream, bool interleaved)
{
    ComponentList storedList;
    const std::vector<StoredComponent> components = ReadComponents(stream, storedList);
    ComponentList list = storedList;
    size_t storedStride = 0;
    for (const StoredComponent& stored : components)
    {
        storedStride += stored.GetSize();
        list.Set(stored.component, stored.HasFloatWeights() ? sp::TypeByte4 : stored.type);
    }

    const size_t count = stream.ReadU32();
    if (interleaved && stream.ReadU32() != storedStride)
    {
        throw std::runtime_error("The stride of a vertex set does not fit its components.");
    }
    auto vertices = std::make_unique<sp::VertexSet>();
    if (count > sp::VertexSet::MaxCount || count * storedStride > stream.GetRemaining() ||
        !vertices->Create(list, sp::UsageStatic, int(count)))
    {
        throw std::runtime_error(Fault::Format("A vertex set claims %d vertices.", count));
    }
    if (count * storedStride == 0)
    {
        return vertices;
    }

    std::vector<uint8_t> bytes(count * storedStride);
    stream.ReadArray(bytes.data(), bytes.size());
    auto* image = static_cast<uint8_t*>(vertices->Lock(sp::LockWrite));
    const auto stride = size_t(vertices->GetByteStride());
    const uint8_t* nextArray = bytes.data();
    for (const StoredComponent& stored : components)
    {
        uint8_t* to = image + vertices->GetOffset(stored.component);
        if (interleaved)
        {
            CopyComponent(stored, &bytes[size_t(sp::Util_CalcOffset(storedList, stored.component))],
                          storedStride, to, stride, count);
            if (stored.IsColourAsTexCoord())
            {
                ExchangeRedAndBlue(to, stride, count);
            }
            continue;
        }
        CopyComponent(stored, nextArray, stored.GetSize(), to, stride, count);
        nextArray += count * stored.GetSize();
        if (stored.component == sp::ComponentBlendIndices && stored.type == sp::TypeByte4)
        {
            ReplaceInvalidBlendIndices(to, stride, count);
        }
    }
    vertices->Unlock();
    return vertices;
}

void WriteIndexSet(ByteStreamAdapter& stream, const sp::IndexSet& indices)
{
    std::vector<uint16_t> all(size_t(indices.GetCount()));
    indices.GetIndecies(0, indices.GetCount(), all.data());
    stream.WriteU32(uint32_t(indices.GetUsage()));
    stream.WriteU32(uint32_t(all.size()));
    stream.WriteU32(uint32_t(indices.GetPrimitive()));
    stream.WriteU32(uint32_t(all.size()));
    stream.WriteArray(all.data(), all.size());
}

std::unique_ptr<sp::IndexSet> ReadIndexSet(ByteStreamAdapter& stream)
{
    const uint32_t usage = stream.ReadU32();
    const uint32_t count = stream.ReadU32();
    const uint32_t primitive = stream.ReadU32();
    std::vector<uint16_t> all(stream.ReadCount(sizeof(uint16_t)));
    auto indices = std::make_unique<sp::IndexSet>();
    if (all.size() != count || usage > sp::UsageMemory || primitive > sp::DrawDefault ||
        !indices->Create(int(usage), int(count)))
    {
        throw std::runtime_error("The head of an index set does not fit its indices.");
    }
    stream.ReadArray(all.data(), all.size());
    indices->SetPrimitive(int(primitive));
    indices->SetIndecies(0, int(count), all.data());
    return indices;
}

MathPrim::PackedColour QuantizeBlendWeights(const float (&weights)[4])
{
    int bytes[4];
    for (int k = 0; k < 4; ++k)
    {
        bytes[k] = weights[k] > 0 ? int(std::min(weights[k] * 255.99f, 255.0f)) : 0;
    }
    int excess = bytes[0] + bytes[1] + bytes[2] + bytes[3] - 255;
    if (excess < 0)
    {
        int* first = std::ranges::find_if(bytes, [](int byte) { return byte != 0; });
        *(first == std::end(bytes) ? bytes : first) -= excess;
    }
    for (int k = 3; excess > 0; --k)
    {
        const int taken = std::min(bytes[k], excess);
        bytes[k] -= taken;
        excess -= taken;
    }
    return uint32_t(bytes[3]) << 24 | uint32_t(bytes[0] << 16 | bytes[1] << 8 | bytes[2]);
}

void WriteMatrix(ByteStreamAdapter& stream, const Math::Matrix43f& matrix)
{
    stream.WriteGenericStruct(&matrix, sizeof matrix);
}

Math::Matrix43f ReadMatrix(ByteStreamAdapter& stream)
{
    float values[12];
    stream.ReadArray(values, std::size(values));
    if (!IsValidFloatArray(values, std::size(values), FloatCheckFinite))
    {
        throw std::runtime_error("A matrix holds what is no number.");
    }
    return std::bit_cast<Math::Matrix43f>(values);
}
}
