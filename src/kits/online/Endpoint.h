#pragma once

#include <cstddef>
#include <cstdint>

/// What the program and the service both have to know.
namespace OnlineKit
{

constexpr uint16_t ServicePort = 30260; // TCP for calls, UDP for "what is my address"
constexpr uint32_t WireVersion = 1;
constexpr size_t MaxFrameSize = 4 << 20; // a longer one closes the connection

// These tell the game from other callers. They are in every copy of it and protect nothing.
constexpr char16_t AccessKey[] = u"h4lv0r";
constexpr char16_t GuestName[] = u"Guest";
constexpr char GuestPassword[] = "k3v9m1x7r5t"; // unless both ends are given another

/// Bit 31: an error. Bits 16 to 23: the facility. The rest: a number within it.
using ResultCode = uint32_t;

namespace Result
{
constexpr ResultCode Success = 0x00010001;
constexpr ResultCode NotImplemented = 0x80010002;
constexpr ResultCode Aborted = 0x80010004;
constexpr ResultCode InternalError = 0x80010005;
constexpr ResultCode AccessDenied = 0x80010006;
constexpr ResultCode InvalidArgument = 0x8001000A;
constexpr ResultCode ConnectionFailure = 0x80030001;
constexpr ResultCode NotAuthenticated = 0x80030002;
constexpr ResultCode InvalidUsername = 0x80030064;
constexpr ResultCode InvalidPassword = 0x80030065;
constexpr ResultCode ConcurrentLoginDenied = 0x80030069;
constexpr ResultCode InvalidPID = 0x8003006B;
constexpr ResultCode MaxConnectionsReached = 0x8003006C;
constexpr ResultCode InvalidGID = 0x8003006D;
constexpr ResultCode NoPublicAddress = 0x80050008;
constexpr ResultCode CallTimeout = 0x80060006;

constexpr bool IsError(ResultCode code)
{
    return code >> 31;
}
}

/// The first byte of a frame, behind its length: a protocol's id, with `RequestBit` in a request, or `Push`.
constexpr uint8_t RequestBit = 0x80, Push = 0x7F;
/// The second byte of a push.
constexpr uint8_t PushNotification = 1, PushMessage = 2, PushProbeRequest = 3;
/// An answer's results follow the id of their method with this bit.
constexpr uint32_t AnswerBit = 0x8000;

}
