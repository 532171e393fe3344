/*
 * Grades the card of the current GL context from 1 to 5 by timing a shaded triangle, and reads or
 * estimates its memory. Measure gets the pixel rate first, turns it into a tier and then asks for
 * the memory. The drawing goes into a renderbuffer of its own, which is deleted again with the
 * other GL objects once the timing is done.
 */
#include "kits/draw/SpeedTest.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <chrono>

#include "kits/host/System.h"

namespace
{
constexpr int side = 512; // pixels of the square that is drawn over and over

/// A triangle around the whole square, with about the work of a textured and lit pixel.
constexpr const char* vertexText = R"(#version 330 core
out vec2 at;
void main()
{
    at = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
    gl_Position = vec4(at * 2.0 - 1.0, 0.0, 1.0);
})";
constexpr const char* fragmentText = R"(#version 330 core
in vec2 at;
out vec4 colour;
void main()
{
    vec3 normal = normalize(vec3(at - 0.5, 1.0));
    vec3 light = vec3(0.0);
    for (int i = 0; i < 4; ++i)
    {
        vec3 to = normalize(vec3(float(i) * 0.3, at.yx));
        light += max(dot(normal, to), 0.0) * vec3(0.2, 0.3, 0.1) + pow(max(to.z, 0.0), 8.0) * 0.01;
    }
    colour = vec4(light, 0.5);
})";

GLuint BuildProgram()
{
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair(GL_VERTEX_SHADER, vertexText), std::pair(GL_FRAGMENT_SHADER, fragmentText)})
    {
        const GLuint shader = glCreateShader(GLenum(kind));
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
        // An attached shader is only marked for deletion here, so it lives on until the program
        // itself is deleted.
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    return program;
}

/// Millions a second.
double MeasurePixelRate()
{
    GLuint target = 0, framebuffer = 0, vertices = 0;
    glGenRenderbuffers(1, &target);
    glBindRenderbuffer(GL_RENDERBUFFER, target);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, side, side);
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, target);
    glGenVertexArrays(1, &vertices);
    glBindVertexArray(vertices);
    glViewport(0, 0, side, side);
    glDisable(GL_DEPTH_TEST);
    const GLuint program = BuildProgram();
    glUseProgram(program);

    using Clock = std::chrono::steady_clock;
    constexpr double longEnough = 0.008; // seconds
    const auto draw = [](int count) {
        const Clock::time_point begin = Clock::now();
        for (int i = 0; i < count; ++i)
        {
            glDrawArrays(GL_TRIANGLES, 0, 3);
        }
        // Waits until the card is done. Without it the clock would mostly time the queuing of the
        // calls.
        glFinish();
        return std::chrono::duration<double>(Clock::now() - begin).count();
    };
    draw(1); // compiles
    int count = 1;
    double seconds = draw(count);
    // Repeats with four times the draws until a run lasts 8 ms, long enough to drown timer noise.
    // The counts go 1, 4, 16 and so on, and 1024 is the last even if the card is still faster.
    while (seconds < longEnough && count < 1024)
    {
        count *= 4;
        seconds = draw(count);
    }

    glDeleteProgram(program);
    glDeleteVertexArrays(1, &vertices);
    glDeleteFramebuffers(1, &framebuffer);
    glDeleteRenderbuffers(1, &target);
    // 64 draws in 0.01 s are 262144 * 64 / 1e6 = 16.8 million pixels, so the rate is about 1678.
    // The floor of 1e-6 prevents a division by zero.
    return double(side) * side * count / 1e6 / std::max(seconds, 1e-6);
}

int ReadVideoMemory()
{
    constexpr GLenum dedicatedMemory = 0x9047, freeTextureMemory = 0x87FC; // KB, of two makers' extensions
    // Four values, because the ATI query writes four. The first stays 0 if neither extension is
    // there, which leads to the estimate below.
    GLint kilobytes[4] = {};
    if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
    {
        glGetIntegerv(dedicatedMemory, kilobytes);
    }
    else if (epoxy_has_gl_extension("GL_ATI_meminfo"))
    {
        glGetIntegerv(freeTextureMemory, kilobytes);
    }
    if (kilobytes[0] > 0)
    {
        return kilobytes[0] / 1024;
    }
    // Drawn in the machine's own memory.
    uint32_t megabytes = 0;
    Plat::System::GetPhysicalMemoryTotal(megabytes);
    return int(std::clamp(megabytes / 4, 64u, 4096u));
}
}

sp::CardSpeed sp::CardSpeed::Measure()
{
    constexpr double limits[] = {500, 2000, 6000, 20000}; // millions of pixels a second
    const double rate = MeasurePixelRate();
    // Counts the limits that the rate has reached: 1678 has passed only 500, so the index is 1 and
    // the tier 2. A rate equal to a limit belongs to the higher tier.
    const auto tier = std::upper_bound(std::begin(limits), std::end(limits), rate) - std::begin(limits);
    return {int(tier) + 1, ReadVideoMemory()};
}
