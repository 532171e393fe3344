#include "renderanim/mesh/MeshDecimator.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <numeric>
#include <queue>

#include "kits/calc/Vector.h"
#include "renderanim/mesh/TriangleMesh.h"
#include "renderanim/mesh/VertexCache.h"
#include "renderanim/mesh/VertexView.h"

// A point is a place of the surface. Along seams and hard edges several vertices lie at one point. Edges join
// points; collapsing one moves all vertices of its first point to the second.

namespace ra
{
namespace
{
using Math::Vector3f;

/// The weighted sum of the squared distances from some planes.
class Quadric
{
public:
    void AddPlane(const Vector3f& normal, const Vector3f& onPlane, float weight)
    {
        const double plane[4] = {normal.x, normal.y, normal.z, -Math::Dot(normal, onPlane)};
        for (size_t row = 0, i = 0; row < 4; ++row)
        {
            for (size_t column = row; column < 4; ++column)
            {
                mTerms[i++] += plane[row] * plane[column] * (row == column ? 1 : 2) * weight;
            }
        }
        mWeight += weight;
    }

    Quadric operator+(const Quadric& other) const
    {
        Quadric sum = *this;
        std::ranges::transform(mTerms, other.mTerms, sum.mTerms.begin(), std::plus());
        sum.mWeight += other.mWeight;
        return sum;
    }

    double GetSum(const Vector3f& place) const
    {
        const double p[4] = {place.x, place.y, place.z, 1};
        double sum = 0;
        for (size_t row = 0, i = 0; row < 4; ++row)
        {
            for (size_t column = row; column < 4; ++column)
            {
                sum += mTerms[i++] * p[row] * p[column];
            }
        }
        return std::max(sum, 0.0);
    }

    double GetMean(const Vector3f& place) const { return mWeight > 0 ? GetSum(place) / mWeight : 0; }

private:
    std::array<double, 10> mTerms{}; // the upper half of a symmetric matrix
    double mWeight = 0;
};

/// 1 for equal sides, 0 for a line.
float RateTriangleShape(const std::array<Vector3f, 3>& p)
{
    const float sides = Math::LengthSquared(p[1] - p[0]) + Math::LengthSquared(p[2] - p[1]) +
                        Math::LengthSquared(p[0] - p[2]);
    return sides > 0 ? std::sqrt(12.0f) * Math::Length(Math::Cross(p[1] - p[0], p[2] - p[0])) / sides : 0;
}

/// One run of the decimator over one mesh.
class Decimation
{
public:
    Decimation(const MeshDecimator& options, TriangleMesh& mesh) : mOptions(options), mMesh(mesh)
    {
        ReadVertices();
        FindPoints();
        ReadFaces();
        for (uint32_t face = 0; face < mFaces.size(); ++face)
        {
            AddPlanes(face);
        }
    }

    /// maxDistance: how far a point may end, in the mean, from the planes that it stands for.
    void Run(uint32_t target, float maxDistance)
    {
        mMaxDistanceSq = double(maxDistance) * maxDistance;
        for (uint32_t point = 0; point < mPoints.size(); ++point)
        {
            QueueBestCollapse(point);
        }
        while (mFaceCount > target && !mQueue.empty())
        {
            const Collapse collapse = mQueue.top();
            mQueue.pop();
            if (collapse.version == mPoints[collapse.from].version)
            {
                Perform(collapse);
            }
        }
    }

    /// Gives the mesh what is left.
    void Store()
    {
        std::vector<uint32_t> kept; // the old number of each new vertex
        std::vector<int> numbers(mVertices.size(), -1);
        std::vector<uint16_t> indices;
        for (const Face& face : mFaces)
        {
            for (size_t k = 0; k < 3 && face.isAlive; ++k)
            {
                int& number = numbers[face.vertices[k]];
                if (number < 0)
                {
                    number = int(kept.size());
                    kept.push_back(face.vertices[k]);
                }
                indices.push_back(uint16_t(number));
            }
        }
        auto indexSet = std::make_unique<sp::IndexSet>();
        indexSet->Create(sp::UsageStatic, int(indices.size()));
        indexSet->SetIndecies(0, int(indices.size()), indices.data());
        indexSet->SetName(mMesh.GetIndexSet()->GetName());
        std::unique_ptr<VertexCache> frames = MakeMorphFrames(kept);
        mMesh.SetGeometry(MakeVertexSet(kept), std::move(indexSet));
        mMesh.SetMorphFrames(std::move(frames));
        mMesh.BuildBoneTriangleLists();
    }

private:
    struct Vertex
    {
        Vector3f position, normal{};
        Math::Vector2f texCoord{};
        uint8_t bone = 0; // of the first influence
        uint32_t point = 0;
        uint32_t follows = 0; // the vertex whose bones and morph offsets it has: itself, until it is moved
    };

