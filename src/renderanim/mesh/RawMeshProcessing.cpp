// The steps of RawTriangleMeshUtil that stay within the raw mesh.
#include "renderanim/mesh/RawTriangleMeshUtil.h"

#include <algorithm>
#include <array>
#include <optional>

#include "kits/calc/Vector.h"
#include "kits/fault/Format.h"
#include "renderanim/Material.h"
#include "renderanim/mesh/RawTriangleMesh.h"
#include "renderanim/mesh/WeldElements.h"

namespace ra::RawTriangleMeshUtil
{
namespace
{
using Math::Vector2f;
using Math::Vector3f;
using Triangle = RawGeometry::Triangle;

// Next to nothing, so that shading shows where a mesh is at fault without dividing by zero.
constexpr Vector3f FallbackNormal{0, 0, 0.001f};
constexpr Vector3f FallbackTangent{0.001f, 0, 0};
constexpr Vector3f FallbackBinormal{0, 0.001f, 0};

template<class T>
std::array<T, 3> GetCornerValues(const std::vector<T>& elements, const RawGeometry::Corners& corners)
{
    return {elements[corners[0]], elements[corners[1]], elements[corners[2]]};
}

/// `getCorners` picks the indices of that array out of a triangle.
template<class T, class F>
void WeldArray(std::vector<Triangle>& triangles, std::vector<T>& elements, F getCorners)
{
    if (elements.empty())
    {
        return;
    }
    std::vector<uint32_t> remap;
    WeldElements(elements, remap);
    for (Triangle& triangle : triangles)
    {
        for (uint32_t& index : std::invoke(getCorners, triangle))
        {
            index = remap[index];
        }
    }
}

/// Keeps the used elements in their order, and tells where each went; the others go to Influence::Unused.
template<class T> std::vector<uint32_t> KeepUsed(std::vector<T>& elements, const std::vector<bool>& isUsed)
{
    std::vector<uint32_t> remap(elements.size(), Influence::Unused);
    std::vector<T> kept;
    for (size_t i = 0; i < elements.size(); ++i)
    {
        if (isUsed[i])
        {
            remap[i] = uint32_t(kept.size());
            kept.push_back(std::move(elements[i]));
        }
    }
    elements = std::move(kept);
    return remap;
}

/// The unit normal of each triangle. Those without one are replaced by the last.
std::vector<Vector3f> ComputeFaceNormals(RawGeometry& mesh)
{
    std::vector<Vector3f> normals;
    while (normals.size() < mesh.triangles.size())
    {
        Triangle& triangle = mesh.triangles[normals.size()];
        const std::array<Vector3f, 3> p = GetCornerValues(mesh.positions, triangle.position);
        const Vector3f normal = Math::Cross(p[1] - p[0], p[2] - p[0]);
        if (Math::Length(normal) > 0)
        {
            normals.push_back(Math::Normalize(normal));
            continue;
        }
        triangle = mesh.triangles.back();
        mesh.triangles.pop_back();
    }
    return normals;
}

/// The direction in which the coordinate `a` grows while `b` stays; the arguments are how both change along
/// the two edges.
std::optional<Vector3f> SolveDirection(const Vector3f& edge1, const Vector3f& edge2, float a1, float a2,
                                       float b1, float b2)
{
    const auto factor = [](float ownA, float ownB, float otherA, float otherB) {
        const float divisor = otherB != 0 ? ownA - ownB * otherA / otherB : 0;
        return divisor != 0 ? 1 / divisor : 0;
    };
    const float first = factor(a1, b1, a2, b2), second = factor(a2, b2, a1, b1);
    if (first == 0 && second == 0)
    {
        return {};
    }
    return Math::Normalize(first * edge1 + second * edge2);
}

struct TangentFrame
{
    Vector3f tangent{}, binormal{};
};

struct TangentTriangle
{
    std::array<Vector3f, 3> positions, normals;
    std::array<Vector2f, 3> texCoords;
};

/// False, and the frames untouched, when the texture gives the triangle no directions.
bool SolveTriangle(const TangentTriangle& triangle, TangentFrame* frames)
{
    const Vector3f edge1 = triangle.positions[1] - triangle.positions[0];
    const Vector3f edge2 = triangle.positions[2] - triangle.positions[0];
    const Vector2f first = triangle.texCoords[1] - triangle.texCoords[0];
    const Vector2f second = triangle.texCoords[2] - triangle.texCoords[0];
    const std::optional<Vector3f> tangent =
        SolveDirection(edge1, edge2, first.x, second.x, first.y, second.y);
    const std::optional<Vector3f> binormal =
        SolveDirection(edge1, edge2, first.y, second.y, first.x, second.x);
    if (!tangent || !binormal)
    {
        return false;
    }
    for (size_t k = 0; k < 3; ++k)
    {
        const Vector3f& normal = triangle.normals[k];
        frames[k] = {Math::Normalize(*tangent - normal * Math::Dot(normal, *tangent)),
                     Math::Normalize(*binormal - normal * Math::Dot(normal, *binormal))};
    }
    return true;
}

bool IsBillboardMesh(const RawTriangleMesh& mesh)
{
    bool isMarked = false;
    mesh.GetCustomAttributes().GetBool(KeyOf("billboard"), isMarked);
    return isMarked && mesh.material && mesh.material->IsBillboard();
}

/// As the eye will see it, once the shader has turned it.
void TurnToEye(TangentTriangle& triangle, const Vector3f& centre)
{
    const Vector3f facing = Math::Normalize(triangle.normals[0] + triangle.normals[1] + triangle.normals[2]);
    const Math::Matrix3f turn =
        Matrix3::Inverse(Matrix3::FromDirection(facing)) * Matrix3::RotationX(Math::Pi);
    for (size_t k = 0; k < 3; ++k)
    {
        triangle.positions[k] = (triangle.positions[k] - centre) * turn;
        triangle.positions[k].z = 0;
        triangle.normals[k] = {0, 0, 1};
    }
}

Vector3f NormalizeOr(const Vector3f& sum, const Vector3f& fallback)
{
    const Vector3f unit = Math::Normalize(sum);
    const float values[3] = {unit.x, unit.y, unit.z};
    return Math::LengthSquared(unit) > 0 && IsValidFloatArray(values, 3, FloatCheckFinite | FloatCheckNormal)
               ? unit
               : fallback;
}

/// Corners that agree in all of this share their tangent frame.
struct TangentCorner
{
    Vector3f position, normal;
    Vector2f texCoord;
    uint32_t smoothingGroups;
};

void StoreTangentFrames(RawGeometry& mesh, std::vector<TangentCorner> corners,
                        const std::vector<TangentFrame>& frames)
{
    std::vector<uint32_t> remap;
    WeldElements(corners, remap);
    mesh.tangents.assign(corners.size(), {});
    mesh.binormals.assign(corners.size(), {});
    for (size_t i = 0; i < frames.size(); ++i)
    {
        mesh.tangents[remap[i]] += frames[i].tangent;
        mesh.binormals[remap[i]] += frames[i].binormal;
        mesh.triangles[i / 3].tangent[i % 3] = mesh.triangles[i / 3].binormal[i % 3] = remap[i];
    }
    for (size_t i = 0; i < corners.size(); ++i)
    {
        mesh.tangents[i] = NormalizeOr(mesh.tangents[i], FallbackTangent);
        mesh.binormals[i] = NormalizeOr(mesh.binormals[i], FallbackBinormal);
    }
}
}

NormalsResult ComputeNormals(RawTriangleMesh& mesh)
{
    if (!mesh.normals.empty())
    {
        return NormalsKept;
    }
    const std::vector<Vector3f> faceNormals = ComputeFaceNormals(mesh);
    std::vector<std::vector<uint32_t>> users(mesh.positions.size());
    for (uint32_t i = 0; i < mesh.triangles.size(); ++i)
    {
        for (const uint32_t position : mesh.triangles[i].position)
        {
            users[position].push_back(i);
        }
    }

    NormalsResult result = NormalsComputed;
    for (size_t i = 0; i < mesh.triangles.size(); ++i)
    {
        Triangle& triangle = mesh.triangles[i];
        for (size_t k = 0; k < 3; ++k)
        {
            Vector3f normal = faceNormals[i];
            if (triangle.smoothingGroups != 0)
            {
                Vector3f sum{};
                for (const uint32_t user : users[triangle.position[k]])
                {
                    if (mesh.triangles[user].smoothingGroups & triangle.smoothingGroups)
                    {
                        sum += faceNormals[user];
                    }
                }
                const bool cancels = !(Math::Length(sum) > 0);
                normal = cancels ? FallbackNormal : Math::Normalize(sum);
                result = cancels ? NormalsDoubtful : result;
            }
            triangle.normal[k] = uint32_t(mesh.normals.size());
            mesh.normals.push_back(normal);
        }
    }
    WeldArray(mesh.triangles, mesh.normals, &Triangle::normal);
    return result;
}

bool ComputeTangentFrames(std::string& error, RawTriangleMesh& mesh, int texCoordSet, bool honourBillboards)
{
    if (texCoordSet < 0 || texCoordSet >= RawGeometry::TexCoordSetCount ||
        mesh.texCoords[texCoordSet].empty())
    {
        error = Fault::Format("no texture coordiantes on mapping channel [%i]", texCoordSet);
        return false;
    }
    if (mesh.normals.empty())
    {
        error = "no normals";
        return false;
    }

    const bool isBillboard = honourBillboards && IsBillboardMesh(mesh);
    bool isComplete = true;
    std::vector<TangentCorner> corners;
    std::vector<TangentFrame> frames(mesh.triangles.size() * 3);
    for (const Triangle& source : mesh.triangles)
    {
        TangentTriangle triangle{GetCornerValues(mesh.positions, source.position),
                                 GetCornerValues(mesh.normals, source.normal),
                                 GetCornerValues(mesh.texCoords[texCoordSet], source.texCoord[texCoordSet])};
        TangentFrame* own = &frames[corners.size()];
        for (size_t k = 0; k < 3; ++k)
        {
            corners.push_back(
                {triangle.positions[k], triangle.normals[k], triangle.texCoords[k], source.smoothingGroups});
        }
        if (isBillboard)
        {
            TurnToEye(triangle, mesh.bounds.GetSphere().centre);
        }
        if (!SolveTriangle(triangle, own) && std::exchange(isComplete, false))
        {
            const std::array<Vector3f, 3>& p = triangle.positions;
            error = p[0] == p[1] || p[1] == p[2] || p[0] == p[2] ? "degenerate triangles"
                                                                 : "identical texture coordinates";
        }
    }
    StoreTangentFrames(mesh, std::move(corners), frames);
    return isComplete;
}

void WeldAttributes(RawTriangleMesh& mesh)
{
    if (mesh.triangles.empty())
    {
        return;
    }
    WeldArray(mesh.triangles, mesh.positions, &Triangle::position);
    WeldArray(mesh.triangles, mesh.influences, &Triangle::influence);
    WeldArray(mesh.triangles, mesh.normals, &Triangle::normal);
    WeldArray(mesh.triangles, mesh.tangents, &Triangle::tangent);
    WeldArray(mesh.triangles, mesh.binormals, &Triangle::binormal);
    WeldArray(mesh.triangles, mesh.colours0, &Triangle::colour0);
    for (int set = 0; set < RawGeometry::TexCoordSetCount; ++set)
    {
        WeldArray(mesh.triangles, mesh.texCoords[set],
                  [set](Triangle& triangle) -> RawGeometry::Corners& { return triangle.texCoord[set]; });
    }
}

void RemoveCollapsedTriangles(RawTriangleMesh& mesh)
{
    std::erase_if(mesh.triangles, [](const Triangle& triangle) {
        const RawGeometry::Corners& p = triangle.position;
        return p[0] == p[1] || p[1] == p[2] || p[0] == p[2];
    });
}

void CompactBones(RawTriangleMesh& mesh)
{
    if (mesh.bones.empty() || mesh.influences.empty())
    {
        for (Triangle& triangle : mesh.triangles)
        {
            triangle.influence = {};
        }
        mesh.influences.clear();
        mesh.bones.clear();
        return;
    }

    std::vector<bool> isUsed(mesh.bones.size());
    for (const Triangle& triangle : mesh.triangles)
    {
        for (const uint32_t influence : triangle.influence)
        {
            for (const uint32_t bone : mesh.influences[influence].bone)
            {
                if (bone != Influence::Unused)
                {
                    isUsed[bone] = true;
                }
            }
        }
    }
    const std::vector<uint32_t> remap = KeepUsed(mesh.bones, isUsed);
    for (Influence& influence : mesh.influences)
    {
        for (uint32_t& bone : influence.bone)
        {
            bone = bone == Influence::Unused ? bone : remap[bone];
        }
    }
}

void CompactMorphTargets(RawTriangleMesh& mesh)
{
    if (mesh.morphDeltas.empty())
    {
        for (Triangle& triangle : mesh.triangles)
        {
            triangle.morphDeltas = {};
        }
        mesh.morphTargets.clear();
        return;
    }

    std::vector<bool> isUsed(mesh.morphTargets.size());
    for (const Triangle& triangle : mesh.triangles)
    {
        for (const uint32_t list : triangle.morphDeltas)
        {
            for (const RawGeometry::MorphDelta& delta : mesh.morphDeltas[list])
            {
                isUsed[delta.target] = true;
            }
        }
    }
    const std::vector<uint32_t> remap = KeepUsed(mesh.morphTargets, isUsed);
    for (std::vector<RawGeometry::MorphDelta>& deltas : mesh.morphDeltas)
    {
        std::erase_if(deltas, [&](const RawGeometry::MorphDelta& delta) { return !isUsed[delta.target]; });
        for (RawGeometry::MorphDelta& delta : deltas)
        {
            delta.target = remap[delta.target];
        }
    }
}
}
