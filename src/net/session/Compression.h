#pragma once

#include <span>

#include "kits/calc/ByteBuffer.h"

/// Payloads travel as zlib streams when that makes them shorter. Under the network lock.
namespace Net
{

/// False, and nothing changes, when the payload wouldn't get shorter.
bool CompressPayload(ByteVector& payload);

/// False, and nothing changes, when this isn't exactly one good stream of at most 256 KB.
bool DecompressPayload(ByteVector& payload);

}
