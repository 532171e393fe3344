/*
 * Translates between values on the Lua stack and the types that the program's script functions
 * take and return. Pop reads a value without removing it: false means the wrong type, while true
 * with a null object means nil or a handle to something that can't be found. Players, entities and
 * squads travel as handles with their IDs, groups and markers as handles with their index in the
 * Vesk's managers. Both are looked up anew at each Pop, so scripts never hold a pointer. Medals,
 * texts and positions travel as plain strings, numbers and tables.
 */
#include "kits/world/vesk/LuaTraits.h"

#include <cmath>
#include <map>

#include <lua.hpp>

#include "kits/calc/ViewRange.h"
#include "kits/fault/Utf.h"
#include "kits/phrase/LateText.h"
#include "kits/script/LuaSandbox.h"
#include "kits/world/World.h"
#include "kits/world/vesk/LuaHandles.h"
#include "kits/world/vesk/Vesk.h"

namespace
{
Vesk* GetVesk()
{
    return World::Current() ? World::Current()->GetSimManager().GetVesk() : nullptr;
}

/// False when the value is neither nil nor a handle of that kind. number: 0 for nil.
bool PopHandle(lua_State* L, int index, LuaHandle::Kind kind, uint32_t& number)
{
    // Nil is fine and gives 0, but an argument that is missing altogether isn't nil to Lua and is
    // refused.
    number = 0;
    if (lua_isnil(L, index))
    {
        return true;
    }
    // Anything but light userdata becomes a null pointer, whose kind is 0. Kinds start at 1, so
    // the comparison below refuses it too. An entity with ID 7 is 0x200000007: kind 2, number 7.
    const void* handle = lua_islightuserdata(L, index) ? lua_touserdata(L, index) : nullptr;
    if (LuaHandle::GetKind(handle) != kind)
    {
        return false;
    }
    number = LuaHandle::GetNumber(handle);
    return true;
}

/// number 0: nil.
void PushHandle(lua_State* L, LuaHandle::Kind kind, uint32_t number)
{
    if (number)
    {
        lua_pushlightuserdata(L, LuaHandle::Make(kind, number));
    }
    else
    {
        lua_pushnil(L);
    }
}

// Groups and markers count from 1 in their handles.
template<class Manager, class T>
bool PopIndexed(lua_State* L, int index, LuaHandle::Kind kind, const Manager* manager, T& out)
{
    uint32_t number;
    if (!PopHandle(L, index, kind, number))
    {
        return false;
    }
    // Number 3 stands for index 2. Nil's 0 has to be caught first, as subtracting 1 would wrap
    // around to the largest index.
    out = manager && number ? manager->GetAt(number - 1) : nullptr;
    return true;
}

template<class Manager, class T>
void PushIndexed(lua_State* L, LuaHandle::Kind kind, const Manager* manager, const T* object)
{
    // Index 0 becomes number 1, because PushHandle turns 0 into nil and the first object would be
    // lost.
    PushHandle(L, kind, manager && object ? manager->GetIndex(object) + 1 : 0);
}
}

// Nil is looked up as ID 0. Without a world the result is null, but the type still counts as
// right.
template<> bool WorldParmTraits<Player*>::Pop(Player*& out, lua_State* L, int index)
{
    uint32_t id;
    if (!PopHandle(L, index, LuaHandle::PlayerHandle, id))
    {
        return false;
    }
    out = World::Current() ? World::Current()->GetPlayerManager().GetPlayerFromID(id) : nullptr;
    return true;
}
template<> const char* WorldParmTraits<Player*>::GetTypeName()
{
    return "Player";
}
template<> void WorldParmTraits<Player*>::Push(Player* const& player, lua_State* L)
{
    PushHandle(L, LuaHandle::PlayerHandle, player ? player->GetID() : 0);
}

// Unlike the entity groups, this doesn't ask whether the entity is alive: a script gets it for as
// long as the world finds it.
template<> bool WorldParmTraits<Entity*>::Pop(Entity*& out, lua_State* L, int index)
{
    uint32_t id;
    if (!PopHandle(L, index, LuaHandle::EntityHandle, id))
    {
        return false;
    }
    out = World::Current() ? World::Current()->FindEntity(id) : nullptr;
    return true;
}
template<> const char* WorldParmTraits<Entity*>::GetTypeName()
{
    return "Entity";
}
template<> void WorldParmTraits<Entity*>::Push(Entity* const& entity, lua_State* L)
{
    PushHandle(L, LuaHandle::EntityHandle, entity ? entity->GetID() : 0);
}

template<> bool WorldParmTraits<Squad*>::Pop(Squad*& out, lua_State* L, int index)
{
    uint32_t id;
    if (!PopHandle(L, index, LuaHandle::SquadHandle, id))
    {
        return false;
    }
    out = World::Current() ? World::Current()->FindSquad(id) : nullptr;
    return true;
}
template<> const char* WorldParmTraits<Squad*>::GetTypeName()
{
    return "Squad";
}
template<> void WorldParmTraits<Squad*>::Push(Squad* const& squad, lua_State* L)
{
    PushHandle(L, LuaHandle::SquadHandle, squad ? squad->GetID() : 0);
}

