#pragma once

#include "tools/service/base/Session.h"

namespace Ostra
{

/// The players in the seats of a match, in their order, from the text with which its host shows the seats in
/// the list. Empty when it isn't such a text.
Ids ReadSeats(const String& slotsText);

}
