/*
 * Cuts the shapes of a building into the panels of a mesh that can be destroyed piece by piece.
 * Each face of the recipe is a grid; the constructor creates the groups of both substances and
 * then a node with its empty meshes for each panel. Cut assigns a triangle to the face whose plane
 * is nearest, slices it along rows and columns and adds the pieces to the meshes of their panels.
 * Finish computes the bounds, so it has to follow the last cut. The model in the draft owns the
 * meshes, and the nodes refer to them by group and number.
 */
#include "tools/makedata/modeller/Building.h"

#include "renderanim/Material.h"
#include "renderanim/model/RenderModel.h"
#include "renderanim/structures/StructureLoaders.h"
#include "tools/makedata/modeller/Holes.h"

namespace Modeller
{
namespace
{
constexpr float FarthestFromFace = 1.5f; // metres; what lies further from all is the floor of a block

/// As a BuildingFace of the simulation, with the same numbers for its panels.
struct PanelGrid
{
    // `across` and `down` span the whole face, not one panel. Their order decides which way the
    // normal points, and with it what counts as a roof and which panels get cut.
    explicit PanelGrid(const Value& face)
        : corner(face["corner"].GetVector()), across(face["across"].GetVector()),
          down(face["down"].GetVector()), normal(Math::Normalize(Math::Cross(across, down))),
          columns(face["columns"].GetCount(1)), rows(face["rows"].GetCount(1))
    {}

    float GetHeightOf(const Vector3f& place) const { return Math::Dot(place - corner, normal); }
    // True if the face leans back by more than about 17 degrees from upright.
    bool IsRoof() const { return normal.y > 0.3f; }

    /// In panels.
    Vector2f Project(const Vector3f& place) const
    {
        // The dot product over the squared length is the share of the width. On a face 6 m wide
        // with 3 columns, a place 4 m along gives 24 / 36 * 3 = 2. For places in the plane this is
        // the inverse of GetPlace as long as `across` and `down` are at right angles.
        return {Math::Dot(place - corner, across) / Math::LengthSquared(across) * float(columns),
                Math::Dot(place - corner, down) / Math::LengthSquared(down) * float(rows)};
    }
    Vector3f GetPlace(float column, float row) const
    {
        return corner + across * (column / float(columns)) + down * (row / float(rows));
    }

    Vector3f corner, across, down, normal;
    int columns, rows;
    // Where its panels begin among the nodes of the building; they follow row by row.
    size_t firstNode = 0;
};

struct CutCorner
{
    Vector3f place, normal;
    Vector2f uv, onGrid;
};
using CutPolygon = std::vector<CutCorner>;

/// What lies where `side` is not negative.
template<class F> CutPolygon Clip(const CutPolygon& polygon, F side)
{
    // Goes round the border, keeps the corners on the right side and adds one where an edge
    // crosses over. A convex polygon stays convex, which AddPolygon relies on, and an empty one
    // stays empty.
    CutPolygon kept;
    for (size_t i = 0; i < polygon.size(); ++i)
    {
        const CutCorner &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        if (side(a) >= 0)
        {
            kept.push_back(a);
        }
        // Strictly less: a corner right on the line is kept above and must not be added a second
        // time.
        if (side(a) * side(b) < 0)
        {
            // With sides of 1 and -3 the crossing lies a quarter of the way from a to b. Blended
            // normals get shorter than one; AddPolygon restores their length.
            const float t = side(a) / (side(a) - side(b));
            kept.push_back({a.place + (b.place - a.place) * t, a.normal + (b.normal - a.normal) * t,
                            a.uv + (b.uv - a.uv) * t, a.onGrid + (b.onGrid - a.onGrid) * t});
        }
    }
    return kept;
}

/// The strip of a polygon in one column or row; -1 and `count` are all that lies before and behind the grid.
CutPolygon CutStrip(CutPolygon polygon, float Vector2f::*axis, int number, int count)
{
    // Both limits of a strip move by the same amount, so the strips neither overlap nor leave a
    // gap. A triangle that lies flat at exactly 2 goes to strip 1, which reaches to 2.0001, and
    // not to strip 2.
    constexpr float bias = 1e-4f; // what lies flat on a border goes to one side only
    if (number >= 0)
    {
        polygon = Clip(polygon, [=](const CutCorner& c) { return c.onGrid.*axis - float(number) - bias; });
    }
    if (number < count)
    {
        polygon =
            Clip(polygon, [=](const CutCorner& c) { return float(number + 1) + bias - c.onGrid.*axis; });
    }
    return polygon;
}

class BuildingMaker
{
public:
    BuildingMaker(Draft& draft, const Substance& wall, const Substance& roof)
        : mDraft(draft), mSubstances{&wall, &roof}, mBuilding(Add<ra::DestructibleBuildingMesh>("building"))
    {
        for (const Value& face : draft.recipe["building"]["faces"].GetList())
        {
            mGrids.emplace_back(face);
        }
        if (mGrids.empty() || draft.scale != 1)
        {
            draft.recipe["building"].Refuse("needs faces, and can't be enlarged");
        }
        mBuilding.folderName = draft.recipeName;
        // The groups of walls get number 0 and those of roofs number 1. Both must exist before the
        // first node, which looks them up by these numbers.
        for (const Substance* substance : mSubstances)
        {
            AddGroups(*substance);
        }
        for (PanelGrid& grid : mGrids)
        {
            grid.firstNode = mBuilding.nodes.size();
            for (int i = 0; i < grid.columns * grid.rows; ++i)
            {
                AddNode(grid, float(i % grid.columns), float(i / grid.columns));
            }
        }
    }

