#pragma once
#include <string_view>
#include <vector>

#include <lua.hpp>

/// A key of a script's table. Sorted, they come in an order that every peer agrees on: numbers, texts, truth
/// values, handles. Tables and functions have none but that of their addresses.
struct VeskKey
{
    enum Rank : int
    {
        Number,
        Text,
        Boolean,
        Handle,
        None // behind all others
    };

    Rank rank;
    double number = 0;
    std::string_view text = {}; // belongs to Lua

    static bool HasOrder(lua_State*, int index);
    static VeskKey Read(lua_State*, int index); // throws for a key without order
    void Push(lua_State*) const;
    bool operator<(const VeskKey& other) const;
};

enum class KeysWithoutOrder
{
    Refused,
    LeftOut
};

/// Replaces the list by all keys in their order. Throws as luax_next does.
void ReadKeys(lua_State*, int table, std::vector<VeskKey>& keys, KeysWithoutOrder);
