#pragma once

#include "kits/script/LuaBinding.h"

/// The library "SimVis", for developers: everything that can be seen of a match.
///
///   viz_dumpobjectlist()                          how many there are of each, into log:VizObjects.csv
///   viz_toggle_objectslod()                       whether what is far away looks simpler
///   viewmultithread_enable()                      whether several processors move the objects; turned over
class LuaSimVis final : public LuaLibrary
{
public:
    bool RegisterFunctions(LuaConfig& state) override;
};