    void Cut(const Shape& shape)
    {
        const Solid& solid = shape.levels[0];
        for (const Solid::Triangle& triangle : solid.triangles)
        {
            CutPolygon polygon;
            for (const Solid::Corner& corner : triangle.corners)
            {
                polygon.push_back({solid.points[corner.point], corner.normal, corner.uv, {}});
            }
            // Triangles that are near no face, such as floors, are left out of the panels.
            if (const PanelGrid* grid = FindGrid(polygon))
            {
                Cut(polygon, *grid, shape.side == Shape::Inside);
            }
        }
    }

    ra::DestructibleBuildingMesh& Finish()
    {
        std::vector<Vector3f> all;
        for (const ra::PanelMeshGroup* group : mBuilding.panelGroups)
        {
            for (ra::PanelMesh* panel : group->panels)
            {
                // Bounds need the final vertices, and these are complete only after all shapes are
                // cut.
                panel->bounds.Build(panel->positions.data(), panel->positions.size());
                all.insert(all.end(), panel->positions.begin(), panel->positions.end());
            }
        }
        mBuilding.bounds.Build(all.data(), all.size());
        return mBuilding;
    }

private:
    template<class T> T& Add(const std::string& name)
    {
        auto mesh = std::make_unique<T>();
        mesh->SetName(name.c_str());
        return static_cast<T&>(*mDraft.model.GetBag().meshes.Add(std::move(mesh)));
    }

    void AddGroups(const Substance& substance)
    {
        const std::string name = substance.given["name"].GetText();
        mBuilding.panelGroups.push_back(&Add<ra::PanelMeshGroup>(name + "_panels"));
        mBuilding.panelGroups.back()->material = substance.panels;
        mBuilding.ribbonGroups.push_back(&Add<ra::RibbonMeshGroup>(name + "_ribbons"));
        mBuilding.ribbonGroups.back()->material = substance.ribbons;

        // A model of its own for the broken edges of this substance, saved to a separate file. It
        // points to meshes that belong to the draft's model, so they serve in both.
        ra::RenderModel edges;
        edges.SetRootMesh(std::make_unique<ra::MeshGroup>());
        edges.GetRootMesh()->SetName(name.c_str());
        ra::SubstanceRibbonSet& set = mBuilding.substances.emplace_back(ra::SubstanceRibbonSet{KeyOf(name)});
        for (uint32_t i = 0; i < set.entries.size(); ++i)
        {
            // The shape changes fastest: the entries hold all shapes of the first variation, then
            // those of the next.
            const uint32_t variation = i / ra::HoleShapeCount, shape = i % ra::HoleShapeCount;
            auto& edge = Add<ra::RawTriangleMesh>(Fault::Format("%s_%u_%u", name, variation, shape));
            edge.material = substance.ribbons;
            MakeBrokenEdge(variation, shape, edge);
            edges.GetRootMesh()->AddSubMesh({edge.GetName(), &edge});
            set.entries[i].mesh = &edge;
        }
        ra::ModelFileExtras extras{.materials = {substance.core}};
        // The edges use the material of the ribbons, so the material that is saved with them must
        // bear that name.
        extras.materials[0].name = substance.ribbons->GetName();
        ra::SaveModel(
            ra::DestructibleBuildingMeshLoad::GetSubstanceModelName(mBuilding.folderName, name).c_str(),
            edges, extras);
    }

