#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "kits/calc/Types.h"
#include "kits/draw/Shader.h"
#include "kits/world/Fwd.h"
#include "viz/Observer.h"

namespace sp
{
class Texture;
}

namespace Viz
{
class View;
}

/// Darkens the ground under and close around objects, where they keep away the light of the sky. Whose record
/// has the flag "occludes" takes part.
class LocalAOManager : public Viz::Observer
{
public:
    static bool Initialize(); // always true
    static void Destroy();
    static LocalAOManager* Get(); // null on devices for which it is too much

    ~LocalAOManager() override;

    /// Nothing happens to objects that don't take part.
    void SetObjectVisible(Viz::Object* object, bool isVisible);

    /// What is in sight of the view. The scene draws it over the ground.
    void Draw(const Viz::View& view, const SimTerrain& ground);

    /// Traces what there is.
    void Dump() const;

    // For developers: the next Draw paints the mask anew, or lays all shades onto the ground anew.
    bool refresh[2] = {};

private:
    /// The shade of an object, as it lies on the ground.
    struct Shade
    {
        bool isVisible = true;
        bool isCurrent = false;
        MathPrim::OBBf shape{};
        std::vector<MathPrim::Vertex> triangles;
    };

    LocalAOManager();
    void OnObjectAdded(Viz::Object& object) override;
    void OnObjectRemoved(Viz::Object& object) override;
    void Update(float) override {}

    void PaintMask();
    static void LayOnGround(Shade& shade, const SimTerrain& ground);

    std::unordered_map<const Viz::Object*, Shade> mShades;
    std::vector<MathPrim::Vertex> mVertices; // of a frame; kept for its memory
    std::unique_ptr<sp::Texture> mMask;
    uint32_t mFrame = 0;
    sp::SimpleShader mShader;
};
