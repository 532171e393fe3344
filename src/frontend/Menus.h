#pragma once

#include <memory>

class FrontEndFactory;

/// The menus with the forms of all their screens.
std::unique_ptr<FrontEndFactory> CreateMenusFactory();
