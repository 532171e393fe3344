#pragma once

#include <string>

// Kept out of the tests' own translation units, which so compile to the same bytes in every checkout.

/// tests/data of the checkout, without a separator at the end.
std::string TestDataFolder();

/// data/ of the checkout: the hand-written files, without a separator at the end.
std::string WrittenDataFolder();

/// The demo game's data as the target `demo_data` made it, without a separator at the end.
std::string DemoDataFolder();