    struct Point
    {
        Vector3f position;
        Quadric surface = {}; // the planes of the triangles that it stands for, by their area
        Quadric lines = {};   // planes that stand upright on borders and seams, by their penalty
        std::vector<uint32_t> faces = {};
        uint32_t version = 0; // counts the changes around it
    };

    struct Face
    {
        std::array<uint32_t, 3> vertices;
        bool isAlive = true;
    };

    struct Collapse
    {
        double cost;
        uint32_t from, to, version;
        Vector3f place;

        bool operator>(const Collapse& other) const
        {
            return std::tie(cost, from) > std::tie(other.cost, other.from);
        }
    };

    /// Vertices of the two points of an edge that a triangle along it joins: the one becomes the other.
    using VertexPairs = std::vector<std::pair<uint32_t, uint32_t>>;

    void ReadVertices()
    {
        sp::VertexSet& set = *mMesh.GetVertexSet();
        const VertexView<const Vector3f> positions(set, sp::ComponentPosition),
            normals(set, sp::ComponentNormal);
        const VertexView<const Math::Vector2f> texCoords(set, sp::ComponentTexCoord0);
        const VertexView<const uint32_t> bones(set, sp::ComponentBlendIndices);
        const VertexCache* frames = mMesh.GetMorphFrames();
        mVertices.resize(positions.size());
        for (uint32_t i = 0; i < mVertices.size(); ++i)
        {
            Vertex& vertex = mVertices[i];
            vertex.position = frames ? frames->GetBasePositions()[i] : positions[i];
            vertex.normal = normals ? normals[i] : Vector3f{};
            vertex.texCoord = texCoords ? texCoords[i] : Math::Vector2f{};
            vertex.bone = bones ? sp::BlendIndex(bones[i], 0) : 0;
            vertex.follows = i;
        }
    }

    void FindPoints()
    {
        // Along a slanted line, since whole walls have the same x. It is shorter than 1, so the window is
        // wide enough.
        const auto getRank = [](const Vector3f& place) { return Math::Dot(place, {0.577f, 0.431f, 0.689f}); };
        std::vector<uint32_t> order(mVertices.size());
        std::iota(order.begin(), order.end(), 0u);
        std::ranges::stable_sort(order, {}, [&](uint32_t i) { return getRank(mVertices[i].position); });

        const float window = std::sqrt(std::max(mOptions.mergeDistSq, 0.0f));
        for (const uint32_t i : order)
        {
            Vertex& vertex = mVertices[i];
            vertex.point = uint32_t(mPoints.size());
            for (size_t p = mPoints.size();
                 p-- > 0 && getRank(vertex.position) - getRank(mPoints[p].position) <= window;)
            {
                if (Math::LengthSquared(mPoints[p].position - vertex.position) <= window * window)
                {
                    vertex.point = uint32_t(p);
                    break;
                }
            }
            if (vertex.point == mPoints.size())
            {
                mPoints.push_back({vertex.position});
            }
        }
    }

    void ReadFaces()
    {
        const TriangleView view(*mMesh.GetIndexSet());
        const std::span<const uint16_t> indices = view.GetIndices();
        for (size_t i = 0; i < indices.size(); i += 3)
        {
            const Face face{{indices[i], indices[i + 1], indices[i + 2]}};
            const uint32_t a = GetPoint(face, 0), b = GetPoint(face, 1), c = GetPoint(face, 2);
            if (a == b || b == c || a == c)
            {
                continue;
            }
            for (const uint32_t point : {a, b, c})
            {
                mPoints[point].faces.push_back(uint32_t(mFaces.size()));
            }
            mFaces.push_back(face);
        }
        mFaceCount = uint32_t(mFaces.size());
    }