// Without a world or a Vesk the manager is null, and a handle of the right kind gives a null
// group.
template<> bool WorldParmTraits<EGroup*>::Pop(EGroup*& out, lua_State* L, int index)
{
    return PopIndexed(L, index, LuaHandle::EGroupHandle, GetVesk() ? GetVesk()->GetEGroupManager() : nullptr,
                      out);
}
template<> const char* WorldParmTraits<EGroup*>::GetTypeName()
{
    return "EGroup";
}
template<> void WorldParmTraits<EGroup*>::Push(EGroup* const& group, lua_State* L)
{
    PushIndexed(L, LuaHandle::EGroupHandle, GetVesk() ? GetVesk()->GetEGroupManager() : nullptr, group);
}

template<> bool WorldParmTraits<SGroup*>::Pop(SGroup*& out, lua_State* L, int index)
{
    return PopIndexed(L, index, LuaHandle::SGroupHandle, GetVesk() ? GetVesk()->GetSGroupManager() : nullptr,
                      out);
}
template<> const char* WorldParmTraits<SGroup*>::GetTypeName()
{
    return "SGroup";
}
template<> void WorldParmTraits<SGroup*>::Push(SGroup* const& group, lua_State* L)
{
    PushIndexed(L, LuaHandle::SGroupHandle, GetVesk() ? GetVesk()->GetSGroupManager() : nullptr, group);
}

template<> bool WorldParmTraits<const MarkerObj*>::Pop(const MarkerObj*& out, lua_State* L, int index)
{
    return PopIndexed(L, index, LuaHandle::MarkerHandle, GetVesk() ? GetVesk()->GetMarkerManager() : nullptr,
                      out);
}
template<> const char* WorldParmTraits<const MarkerObj*>::GetTypeName()
{
    return "Marker";
}
template<> void WorldParmTraits<const MarkerObj*>::Push(const MarkerObj* const& marker, lua_State* L)
{
    PushIndexed(L, LuaHandle::MarkerHandle, GetVesk() ? GetVesk()->GetMarkerManager() : nullptr, marker);
}

template<> bool WorldParmTraits<VeskMedalPBG>::Pop(VeskMedalPBG& out, lua_State* L, int index)
{
    // lua_isstring would let numbers pass as well. Nil is refused here, unlike with handles.
    if (lua_type(L, index) != LUA_TSTRING)
    {
        return false;
    }
    PropertyBagGroup* group = PropertyBagGroupManager::Instance()->GetGroup(lua_tostring(L, index));
    // An unknown name, or one that belongs to a group of another kind, isn't a wrong type: the
    // medal is just null.
    out.group = group && group->GetKind() == MedalGroupKind ? group : nullptr;
    return true;
}
template<> const char* WorldParmTraits<VeskMedalPBG>::GetTypeName()
{
    return "Medal";
}
template<> void WorldParmTraits<VeskMedalPBG>::Push(const VeskMedalPBG& medal, lua_State* L)
{
    // lua_pushstring pushes nil for a null pointer, so no medal becomes nil.
    lua_pushstring(L, medal.group ? medal.group->GetName() : nullptr);
}

// Takes a squad, a squad group or a table of squads. Nil already passes as a squad and gives an
// empty list. index must count from the bottom of the stack, because the loop over the table
// pushes keys and values on top.
template<> bool WorldParmTraits<VeskSquads>::Pop(VeskSquads& out, lua_State* L, int index)
{
    out.squads.clear();
    Squad* squad = nullptr;
    SGroup* group = nullptr;
    if (WorldParmTraits<Squad*>::Pop(squad, L, index))
    {
        if (squad)
        {
            out.squads.push_back(squad);
        }
        return true;
    }
    if (WorldParmTraits<SGroup*>::Pop(group, L, index))
    {
        if (group)
        {
            out.squads = group->GetSquads();
        }
        return true;
    }
    if (!lua_istable(L, index))
    {
        return false;
    }
    const double last = double(lua_objlen(L, index)); // a place before a hole: no number of entries
    std::map<Squad*, double> places;                  // a list may name one squad a million times
    const LuaStackGuard guard(L);
    // Walks the entries that exist rather than counting up to last, so a table with huge holes
    // costs no more than its entries. They come in no particular order, which is why each squad's
    // place is remembered.
    for (lua_pushnil(L); luax_next(L, index); lua_pop(L, 1))
    {
        // A text such as "1" would convert to a number, so the type is asked first. Keys that are
        // no whole number from 1 to last are skipped, and their values aren't even looked at.
        const double place = lua_type(L, -2) == LUA_TNUMBER ? lua_tonumber(L, -2) : 0;
        if (place < 1 || place > last || place != std::floor(place))
        {
            continue;
        }
        // One wrong value spoils the whole list, and a squad group inside a table is such a value.
        // out is still empty then. Nil can't occur here, and squads that are gone are passed over.
        if (!WorldParmTraits<Squad*>::Pop(squad, L, -1))
        {
            return false;
        }
        if (squad)
        {
            // emplace leaves a known squad's entry alone and returns it, so the smallest place
            // wins. The list {B, A, B} gives B place 1 and A place 2, in whatever order the
            // entries come.
            double& first = places.emplace(squad, place).first->second;
            first = std::min(first, place);
        }
    }
    for (const auto& [known, place] : places)
    {
        out.squads.push_back(known);
    }
    // The map is ordered by address, which can differ from one run to the next. Sorting by place
    // restores the script's order, and as no two squads share a place, the result is always the
    // same.
    std::ranges::sort(out.squads, {}, [&](Squad* known) { return places[known]; });
    return true;
}
template<> const char* WorldParmTraits<VeskSquads>::GetTypeName()
{
    return "Squad or SGroup";
}
template<> void WorldParmTraits<VeskSquads>::Push(const VeskSquads& list, lua_State* L)
{
    lua_createtable(L, int(list.squads.size()), 0);
    int index = 0;
    for (Squad* squad : list.squads)
    {
        WorldParmTraits<Squad*>::Push(squad, L);
        lua_rawseti(L, -2, ++index);
    }
}