    void AddNode(const PanelGrid& grid, float column, float row)
    {
        // False and true serve as the numbers 0 and 1 of the wall and roof groups.
        const uint32_t group = grid.IsRoof();
        const Value& given = mSubstances[group]->given;
        const std::string name = Fault::Format("Panel_%03u", mBuilding.nodes.size() + 1);
        const float proud = given["proud"].GetNumber(0);
        // The frame of the panel: x across, y up the face, z along its normal, with the origin at
        // the middle and moved out by `proud`. The axes have unit length, so distances in it are
        // metres.
        const Math::Matrix43f place{{Math::Normalize(grid.across), -Math::Normalize(grid.down), grid.normal,
                                     grid.GetPlace(column + 0.5f, row + 0.5f) + grid.normal * proud}};

        ra::PanelNode& node = mBuilding.nodes.emplace_back();
        node.name = KeyOf(name);
        node.inverseTransform = Matrix43::InvertAffine(place);
        // Width, height and thickness of one panel in metres: a face 6 m wide with 3 columns gives
        // 2. AddPolygon uses the first two to turn panels back into metres.
        node.pieceScale = {Math::Length(grid.across) / float(grid.columns),
                           Math::Length(grid.down) / float(grid.rows),
                           proud + given["thickness"].GetNumber()};
        ra::PanelMeshGroup& panels = *mBuilding.panelGroups[group];
        // The number has to be taken before the mesh is added, since the count is then the index
        // of the one to come. Both meshes stay empty until triangles are cut for them.
        for (ra::PanelNode::Part* part : {&node.panelA, &node.panelB})
        {
            *part = {group, panels.GetPartCount()};
            panels.panels.push_back(
                &Add<ra::PanelMesh>(name + (part == &node.panelA ? "_outside" : "_inside")));
            panels.panels.back()->material = panels.material;
        }

        node.ribbon = {group, mBuilding.ribbonGroups[group]->GetPartCount()};
        ra::Ribbon& ribbon = mBuilding.ribbonGroups[group]->ribbons.emplace_back();
        ribbon.name = name + "_ribbon";
        ribbon.substance = mBuilding.substances[group].substance;
        ribbon.transform = place;
        std::vector<Vector3f> corners;
        for (int i = 0; i < 4; ++i)
        {
            corners.push_back(grid.GetPlace(column + float(i % 2), row + float(i / 2)));
        }
        ribbon.bounds.Build(corners.data(), corners.size());
        // Collects the planes of faces that the panel sticks out of by more than 5 cm. Its own
        // face is not among them, as the corners lie in that plane.
        for (const PanelGrid& other : mGrids) // the roof cuts the panels of a gable
        {
            if (std::ranges::any_of(corners, [&](const Vector3f& c) { return other.GetHeightOf(c) > 0.05f; }))
            {
                ribbon.cutPlanes.push_back(
                    {other.normal.x, other.normal.y, other.normal.z, Math::Dot(other.normal, other.corner)});
            }
        }
    }

    /// The one whose plane all corners lie nearest to. Null when none is near.
    const PanelGrid* FindGrid(const CutPolygon& triangle) const
    {
        // The largest distance counts, so a triangle that merely touches a plane with one corner
        // isn't taken for part of that face. Planes have no borders here, which lets eaves find
        // their face.
        const auto getDistance = [&](const PanelGrid& grid) {
            return std::max({std::abs(grid.GetHeightOf(triangle[0].place)),
                             std::abs(grid.GetHeightOf(triangle[1].place)),
                             std::abs(grid.GetHeightOf(triangle[2].place))});
        };
        // There is at least one grid, as the constructor refuses a recipe without faces.
        const PanelGrid& nearest = *std::ranges::min_element(mGrids, {}, getDistance);
        return getDistance(nearest) < FarthestFromFace ? &nearest : nullptr;
    }

    /// What reaches beyond the grid, as eaves do, goes with the panel at its border.
    void Cut(CutPolygon triangle, const PanelGrid& grid, bool isInside)
    {
        for (CutCorner& corner : triangle)
        {
            corner.onGrid = grid.Project(corner.place);
        }
        const Vector2f b = triangle[1].uv - triangle[0].uv, c = triangle[2].uv - triangle[0].uv;
        const Vector3f toB = triangle[1].place - triangle[0].place,
                       toC = triangle[2].place - triangle[0].place;
        // Mirrored uv give a negative area, which would turn both directions round; the sign
        // corrects that. Dividing by the area is needless, because only the directions are used.
        const float sign = Math::Cross(b, c) < 0 ? -1.0f : 1.0f;
        const Vector3f alongU = Math::Normalize((toB * c.y - toC * b.y) * sign),
                       alongV = Math::Normalize((toC * b.x - toB * c.x) * sign);
        // Cuts rows first and then each row into columns. The extra strips at -1 and at the count
        // take what lies beyond the grid, and the clamp below hands it to the panel at the border.
        for (int row = -1; row <= grid.rows; ++row)
        {
            const CutPolygon strip = CutStrip(triangle, &Vector2f::y, row, grid.rows);
            for (int column = -1; column <= grid.columns && !strip.empty(); ++column)
            {
                const int x = std::clamp(column, 0, grid.columns - 1), y = std::clamp(row, 0, grid.rows - 1);
                const ra::PanelNode& node = mBuilding.nodes[grid.firstNode + size_t(y * grid.columns + x)];
                AddPolygon(node, isInside ? node.panelB : node.panelA, {float(x), float(y)},
                           CutStrip(strip, &Vector2f::x, column, grid.columns), alongU, alongV);
            }
        }
    }

