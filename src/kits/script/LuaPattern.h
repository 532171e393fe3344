#pragma once

struct lua_State;

/// Replaces `find`, `match`, `gmatch` and `gsub` in the table on top of the stack by our own, which answer as
/// Lua's do. Backtracking makes some patterns run for years, and Lua's own functions can't be interrupted:
/// ours spend steps while they match.
void LuaCountPatterns(lua_State* L);
