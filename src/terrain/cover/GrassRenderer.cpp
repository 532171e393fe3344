#include "terrain/cover/GrassRenderer.h"

#include <algorithm>

#include "kits/calc/Vector.h"
#include "kits/draw/Device.h"
#include "kits/fault/Fault.h"
#include "terrain/cover/CoverSettings.h"
#include "terrain/cover/GrassManager.h"
#include "terrain/cover/GroundParts.h"

namespace Dirt
{
namespace
{
// At the best detail. Cells are measured along x plus along z, chunks in a straight line.
constexpr int GrassVertexRoom = 32768;
constexpr int GrassChunkReach = 128, GrassCellReach = 110, TwoQuadReach = 60, ThreeQuadReach = 30;

// Where the ground in sight reaches further than the first, a triangle stands in for it.
constexpr float GrassViewDepth = 78, TriangleAhead = 72, TriangleBehind = 10, TriangleWidening = 1.2f;

constexpr float EdgeOn = 0.1f; // cosine below which a quad is too thin to be seen

struct GrassVertex
{
    Math::Vector3f position;
    Math::Vector2f texCoord;
};

Math::Vector3f GetCameraRow(const MathPrim::Camera& camera, int row)
{
    const Math::Vector4f& v = camera.transform.row[row];
    return {v.x, v.y, v.z};
}

/// Where the corners of the screen meet ground or water, in turn. False when one is too far for that.
bool FindGroundInSight(const GroundParts& parts, const MathPrim::Camera& camera, Math::Vector3f (&out)[4])
{
    const Math::Vector3f eye = GetCameraRow(camera, 3), forward = GetCameraRow(camera, 2);
    for (int i = 0; i < 4; ++i)
    {
        const HeightManager::Hit hit = parts.heightManager->IntersectRayFrom(
            {eye, Math::Normalize(camera.frustum.world[i] - eye)}, true);
        if (hit.surface == HeightManager::Nothing || Math::Dot(forward, hit.point - eye) > GrassViewDepth)
        {
            return false;
        }
        out[i] = hit.point;
    }
    return true;
}

/// Afterwards it has no vertices.
void MakeRoom(std::unique_ptr<sp::VertexSet>& vertices, int count)
{
    if (!vertices)
    {
        sp::VertexSet::ComponentList list;
        list.Add(sp::ComponentPosition, sp::TypeFloat3);
        list.Add(sp::ComponentTexCoord0, sp::TypeFloat2);
        vertices.reset(sp::Device::Instance()->CreateVertexSet());
        vertices->SetName("Grass Dynamic Vertices");
        vertices->Create(list, sp::UsageDynamic, count);
    }
    if (vertices->GetCapacity() < count)
    {
        vertices->SetSizeNonDestructive(count);
    }
    vertices->SetVertexCount(0);
}
}

struct GrassRenderer::Writer
{
    void AddTuft(const GrassTuft& tuft, int quadCount, const GrassCell& cell, const Math::Vector3f& ground,
                 float size, const GrassBlade::Place& place)
    {
        const Math::Vector3f way = ground + tuft.offset - eye;
        const Math::Vector3f view = way * Math::FastInvSqrt(Math::LengthSquared(way));
        const float s0 = place.left - 0.5f / pageWidth, t0 = place.top - 0.5f / pageHeight;
        const float s1 = s0 + place.width, t1 = t0 + place.height;
        const float height = size * (place.height * pageHeight) / (place.width * pageWidth);
        const auto add = [&](const Math::Vector3f& at, float s, float t) {
            *next++ = {
                {ground.x + at.x, ground.y + at.y + cell.slopeX * at.x + cell.slopeZ * at.z, ground.z + at.z},
                {s, t}};
        };
        for (const GrassTuft::Quad& quad : std::span(tuft.quads).first(size_t(quadCount)))
        {
            if (std::abs(Math::Dot(quad.normal, view)) >= EdgeOn)
            {
                const Math::Vector3f left = (quad.left + tuft.offset) * size, up = quad.up * height;
                const Math::Vector3f right = (quad.right + tuft.offset) * size;
                add(left, s0, t0);
                add(right, s1, t0);
                add(left + up, s0, t1);
                add(right + up, s1, t1);
            }
        }
    }