template<> bool WorldParmTraits<VeskLateText>::Pop(VeskLateText& out, lua_State* L, int index)
{
    if (lua_type(L, index) == LUA_TNUMBER)
    {
        const double number = lua_tonumber(L, index);
        // Written as a negation so that NaN fails too. Converting a number outside this range to
        // int would be undefined; within it, fractions are cut off, so 2.9 becomes 2.
        if (!(number >= -2147483648.0 && number <= 2147483647.0))
        {
            return false;
        }
        out.text = LateText::Make(int(number));
        return true;
    }
    if (lua_type(L, index) != LUA_TSTRING)
    {
        return false;
    }
    size_t length = 0;
    const char* text = lua_tolstring(L, index, &length);
    // The length comes from Lua because its strings may contain zero bytes. A text of digits stays
    // a text and isn't taken for a number.
    out.text = LateText::Make(Fault::ToWide(std::string_view(text, length)));
    return true;
}
template<> const char* WorldParmTraits<VeskLateText>::GetTypeName()
{
    return "LocString";
}

template<> bool WorldParmTraits<LocString>::Pop(LocString& out, lua_State* L, int index)
{
    VeskLateText late;
    if (!WorldParmTraits<VeskLateText>::Pop(late, L, index))
    {
        return false;
    }
    // The same values are accepted as for VeskLateText, but the text is read at once instead of
    // being left for later.
    LateText::Read(late.text, out);
    return true;
}
template<> const char* WorldParmTraits<LocString>::GetTypeName()
{
    return "LocString";
}
template<> void WorldParmTraits<LocString>::Push(const LocString& text, lua_State* L)
{
    const std::string narrow = Fault::ToNarrow(text.str());
    lua_pushlstring(L, narrow.data(), narrow.size());
}
template<> void WorldParmTraits<VeskLateText>::Push(const VeskLateText& late, lua_State* L)
{
    WorldParmTraits<LocString>::Push(late.text, L);
}

template<> bool WorldParmTraits<Math::Vector3f>::Pop(Math::Vector3f& out, lua_State* L, int index)
{
    if (!lua_istable(L, index))
    {
        return false;
    }
    float* const values[3] = {&out.x, &out.y, &out.z};
    for (int i = 0; i < 3; ++i)
    {
        // Read raw, so no metamethod of the script's table can run in between.
        lua_rawgeti(L, index, i + 1);
        const bool isNumber = lua_type(L, -1) == LUA_TNUMBER;
        *values[i] = isNumber ? float(lua_tonumber(L, -1)) : 0;
        lua_pop(L, 1);
        // Tested after the conversion to float, which turns a number like 1e300 into infinity. On
        // failure, out may already be partly overwritten.
        if (!isNumber || !std::isfinite(*values[i]))
        {
            return false;
        }
    }
    out = ViewRange::Hold(out);
    return true;
}
template<> const char* WorldParmTraits<Math::Vector3f>::GetTypeName()
{
    return "Position";
}
template<> void WorldParmTraits<Math::Vector3f>::Push(const Math::Vector3f& position, lua_State* L)
{
    lua_createtable(L, 3, 0);
    const float values[3] = {position.x, position.y, position.z};
    for (int i = 0; i < 3; ++i)
    {
        // Every float fits into a double exactly, so nothing is lost on the way to the script.
        lua_pushnumber(L, double(values[i]));
        lua_rawseti(L, -2, i + 1);
    }
}
