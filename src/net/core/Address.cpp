#include "net/core/Address.h"

#include "kits/fault/Fault.h"
#include "net/core/WinTransport.h"

namespace Net
{

namespace
{
constexpr std::string_view Prefix = "WINaddr:";
constexpr size_t MaxLength = 31;

Address Refuse(std::string_view text, const char* reason)
{
    // the text may be a stranger's and of any length
    dbTimeStampedTracefAux("WinTransport - WinAddress cannot parse illegal address string %s (%s)",
                           text.substr(0, MaxLength), reason);
    return {};
}
}

Address Address::Parse(std::string_view text)
{
    if (!text.starts_with(Prefix))
    {
        return Refuse(text, "bad prefix");
    }
    if (text.size() > MaxLength)
    {
        return Refuse(text, "string too long");
    }
    const std::string numbers(text.substr(Prefix.size(), text.find(';') - Prefix.size()));
    sock::Address address;
    if (!sock::ParseAddress(numbers, address))
    {
        const int error = sock::LastError();
        dbTimeStampedTracefAux("WinTransport - WSAStringToAddressA(%s) failed %d:%s (%s)", numbers, error,
                               WinsockErrorName(error), text);
        return {};
    }
    return address;
}

std::string Address::ToString() const
{
    return Fault::Format("%s%s:%hu;", Prefix, sock::ToText(ip), port);
}

std::string Address::ToStationURL() const
{
    return Fault::Format("udp:/address=%s;port=%d", sock::ToText(ip), port);
}

}
