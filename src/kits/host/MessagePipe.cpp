// Message pipes are Unix sockets in a folder that only the user can enter.

#include "kits/host/Process.h"

#include "kits/fault/Utf.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <utility>

#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

namespace Plat
{

namespace
{
constexpr size_t kMaxMessage = 8192; // bytes

/// Where the pipe of that name lies; empty when the folder isn't safe or the name isn't one.
std::string GetPath(const char16_t* name)
{
    const std::string full = Fault::ToNarrow(name);
    const std::string last = full.substr(full.find_last_of("/\\") + 1);
    if (last.empty() || last == "." || last == "..")
    {
        return {};
    }

    const char* runtime = std::getenv("XDG_RUNTIME_DIR");
    const std::string folder =
        runtime && *runtime ? std::string(runtime) + "/halvorn" : "/tmp/halvorn-" + std::to_string(getuid());
    mkdir(folder.c_str(), 0700);
    struct stat info
    {};
    const bool isOurs = lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) &&
                        info.st_uid == getuid() && (info.st_mode & 0777) == 0700;
    return isOurs ? folder + "/" + last : std::string();
}

bool ToAddress(const std::string& path, sockaddr_un& address)
{
    address = {};
    address.sun_family = AF_UNIX;
    if (path.empty() || path.size() >= sizeof address.sun_path)
    {
        return false;
    }
    std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
    return true;
}

/// A connected socket or -1.
int ConnectTo(const std::string& path)
{
    sockaddr_un address;
    if (!ToAddress(path, address))
    {
        return -1;
    }
    const int made = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (made >= 0 && connect(made, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
    {
        return made;
    }
    if (made >= 0)
    {
        close(made);
    }
    return -1;
}
}

MessagePipe::MessagePipe() = default;

MessagePipe::~MessagePipe()
{
    Close();
}

MessagePipe::MessagePipe(MessagePipe&& other) noexcept : mSocket(std::exchange(other.mSocket, -1)) {}

MessagePipe& MessagePipe::operator=(MessagePipe&& other) noexcept
{
    std::swap(mSocket, other.mSocket);
    return *this;
}

bool MessagePipe::Connect(const char16_t* name)
{
    Close();
    mSocket = ConnectTo(GetPath(name));
    return IsOpen();
}

bool MessagePipe::Send(const std::u16string& text)
{
    const size_t size = (text.size() + 1) * sizeof(char16_t);
    return IsOpen() && send(mSocket, text.c_str(), size, MSG_NOSIGNAL) == static_cast<ssize_t>(size);
}

int MessagePipe::Receive(std::u16string& text)
{
    if (!IsOpen())
    {
        return Broken;
    }
    char16_t message[kMaxMessage / sizeof(char16_t)];
    const ssize_t size = recv(mSocket, message, sizeof message, 0);
    if (size < 0 && (errno == EAGAIN || errno == EINTR))
    {
        return Nothing;
    }
    if (size <= 0)
    {
        Close();
        return Broken;
    }
    text.assign(message, size_t(size) / sizeof(char16_t));
    if (!text.empty() && text.back() == 0)
    {
        text.pop_back();
    }
    return Got;
}

bool MessagePipe::IsOpen() const
{
    return mSocket >= 0;
}

void MessagePipe::Close()
{
    if (IsOpen())
    {
        close(std::exchange(mSocket, -1));
    }
}

MessagePipeServer::MessagePipeServer() = default;

MessagePipeServer::~MessagePipeServer()
{
    if (mSocket < 0)
    {
        return;
    }
    unlink(mPath.c_str());
    close(mSocket);
}

bool MessagePipeServer::Listen(const char16_t* name)
{
    const std::string path = GetPath(name);
    sockaddr_un address;
    if (mSocket >= 0 || !ToAddress(path, address))
    {
        return false;
    }

    // The file of a server that crashed is still there, but doesn't answer.
    if (const int other = ConnectTo(path); other >= 0)
    {
        close(other);
        return false;
    }
    unlink(path.c_str());

    const int made = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (made < 0 || bind(made, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0 ||
        listen(made, 8) != 0)
    {
        if (made >= 0)
        {
            close(made);
        }
        return false;
    }
    mSocket = made;
    mPath = path;
    return true;
}

bool MessagePipeServer::Accept(MessagePipe& out)
{
    const int accepted = mSocket < 0 ? -1 : accept4(mSocket, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
    if (accepted < 0)
    {
        return false;
    }
    out.Close();
    out.mSocket = accepted;
    return true;
}

}
