#include "terrain/mesh/TerrainMesh.h"

#include "kits/draw/Device.h"
#include "terrain/ground/TerrainLayout.h"
#include "terrain/mesh/BuilderMesh.h"

namespace Dirt
{
namespace
{
struct DeviceVertex
{
    Math::Vector3f position;
    uint32_t normal, texCoord; // both packed
};
}

TerrainMesh::TerrainMesh() = default;
TerrainMesh::~TerrainMesh() = default;

void TerrainMesh::Build(const BuilderMesh& builder, const TerrainLayout& layout, const MathPrim::Rect2f& rect)
{
    mSurfaceIndexCount = int(builder.GetSurfaceIndexCount());
    mBounds = MathPrim::BoundingBox::Empty();
    for (const BuilderMesh::Vertex& vertex : builder.GetVertices())
    {
        const Math::Vector2f place = layout.VertexToWorld(vertex.x, vertex.y);
        const Math::Vector3f point{place.x, vertex.height, place.y};
        mBounds.Merge({point, point});
    }
    if (sp::Device* device = sp::Device::Instance())
    {
        FillVertices(builder, layout, rect, *device);
        FillIndices(builder, *device);
    }
}

void TerrainMesh::FillVertices(const BuilderMesh& builder, const TerrainLayout& layout,
                               const MathPrim::Rect2f& rect, sp::Device& device)
{
    const int count = int(builder.GetVertices().size());
    if (!mVertices || mVertices->GetCapacity() != count)
    {
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentNormal, sp::TypeByte4);
        list.Add(sp::ComponentTexCoord0, sp::TypeByte4);
        mVertices.reset(device.CreateVertexSet());
        mVertices->SetName("Terrain mesh");
        mVertices->Create(list, sp::UsageStatic, count);
    }
    auto* out = static_cast<DeviceVertex*>(mVertices->Lock(sp::LockWrite));
    for (const BuilderMesh::Vertex& vertex : builder.GetVertices())
    {
        const Math::Vector2f place = layout.VertexToWorld(vertex.x, vertex.y);
        const float u =
            (place.x + vertex.paintOffset.x * layout.spacing - rect.xmin) / (rect.xmax - rect.xmin);
        const float v =
            (place.y + vertex.paintOffset.y * layout.spacing - rect.ymin) / (rect.ymax - rect.ymin);
        *out++ = {{place.x, vertex.height, place.y},
                  sp::Util_CompressVertexDir(vertex.normal),
                  sp::Util_CompressVertexTexcoord2D(u, v)};
    }
    mVertices->Unlock();
}

void TerrainMesh::FillIndices(const BuilderMesh& builder, sp::Device& device)
{
    const int count = int(builder.GetIndices().size());
    if (!mIndices)
    {
        mIndices.reset(device.CreateIndexSet());
        mIndices->SetName("Terrain mesh");
        mIndices->Create(sp::UsageStatic, count);
    }
    mIndices->SetCount(count);
    uint16_t* out = mIndices->Lock(sp::LockWrite);
    for (const uint32_t index : builder.GetIndices())
    {
        *out++ = uint16_t(index);
    }
    mIndices->Unlock();
}
}
