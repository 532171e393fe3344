#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "fx/render/FXLensFlareComponent.h"
#include "kits/host/Thread.h"

class FXRender;

namespace MathPrim
{
class Camera;
}

namespace sp
{
class OcclusionQuery;
}

/// Draws lens flares over the finished world. Main thread, but for ReleaseLater.
class FXLensFlareRenderer
{
public:
    using Components = std::array<FXPtr<FXLensFlareComponent>, 8>;

    struct Request
    {
        Components components;
        float leastOffset, mostOffset; // of the components
        Math::Vector2f position;       // of the light: -1 to 1, y up
        float firstFade, secondFade;   // at the least and at the most offset
        float scale;
        MathPrim::PackedColour colour;
    };

    static void Create();
    static void Destroy();
    static FXLensFlareRenderer* Instance() { return sInstance; } // may be null

    void Queue(const Request& request) { mQueue.push_back(request); }
    void Render(const MathPrim::Camera& camera);

    /// It is deleted on the thread that draws.
    void ReleaseLater(std::unique_ptr<sp::OcclusionQuery> query);

    /// The triangles of a rough ball of radius 1, to ask how much of a light is seen.
    std::span<const MathPrim::Vertex> GetSphere() const { return mSphere; }

private:
    FXLensFlareRenderer();
    ~FXLensFlareRenderer();

    static void DrawSpot(FXRender& renderer, const Request& flare, const FXLensFlareComponent& spot,
                         const MathPrim::Camera& camera);

    static inline FXLensFlareRenderer* sInstance = nullptr;

    std::vector<Request> mQueue;
    std::vector<MathPrim::Vertex> mSphere;
    Plat::InterlockedList<std::unique_ptr<sp::OcclusionQuery>> mReleased;
};
