#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "kits/calc/ByteBuffer.h"

/// Text forms that the online features share.
namespace Net
{

std::string Base64Encode(std::span<const uint8_t> bytes);

/// Passes over characters that don't belong there. False, and nothing changes, when the last group of four is
/// incomplete or more than `maxSize` bytes come out.
bool Base64Decode(std::string_view text, ByteVector& bytes, size_t maxSize);

/// How the online service knows a password: the MD5 digest of its UTF-8 form, each byte as a signed decimal
/// number.
std::string HashPasswordMD5(std::u16string_view password);

/// Something, an at sign, something, and a full stop that isn't the end.
bool IsValidEmailAddress(std::u16string_view text);

// Names of accounts and profiles have ASCII letters and digits only.
bool HasNonAlphanumeric(std::u16string_view text);
void StripToAlphanumeric(std::u16string& text);

}
