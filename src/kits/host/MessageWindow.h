#pragma once

#include <atomic>
#include <optional>
#include <string_view>

namespace Plat::Window
{

/// A message in a window that is drawn here, for the desktop may have neither fonts of its own nor a program
/// that shows messages. Waits until the player has read it or `isOver` is set. True when he pressed OK, false
/// when the message was closed, nothing when it can't be shown. Events of other windows stay in the queue.
/// Main thread.
std::optional<bool> ShowMessageWindow(std::u16string_view title, std::u16string_view text,
                                      const std::atomic<bool>& isOver);

}
