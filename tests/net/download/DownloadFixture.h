/*
 * Provides a complete download environment in one process: a sample file, a small HTTP server on a
 * real local socket, a fake clock and a network whose only feature is downloads. RunUntil drives
 * it all in one thread, giving the server and then the NetworkManager one step per frame, so
 * neither may block. Download events come back to the fixture as a listener and are kept in its
 * fields, where Finish and the tests look for them.
 */
#pragma once

#include <gtest/gtest.h>

#include <random>

#include "tests/kits/vault/TempFolder.h"

#include "kits/fault/Format.h"
#include "kits/fault/TestLog.h"
#include "kits/host/TestHost.h"
#include "net/core/Clock.h"
#include "net/core/Listener.h"
#include "net/core/NetworkManager.h"
#include "net/download/DownloadAsync.h"
#include "net/download/DownloadInternal.h"
#include "net/download/NetAccessors.h"

/// Two whole pieces of the checksum and a short one.
struct SamplePatch
{
    // 300,000 is twice 131,072 plus 37,856.
    static constexpr int Size = 300'000;

    SamplePatch()
    {
        // The default seed gives the same bytes in each run. Another size, seed or generator would
        // make the Checksum below wrong.
        std::minstd_rand random;
        std::ranges::generate_n(std::back_inserter(bytes), Size, [&] { return char(random()); });
    }

    std::string bytes;
    static constexpr uint32_t Checksum = 0x5b851817; // worked out with another program
};

/// Answers each request with what the test has made of it, and hangs up unless told otherwise.
class ScriptedServer
{
public:
    ScriptedServer()
    {
        int low = 0, high = 0;
        sock::Startup(low, high);
        mListener = sock::Create(true);
        sock::Address own;
        // Port 0 lets the system pick a free port, which GetLocal reads back for the host text.
        // The listener does not block, so Update can look for a client in each frame.
        EXPECT_TRUE(sock::Bind(mListener, 0, false) && sock::Listen(mListener) &&
                    sock::SetNonBlocking(mListener) && sock::GetLocal(mListener, own));
        host = "127.0.0.1:" + std::to_string(own.port);
    }

    ~ScriptedServer()
    {
        sock::Close(mClient);
        sock::Close(mListener);
    }

    /// As a good server does.
    static std::string Serve(const std::string& file, const std::string& request)
    {
        // A request with "bytes=91088-" gets "bytes 91088-299999/300000" and a length of 208912. A
        // start beyond the end of the file would make substr throw.
        const size_t range = request.find("bytes=");
        const size_t start = range == request.npos ? 0 : std::stoul(request.substr(range + 6));
        const std::string status = start == 0 ? "200 OK"
                                              : Fault::Format("206 Part\r\nContent-Range: bytes %d-%d/%d",
                                                              start, file.size() - 1, file.size());
        return Fault::Format("HTTP/1.0 %s\r\nContent-Length: %d\r\n\r\n", status, file.size() - start) +
               file.substr(start);
    }

    // Does one step: accept, receive, then send a portion or hang up.
    void Update()
    {
        sock::Address from;
        if (const sock::Socket client = sock::Accept(mListener, from); client != sock::kNone)
        {
            // One client at a time: a new connection ends the old one and drops what was still to
            // be sent to it.
            sock::Close(mClient);
            sock::SetNonBlocking(mClient = client);
            mUnsent.reset();
        }
        char bytes[1024];
        // What one receive brings counts as a whole request. A request longer than 1024 bytes, or
        // one arriving in two parts, would be recorded and answered twice.
        if (const int count = sock::Receive(mClient, bytes, sizeof bytes); count > 0)
        {
            mUnsent = answer(requests.emplace_back(bytes, count));
        }
        if (mUnsent && !mUnsent->empty())
        {
            const int count = std::min<int>(bytesPerUpdate, int(mUnsent->size()));
            // Only the bytes that the socket took are removed. A failed send counts as 0, so the
            // same portion is tried again in the next frame.
            mUnsent->erase(0, std::max(sock::Send(mClient, mUnsent->data(), count), 0));
        }
        else if (mUnsent && hangsUp)
        {
            // Reached once the answer is used up, so an empty answer hangs up at once without a
            // byte.
            sock::Close(mClient);
        }
    }

