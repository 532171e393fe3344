#pragma once
#include <string>
#include <vector>

#include "kits/script/LuaBinding.h"
#include "kits/vault/ByteStream.h"
#include "kits/world/Fwd.h"

// What the mission script system is made of; no other folder includes it.

/// A function that the simulation calls every so many frames.
struct VeskRule
{
    LuaConfig::RefFunction function;
    uint32_t period = 1;
    uint32_t nextFrame = 0;
    bool once = false;
    bool removed = false; // goes at the end of the frame
    int failures = 0;     // in a row
};

/// What scripts can do in the world.
class VeskLibrary : public LuaLibrary
{
public:
    VeskLibrary(World& world, Vesk& vesk) : mWorld(world), mVesk(vesk) {}
    bool RegisterFunctions(LuaConfig&) override;

protected:
    World& mWorld;
    Vesk& mVesk;
};

namespace VeskInternal
{
/// Replaces what would differ between peers: chance, the order of tables, addresses in texts.
void MakeDeterministic(LuaConfig&, SimManager&);

/// Everything global now belongs to the system, not to the scripts: it is never saved.
void MarkOwnGlobals(lua_State*);
}
