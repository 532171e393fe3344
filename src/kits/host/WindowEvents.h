#pragma once

#include <cstdint>
#include <vector>

#include "kits/host/Input.h"

union SDL_Event;

/// What window, input and input method tell each other.
namespace Plat
{

namespace Window
{
/// Forgets size and shutdown request.
void ResetState();
}

namespace Input
{
void TakeEvent(const SDL_Event& event);
/// Cursors and text input start anew with each window.
void OnWindowOpened();
void OnWindowClosing();
void ResetState();
/// Rows from the top, 32 pixels each.
std::vector<uint32_t> GetRows(const CursorDesc& cursor);
}

namespace Ime
{
void TakeEvent(const SDL_Event& event);
void Disable();
void Render();
void ResetState();
}

}