    const GrassManager& grass;
    Math::Vector3f eye;
    float pageWidth, pageHeight;
    GrassVertex *next, *end;
};

GrassRenderer::GrassRenderer()
    : mCoarseness(std::max(CoverSettings::GetTerrainDetail(), 1) - 1), mShader("terraingrass"),
      mWasReported(256)
{
    if (mCoarseness <= 1 && sp::Device::Instance())
    {
        CreateIndices();
    }
}

GrassRenderer::~GrassRenderer() = default;

void GrassRenderer::CreateIndices()
{
    const int quads = ((GrassVertexRoom >> mCoarseness) - 1) / 4;
    mIndices.reset(sp::Device::Instance()->CreateIndexSet());
    mIndices->SetName("Grass Dynamic Indices");
    mIndices->Create(sp::UsageStatic, quads * 6);
    uint16_t* out = mIndices->Lock(sp::LockWrite);
    for (int quad = 0; quad < quads; ++quad)
    {
        for (const int corner : {0, 1, 2, 3, 2, 1})
        {
            *out++ = uint16_t(quad * 4 + corner);
        }
    }
    mIndices->Unlock();
}

void GrassRenderer::ComputeVisibleSpans(const GroundParts& parts, const GrassManager& grass,
                                        const MathPrim::Camera& camera, GrassSpanList& out)
{
    const Math::Vector3f right = GetCameraRow(camera, 0), forward = GetCameraRow(camera, 2);
    out.looksNorth = forward.z > 0;
    out.looksWest = right.z > 0;

    Math::Vector3f points[4];
    size_t count = 4;
    if (!FindGroundInSight(parts, camera, points))
    {
        const Math::Vector3f eye = GetCameraRow(camera, 3), ahead = eye + forward * TriangleAhead;
        const Math::Vector3f aside = right * (TriangleAhead * TriangleWidening * camera.tanHalfFov);
        points[0] = ahead - aside;
        points[1] = ahead + aside;
        points[2] = eye - forward * TriangleBehind;
        count = 3;
    }
    Math::Vector2f corners[4];
    for (size_t i = 0; i < count; ++i)
    {
        const Math::Vector2f cell = grass.WorldToCells(points[i].x, points[i].z);
        corners[i] = {std::round(cell.x), std::round(cell.y)};
    }
    out.Cover({corners, count}, int(parts.layout.chunksX) * grass.GetChunkSide(),
              int(parts.layout.chunksY) * grass.GetChunkSide());
}

int GrassRenderer::CountQuads(const GrassCell& cell, int distance) const
{
    const int jitter = (cell.look & GrassCell::JitterMask) - 16;
    if (distance > GrassCellReach >> mCoarseness)
    {
        return 0;
    }
    if (distance <= (ThreeQuadReach >> mCoarseness) + jitter)
    {
        return 3;
    }
    if (distance <= (TwoQuadReach >> mCoarseness) + jitter)
    {
        return 2;
    }
    return 1;
}

/// False when there is no more room.
bool GrassRenderer::WriteCell(Writer& writer, const GrassCell& cell, const Math::Vector2f& place,
                              int quadCount)
{
    const auto isFirstFault = [&] { return !mWasReported[cell.type] && (mWasReported[cell.type] = true); };
    const GrassSet& set = writer.grass.GetSet();
    if (cell.type > set.GetTypes().size())
    {
        if (isFirstFault())
        {
            dbTimeStampedTracefAux(
                "GRASS : grass type %d is referenced in the map but doesn't exist in the types table",
                cell.type - 1);
        }
        return true;
    }
    const GrassType& type = set.GetTypes()[cell.type - 1u];
    const size_t variant = size_t(std::min<int>(cell.GetVariant(), TerrainGrassInterface::Burnt));
    int orientation = cell.orientation % GrassTufts::Orientations;
    for (const GrassType::Entry& entry : type.entries)
    {
        if (entry.blade < 0 && isFirstFault())
        {
            dbTimeStampedTracefAux(
                "GRASS : grass blade %d is referenced by grass type %s but doesn't exist in the blades table",
                int(&entry - type.entries.data()), type.name);
        }
        const GrassBlade* blade = entry.blade < 0 ? nullptr : &set.GetBlades()[size_t(entry.blade)];
        if (!blade || blade->places[variant].height == 0)
        {
            continue;
        }
        for (size_t tuft = 0; tuft < std::min(size_t(entry.tuftCount), entry.heights.size()); ++tuft)
        {
            if (writer.end - writer.next < 4 * quadCount)
            {
                return false;
            }
            writer.AddTuft(writer.grass.GetTufts().Get(entry.mesh, orientation), quadCount, cell,
                           {place.x, cell.height, place.y},
                           entry.heights[tuft] * blade->scale * float(cell.density) / 255,
                           blade->places[variant]);
            orientation = (orientation + 1) % GrassTufts::Orientations;
        }
    }
    return true;
}

int GrassRenderer::Fill(const MathPrim::Camera& camera, const GrassManager& grass,
                        const ChunkRenderRecord& chunk, const GrassSpanList& spans, Patch& out)
{
    out.grass = chunk.grass.get();
    out.revision = chunk.grass ? chunk.grass->revision : 0;
    const sp::Texture* page = grass.GetSet().GetPage();
    const int budget = mIndices && chunk.grass && page
                           ? int(std::min(uint32_t(mIndices->GetCount() / 6 * 4), chunk.grass->vertexCount))
                           : 0;
    MakeRoom(out.vertices, budget);
    if (budget == 0)
    {
        return 0;
    }
    int stride = 0;
    auto* const first = static_cast<GrassVertex*>(
        out.vertices->LockArray(sp::ComponentPosition, sp::LockWrite, stride, 0, budget));
    Writer writer{grass, GetCameraRow(camera, 3), float(page->GetWidth()), float(page->GetHeight()),
                  first, first + budget};

    const Math::Vector2f eye = grass.WorldToCells(writer.eye.x, writer.eye.z);
    const int side = grass.GetChunkSide(), left = chunk.column * side, top = chunk.row * side;
    bool hasRoom = true;
    for (size_t i = 0; i < spans.spans.size() && hasRoom; ++i) // from the back, for soft edges
    {
        const GrassSpanList::Span& span = spans.spans[spans.looksNorth ? spans.spans.size() - 1 - i : i];
        const int from = std::max(span.first, left), to = std::min(span.last, left + side - 1);
        for (int step = 0; span.row >= top && span.row < top + side && step <= to - from && hasRoom; ++step)
        {
            const int x = spans.looksWest ? from + step : to - step;
            const GrassCell& cell = chunk.grass->cells[size_t((span.row - top) * side + x - left)];
            const float cells =
                std::abs(float(span.row) - std::floor(eye.y)) + std::abs(float(x) - std::floor(eye.x));
            const int quadCount = CountQuads(cell, int(std::min(cells * grass.GetCellSize(), 1e6f)));
            if (quadCount > 0 && cell.type != 0 && cell.density != 0)
            {
                hasRoom = WriteCell(writer, cell, grass.CellToWorld(x, span.row), quadCount);
            }
        }
    }
    const int written = int(writer.next - first);
    out.vertices->UnlockArray(sp::ComponentPosition, written);
    out.vertices->SetVertexCount(written);
    return written;
}

float GrassRenderer::GetReach() const
{
    return float(GrassChunkReach >> mCoarseness);
}

void GrassRenderer::Draw(const GroundParts& parts, const GrassManager& grass, const MathPrim::Camera& camera,
                         std::span<ChunkRenderRecord* const> chunks)
{
    if (!mIndices || !grass.GetSet().GetPage())
    {
        return;
    }
    ComputeVisibleSpans(parts, grass, camera, mSpansNow);
    const Math::Vector4f& eye = camera.transform.row[3];
    if (eye != mEye || mSpansNow != mSpans)
    {
        mEye = eye;
        std::swap(mSpans, mSpansNow);
        for (Patch& patch : mPatches)
        {
            patch.grass = nullptr;
        }
    }
    mShader.SetTexture("diffuseTexture", grass.GetSet().GetPage());
    mShader.Set("grassReach", Math::Vector2f{float(GrassCellReach >> mCoarseness), TriangleAhead});
    size_t count = 0;
    for (ChunkRenderRecord* chunk : chunks)
    {
        if (count == mPatches.size())
        {
            mPatches.emplace_back();
        }
        Patch& patch = mPatches[count++];
        if (patch.grass != chunk->grass.get() || patch.revision != chunk->grass->revision)
        {
            Fill(camera, grass, *chunk, mSpans, patch);
        }
        if (const int vertices = patch.vertices->GetVertexCount(); vertices > 0)
        {
            mIndices->SetRange(0, vertices / 4 * 6);
            mShader.Draw(*chunk, patch.vertices.get(), mIndices.get());
        }
    }
}
}