    void AddPolygon(const ra::PanelNode& node, const ra::PanelNode::Part& part, const Vector2f& cell,
                    const CutPolygon& polygon, const Vector3f& alongU, const Vector3f& alongV)
    {
        constexpr float sliver = 1e-4f; // twice its area
        ra::PanelMesh& panel = *mBuilding.panelGroups[part.group]->panels[part.number];
        const Vector2f picture = mSubstances[part.group]->given["picture"]["area"].GetVector2();
        const auto getVertex = [&](const CutCorner& corner) {
            // Corners that agree to 1/4096 in place and uv, and to 1/64 in their normals, become
            // one vertex. Neighbouring triangles are cut separately, and tiny differences along
            // their common edge would otherwise split it. The position on the grid needs no place
            // in the key, as it follows from the place within a panel.
            const auto round = [](float value) { return int(std::lround(value * 4096)); };
            const auto [known, isNew] = mVertices[&panel].try_emplace(
                {round(corner.place.x), round(corner.place.y), round(corner.place.z),
                 round(corner.normal.x / 64), round(corner.normal.y / 64), round(corner.normal.z / 64),
                 round(corner.uv.x), round(corner.uv.y)},
                uint16_t(panel.positions.size()));
            if (isNew)
            {
                // The position within the panel from 0 to 1: 2.25 in column 2 gives 0.25. Eaves
                // reach beyond their panel and are held at its border.
                const Vector2f damage = GetDamageCoords({std::clamp(corner.onGrid.x - cell.x, 0.0f, 1.0f),
                                                         std::clamp(corner.onGrid.y - cell.y, 0.0f, 1.0f)});
                panel.positions.push_back(corner.place);
                panel.normals.push_back(Math::Normalize(corner.normal));
                panel.tangents.push_back(alongU);
                panel.binormals.push_back(alongV);
                panel.texCoords.push_back({corner.uv.x, corner.uv.y, 1});
                // Metres from the corner of the face, counted in pictures: 2.5 panels of 2 m with
                // a picture 4 m wide give 1.25. As it counts from the face and not from the panel,
                // the picture runs on across panels.
                panel.secondTexCoords.push_back({corner.onGrid.x * node.pieceScale.x / picture.x,
                                                 corner.onGrid.y * node.pieceScale.y / picture.y});
                panel.damageCoords.push_back({damage.x, damage.y, -1});
            }
            return known->second;
        };
        // A fan around the first corner, which fills the polygon because it is convex. Vertices
        // are made only for triangles that are kept, so slivers leave none behind.
        for (size_t i = 2; i < polygon.size(); ++i)
        {
            const Vector3f& first = polygon[0].place;
            if (Math::Length(Math::Cross(polygon[i - 1].place - first, polygon[i].place - first)) > sliver)
            {
                panel.indices.insert(panel.indices.end(), {getVertex(polygon[0]), getVertex(polygon[i - 1]),
                                                           getVertex(polygon[i])});
            }
        }
    }

    Draft& mDraft;
    // Wall first, then roof.
    const Substance* mSubstances[2]; // by the number of their groups
    ra::DestructibleBuildingMesh& mBuilding;
    std::vector<PanelGrid> mGrids;
    std::map<const ra::PanelMesh*, std::map<std::array<int, 8>, uint16_t>> mVertices;
};
}

ra::DestructibleBuildingMesh& MakeBuilding(Draft& draft, std::span<const Shape> shapes, const Substance& wall,
                                           const Substance& roof)
{
    BuildingMaker maker(draft, wall, roof);
    for (const Shape& shape : shapes)
    {
        // Shapes marked NoPanel stay whole and are no part of the building mesh.
        if (shape.side != Shape::NoPanel)
        {
            maker.Cut(shape);
        }
    }
    // The mesh belongs to the draft's model and so outlives the maker.
    return maker.Finish();
}

ra::PanelNode& FindNodeAt(ra::DestructibleBuildingMesh& building, const Vector3f& place)
{
    // In the frame of a node its middle is the origin, so the length is the distance to the middle
    // of the panel, and squares suffice to compare. The building must have at least one node.
    return *std::ranges::min_element(building.nodes, {}, [&](const ra::PanelNode& node) {
        return Math::LengthSquared(MathPrim::TransformPoint(place, node.inverseTransform));
    });
}
}
