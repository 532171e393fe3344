#pragma once

/// As the log and the online service know a type of match. Empty when the number is no type.
const char16_t* MatchTypeName(int type);