    // Called when a request arrives, so a test may exchange it between downloads. It must not be
    // empty then, or the call throws.
    std::function<std::string(const std::string& request)> answer;
    // At 8192 bytes a frame the sample takes about 37 frames; smaller values let a test step in
    // halfway.
    int bytesPerUpdate = 8192;
    bool hangsUp = true;
    std::string host;
    std::vector<std::string> requests;

private:
    sock::Socket mListener = sock::kNone, mClient = sock::kNone;
    // Without a value no request has come yet; an empty string means that the whole answer has
    // been sent.
    std::optional<std::string> mUnsent;
};

/// A network that has only downloads, an empty folder "patch:", and a server with the sample patch.
class DownloadFixture : public testing::Test, private Net::DownloadListener
{
protected:
    using Result = Net::DownloadCompleteEvent::Result;

    DownloadFixture()
    {
        // The fake clock must be in place before the network clock is restarted, which is to count
        // from it.
        Plat::Time::SetClock(&clock);
        Net::RestartNetworkClock();
        ServeWell();
    }

    ~DownloadFixture() override
    {
        // Destroy comes first, while the clock, the folder and the alias that a running download
        // may use still exist.
        Net::NetworkManager::Destroy();
        Plat::Time::SetClock(nullptr);
    }

    void StartNetwork(const std::u16string& downloadProgram = {})
    {
        struct Factory : Net::CreateAccessor
        {
            Net::Feature<Net::DownloadInterface> CreateDownload() override
            {
                return std::make_unique<Net::DownloadInternal>(*Net::NetworkManager::Get());
            }
        };
        // Makes this usable as a restart in the middle of a test, since Create refuses while a
        // manager exists.
        Net::NetworkManager::Destroy();
        Net::NetworkManager::Settings settings;
        settings.downloadProgram = downloadProgram;
        Net::NetworkManager::Create(settings, std::make_unique<Factory>());
    }

    static Net::DownloadInterface& Downloads() { return *Net::NetworkManager::Get()->GetDownloadInterface(); }

    // Also brings back good answers after a test has replaced them.
    void ServeWell()
    {
        server.answer = [this](const std::string& request) {
            return ScriptedServer::Serve(patch.bytes, request);
        };
    }

    std::string GetUrl() const { return "http://" + server.host + "/p.bin"; }

    // Lets a derived fixture add its own step to each frame, after the server and before the
    // manager.
    virtual void UpdateOthers() {}

    /// Sixty frames a second.
    bool RunUntil(const auto& condition, int seconds = 120)
    {
        // The condition is checked before each frame and once more at the end. The usual 120
        // seconds are 7,200 frames of fake time, which pass without waiting.
        for (int frames = seconds * 60; frames > 0 && !condition(); --frames)
        {
            // In microseconds: sixty of these make 1,000,020, about one second.
            clock.now += 16'667;
            server.Update();
            UpdateOthers();
            Net::NetworkManager::Get()->Update();
        }
        return condition();
    }

    void Run(int seconds)
    {
        RunUntil([] { return false; }, seconds);
    }

    /// The one outcome of what has been started.
    std::optional<Result> Finish()
    {
        RunUntil([&] { return !outcomes.empty(); });
        // Runs on for four seconds, so that a second outcome of the same download would be
        // noticed.
        Run(4);
        // Empties the list for the next download. Without any outcome the result has no value and
        // equals none of the Results.
        const auto all = std::exchange(outcomes, {});
        EXPECT_LE(all.size(), 1u);
        return all.empty() ? std::nullopt : std::optional(all.front().result);
    }

    Fault::TestLog log;
    Plat::FakeClock clock;
    TempFolder folder;
    // Needs the path of the folder, so it has to be declared after it.
    TempAlias alias{"patch", "test", folder.path + "/patch"};
    const SamplePatch patch;
    ScriptedServer server;

    std::vector<Net::DownloadCompleteEvent> outcomes;
    std::vector<Net::DownloadVariablesEvent> variables;
    int64_t received = 0;
    std::vector<int64_t> checked;

private:
    void OnDownloadEvent(const Net::DownloadEvent& event) override
    {
        if (const auto* end = event.As<Net::DownloadCompleteEvent>())
        {
            outcomes.push_back(*end);
        }
        else if (const auto* progress = event.As<Net::DownloadProgressEvent>())
        {
            received = progress->info.done;
        }
        else if (const auto* check = event.As<Net::DownloadChecksumProgressEvent>())
        {
            checked.push_back(check->info.done);
        }
        else
        {
            // What is left is taken for a variables event without a check, so a further type of
            // download event needs a branch of its own above.
            variables.push_back(*event.As<Net::DownloadVariablesEvent>());
        }
    }
};
