#pragma once

namespace ra
{
class RenderModel;
}

namespace Phy
{
class BluePrint;

/// Ties each body to the bone that it names, and finds out which bones and bodies move with it. Binding again
/// replaces all of that. False when the model lacks one of the bones; the dependencies are not built then.
bool BindBluePrintToRenderModel(BluePrint& blueprint, const ra::RenderModel& model);
}
