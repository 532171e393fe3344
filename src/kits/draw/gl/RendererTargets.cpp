#include <SDL.h>

#include "kits/draw/gl/Renderer.h"
#include "kits/fault/Fault.h"
#include "kits/host/Window.h"

namespace sp
{
namespace
{
GLuint MakeFramebuffer(GpuName& name)
{
    if (name.Get() == 0)
    {
        GLuint framebuffer = 0;
        glGenFramebuffers(1, &framebuffer);
        name.Set(GpuName::Framebuffer, framebuffer);
    }
    return name.Get();
}

GLuint MakeRenderbuffer(GpuName& name, int width, int height, int samples, GLenum format)
{
    GLuint buffer = 0;
    glGenRenderbuffers(1, &buffer);
    name.Set(GpuName::Renderbuffer, buffer);
    glBindRenderbuffer(GL_RENDERBUFFER, buffer);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, width, height);
    return buffer;
}

bool IsComplete(GLenum target)
{
    return glCheckFramebufferStatus(target) == GL_FRAMEBUFFER_COMPLETE;
}

/// Draws one triangle over the window, with the frame turned upright.
GLuint CompilePresentProgram()
{
    const char* const codes[2] = {R"(#version 330 core
out vec2 uv;
void main()
{
    uv = vec2((gl_VertexID & 1) * 2, gl_VertexID & 2);
    gl_Position = vec4(uv.x * 2.0 - 1.0, 1.0 - uv.y * 2.0, 0.0, 1.0);
})",
                                  R"(#version 330 core
uniform sampler2D frame;
uniform float exponent;
in vec2 uv;
out vec4 colour;
void main() { colour = vec4(pow(texture(frame, uv).rgb, vec3(exponent)), 1.0); })"};
    const GLuint program = glCreateProgram();
    for (int i = 0; i < 2; ++i)
    {
        const GLuint shader = glCreateShader(i == 0 ? GL_VERTEX_SHADER : GL_FRAGMENT_SHADER);
        glShaderSource(shader, 1, &codes[i], nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}
}

bool Renderer::SetBackBuffer(int width, int height, int samples)
{
    if (width < 1 || height < 1 || width > mLimits.maxSide || height > mLimits.maxSide)
    {
        return false;
    }
    samples = samples < 2 ? 0 : std::min(samples, mLimits.maxSamples);

    // made beside the old one, which stays when this fails
    GpuName frame, colour, depth, resolveFrame, resolveColour;
    GLuint texture = 0;
    glGenTextures(1, &texture);
    resolveColour.Set(GpuName::Texture, texture);
    BindForChange(GL_TEXTURE_2D, texture);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width, height, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glBindFramebuffer(GL_FRAMEBUFFER, MakeFramebuffer(resolveFrame));
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    bool complete = IsComplete(GL_FRAMEBUFFER);

    glBindFramebuffer(GL_FRAMEBUFFER, MakeFramebuffer(frame));
    if (samples > 0)
    {
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                  MakeRenderbuffer(colour, width, height, samples, GL_RGBA8));
    }
    else
    {
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    }
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                              MakeRenderbuffer(depth, width, height, samples, GL_DEPTH24_STENCIL8));
    complete &= IsComplete(GL_FRAMEBUFFER);
    if (complete)
    {
        mBackFrame.Swap(frame);
        mBackColour.Swap(colour);
        mBackDepth.Swap(depth);
        mResolveFrame.Swap(resolveFrame);
        mResolveColour.Swap(resolveColour);
        mWidth = width;
        mHeight = height;
        mSamples = samples;
    }
    mBoundFrame = 0;
    BindTarget({});
    if (complete)
    {
        Clear(15, {0, 0, 0, 1}, 1, 0);
    }
    return complete;
}

GLuint Renderer::GetDepthBuffer(int width, int height)
{
    for (const auto& buffer : mDepthBuffers)
    {
        if (buffer->width == width && buffer->height == height)
        {
            return buffer->gpu.Get();
        }
    }
    DepthBuffer& buffer = *mDepthBuffers.emplace_back(std::make_unique<DepthBuffer>());
    buffer.width = width;
    buffer.height = height;
    return MakeRenderbuffer(buffer.gpu, width, height, 0, GL_DEPTH24_STENCIL8);
}

