#include "net/download/Http.h"

#include <algorithm>
#include <charconv>

#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"

namespace Net
{

namespace
{

/// Takes a text apart from the left. What doesn't match is false.
class HeaderCursor
{
public:
    explicit HeaderCursor(std::string_view text) : mRest(text) {}

    bool SkipPast(std::string_view word)
    {
        const size_t found = mRest.find(word);
        mRest.remove_prefix(found == mRest.npos ? mRest.size() : found + word.size());
        return found != mRest.npos;
    }

    /// To the value of a header field. Its name may be written in capitals or not.
    bool SkipToField(std::string_view name)
    {
        while (!mRest.empty())
        {
            SkipPast("\n");
            if (StrEqualNoCase(mRest.substr(0, name.size()), name) &&
                mRest.substr(name.size()).starts_with(':'))
            {
                mRest.remove_prefix(name.size() + 1);
                return true;
            }
        }
        return false;
    }

    bool Take(std::string_view word)
    {
        SkipBlanks();
        return mRest.starts_with(word) && SkipPast(word);
    }

    template<class Number> bool TakeNumber(Number& number)
    {
        SkipBlanks();
        const auto [end, error] = std::from_chars(mRest.data(), mRest.data() + mRest.size(), number);
        const bool isGood = error == std::errc() && !mRest.starts_with('-');
        mRest.remove_prefix(size_t(end - mRest.data()));
        return isGood;
    }

    bool IsAtEnd() const { return mRest.empty(); }

private:
    void SkipBlanks() { mRest.remove_prefix(std::min(mRest.find_first_not_of(" \t"), mRest.size())); }

    std::string_view mRest;
};

}

std::optional<HttpServer> HttpServer::FromUrl(std::string_view url)
{
    constexpr std::string_view scheme = "http://";
    const size_t path = url.find('/', scheme.size());
    if (!url.starts_with(scheme) || path == url.npos || url.size() > MaxUrlLength ||
        std::ranges::any_of(url, [](unsigned char character) { return character <= ' '; }))
    {
        return {};
    }
    const std::string_view authority = url.substr(scheme.size(), path - scheme.size());
    HttpServer server{std::string(authority.substr(0, authority.find(':')))};
    if (HeaderCursor port(authority); port.SkipPast(":") && !(port.TakeNumber(server.port) && port.IsAtEnd()))
    {
        return {};
    }
    return server.host.empty() ? std::nullopt : std::optional(server);
}

std::string HttpServer::FormatRequest(const std::string& url, int64_t position) const
{
    const std::string authority = port == DefaultPort ? host : Fault::Format("%s:%u", host, port);
    const std::string range = position > 0 ? Fault::Format("Range: bytes=%I64d-\n", position) : "";
    return Fault::Format("GET %s HTTP/1.0\nHost: %s\n%sAccept: */*\nConnection: close\n\n", url, authority,
                         range);
}

std::optional<HttpResponse> HttpResponse::ParseHeader(const std::string& header)
{
    HttpResponse response;
    int major = 0, minor = 0;
    if (HeaderCursor line(header); !line.SkipPast("HTTP/") || !line.TakeNumber(major) || !line.Take(".") ||
                                   !line.TakeNumber(minor) || !line.TakeNumber(response.status))
    {
        dbTimeStampedTracefAux("DownloadAsync::ParseHeader - error, invalid HTTP response header.");
        return {};
    }
    if (HeaderCursor line(header); line.SkipToField("Accept-Ranges"))
    {
        response.supportsRanges = line.Take("bytes");
    }
    if (HeaderCursor line(header);
        line.SkipToField("Content-Range") &&
        !(line.Take("bytes") && line.TakeNumber(response.rangeStart) && line.Take("-") &&
          line.TakeNumber(response.rangeEnd) && line.Take("/") && line.TakeNumber(response.fullSize)))
    {
        return {};
    }
    if (HeaderCursor line(header);
        !line.SkipToField("Content-Length") || !line.TakeNumber(response.contentLength))
    {
        dbTimeStampedTracefAux(
            "DownloadAsync::ParseHeader - error, cannot find [Content-Length] in response header.");
        return {};
    }
    if (response.fullSize == 0)
    {
        response.fullSize = response.contentLength;
    }
    return response;
}

}
