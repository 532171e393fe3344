/*
 * Turns the nested tables of a recipe into a flat list of shapes, whose solids already stand in
 * the model's space. Visit works out what a node inherits and goes through its mirrored sides and
 * copies; VisitPlaced hands that on to the children or makes a shape, so the two call each other
 * down the tree. Settings travel by value and can't leak to siblings, while the list of shapes and
 * the map of originals belong to the whole walk.
 */
#include "tools/makedata/modeller/Shape.h"

namespace Modeller
{
namespace
{
class ShapeWalker
{
public:
    ShapeWalker(const Rig& rig, std::span<const float> smallest) : mRig(rig), mSmallest(smallest) {}

    struct Inherited
    {
        Shape shape;
        int last = 99; // level of detail
        bool sharesTexels = false;
    };

    void Visit(const Value& node, Inherited inherited)
    {
        Inherit(node, inherited);
        const Math::Matrix43f outer = inherited.shape.placement;
        const Value copies = node["copies"];
        for (int side = 0; side < (node["mirror"] ? 2 : 1); ++side)
        {
            const Math::Matrix43f mirror = Matrix43::MakeScale({side == 0 ? 1.0f : -1.0f, 1, 1});
            Math::Matrix43f own = node.GetPlacement();
            for (int copy = 0; copy < copies.At(0).GetCount(1); ++copy)
            {
                Inherited placed = inherited;
                // A point goes through the node's own placement first, then the mirror, then the
                // groups around it, so the mirror flips x as the surrounding group sees it.
                placed.shape.placement = own * mirror * outer;
                VisitPlaced(node, placed);
                own = own * copies.GetPlacement();
            }
        }
    }

    std::vector<Shape> shapes;

private:
    void Inherit(const Value& node, Inherited& inherited) const
    {
        Shape& shape = inherited.shape;
        if (const Value bone = node["bone"])
        {
            shape.bones.clear();
            for (const Value& name : bone.IsText() ? std::vector{bone} : bone.GetList())
            {
                shape.bones.push_back(mRig.Find(name.GetText(), name));
            }
        }
        shape.part = node["part"].GetText(shape.part);
        shape.paint = node["paint"] ? node["paint"] : shape.paint;
        shape.picture = node["picture"].GetText(shape.picture);
        // Multiplies instead of replacing: 2 on a group and 0.5 on its child give 1.
        shape.detail *= node["detail"].GetNumber(1);
        shape.fate = node["lost"] ? Shape::Lost : node["rubble"] ? Shape::Rubble : shape.fate;
        shape.look = node["look"].GetCount(shape.look, 0);
        // Left out, the inherited side stays; given as false, it is cleared. Hence the test for
        // nil.
        if (const Value panels = node["panels"]; !panels.IsNil())
        {
            shape.side = !panels                        ? Shape::NoPanel
                         : panels.GetText() == "inside" ? Shape::Inside
                                                        : Shape::Outside;
        }
        inherited.last = node["last"].GetCount(inherited.last, 0);
        inherited.sharesTexels = node["share"].GetFlag(inherited.sharesTexels);
    }

    void VisitPlaced(const Value& node, const Inherited& inherited)
    {
        if (!node["kind"])
        {
            for (const Value& child : node.GetList())
            {
                Visit(child, inherited);
            }
            return;
        }
        Shape shape = inherited.shape;
        if (!shape.paint && shape.picture.empty())
        {
            node.Refuse("has neither paint nor picture");
        }
        if (shape.bones.empty() && !mRig.GetBones().empty())
        {
            shape.bones = {0};
        }
        for (int& bone : shape.bones)
        {
            // The whole placement counts, so a mirror within a mirror is back at the bones that
            // were named.
            bone = IsMirroring(shape.placement) ? mRig.GetMirrored(bone) : bone;
        }
        for (int level = 0; level < int(mSmallest.size()) && level <= inherited.last; ++level)
        {
            // The edge of a cube with the same area: 0.24 square metres give 0.2 metres. Stopping
            // at the first level that fails keeps a solid's index equal to its level.
            if (level > 0 && std::sqrt(shape.levels[0].GetArea() / 6) < mSmallest[size_t(level)])
            {
                break;
            }
            shape.levels.push_back(MakePlacedSolid(node, shape.placement, level));
        }
        if (inherited.sharesTexels)
        {
            // The size is read before the shape is added, so it is this shape's own index; later
            // copies of the node get it as their original.
            const auto [first, isFirst] = mOriginals.try_emplace(node.GetIdentity(), int(shapes.size()));
            shape.original = isFirst ? -1 : first->second;
        }
        shapes.push_back(std::move(shape));
    }

    static Solid MakePlacedSolid(const Value& node, const Math::Matrix43f& placement, int level)
    {
        Solid solid = MakeSolid(node, level);
        if (solid.triangles.empty())
        {
            node.Refuse("has no area");
        }
        // Placing and turning must come before the normals, which follow from the winding and
        // which Transform leaves alone.
        solid.Transform(placement);
        if (node["back"])
        {
            solid.TurnInsideOut();
        }
        solid.FindNormals(GetSmoothAngle(node));

        const Value cell = node["cell"], heart = node["heart"];
        // With a cell from {0.5, 0} to {1, 0.5}, uv {0.5, 1} becomes {0.75, 0.5}.
        const Vector2f from = cell.At(0).GetVector2({0, 0}), size = cell.At(1).GetVector2({1, 1}) - from;
        for (Solid::Triangle& triangle : solid.triangles)
        {
            for (Solid::Corner& corner : triangle.corners)
            {
                corner.uv = from + Vector2f{corner.uv.x * size.x, corner.uv.y * size.y};
                if (heart) // cards of leaves are lit as one round crown
                {
                    corner.normal = Math::Normalize(solid.points[corner.point] - heart.GetVector());
                }
                if (node["thin"]) // cloth lets the sky's light through, whichever side one sees
                {
                    // Even a normal that points straight down, with y at -1, comes to 0.3 and
                    // looks up.
                    corner.normal = Math::Normalize(corner.normal + Vector3f{0, 1.3f, 0});
                }
            }
        }
        return solid;
    }

    const Rig& mRig;
    std::span<const float> mSmallest;
    std::map<const void*, int> mOriginals;
};
}

std::vector<Shape> MakeShapes(const Value& group, const Rig& rig, std::span<const float> smallest)
{
    ShapeWalker walker(rig, smallest);
    ShapeWalker::Inherited top;
    top.shape.placement = Math::Identity43;
    walker.Visit(group, top);
    return std::move(walker.shapes);
}
}
