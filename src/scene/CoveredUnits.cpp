#include "scene/CoveredUnits.h"

#include <algorithm>

#include "kits/calc/Geometry.h"
#include "kits/calc/Prefetch.h"
#include "kits/calc/Vector.h"
#include "kits/draw/Scopes.h"
#include "viz/Object.h"
#include "viz/View.h"

namespace
{
constexpr int MarkedUnitLayer = 2, CoverLayer = 3;

constexpr struct
{
    uint32_t stencil;
    MathPrim::PackedColour colour;
} CoveredSides[] = {{8, 0x9060B4FF}, {16, 0x90FFE070}, {24, 0x90FF5040}}; // the player's, allies, enemies

/// From -1 to 1. All of the screen for a box that reaches behind the eye.
MathPrim::Rect2f FindScreenRect(const MathPrim::BoundingBox& box, const Math::Matrix4f& toClip)
{
    Math::Vector3f corners[8];
    MathPrim::ComputeBoxCorners(OBB::FromMinMax(box.min, box.max), corners);
    MathPrim::Rect2f rect = MathPrim::Rect2f::Empty();
    for (const Math::Vector3f& corner : corners)
    {
        const Math::Vector4f clip = Math::Vector4f{corner.x, corner.y, corner.z, 1} * toClip;
        if (!(clip.w > 0))
        {
            return {-1, 1, -1, 1};
        }
        MathPrim::Rect::ExtendByPoint({clip.x / clip.w, clip.y / clip.w}, rect);
    }
    return rect;
}

bool Contains(const MathPrim::Rect2f& outer, const MathPrim::Rect2f& inner)
{
    return outer.xmin <= inner.xmin && inner.xmax <= outer.xmax && outer.ymin <= inner.ymin &&
           inner.ymax <= outer.ymax;
}

/// Around all places where a unit and a cover meet on the screen. Without a graphics card every pixel counts.
MathPrim::Rect2f FindCoveredRect(std::span<Viz::Object* const> objects, const Math::Matrix4f& toClip)
{
    static std::vector<MathPrim::Rect2f> units; // kept for its memory
    units.clear();
    MathPrim::Rect2f all = MathPrim::Rect2f::Empty(), crowd = all;
    for (size_t i = 0; i < objects.size(); ++i) // in the order of their layers
    {
        constexpr size_t ahead = 8;
        Prefetch(objects[std::min(i + ahead, objects.size() - 1)], sizeof(Viz::Object));
        const Viz::Object* object = objects[i];
        const int layer = object->GetLayer(Viz::View::World);
        if (layer > CoverLayer || (layer == CoverLayer && units.empty()))
        {
            break;
        }
        if (layer == MarkedUnitLayer)
        {
            units.push_back(FindScreenRect(object->box, toClip));
            MathPrim::Rect::UnionWith(units.back(), crowd);
        }
        else if (layer == CoverLayer)
        {
            const MathPrim::Rect2f cover = FindScreenRect(object->box, toClip);
            if (!MathPrim::Rect::Overlaps(crowd, cover))
            {
                continue;
            }
            std::erase_if(units, [&](const MathPrim::Rect2f& unit) {
                const bool isCovered = MathPrim::Rect::Overlaps(unit, cover);
                if (isCovered)
                {
                    MathPrim::Rect::UnionWith(unit, all);
                }
                return isCovered || Contains(all, unit); // a unit inside `all` adds nothing to it
            });
        }
    }
    return all;
}
}

void DrawCoveredUnits(std::span<Viz::Object* const> visibleObjects)
{
    sp::Device& device = *sp::Device::Instance();
    const MathPrim::Rect2f rect =
        FindCoveredRect(visibleObjects, device.GetTransform(sp::ViewTransform) *
                                            device.GetTransform(sp::ProjectionTransform));
    if (rect.xmin >= rect.xmax)
    {
        return;
    }
    const sp::FlatScope matrices(device);
    const sp::TechniqueScope covered(device, KeyOf("nodepth_stencil_test_covered"));
    for (const auto& [stencil, colour] : CoveredSides)
    {
        const sp::Vertex a{rect.xmin, rect.ymin, 0, colour, 0, 0}, b{rect.xmax, rect.ymin, 0, colour, 0, 0},
            c{rect.xmin, rect.ymax, 0, colour, 0, 0}, d{rect.xmax, rect.ymax, 0, colour, 0, 0};
        const sp::Vertex corners[] = {a, b, c, c, b, d};
        const sp::RenderStateScope side(&device, sp::UnitStencilValue, stencil);
        device.Draw(nullptr, sp::DrawTriangles, corners, int(std::size(corners)));
    }
}
