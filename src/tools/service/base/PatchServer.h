#pragma once

#include <filesystem>

#include "tools/service/base/Poller.h"

namespace Ostra
{

/// Hands out the files of one folder by HTTP/1.0, whole or from a position on: "GET /patches/NAME".
class PatchServer
{
public:
    static constexpr size_t MaxTransfers = 256;

    PatchServer(Poller& poller, std::filesystem::path folder, const std::string& address, uint16_t port);

    uint16_t GetPort() const { return mPort; }

    /// Closes the connections on which nothing has moved for a while.
    void Sweep();

private:
    struct Transfer
    {
        Descriptor socket, file;
        uint32_t ip = 0;
        std::string request, head;
        bool isAnswering = false;
        int64_t position = 0, end = 0; // in the file
        int64_t deadline = 0;
    };

    void Accept();
    void Admit(Descriptor socket);
    /// Both answer false when the connection is done with.
    bool Listen(Transfer& transfer);
    bool Answer(Transfer& transfer);
    /// Opens the file and answers the status with the lines that go with it.
    std::string Prepare(Transfer& transfer) const;
    void Close(int socket);

    Poller& mPoller;
    const std::filesystem::path mFolder;
    uint16_t mPort;
    Descriptor mListener;
    std::unordered_map<int, Transfer> mTransfers; // by socket
};

}
