/*
 * Merges the ribbons of a group into one vertex and index buffer per instance. SetRibbonState only
 * records a ribbon's state and marks the instance dirty; Rebuild later turns the states into
 * pieces, first the ribbon's own geometry and, for a damaged one, the meshes of its substance, and
 * writes them one after another. The bone palette is built in the instance's constructor because
 * Rebuild looks up its slots. Intersection, bounds and debug drawing use the ribbons' bound
 * volumes and ignore both pose and damage state.
 */
#include "renderanim/structures/RibbonMeshGroup.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/draw/Scopes.h"
#include "kits/fault/Fault.h"
#include "renderanim/MemoryStats.h"
#include "renderanim/mesh/MeshHelpers.h"
#include "renderanim/mesh/MeshLoadUtil.h"
#include "renderanim/mesh/RawTriangleMesh.h"

namespace ra
{
namespace
{
using RibbonState = RibbonMeshGroupInstance::State;

/// Ready to be written into the buffers.
struct RibbonPiece : PieceGeometry
{
    std::vector<Math::Vector2f> texCoords;
    // Points into the group's ribbons, so a piece must not outlive them; Rebuild keeps its pieces
    // in a local list.
    const Ribbon* ribbon;
    // A slot of the instance's palette, not an index into the group's bones.
    uint32_t bone;
};

// Rebuild writes the first texture coordinates, the damage and the cut component itself and hands
// the piece to WritePiece for the rest. A component written there must be listed here.
sp::VertexSet::ComponentList ListRibbonComponents()
{
    sp::VertexSet::ComponentList list;
    for (const sp::VertexComponent component : {sp::ComponentPosition, sp::ComponentNormal,
                                                sp::ComponentTangent, sp::ComponentBinormal, DamageComponent})
    {
        list.Add(component, sp::TypeFloat3);
    }
    for (const sp::VertexComponent component :
         {sp::ComponentTexCoord0, SecondTexCoordComponent, CutComponent})
    {
        list.Add(component, sp::TypeFloat2);
    }
    list.Add(sp::ComponentBlendIndices, sp::TypeByte4);
    list.Add(sp::ComponentBlendWeights, sp::TypeByte4);
    return list;
}

RibbonPiece MakeOwnPiece(const Ribbon& ribbon, uint32_t bone, uint32_t variation, const DamagePiece& damage)
{
    // The base part is copied from the ribbon, so the loop changes the piece's damage coordinates
    // and not the ribbon's.
    RibbonPiece piece{ribbon, ribbon.texCoords, &ribbon, bone};
    for (Math::Vector3f& coords : piece.damageCoords)
    {
        if (damage.holeShape == NoHole)
        {
            coords = {-1, -1, -1};
            continue;
        }
        // The sign of z picks the form. With z at 0 or above, the place in the atlas becomes a
        // cube direction; with a negative z, such as -1, the place is stored as it is and z is
        // kept.
        const Math::Vector2f place = MapIntoAtlas({coords.x, coords.y}, variation, damage);
        coords = coords.z >= 0 ? GetCubeDirection(place, 1) : Math::Vector3f{place.x, place.y, coords.z};
    }
    return piece;
}

// Lets a mesh do without a list altogether. If the list has elements, the index must lie inside
// it.
template<class T> T GetOrZero(const std::vector<T>& elements, uint32_t index)
{
    return elements.empty() ? T{} : elements[index];
}

/// A mirrored piece hangs on the bones of the other side.
uint32_t PackRemappedBones(const Influence& influence, const RibbonPiece& piece, uint32_t mirror)
{
    // A vertex names one bone for each corner, in order around the piece: V exchanges 0 with 3, U 0 with 1.
    constexpr int orders[4][4] = {{0, 1, 2, 3}, {3, 2, 1, 0}, {1, 0, 3, 2}, {2, 3, 0, 1}};
    // Example: bones {4, 5, 6, 7} with mirror 1 are read as 7, 6, 5, 4. With a remap of 6 entries,
    // 7 and 6 fall outside and become the piece's bone, while 5 and 4 become remap[5] and
    // remap[4]. The first of the four lands in the lowest byte. Mirror must be 0 to 3, and a bone
    // must fit in 8 bits or it would spill into its neighbour.
    const std::vector<uint8_t>& remap = piece.ribbon->boneRemap;
    uint32_t word = 0;
    for (int byte = 0; byte < 4; ++byte)
    {
        const uint32_t bone = influence.bone[orders[mirror][byte]];
        word |= (bone < remap.size() ? remap[bone] : piece.bone) << (8 * byte);
    }
    return word;
}

/// One vertex for each position of the mesh.
RibbonPiece MakeSubstancePiece(const Ribbon& ribbon, uint32_t bone, const PanelNode& node, uint32_t mirror,
                               const RawTriangleMesh& mesh, const Math::Matrix43f& placement)
{
    Math::Vector3f scale = node.pieceScale;
    Math::Vector2f from = node.textureFrom, to = node.textureTo;
    // Mirroring negates the scale and swaps the ends of the texture range, so the texture runs the
    // other way along with the shape. With a range of 0.25 to 0.75, a coordinate of 0.2 maps to
    // 0.35, and mirrored to 0.65.
    if (mirror & MirrorU)
    {
        scale.x = -scale.x;
        std::swap(from.x, to.x);
    }
    if (mirror & MirrorV)
    {
        scale.y = -scale.y;
        std::swap(from.y, to.y);
    }
    const Math::Matrix43f transform = placement * Matrix43::MakeScale(scale) * ribbon.transform;
    // The triple product of the axes is negative when the transform flips handedness. One mirrored
    // axis does that, two cancel out: scale (-1, 1, 1) gives -1, (-1, -1, 1) gives 1. The
    // triangles are then walked as 0, 2, 1 to keep their facing.
    const bool isInsideOut = Math::Dot(Math::Cross(transform.row[0], transform.row[1]), transform.row[2]) < 0;

    RibbonPiece piece{{}, {}, &ribbon, bone};
    const size_t count = mesh.positions.size();
    for (auto* list :
         {&piece.positions, &piece.normals, &piece.tangents, &piece.binormals, &piece.damageCoords})
    {
        list->resize(count);
    }
    piece.texCoords.resize(count);
    piece.secondTexCoords.resize(count);
    // Left empty for a mesh without influences. The piece still has its one bone, which Rebuild
    // passes to WritePiece.
    piece.blendIndices.resize(mesh.influences.empty() ? 0 : count);
    piece.blendWeights.resize(piece.blendIndices.size());
    for (const RawGeometry::Triangle& triangle : mesh.triangles)
    {
        for (const size_t k : {0, isInsideOut ? 2 : 1, isInsideOut ? 1 : 2})
        {
            // Triangles that share a position write to the same vertex, so where their normals or
            // texture coordinates differ, the last corner visited wins.
            const uint32_t vertex = triangle.position[k];
            const auto turn = [&](const std::vector<Math::Vector3f>& list,
                                  const RawGeometry::Corners& corners) {
                // Directions are rotated without the translation, unlike the position.
                return MathPrim::RotateVector(GetOrZero(list, corners[k]), transform);
            };
            const auto mapping = [&](int set) {
                return GetOrZero(mesh.texCoords[set], triangle.texCoord[set][k]);
            };
            piece.indices.push_back(uint16_t(vertex));
            piece.positions[vertex] = MathPrim::TransformPoint(mesh.positions[vertex], transform);
            piece.normals[vertex] = turn(mesh.normals, triangle.normal);
            piece.tangents[vertex] = turn(mesh.tangents, triangle.tangent);
            piece.binormals[vertex] = turn(mesh.binormals, triangle.binormal);
            piece.texCoords[vertex] = mapping(0);
            piece.secondTexCoords[vertex] = {from.x + (to.x - from.x) * mapping(1).x,
                                             from.y + (to.y - from.y) * mapping(1).y};
            // The third set is stored without MapIntoAtlas; the negative z marks it as a plain
            // place, as in MakeOwnPiece.
            piece.damageCoords[vertex] = {mapping(2).x, mapping(2).y, -1};
            if (!mesh.influences.empty())
            {
                const Influence& influence = mesh.influences[triangle.influence[k]];
                piece.blendIndices[vertex] = PackRemappedBones(influence, piece, mirror);
                // The weights keep their order while the bones are exchanged, so the weight of one
                // corner now goes to the corner mirrored from it.
                piece.blendWeights[vertex] = MeshLoadUtil::QuantizeBlendWeights(influence.weight);
            }
        }
    }
    return piece;
}

/// False when the substance, or one of its meshes, is missing.
bool AddRibbonPieces(const Ribbon& ribbon, uint32_t bone, const RibbonState& state,
                     std::vector<RibbonPiece>& pieces)
{
    for (const DamagePiece& damage : state.pieces)
    {
        // The ribbon's own geometry is added once for each damage piece, whatever the state.
        if (!ribbon.indices.empty() && ribbon.positions.size() >= 2)
        {
            pieces.push_back(MakeOwnPiece(ribbon, bone, state.variation, damage));
        }
    }
    // Also keeps the default state away from the node, which is null until SetRibbonState has been
    // called.
    if (state.state == PanelIntact || state.sets.empty())
    {
        return true;
    }
    const auto set = std::ranges::find(state.sets, ribbon.substance, &SubstanceRibbonSet::substance);
    for (const DamagePiece& damage : state.pieces)
    {
        // The end of the list is tested first, because At must not be called on it. Pieces added
        // before a failure stay in the list, which is harmless as Rebuild then drops the whole
        // list.
        if (set == state.sets.end() || !set->At(state.variation, damage.holeShape).mesh)
        {
            return false;
        }
        const SubstanceRibbonSet::Entry& entry = set->At(state.variation, damage.holeShape);
        // A mesh of another type is passed over without counting as missing.
        if (const auto* mesh = dynamic_cast<const RawTriangleMesh*>(entry.mesh))
        {
            pieces.push_back(
                MakeSubstancePiece(ribbon, bone, *state.node, damage.mirror, *mesh, entry.transform));
        }
    }
    return true;
}

// Signed distances to the first two cut planes, positive in front. For plane (1, 0, 0, 2) and
// position (5, 0, 0) the result is 5 - 2 = 3. A plane that does not exist gives 0. Substance
// pieces are measured after their transform, in the same space as the ribbon's own.
std::vector<Math::Vector2f> MeasureCuts(const RibbonPiece& piece)
{
    const std::vector<Math::Vector4f>& planes = piece.ribbon->cutPlanes;
    std::vector<Math::Vector2f> distances;
    for (const Math::Vector3f& position : piece.positions)
    {
        const auto measure = [&](size_t i) {
            return i < planes.size()
                       ? Math::Dot(position, {planes[i].x, planes[i].y, planes[i].z}) - planes[i].w
                       : 0;
        };
        distances.push_back({measure(0), measure(1)});
    }
    return distances;
}
}

RibbonMeshGroupInstance::RibbonMeshGroupInstance(RibbonMeshGroup& group, uint32_t partIndex,
                                                 const RibbonMeshGroupInstance* source)
    : PieceGroupInstance(group, partIndex, "ribbon", ListRibbonComponents())
{
    if (source)
    {
        mStates = source->mStates;
    }
    // Fits the copied states to this group: surplus ones go, new ones start intact. Copied states
    // share the source's node and sets, which must therefore outlive this instance as well.
    mStates.resize(group.ribbons.size());
    BuildPalette();
}

void RibbonMeshGroupInstance::BuildPalette()
{
    const std::vector<StructureBone>& bones = static_cast<const RibbonMeshGroup&>(GetMesh()).bones;
    const StructureKeys& keys = StructureKeys::Get();
    for (uint32_t bone = 0; bone < bones.size(); ++bone)
    {
        const uint32_t slot = FindPaletteSlot(bone);
        // Bones of one name share the slot of the first. Names a, b, a give the palette {0, 1},
        // and bone 2 finds slot 0. The binding uses the offset of the first bone of that name.
        if (slot < mPalette.size())
        {
            continue;
        }
        mPalette.push_back(bone);
        // The identity bone takes a slot, so that ribbons on it can find one, but gets no binding.
        if (bones[bone].keys.name != keys.identity.name)
        {
            mBindings.Add({bones[bone].keys.channel, keys.blendMatrix, bones[bone].offset, 0, slot});
        }
    }
}

/// The size of the palette when it has no bone of that one's name.
uint32_t RibbonMeshGroupInstance::FindPaletteSlot(uint32_t bone) const
{
    const Mesh& group = GetMesh();
    return uint32_t(std::ranges::find(mPalette, group.GetBoneName(bone),
                                      [&](uint32_t other) { return group.GetBoneName(other); }) -
                    mPalette.begin());
}

void RibbonMeshGroupInstance::Rebuild()
{
    const auto& group = static_cast<const RibbonMeshGroup&>(GetMesh());
    // Cleared first, so that the early return below leaves the instance without geometry instead
    // of showing the old one.
    mHasGeometry = false;
    std::vector<RibbonPiece> pieces;
    for (size_t i = 0; i < std::min(mStates.size(), group.ribbons.size()); ++i)
    {
        const uint32_t slot = FindPaletteSlot(group.GetPartBone(i));
        // A bone whose name is not in the palette falls back to slot 0.
        if (!AddRibbonPieces(group.ribbons[i], slot < mPalette.size() ? slot : 0, mStates[i], pieces))
        {
            return; // and stays dirty
        }
    }
    // Cleared before the size checks: if these leave nothing to draw, the instance is not dirty
    // again until a ribbon's state is set.
    mIsDirty = false;

    size_t pieceCount = 0, vertexCount = 0, indexCount = 0;
    // Takes pieces from the front as long as their vertices can still be indexed together. The
    // first that does not fit ends the loop, so later ones are dropped too, even small ones.
    // Indices are rounded down to whole triangles, 7 to 6.
    for (; pieceCount < pieces.size() && CanIndex(vertexCount + pieces[pieceCount].positions.size());
         ++pieceCount)
    {
        vertexCount += pieces[pieceCount].positions.size();
        indexCount += pieces[pieceCount].indices.size() / 3 * 3;
    }
    // Too many indices mean that nothing is drawn, not a part.
    mHasGeometry = indexCount > 0 && indexCount <= sp::IndexSet::MaxCount;
    if (!mHasGeometry)
    {
        return;
    }
    mVertices.SetSizeNonDestructive(int(vertexCount));
    mIndices.SetCount(int(indexCount));
    int vertex = 0, index = 0;
    for (const RibbonPiece& piece : std::span(pieces).first(pieceCount))
    {
        // The running vertex and index offsets say where the piece goes in the shared buffers.
        // They must advance by the same rounded counts as in the sizing loop, or the pieces would
        // not fill the buffers exactly.
        WritePiece(piece, piece.bone, vertex, index);
        Write(sp::ComponentTexCoord0, piece.texCoords, vertex);
        Write(DamageComponent, piece.damageCoords, vertex);
        Write(CutComponent, MeasureCuts(piece), vertex);
        vertex += int(piece.positions.size());
        index += int(piece.indices.size() / 3 * 3);
    }
}

void RibbonMeshGroupInstance::GetMemoryStats(MemoryStats& stats) const
{
    PieceGroupInstance::GetMemoryStats(stats);
    // Replaces the base's byte count, since sizeof covers the base part.
    stats.bytes = sizeof(RibbonMeshGroupInstance) + CountBytes(mPalette, mStates);
}

void RibbonMeshGroup::SetRibbonState(uint32_t ribbon, RibbonMeshGroupInstance& instance, uint32_t variation,
                                     uint32_t state, uint32_t directions,
                                     std::span<const SubstanceRibbonSet> sets, const PanelNode& node)
{
    if (ribbon < instance.mStates.size() && variation < VariationCount)
    {
        // The values follow the field order of State. The address of the node is kept, not a copy.
        instance.mStates[ribbon] = {DerivePieces(state, directions, variation), variation, state, &node,
                                    sets};
        instance.mIsDirty = true;
    }
}

std::unique_ptr<MeshInstance> RibbonMeshGroup::CreateInstance(uint32_t partIndex, const MeshInstance* source)
{
    // A source of another type becomes null here, and the new instance starts with default states.
    return std::make_unique<RibbonMeshGroupInstance>(*this, partIndex,
                                                     dynamic_cast<const RibbonMeshGroupInstance*>(source));
}

BlendBindings& RibbonMeshGroup::GetBindings(PieceGroupInstance& instance)
{
    // The cast is unchecked and relies on the instance being one that CreateInstance made.
    return static_cast<RibbonMeshGroupInstance&>(instance).mBindings;
}

const char* RibbonMeshGroup::GetPartName(uint32_t part) const
{
    return part < ribbons.size() ? ribbons[part].name.c_str() : "";
}

// The part is ignored: each has the same layout, a single matrix for the identity channel.
bool RibbonMeshGroup::BuildPoseLayout(uint32_t, RunTimeStruct::Layout& layout)
{
    return AddPoseMember(layout, StructureKeys::Get().identity.channel,
                         RunTimeStruct::GetTypeInfo_Math_Matrix43f());
}

bool RibbonMeshGroup::InitPoseBuffer(uint32_t, RunTimeStruct::Buffer&)
{
    dbErrorfAux("Do not call");
    RefuseMesh(*this, "stands outside a building");
}

// Tests all ribbons and keeps the contact nearest to the sphere's centre. The transform is not
// applied, so the sphere must be in the space of the bounds. The bone key is left untouched.
bool RibbonMeshGroup::IntersectSphere(const MeshPoseContext&, const Math::Matrix43f&, MeshInstance&,
                                      const MathPrim::Spheref& sphere, Math::Vector3f& contact,
                                      Dictionary::Key*)
{
    NearestPoint nearest(sphere.centre, contact);
    for (const Ribbon& ribbon : ribbons)
    {
        if (Math::Vector3f point; TouchVolume(ribbon.bounds, sphere, point))
        {
            nearest.Offer(point);
        }
    }
    return nearest.IsFound();
}

// Like IntersectSphere, but nearest to the ray's origin. The request for a test by triangle is
// ignored.
bool RibbonMeshGroup::IntersectRay(const MeshPoseContext&, const Math::Matrix43f&, MeshInstance&,
                                   const MathPrim::Rayf& ray, Math::Vector3f& hit, Dictionary::Key*, bool)
{
    NearestPoint nearest(ray.origin, hit);
    for (const Ribbon& ribbon : ribbons)
    {
        if (Math::Vector3f point; ribbon.bounds.Intersect(ray, point))
        {
            nearest.Offer(point);
        }
    }
    return nearest.IsFound();
}

// The instance is not used and may be null.
bool RibbonMeshGroup::GetPosedBounds(const MeshPoseContext&, const MeshInstance*, MathPrim::OBBf& box)
{
    BoxUnion all;
    for (const Ribbon& ribbon : ribbons)
    {
        all.Add(ribbon.bounds);
    }
    return all.Get(box);
}

void RibbonMeshGroup::DebugDraw(const MeshPoseContext&, MeshInstance&, const Math::Matrix43f& world)
{
    for (const Ribbon& ribbon : ribbons)
    {
        if (ribbon.bounds.IsValid())
        {
            DrawDebugBox(ribbon.bounds.GetOBB(), world, 0xFFFFFF00);
        }
    }
}

bool RibbonMeshGroup::GetPosedPositions(const MeshPoseContext& context, MeshInstance& instance,
                                        std::vector<Math::Vector3f>& positions, bool run)
{
    // The scope object has to live until the base has worked out the positions, as the render
    // state is set for that call.
    const sp::RenderStateScope singleBone(sp::Device::Instance(), sp::SingleBone, 1);
    return PieceGroup::GetPosedPositions(context, instance, positions, run);
}

void RibbonMeshGroup::GetMemoryStats(MemoryStats& stats) const
{
    StructureMesh::GetMemoryStats(stats);
    stats.bytes = sizeof(RibbonMeshGroup) + setName.size() + 1 + CountBytes(ribbons, bones, boneLists);
    for (const Ribbon& ribbon : ribbons)
    {
        // The Ribbon structs themselves are counted above; this adds data they hold elsewhere, the
        // name with its terminator included.
        stats.bytes += ribbon.name.size() + 1 + ribbon.GetBytes() + CountBytes(ribbon.texCoords);
    }
}
}
