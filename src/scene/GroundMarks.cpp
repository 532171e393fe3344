#include "scene/GroundMarks.h"

#include "kits/draw/Device.h"
#include "kits/world/SimTerrain.h"
#include "viz/Manager.h"

/// The place of the marks among the things that the world view draws.
class GroundMarks::Layer final : public Viz::Object
{
public:
    Layer(int index, GroundMarks& marks) : Object(index), mMarks(marks)
    {
        SimTerrainBounds bounds{};
        marks.mTerrain.GetBounds(bounds);
        box = {{bounds.minX, bounds.minY - 1, bounds.minZ}, {bounds.maxX, bounds.maxY + 1, bounds.maxZ}};
    }

    void Init() override { Viz::Manager::Get()->GetRecord(index).renderMask = Viz::Record::InWorld; }
    bool TestPoint(const MathPrim::Spheref&) const override { return false; }
    bool IntersectRayDistance(const MathPrim::Segmentf&, float&, bool) const override { return false; }
    int GetLayer(int) const override { return 8; } // after ground and water, before the effects

    void Render(const Viz::View&) override
    {
        const std::vector<MathPrim::Vertex>& vertices = mMarks.mVertices;
        if (sp::Device* device = sp::Device::Instance(); device && !vertices.empty())
        {
            device->Draw(mMarks.mShader, sp::DrawTriangles, vertices.data(), int(vertices.size()));
        }
    }

private:
    GroundMarks& mMarks;
};

GroundMarks::GroundMarks(const SimTerrain& terrain) : mTerrain(terrain)
{
    Viz::Manager& manager = *Viz::Manager::Get();
    const int index = manager.AllocObjectSlot();
    manager.AddObject(this, index, new Layer(index, *this));
}

GroundMarks::~GroundMarks()
{
    Viz::Manager::Get()->DestroyObjectsOfFactory(this);
}

void GroundMarks::Add(const Math::Vector2f (&corners)[4], MathPrim::PackedColour colour)
{
    constexpr float lift = 0.05f;
    MathPrim::Vertex vertices[4];
    for (int i = 0; i < 4; ++i)
    {
        const auto [x, z] = corners[i];
        vertices[i] = {x, mTerrain.GetSurfaceHeight(x, z) + lift, z, colour, 0, 0};
    }
    for (const int corner : {0, 1, 2, 0, 2, 3})
    {
        mVertices.push_back(vertices[corner]);
    }
}
