/*
 * Hooks into the OpenGL debug output of the current context and passes a thinned stream of it to
 * the trace log. Without GL_KHR_debug nothing is set up. Notifications are switched off in the
 * driver, and OnMessage drops repeats of the rest.
 */
#include "kits/draw/gl/DriverMessages.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <set>
#include <string>

#include "kits/fault/Fault.h"

namespace sp
{
namespace
{
constexpr size_t MostMessages = 50;

const char* GetKind(GLenum type)
{
    switch (type)
    {
    case GL_DEBUG_TYPE_ERROR:
        return "error";
    case GL_DEBUG_TYPE_DEPRECATED_BEHAVIOR:
        return "deprecated";
    case GL_DEBUG_TYPE_UNDEFINED_BEHAVIOR:
        return "undefined";
    case GL_DEBUG_TYPE_PORTABILITY:
        return "not portable";
    case GL_DEBUG_TYPE_PERFORMANCE:
        return "slow";
    default:
        return "note";
    }
}

void APIENTRY OnMessage(GLenum, GLenum type, GLuint, GLenum, GLsizei length, const GLchar* text, const void*)
{
    std::string message = length < 0 ? std::string(text) : std::string(text, size_t(length));
    message.erase(message.find_last_not_of(" \n") + 1);

    // the same about another object is no news
    static std::set<std::string> known;
    // Digits go before the comparison: remarks on buffer 12 and buffer 7 count as one kind, and
    // only the first is traced.
    std::string kind = message;
    std::erase_if(kind, [](char c) { return c >= '0' && c <= '9'; });
    // With 50 kinds known the size test fails first, so even new kinds stay out of the log.
    if (known.size() < MostMessages && known.insert(std::move(kind)).second)
    {
        dbTracef("DRAW -- OpenGL remarks (%s): %s", GetKind(type), message);
    }
}
}

void TraceDriverMessages()
{
    if (epoxy_has_gl_extension("GL_KHR_debug"))
    {
        glEnable(GL_DEBUG_OUTPUT);
        glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS); // on this thread, within the call that is meant
        glDebugMessageControl(GL_DONT_CARE, GL_DONT_CARE, GL_DEBUG_SEVERITY_NOTIFICATION, 0, nullptr,
                              GL_FALSE);
        glDebugMessageCallback(OnMessage, nullptr);
    }
}
}
