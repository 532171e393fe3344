#pragma once

#include <memory>

#include "dca/CommandGroup.h"

namespace Dirt::TT
{
class RenderCompositeSplats;

/// While this lives, and if there is a database of commands, "splat_attach" and "splat_orphan" put splats
/// into the compositor. Actions that still hold a splat afterwards find it gone.
class SplatCommands
{
public:
    explicit SplatCommands(RenderCompositeSplats& compositor);
    ~SplatCommands();
    SplatCommands(const SplatCommands&) = delete;
    SplatCommands& operator=(const SplatCommands&) = delete;

private:
    std::shared_ptr<RenderCompositeSplats> mCompositor; // not owned: for the weak pointers of the others
    dca::CommandGroup mCommands;
};
}