GLuint Renderer::GetFramebuffer(const Attachments& target)
{
    uint32_t names[5] = {};
    int width = 0, height = 0;
    for (int i = 0; i < 5; ++i)
    {
        Texture* texture = i < 4 ? target.colour[i] : target.depth;
        if (!texture)
        {
            continue;
        }
        names[i] = texture->mFormat.renderTarget ? UseTexture(*texture) : 0;
        if (names[i] == 0)
        {
            return 0;
        }
        width = std::max(1, texture->GetWidth() >> target.level);
        height = std::max(1, texture->GetHeight() >> target.level);
    }
    for (const auto& known : mFramebuffers)
    {
        if (known->level == target.level && known->face == target.face &&
            std::equal(std::begin(names), std::end(names), known->names))
        {
            return known->gpu.Get();
        }
    }

    auto made = std::make_unique<Framebuffer>();
    std::copy(std::begin(names), std::end(names), made->names);
    made->level = target.level;
    made->face = target.face;
    glBindFramebuffer(GL_FRAMEBUFFER, MakeFramebuffer(made->gpu));
    GLenum buffers[4] = {GL_NONE, GL_NONE, GL_NONE, GL_NONE};
    for (int i = 0; i < 4; ++i)
    {
        if (target.colour[i])
        {
            buffers[i] = GLenum(GL_COLOR_ATTACHMENT0 + i);
            glFramebufferTexture2D(GL_FRAMEBUFFER, buffers[i], GetFace(*target.colour[i], target.face),
                                   names[i], target.level);
        }
    }
    glDrawBuffers(4, buffers);
    if (target.depth)
    {
        glReadBuffer(target.colour[0] ? GL_COLOR_ATTACHMENT0 : GL_NONE);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GetFace(*target.depth, target.face),
                               names[4], target.level);
    }
    else
    {
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                                  GetDepthBuffer(width, height));
    }
    if (!IsComplete(GL_FRAMEBUFFER))
    {
        glBindFramebuffer(GL_FRAMEBUFFER, mBoundFrame);
        return 0;
    }
    mFramebuffers.push_back(std::move(made));
    return mFramebuffers.back()->gpu.Get();
}

bool Renderer::BindTarget(const Attachments& target)
{
    FlushQueuedDraws();
    const bool hasColour = std::any_of(std::begin(target.colour), std::end(target.colour),
                                       [](const Texture* texture) { return texture; });
    const bool isBackBuffer = !target.depth && !hasColour;
    const GLuint frame = isBackBuffer ? mBackFrame.Get() : GetFramebuffer(target);
    if (frame == 0 && !isBackBuffer)
    {
        return false;
    }
    mBoundFrame = frame;
    mHasStencil = !target.depth;
    mHasColour = hasColour || isBackBuffer;
    RestoreTarget();
    return true;
}

void Renderer::RestoreTarget()
{
    glBindFramebuffer(GL_FRAMEBUFFER, mBoundFrame);
}

void Renderer::SetViewport(const Box& box)
{
    if (!(mViewport == box))
    {
        mViewport = box;
        glViewport(box.x, box.y, box.width, box.height);
    }
}

void Renderer::SetScissor(const Box* box)
{
    if (mHasScissor != (box != nullptr))
    {
        mHasScissor = box != nullptr;
        (box ? glEnable : glDisable)(GL_SCISSOR_TEST);
    }
    if (box && !(mScissor == *box))
    {
        mScissor = *box;
        glScissor(box->x, box->y, box->width, box->height);
    }
}

void Renderer::Clear(int flags, const float (&colour)[4], float depth, int stencil)
{
    FlushQueuedDraws();
    GLbitfield mask = 0;
    if (flags & ClearColour)
    {
        mask |= GL_COLOR_BUFFER_BIT;
        glClearColor(colour[0], colour[1], colour[2], colour[3]);
        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        mFixed.colourWrite = true;
    }
    if (flags & ClearDepth)
    {
        mask |= GL_DEPTH_BUFFER_BIT;
        glClearDepth(depth);
        glDepthMask(GL_TRUE);
        mFixed.depthWrite = true;
    }
    if (flags & ClearStencil)
    {
        mask |= GL_STENCIL_BUFFER_BIT;
        glClearStencil(stencil);
        glStencilMask(~0u);
        if (mFixed.stencil == FixedState::MarkUnit)
        {
            ApplyStencil(FixedState::NoStencil, mUnitStencil);
        }
    }
    if (mHasScissor)
    {
        glDisable(GL_SCISSOR_TEST);
    }
    glClear(mask);
    if (mHasScissor)
    {
        glEnable(GL_SCISSOR_TEST);
    }
}

