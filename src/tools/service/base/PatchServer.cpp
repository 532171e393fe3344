#include "tools/service/base/PatchServer.h"

#include <fcntl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <cstring>
#include <vector>

#include "kits/fault/Format.h"
#include "tools/service/base/Addresses.h"

namespace Ostra
{

namespace
{
constexpr size_t MaxRequestSize = 8192;
constexpr int64_t TransferPatienceMs = 30'000;

/// Empty unless the request asks for a plain name, which can't leave the folder.
std::string FindFileName(std::string_view request)
{
    constexpr std::string_view method = "GET ", scheme = "http://", folder = "/patches/";
    if (!request.starts_with(method))
    {
        return {};
    }
    std::string_view path = request.substr(method.size(), request.find(' ', method.size()) - method.size());
    if (path.starts_with(scheme)) // the game asks with the whole address
    {
        path.remove_prefix(std::min(path.find('/', scheme.size()), path.size()));
    }
    if (!path.starts_with(folder))
    {
        return {};
    }
    const std::string_view name = path.substr(folder.size());
    const bool isPlain = std::ranges::all_of(
        name, [](unsigned char c) { return std::isalnum(c) || c == '.' || c == '_' || c == '-'; });
    return std::string(isPlain && !name.starts_with('.') ? name : "");
}
}

PatchServer::PatchServer(Poller& poller, std::filesystem::path folder, const std::string& address,
                         uint16_t port)
    : mPoller(poller), mFolder(std::move(folder)), mPort(port), mListener(OpenPort(address, mPort, true))
{
    mPoller.Add(mListener.Get(), [this] { Accept(); });
}

void PatchServer::Accept()
{
    for (int i = 0; i < MaxAcceptsPerTurn; ++i)
    {
        Descriptor socket = AcceptFrom(mListener);
        if (!socket)
        {
            if (errno == EMFILE || errno == ENFILE)
            {
                mPoller.Want(mListener.Get(), false, false);
            }
            return;
        }
        Admit(std::move(socket));
    }
}

void PatchServer::Admit(Descriptor socket)
{
    const uint32_t ip = GetPeerIp(socket);
    if (mTransfers.size() >= MaxTransfers)
    {
        const Transfer* surplus = FindOneTooMany(mTransfers, ip);
        if (!surplus)
        {
            return;
        }
        Close(surplus->socket.Get());
    }
    Transfer& transfer = mTransfers[socket.Get()];
    transfer.socket = std::move(socket);
    transfer.ip = ip;
    transfer.deadline = Now() + TransferPatienceMs;
    mPoller.Add(transfer.socket.Get(), [this, &transfer] {
        if (!(transfer.isAnswering ? Answer(transfer) : Listen(transfer)))
        {
            Close(transfer.socket.Get());
        }
    });
}

bool PatchServer::Listen(Transfer& transfer)
{
    char bytes[1024];
    const ssize_t size = recv(transfer.socket.Get(), bytes, sizeof bytes, 0);
    if (size <= 0)
    {
        return size < 0 && errno == EAGAIN;
    }
    transfer.request.append(bytes, size);
    std::erase(transfer.request, '\r'); // the game ends its lines with a line feed alone
    if (transfer.request.find("\n\n") == std::string::npos)
    {
        return transfer.request.size() < MaxRequestSize;
    }

    const std::string status = Prepare(transfer);
    transfer.head = Fault::Format("HTTP/1.0 %s\r\nContent-Length: %lld\r\n\r\n", status,
                                  transfer.end - transfer.position);
    transfer.isAnswering = true;
    mPoller.Want(transfer.socket.Get(), false, true);
    return true;
}

std::string PatchServer::Prepare(Transfer& transfer) const
{
    const std::string name = FindFileName(transfer.request);
    struct stat facts = {};
    transfer.file = Descriptor(
        name.empty() ? -1 : open((mFolder / name).c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC | O_NOFOLLOW));
    if (!transfer.file || fstat(transfer.file.Get(), &facts) != 0 || !S_ISREG(facts.st_mode))
    {
        return "404 Not Found";
    }

    constexpr std::string_view rangeLine = "\nrange: bytes=";
    const char* range = strcasestr(transfer.request.c_str(), rangeLine.data());
    if (!range)
    {
        transfer.end = facts.st_size;
        return "200 OK";
    }
    const char* const end = transfer.request.data() + transfer.request.size();
    int64_t first = -1, last = facts.st_size;
    if (const char* dash = std::from_chars(range + rangeLine.size(), end, first).ptr; *dash == '-')
    {
        std::from_chars(dash + 1, end, last);
    }
    last = std::min<int64_t>(last, facts.st_size - 1);
    if (first < 0 || first > last)
    {
        return "416 Range Not Satisfiable";
    }
    transfer.position = first;
    transfer.end = last + 1;
    return Fault::Format("206 Partial Content\r\nContent-Range: bytes %lld-%lld/%lld", first, last,
                         facts.st_size);
}

bool PatchServer::Answer(Transfer& transfer)
{
    char bytes[65536];
    const bool isHead = !transfer.head.empty();
    const ssize_t size =
        isHead ? ssize_t(transfer.head.copy(bytes, sizeof bytes))
               : pread(transfer.file.Get(), bytes,
                       std::min<int64_t>(sizeof bytes, transfer.end - transfer.position), transfer.position);
    if (size <= 0)
    {
        return false;
    }
    const ssize_t sent = send(transfer.socket.Get(), bytes, size, MSG_NOSIGNAL);
    if (sent < 0)
    {
        return errno == EAGAIN;
    }
    if (isHead)
    {
        transfer.head.erase(0, sent);
    }
    else
    {
        transfer.position += sent;
    }
    transfer.deadline = Now() + TransferPatienceMs;
    return !transfer.head.empty() || transfer.position < transfer.end;
}

void PatchServer::Close(int socket)
{
    mPoller.Remove(socket);
    mTransfers.erase(socket);
}

void PatchServer::Sweep()
{
    mPoller.Want(mListener.Get(), true, false);
    for (auto next = mTransfers.begin(); next != mTransfers.end();)
    {
        if (const auto& [socket, transfer] = *next++; Now() > transfer.deadline)
        {
            Close(socket);
        }
    }
}

}
