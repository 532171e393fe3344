#pragma once

#include "kits/fault/Assert.h"

namespace Net
{

/// A feature as the class of ours that stands behind it. It must exist: call this from nothing that runs
/// before the feature is made or after it is gone.
template<class Internal, class Interface> Internal& GetImplementation(Interface* feature)
{
    Assert(dynamic_cast<Internal*>(feature));
    return static_cast<Internal&>(*feature);
}

}