void Renderer::ResolveBackBuffer()
{
    FlushQueuedDraws();
    SetScissor(nullptr); // copies obey it; the next draw sets its own
    glBindFramebuffer(GL_READ_FRAMEBUFFER, mBackFrame.Get());
    if (mSamples > 0)
    {
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, mResolveFrame.Get());
        glBlitFramebuffer(0, 0, mWidth, mHeight, 0, 0, mWidth, mHeight, GL_COLOR_BUFFER_BIT, GL_NEAREST);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, mResolveFrame.Get());
    }
}

void Renderer::Present(float gamma)
{
    int width = 0, height = 0;
    SDL_GL_GetDrawableSize(mWindow, &width, &height);
    ResolveBackBuffer();
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    const Plat::Window::Area area = Plat::Window::FitFrame(width, height);
    if (area.width != width || area.height != height)
    {
        constexpr GLfloat black[] = {0, 0, 0, 1};
        ApplyFixedState({.blend = FixedState::Replace, .depthTest = false, .depthWrite = false});
        glClearBufferfv(GL_COLOR, 0, black);
    }
    if (std::abs(gamma - 1) < 0.01f)
    {
        const GLenum filter = area.width == mWidth && area.height == mHeight ? GL_NEAREST : GL_LINEAR;
        glBlitFramebuffer(0, 0, mWidth, mHeight, area.x, area.y + area.height, area.x + area.width, area.y,
                          GL_COLOR_BUFFER_BIT, filter);
    }
    else
    {
        if (mPresentProgram == 0)
        {
            mPresentProgram = CompilePresentProgram();
        }
        ApplyFixedState({.blend = FixedState::Replace, .depthTest = false, .depthWrite = false});
        glUseProgram(mPresentProgram);
        mProgram = nullptr;
        glUniform1i(glGetUniformLocation(mPresentProgram, "frame"), UnitForChanges);
        glUniform1f(glGetUniformLocation(mPresentProgram, "exponent"), 1 / std::max(gamma, 0.1f));
        BindForChange(GL_TEXTURE_2D, mResolveColour.Get());
        glBindSampler(UnitForChanges, GetSampler({.clamp = true}));
        SetViewport({area.x, area.y, area.width, area.height});
        BindArray(mEmptyArray);
        glDrawArrays(GL_TRIANGLES, 0, 3);
    }
    SDL_GL_SwapWindow(mWindow);
    RestoreTarget();
    if (const GLenum error = glGetError(); error != GL_NO_ERROR)
    {
        dbTracef("DRAW -- OpenGL reports error 0x%x", unsigned(error));
    }
}

bool Renderer::ReadBackBuffer(uint32_t* argb)
{
    ResolveBackBuffer();
    glReadPixels(0, 0, mWidth, mHeight, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, argb);
    RestoreTarget();
    for (size_t i = 0; i < size_t(mWidth) * size_t(mHeight); ++i)
    {
        argb[i] |= 0xFF000000u; // the screen has no alpha
    }
    return true;
}

bool Renderer::CopyBackBuffer(Texture& texture, const Texture::Region& from, const Texture::Region& to)
{
    const GLuint name = texture.IsColour() || texture.mFormat.renderTarget ? UseTexture(texture) : 0;
    if (name == 0 || texture.mFormat.format == Texture::FormatDepth || to.level < 0 ||
        to.level >= texture.GetLevelCount() || to.face < 0 || to.face > (texture.mFormat.cube ? 5 : 0))
    {
        return false;
    }
    const auto resolved = [](const Texture::Region& region, int width, int height) {
        return region.width == 0 && region.height == 0 ? Box{0, 0, width, height}
                                                       : Box{region.x, region.y, region.width, region.height};
    };
    const Box source = resolved(from, mWidth, mHeight);
    const Box target = resolved(to, std::max(1, texture.GetWidth() >> to.level),
                                std::max(1, texture.GetHeight() >> to.level));
    ResolveBackBuffer();
    BindForCopy(GL_DRAW_FRAMEBUFFER, name, GetFace(texture, to.face), to.level);
    const bool scaled = source.width != target.width || source.height != target.height;
    glBlitFramebuffer(source.x, source.y, source.x + source.width, source.y + source.height, target.x,
                      target.y, target.x + target.width, target.y + target.height, GL_COLOR_BUFFER_BIT,
                      scaled ? GL_LINEAR : GL_NEAREST);
    texture.mNewerOnCard = !texture.mFormat.renderTarget;
    RestoreTarget();
    return true;
}

void Renderer::BindForCopy(GLenum target, GLuint texture, GLenum face, int level)
{
    glBindFramebuffer(target, MakeFramebuffer(mCopyFrames[target == GL_DRAW_FRAMEBUFFER]));
    glFramebufferTexture2D(target, GL_COLOR_ATTACHMENT0, face, texture, level);
}
}