    uint32_t GetPoint(const Face& face, size_t corner) const
    {
        return mVertices[face.vertices[corner]].point;
    }

    /// 3 when the face doesn't touch the point.
    size_t FindCorner(const Face& face, uint32_t point) const
    {
        size_t corner = 0;
        while (corner < 3 && GetPoint(face, corner) != point)
        {
            ++corner;
        }
        return corner;
    }

    std::array<Vector3f, 3> GetCorners(const Face& face) const
    {
        return {mPoints[GetPoint(face, 0)].position, mPoints[GetPoint(face, 1)].position,
                mPoints[GetPoint(face, 2)].position};
    }

    /// What it costs to move the edge from this corner of the face to the next, beyond the change of shape.
    float GetEdgePenalty(uint32_t faceIndex, size_t corner) const
    {
        const Vertex& first = mVertices[mFaces[faceIndex].vertices[corner]];
        const Vertex& second = mVertices[mFaces[faceIndex].vertices[(corner + 1) % 3]];
        for (const uint32_t otherIndex : mPoints[first.point].faces)
        {
            const Face& other = mFaces[otherIndex];
            const size_t end = FindCorner(other, second.point);
            if (otherIndex != faceIndex && end < 3)
            {
                const bool isSeam =
                    mVertices[other.vertices[FindCorner(other, first.point)]].texCoord != first.texCoord ||
                    mVertices[other.vertices[end]].texCoord != second.texCoord;
                return isSeam ? mOptions.material : 0;
            }
        }
        return mOptions.boundary;
    }

    void AddPlanes(uint32_t faceIndex)
    {
        const Face& face = mFaces[faceIndex];
        const std::array<Vector3f, 3> p = GetCorners(face);
        const Vector3f cross = Math::Cross(p[1] - p[0], p[2] - p[0]), normal = Math::Normalize(cross);
        const float area = Math::Length(cross) / 2;
        for (size_t k = 0; k < 3; ++k)
        {
            mPoints[GetPoint(face, k)].surface.AddPlane(normal, p[0], area);
            if (const float penalty = GetEdgePenalty(faceIndex, k); penalty > 0)
            {
                const Vector3f upright = Math::Normalize(Math::Cross(p[(k + 1) % 3] - p[k], normal));
                mPoints[GetPoint(face, k)].lines.AddPlane(upright, p[k], area * penalty);
                mPoints[GetPoint(face, (k + 1) % 3)].lines.AddPlane(upright, p[k], area * penalty);
            }
        }
    }

    std::vector<uint32_t> ListNeighbours(uint32_t point) const
    {
        std::vector<uint32_t> neighbours;
        for (const uint32_t face : mPoints[point].faces)
        {
            for (size_t k = 0; k < 3; ++k)
            {
                const uint32_t other = GetPoint(mFaces[face], k);
                if (other != point && std::ranges::find(neighbours, other) == neighbours.end())
                {
                    neighbours.push_back(other);
                }
            }
        }
        return neighbours;
    }

    VertexPairs PairVertices(uint32_t from, uint32_t to) const
    {
        VertexPairs pairs;
        for (const uint32_t index : mPoints[from].faces)
        {
            const Face& face = mFaces[index];
            if (const size_t end = FindCorner(face, to); end < 3)
            {
                pairs.emplace_back(face.vertices[FindCorner(face, from)], face.vertices[end]);
            }
        }
        return pairs;
    }

