/*
 * Queues the names of unneeded graphics objects until they can be deleted where the context is
 * current. Release puts a name on the list of its kind under the mutex, and CollectDropped empties
 * the lists through the matching delete calls. Each name carries the number of its context, so
 * NextContext makes earlier names read as 0 by raising that counter.
 */
#include "kits/draw/gl/GpuName.h"

#include <epoxy/gl.h>

namespace sp
{
namespace
{
struct Dropped
{
    std::mutex mutex;
    std::vector<GLuint> names[GpuName::KindCount];
};

Dropped& GetDropped()
{
    static Dropped* dropped = new Dropped; // outlives static objects that own names
    return *dropped;
}
}

uint32_t GpuName::sContext = 1;

void GpuName::Set(Kind kind, uint32_t name)
{
    Release();
    mKind = kind;
    mName = name;
    mContext = sContext;
}

void GpuName::Release()
{
    // Get gives 0 for an empty object or a name from an earlier context; neither is queued.
    if (const uint32_t name = Get())
    {
        Dropped& dropped = GetDropped();
        const std::lock_guard lock(dropped.mutex);
        dropped.names[mKind].push_back(name);
    }
    mName = 0;
}

void GpuName::Swap(GpuName& other)
{
    std::swap(mName, other.mName);
    std::swap(mContext, other.mContext);
    std::swap(mKind, other.mKind);
}

bool GpuName::CollectDropped()
{
    Dropped& dropped = GetDropped();
    const std::lock_guard lock(dropped.mutex);
    // Asked before the lists are emptied below.
    const bool hadTextures = !dropped.names[Texture].empty();
    const auto take = [&](Kind kind, auto erase) {
        std::vector<GLuint>& names = dropped.names[kind];
        if (!names.empty())
        {
            erase(GLsizei(names.size()), names.data());
            names.clear();
        }
    };
    take(Buffer, [](GLsizei n, const GLuint* names) { glDeleteBuffers(n, names); });
    take(Texture, [](GLsizei n, const GLuint* names) { glDeleteTextures(n, names); });
    take(Query, [](GLsizei n, const GLuint* names) { glDeleteQueries(n, names); });
    take(Renderbuffer, [](GLsizei n, const GLuint* names) { glDeleteRenderbuffers(n, names); });
    take(Framebuffer, [](GLsizei n, const GLuint* names) { glDeleteFramebuffers(n, names); });
    take(Program, [](GLsizei n, const GLuint* names) { std::for_each_n(names, n, glDeleteProgram); });
    return hadTextures;
}

void GpuName::NextContext()
{
    Dropped& dropped = GetDropped();
    const std::lock_guard lock(dropped.mutex);
    for (std::vector<GLuint>& names : dropped.names)
    {
        // Forgotten, not deleted: in the next context the same numbers may belong to other
        // objects.
        names.clear();
    }
    ++sContext;
}
}
