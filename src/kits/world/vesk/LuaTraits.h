#pragma once
#include <vector>

#include "kits/phrase/Localizer.h"
#include "kits/script/LuaBinding.h"
#include "kits/world/vesk/Groups.h"

// How things of the world look to scripts: a position is {x, y, z}, a text is its number or a string, maybe a
// late one, a medal is the name of its group, and players, entities, squads, groups and markers are handles.
// A handle whose object is gone, and nil, arrive as null.

struct VeskMedalPBG
{
    PropertyBagGroup* group;
};

/// Orders take a squad, a squad group or a list of squads.
struct VeskSquads
{
    std::vector<Squad*> squads;
};

/// A text that isn't in the player's language yet. Functions that show a text take a LocString, which is.
struct VeskLateText
{
    LocString text;
};

/// Defined for exactly the types below.
template<class T> struct WorldParmTraits
{
    static bool Pop(T&, lua_State*, int index);
    static const char* GetTypeName();
    static void Push(const T&, lua_State*);
};

namespace LuaBinding
{
template<> struct ParmTraits<Player*> : WorldParmTraits<Player*>
{};
template<> struct ParmTraits<Entity*> : WorldParmTraits<Entity*>
{};
template<> struct ParmTraits<Squad*> : WorldParmTraits<Squad*>
{};
template<> struct ParmTraits<EGroup*> : WorldParmTraits<EGroup*>
{};
template<> struct ParmTraits<SGroup*> : WorldParmTraits<SGroup*>
{};
template<> struct ParmTraits<const MarkerObj*> : WorldParmTraits<const MarkerObj*>
{};
template<> struct ParmTraits<VeskMedalPBG> : WorldParmTraits<VeskMedalPBG>
{};
template<> struct ParmTraits<VeskSquads> : WorldParmTraits<VeskSquads>
{};
template<> struct ParmTraits<LocString> : WorldParmTraits<LocString>
{};
template<> struct ParmTraits<VeskLateText> : WorldParmTraits<VeskLateText>
{};
template<> struct ParmTraits<Math::Vector3f> : WorldParmTraits<Math::Vector3f>
{};
}
