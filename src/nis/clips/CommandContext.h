#pragma once

#include <functional>
#include <map>
#include <string>

#include "simvis/dispatch/AnimatorDispatchListener.h"

class AnimatorDispatch;
class AnimatorVisual;

namespace raclip
{
class CmdBase;
}

namespace NIS
{
/// Makes recorded calls again, on visuals that no entity stands behind. The dispatch must outlive it.
class CommandContext
{
public:
    /// The live visual for a recorded target's number; 0 when there is none.
    using Resolver = std::function<VisualId(uint32_t number)>;

    /// Without a resolver no visual becomes a target.
    explicit CommandContext(AnimatorDispatch& dispatch, Resolver resolver = {});

    AnimatorDispatch& GetDispatch() const { return mDispatch; }

    /// Visible, moved by the interpolation, and left out of saved games. 0 when it can't be made.
    VisualId CreateVisual(const std::string& blueprint, const Math::Matrix43f& transform,
                          AnimatorUpdateContext& interpolation, float framesPerSecond) const;
    AnimatorVisual* FindAnimatorVisual(VisualId id) const; // may be null

    void ApplyCommand(const raclip::CmdBase& command, VisualId id);

    /// The live action that was last started under this index; 0 when there is none.
    int FindAction(VisualId id, int32_t actionIndex) const;
    void ForgetActions() { mActions.clear(); }

private:
    AnimatorDispatch& mDispatch;
    Resolver mResolver;
    std::map<std::pair<VisualId, int32_t>, int> mActions; // live ids only mean something to their visual
};
}
