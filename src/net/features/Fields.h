#pragma once

#include <cstdint>
#include <type_traits>

#include "kits/calc/ByteBuffer.h"

/// Numbers that have a type of their own, for the codecs of this folder.
namespace Net
{

/// As many bytes as the enumeration has.
template<class E> bool WriteEnum(ByteWriter& writer, E value)
{
    static_assert(sizeof(E) == 1 || sizeof(E) == 8);
    const auto number = static_cast<std::underlying_type_t<E>>(value);
    return sizeof(E) == 1 ? writer.WriteU8(uint8_t(number)) : writer.WriteU64(number);
}

template<class E> bool ReadEnum(ByteReader& reader, E& value)
{
    static_assert(sizeof(E) == 1 || sizeof(E) == 8);
    uint8_t byte = 0;
    uint64_t number = 0;
    if (!(sizeof(E) == 1 ? reader.ReadU8(byte) : reader.ReadU64(number)))
    {
        return false;
    }
    value = static_cast<E>(byte | number);
    return true;
}

}
