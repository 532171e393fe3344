#include "terrain/VisibleAreas.h"

#include <algorithm>
#include <cmath>

#include "kits/calc/Geometry.h"
#include "kits/calc/Vector.h"
#include "terrain/TerrainMeshBuilder.h"
#include "terrain/TerrainParts.h"

namespace Dirt
{
namespace
{
class AreaFinder
{
public:
    AreaFinder(TerrainParts& parts, const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
               float viewportWidth, bool fullDetail, std::vector<VisibleArea>& out)
        : mParts(parts), mCamera(camera), mFrustum(frustum), mFullDetail(fullDetail), mOut(out)
    {
        const int leafDepth = parts.chunkManager->quadtree.GetLeafDepth();
        mMaxDepth = leafDepth > 1 ? leafDepth + 1 : leafDepth;

        // towards the horizon the ground may be four times as coarse as from above
        const Math::Vector4f& forward = camera.transform.row[2];
        const float angle = std::acos(std::clamp(-forward.y, -1.0f, 1.0f)) * (180 / Math::Pi);
        const float flat = std::clamp((angle - 70) / 20, 0.0f, 1.0f);
        const float factor = MathPrim::Lerpf(0.5f, 2, flat);
        mScale = std::max(viewportWidth, 1.0f) / (2 * camera.tanHalfFov) * 0.01f / factor;
    }

    void Visit(ChunkQuadtreeNode& node)
    {
        if (!mFrustum.IntersectsBox5(node.bounds))
        {
            return;
        }
        const float distance = GetDistance(node.bounds);
        if ((node.IsLeaf() || IsFarEnough(node, distance)) && Add(node, distance))
        {
            return;
        }
        for (const auto& child : node.children)
        {
            if (child)
            {
                Visit(*child);
            }
        }
    }

private:
    float GetDistance(const MathPrim::BoundingBox& box) const
    {
        const Math::Vector4f &eye = mCamera.transform.row[3], &forward = mCamera.transform.row[2];
        if (mCamera.orthographic)
        {
            const Math::Vector3f way = (box.min + box.max) * 0.5f - Math::Vector3f{eye.x, eye.y, eye.z};
            return std::abs(Math::Dot(way, Math::Vector3f{forward.x, forward.y, forward.z}));
        }
        return std::sqrt(MathPrim::BoxPointDistanceSq({eye.x, eye.y, eye.z}, box));
    }

    bool IsFarEnough(const ChunkQuadtreeNode& node, float distance) const
    {
        const int limit = mFullDetail || node.forceFull
                              ? mMaxDepth
                              : mMaxDepth - std::ilogb(std::max(distance / mScale, 1.0f));
        return node.depth >= limit;
    }

    /// False when the node can't be drawn in one piece.
    bool Add(ChunkQuadtreeNode& node, float distance)
    {
        if (node.dirty)
        {
            TerrainMeshBuilder::BuildNodeMesh(mParts, node);
        }
        const ChunkRenderRecord* record = mParts.chunkManager->GetRecord(node);
        if (!record || !record->mesh)
        {
            return false;
        }
        const float middle = (node.bounds.min.y + node.bounds.max.y) / 2;
        const MathPrim::OBBf flat{
            {(node.bounds.min.x + node.bounds.max.x) / 2, middle,
             (node.bounds.min.z + node.bounds.max.z) / 2},
            {(node.bounds.max.x - node.bounds.min.x) / 2, 0, (node.bounds.max.z - node.bounds.min.z) / 2},
            Math::Identity3};
        mOut.push_back({&node, distance, MathPrim::Camera::ScreenCoverage(mCamera, flat)});
        return true;
    }

    TerrainParts& mParts;
    const MathPrim::Camera& mCamera;
    const MathPrim::Frustum& mFrustum;
    bool mFullDetail;
    std::vector<VisibleArea>& mOut;
    int mMaxDepth;
    float mScale; // up to that distance everything is drawn as finely as possible
};
}

void FindVisibleAreas(TerrainParts& parts, const MathPrim::Camera& camera, const MathPrim::Frustum& frustum,
                      float viewportWidth, bool fullDetail, std::vector<VisibleArea>& out)
{
    out.clear();
    AreaFinder(parts, camera, frustum, viewportWidth, fullDetail, out)
        .Visit(parts.chunkManager->quadtree.GetRoot());
}
}
