#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

/// As much of HTTP/1.0 as a download needs.
namespace Net
{

struct HttpServer
{
    static constexpr uint16_t DefaultPort = 80;
    static constexpr size_t MaxUrlLength = 511; // a resume file has no room for more

    /// Of "http://host[:port]/path". Empty for anything else, and for blanks and control characters, with
    /// which an address could write lines of its own into the request.
    static std::optional<HttpServer> FromUrl(std::string_view url);

    /// For the whole file, or for the rest from a position above 0.
    std::string FormatRequest(const std::string& url, int64_t position) const;

    std::string host;
    uint16_t port = DefaultPort;
};

/// The head of an answer. No number is negative.
struct HttpResponse
{
    static constexpr int Whole = 200, Partial = 206;

    /// Empty when the text is none, or doesn't tell the length of its content.
    static std::optional<HttpResponse> ParseHeader(const std::string& header);

    int status = 0;
    int32_t contentLength = 0;
    bool supportsRanges = false;
    int32_t rangeStart = 0, rangeEnd = 0;
    int32_t fullSize = 0; // of the file
};

}
