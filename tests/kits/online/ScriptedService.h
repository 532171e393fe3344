/*
 * Gives the online tests a peer on the local machine that speaks only when told, and the helpers
 * to write its bytes. The service listens from its construction on, but a connection is accepted
 * only inside Hear, so Hear has to run before anything can be sent. Frames then go from Answer
 * through SendFrame to SendRaw, each adding its own layer in front.
 */
#pragma once

#include <gtest/gtest.h>

#include "kits/host/Sockets.h"
#include "kits/online/RendezVous.h"

using Bytes = std::vector<uint8_t>;

/// "0d 00 eb"
inline Bytes Hex(std::string_view text)
{
    Bytes bytes;
    for (size_t i = 0; i < text.size(); ++i)
    {
        if (text[i] != ' ')
        {
            // Takes two digits and steps over both, one here and one in the loop header. Spaces
            // may therefore stand only between pairs.
            bytes.push_back(uint8_t(std::stoi(std::string(text.substr(i++, 2)), nullptr, 16)));
        }
    }
    return bytes;
}

inline Bytes BytesOf(const auto&... values)
{
    OnlineKit::Message message;
    // The type of each argument decides its width, so numbers need a cast: uint32_t(1) gives four
    // bytes, uint8_t(1) gives one.
    WriteAll(message, values...);
    return {message.GetBytes().begin(), message.GetBytes().end()};
}

inline Bytes operator+(Bytes first, const Bytes& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

struct HandClock : Quazal::TimeProvider
{
    HandClock() { Quazal::SystemClock::RegisterTimeProvider(this); }
    ~HandClock() override { Quazal::SystemClock::RegisterTimeProvider(nullptr); }
    uint64_t GetTime() override { return now; }

    std::atomic<uint64_t> now = 1000;
};

/// The other end of a connection, which says only what the test tells it to.
class ScriptedService
{
public:
    ScriptedService()
    {
        int low = 0, high = 0;
        sock::Startup(low, high);
        sock::Address address;
        // Port 0 lets the system choose a free one, which GetLocal then reports. The listener must
        // not block, since Hear polls it.
        EXPECT_TRUE(sock::Bind(mListener, 0, false) && sock::Listen(mListener) &&
                    sock::SetNonBlocking(mListener) && sock::GetLocal(mListener, address));
        port = address.port;
    }

    ~ScriptedService()
    {
        HangUp();
        sock::Close(mListener);
    }

    /// The next request, with its length.
    Bytes Hear()
    {
        OnlineKit::Message frame;
        // Client and service usually share this thread, so the client has to be driven here or it
        // would never connect or send. After 20,000 tries the loop gives up and an empty frame
        // with length 0 is returned.
        for (int tries = 0; tries < 20'000 && !mReceived.Take(frame); ++tries)
        {
            OnlineKit::RunPendingWork();
            if (sock::Address from;
                mSocket == sock::kNone && (mSocket = sock::Accept(mListener, from)) != sock::kNone)
            {
                sock::SetNonBlocking(mSocket);
            }
            uint8_t bytes[4096];
            if (const int size = sock::Receive(mSocket, bytes, sizeof bytes); size > 0)
            {
                mReceived.Add({bytes, size_t(size)});
            }
            else
            {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        }
        // The reader hands out a frame without its length, so the length is put back in front.
        return BytesOf(uint32_t(frame.GetBytes().size())) +
               Bytes(frame.GetBytes().begin(), frame.GetBytes().end());
    }

    void SendRaw(const Bytes& bytes)
    {
        EXPECT_EQ(sock::Send(mSocket, bytes.data(), int(bytes.size())), int(bytes.size()));
    }
    void SendFrame(const Bytes& bytes) { SendRaw(BytesOf(uint32_t(bytes.size())) + bytes); }

    /// `results` begin with the method id.
    void Answer(const Quazal::ProtocolCallContext& call, const Bytes& results,
                OnlineKit::ResultCode code = OnlineKit::Result::Success)
    {
        SendFrame(BytesOf(uint8_t(1), call.GetCallId(), code) + results);
    }

    void HangUp()
    {
        if (mSocket != sock::kNone)
        {
            sock::Close(mSocket);
        }
    }

    /// As principal 7.
    void LogIn(Quazal::RendezVous& backEnd)
    {
        Quazal::ProtocolCallContext call;
        ASSERT_TRUE(backEnd.Login(&call, u"anna", "pw", u"127.0.0.1", port, nullptr, nullptr));
        // The request itself is not looked at, but this call accepts the connection over which the
        // answer goes.
        Hear();
        Answer(call, Hex("01800000 07000000 0000"));
        call.Wait();
        ASSERT_EQ(call.GetState(), call.CallSuccess);
    }

    uint16_t port = 0;

private:
    sock::Socket mListener = sock::Create(true), mSocket = sock::kNone;
    OnlineKit::FrameReader mReceived;
};
