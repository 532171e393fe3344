#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "kits/fault/Format.h"

/// How ids of users, stations and matches stand in the log: upper half, lower half.
namespace Net
{

template<class Id> std::string FormatID(Id id)
{
    const auto number = uint64_t(id);
    return Fault::Format("[%08x:%08x]", uint32_t(number >> 32), uint32_t(number));
}

template<class Id> std::string FormatDecimalID(Id id)
{
    const auto number = uint64_t(id);
    return Fault::Format("[%u:%u]", uint32_t(number >> 32), uint32_t(number));
}

template<class Id> std::string FormatIDAndName(Id id, std::u16string_view name)
{
    constexpr size_t MaxName = 1000; // names come from strangers
    const auto number = uint64_t(id);
    return Fault::Format("[%08x:%08x %s]", uint32_t(number >> 32), uint32_t(number), name.substr(0, MaxName));
}

}
