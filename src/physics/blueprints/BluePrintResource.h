#pragma once

#include "kits/core/Inv.h"

namespace Phy
{
/// The resource type "PhyBluePrint". Names are whole paths. For a file that is missing or damaged, and while
/// kits/physics is not initialised, an empty blueprint stands in: it has no default rig.
Inv::ResourceTypeInfo& BluePrintTypeInfo();

/// While on, blueprints whose files change on the disk are loaded anew. Main thread.
void WatchBluePrintFiles(bool on);
}
