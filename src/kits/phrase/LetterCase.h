#pragma once

/// The small letter of a Latin, Greek or Cyrillic capital; anything else stays.
char16_t ToSmallLetter(char16_t letter);
