#include "scene/PlainGround.h"

#include <algorithm>

#include "kits/calc/Geometry.h"
#include "kits/draw/Device.h"
#include "kits/world/World.h"
#include "viz/Manager.h"

namespace
{
constexpr int MaxCells = 128; // along a side: the vertices must fit 16-bit indices

MathPrim::BoundingBox GetBounds(const SimTerrain& terrain)
{
    SimTerrainBounds bounds;
    terrain.GetBounds(bounds);
    return {{bounds.minX, bounds.minY, bounds.minZ}, {bounds.maxX, bounds.maxY, bounds.maxZ}};
}
}

PlainGround::PlainGround(int index, const SimTerrain& terrain)
    : Object(index), mTerrain(terrain),
      mSurface("plain_ground", MathPrim::SphereFromBox(GetBounds(terrain).min, GetBounds(terrain).max))
{
    box = GetBounds(terrain);
}

void PlainGround::Init()
{
    Viz::Record& record = Viz::Manager::Get()->GetRecord(index);
    record.renderMask = Viz::Record::InWorld | Viz::Record::InReflections;
    record.depth = Viz::Record::Ground;
    Build();
}

void PlainGround::Build()
{
    sp::Device* device = sp::Device::Instance();
    if (!device)
    {
        return;
    }
    const float width = mTerrain.GetWorldSizeX(), length = mTerrain.GetWorldSizeZ();
    const int columns = std::clamp(int(width), 1, MaxCells), rows = std::clamp(int(length), 1, MaxCells);

    sp::VertexSet::ComponentList list;
    list.Add(sp::ComponentPosition, sp::TypeFloat3);
    list.Add(sp::ComponentNormal, sp::TypeFloat3);
    mVertices.reset(device->CreateVertexSet());
    mVertices->Create(list, sp::UsageStatic, (columns + 1) * (rows + 1));
    auto* vertex = static_cast<Math::Vector3f*>(mVertices->Lock(sp::LockWrite));
    for (int row = 0; row <= rows; ++row)
    {
        for (int column = 0; column <= columns; ++column)
        {
            const float x = width * (float(column) / float(columns) - 0.5f);
            const float z = length * (float(row) / float(rows) - 0.5f);
            const float y = mTerrain.GetHeightNormal(x, z, vertex[1]);
            vertex[0] = {x, y, z};
            vertex += 2;
        }
    }
    mVertices->Unlock();

    mIndices.reset(device->CreateIndexSet());
    mIndices->Create(sp::UsageStatic, columns * rows * 6);
    uint16_t* index16 = mIndices->Lock(sp::LockWrite);
    for (int row = 0; row < rows; ++row)
    {
        for (int column = 0; column < columns; ++column)
        {
            const int corner = row * (columns + 1) + column, below = corner + columns + 1;
            for (const int i : {corner, corner + 1, below, below, corner + 1, below + 1})
            {
                *index16++ = uint16_t(i);
            }
        }
    }
    mIndices->Unlock();
}

void PlainGround::Render(const Viz::View&)
{
    if (mVertices && sp::Device::Instance())
    {
        mSurface.Draw(*mVertices, *mIndices);
    }
}

Viz::Object* PlainGroundFactory::CreateObject(const char* name, int index, int, const Math::Matrix43f&)
{
    const World* world = World::Current();
    return world && world->GetTerrain() && std::string_view(name) == PlainGround::Name
               ? new PlainGround(index, *world->GetTerrain())
               : nullptr;
}
