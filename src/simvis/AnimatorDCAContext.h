#pragma once

#include "physics/game/DcaContext.h"

class AnimatorVisual;

/// Where the actions of an animator visual run. Places and rays are in the world.
class AnimatorDCAContext final : public GamePhy::DcaContext
{
public:
    explicit AnimatorDCAContext(AnimatorVisual& visual);

    /// The visual behind a context, for commands. Null for a context of another kind, and for none.
    static AnimatorVisual* FindVisual(dca::Context* context);

    const Math::Matrix43f& GetTransform() const override;

    /// False while the fog of war hides it.
    bool IsValid() const override;

    /// In an action that was started at a place of the model, every marker is that place. Marker -1 is the
    /// visual itself, and only while an action runs.
    bool GetMarkerTransform(int marker, Math::Matrix43f& out) override;
    bool IntersectRay(const MathPrim::Rayf& ray, Math::Vector3f& out) override;

private:
    AnimatorVisual& mVisual;
};