    /// The harm to the faces of `moved` that remain, as an area.
    double RateMovedFaces(uint32_t moved, uint32_t other, const Vector3f& place,
                          const VertexPairs& pairs) const
    {
        constexpr float upright = 0.2f;  // the cosine of a turn that counts as turning over
        constexpr float slight = 0.002f; // shading and shape only rank collapses that keep the outline

        double harm = 0;
        for (const uint32_t index : mPoints[moved].faces)
        {
            const Face& face = mFaces[index];
            if (FindCorner(face, other) < 3)
            {
                continue;
            }
            const size_t corner = FindCorner(face, moved);
            const std::array<Vector3f, 3> before = GetCorners(face);
            std::array<Vector3f, 3> after = before;
            after[corner] = place;
            const Vector3f cross = Math::Cross(before[1] - before[0], before[2] - before[0]);
            const float turn =
                Math::Dot(Math::Normalize(cross),
                          Math::Normalize(Math::Cross(after[1] - after[0], after[2] - after[0])));

            float penalty = turn < upright ? mOptions.inversion : 0;
            penalty +=
                slight * mOptions.area * std::max(RateTriangleShape(before) - RateTriangleShape(after), 0.0f);
            const auto pair =
                std::ranges::find(pairs, face.vertices[corner], &VertexPairs::value_type::first);
            if (pair != pairs.end())
            {
                const Vertex &first = mVertices[pair->first], &second = mVertices[pair->second];
                penalty += slight * mOptions.tangent * Math::LengthSquared(first.normal - second.normal);
                penalty += first.bone != second.bone ? slight * mOptions.material : 0;
            }
            else if (!pairs.empty())
            {
                penalty += slight * mOptions.material; // its piece of the texture is stretched
            }
            harm += double(penalty) * Math::Length(cross) / 2;
        }
        return harm;
    }

    /// Infinite where the error bound forbids it.
    double RateCollapse(uint32_t from, uint32_t to, const Vector3f& place) const
    {
        const Point &first = mPoints[from], &second = mPoints[to];
        const Quadric surface = first.surface + second.surface, lines = first.lines + second.lines;
        if (std::max(surface.GetMean(place), lines.GetMean(place)) > mMaxDistanceSq)
        {
            return HUGE_VAL;
        }
        double harm = RateMovedFaces(from, to, place, PairVertices(from, to));
        harm += place != second.position ? RateMovedFaces(to, from, place, {}) : 0;
        return surface.GetSum(place) + lines.GetSum(place) +
               harm * Math::LengthSquared(first.position - second.position);
    }

    /// Two points with more common neighbours than faces between them would be pinched into a fin.
    bool KeepsSurface(uint32_t from, uint32_t to, const std::vector<uint32_t>& neighbours) const
    {
        const auto common = std::ranges::count_if(ListNeighbours(to), [&](uint32_t point) {
            return std::ranges::find(neighbours, point) != neighbours.end();
        });
        return size_t(common) <= PairVertices(from, to).size();
    }

    void QueueBestCollapse(uint32_t from)
    {
        constexpr size_t mostFaces = 256; // rating takes the square of them in time

        Collapse best{HUGE_VAL, from, 0, ++mPoints[from].version, {}};
        if (mPoints[from].faces.size() > mostFaces)
        {
            return;
        }
        const std::vector<uint32_t> neighbours = ListNeighbours(from);
        for (const uint32_t to : neighbours)
        {
            const Vector3f places[] = {mPoints[to].position,
                                       (mPoints[from].position + mPoints[to].position) / 2};
            for (size_t i = 0; i < (mOptions.reuse ? 1 : 2) && mPoints[to].faces.size() <= mostFaces; ++i)
            {
                const double cost = RateCollapse(from, to, places[i]);
                if (cost < best.cost && KeepsSurface(from, to, neighbours))
                {
                    best = {cost, from, to, best.version, places[i]};
                }
            }
        }
        if (best.cost < HUGE_VAL)
        {
            mQueue.push(best);
        }
    }

    void Perform(const Collapse& collapse)
    {
        const VertexPairs pairs = PairVertices(collapse.from, collapse.to);
        if (pairs.size() >= mFaceCount)
        {
            return; // something must remain
        }
        std::vector<uint32_t> touched = ListNeighbours(collapse.from);
        Point &from = mPoints[collapse.from], &to = mPoints[collapse.to];
        std::vector<uint32_t> unpaired;
        for (const uint32_t index : std::exchange(from.faces, {}))
        {
            Face& face = mFaces[index];
            const size_t corner = FindCorner(face, collapse.from);
            if (FindCorner(face, collapse.to) < 3)
            {
                face.isAlive = false;
                --mFaceCount;
                std::erase(mPoints[GetPoint(face, (corner + 1) % 3)].faces, index);
                std::erase(mPoints[GetPoint(face, (corner + 2) % 3)].faces, index);
                continue;
            }
            const auto pair =
                std::ranges::find(pairs, face.vertices[corner], &VertexPairs::value_type::first);
            if (pair != pairs.end())
            {
                face.vertices[corner] = pair->second;
            }
            else
            {
                unpaired.push_back(face.vertices[corner]);
            }
            to.faces.push_back(index);
        }

        // These keep their look, but must move as their new point does, or the surface would tear.
        const Vertex& leader = mVertices[pairs.front().second];
        for (const uint32_t index : unpaired)
        {
            mVertices[index].point = collapse.to;
            mVertices[index].follows = leader.follows;
            mVertices[index].bone = leader.bone;
        }
        to.position = collapse.place;
        to.surface = to.surface + from.surface;
        to.lines = to.lines + from.lines;

        ++from.version;
        for (const uint32_t point : ListNeighbours(collapse.to))
        {
            if (std::ranges::find(touched, point) == touched.end())
            {
                touched.push_back(point);
            }
        }
        for (const uint32_t point : touched)
        {
            QueueBestCollapse(point);
        }
    }

    std::unique_ptr<sp::VertexSet> MakeVertexSet(const std::vector<uint32_t>& kept) const
    {
        const sp::VertexSet& old = *mMesh.GetVertexSet();
        auto set = std::make_unique<sp::VertexSet>();
        set->Create(old.GetComponentList(), sp::UsageStatic, int(kept.size()));
        set->SetName(old.GetName());
        for (int i = 0; i < int(kept.size()); ++i)
        {
            const Vertex& vertex = mVertices[kept[size_t(i)]];
            set->WriteArray(sp::ComponentPosition, &mPoints[vertex.point].position, i, 1);
            for (int component = sp::ComponentPosition + 1; component < sp::ComponentCount; ++component)
            {
                const bool isBlend =
                    component == sp::ComponentBlendIndices || component == sp::ComponentBlendWeights;
                Math::Vector4f value; // the largest element
                if (old.ReadArray(sp::VertexComponent(component),
                                  int(isBlend ? vertex.follows : kept[size_t(i)]), 1, &value))
                {
                    set->WriteArray(sp::VertexComponent(component), &value, i, 1);
                }
            }
        }
        return set;
    }

    std::unique_ptr<VertexCache> MakeMorphFrames(const std::vector<uint32_t>& kept) const
    {
        const VertexCache* old = mMesh.GetMorphFrames();
        auto frames = old ? std::make_unique<VertexCache>() : nullptr;
        for (uint32_t i = 0; old && i < old->GetFrameCount(); ++i)
        {
            const MorphFrame& source = *old->GetFrame(i);
            std::vector<Vector3f> offsets(mVertices.size());
            for (const MorphFrame::Offset& offset : source.offsets)
            {
                if (uint32_t(offset.vertex) < offsets.size())
                {
                    offsets[size_t(offset.vertex)] += offset.offset;
                }
            }
            MorphFrame frame{source.name, {}, source.defaultWeight};
            for (size_t vertex = 0; vertex < kept.size(); ++vertex)
            {
                frame.AddOffset(offsets[mVertices[kept[vertex]].follows], int32_t(vertex));
            }
            frames->AddFrame(std::move(frame));
        }
        return frames;
    }

    const MeshDecimator& mOptions;
    TriangleMesh& mMesh;
    std::vector<Vertex> mVertices;
    std::vector<Point> mPoints;
    std::vector<Face> mFaces;
    uint32_t mFaceCount = 0; // alive
    double mMaxDistanceSq = 0;
    std::priority_queue<Collapse, std::vector<Collapse>, std::greater<>> mQueue; // the cheapest first
};

void RunDecimation(const MeshDecimator& options, TriangleMesh& mesh, uint32_t target, float maxDistance)
{
    if (target == 0 || target >= mesh.GetTriangleCount())
    {
        return;
    }
    Decimation decimation(options, mesh);
    decimation.Run(target, maxDistance);
    decimation.Store();
}
}

void MeshDecimator::DecimateToCount(TriangleMesh& mesh, uint32_t target) const
{
    RunDecimation(*this, mesh, target, FLT_MAX);
}

void MeshDecimator::DecimateWithError(TriangleMesh& mesh, uint32_t target, float bound) const
{
    RunDecimation(*this, mesh, target, bound * mesh.GetBounds().GetSphere().radius);
}
}
