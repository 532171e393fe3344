#pragma once

#include <epoxy/gl.h>

#include <memory>
#include <vector>

#include "kits/draw/PipelineState.h"
#include "kits/draw/ShaderDatabase.h"
#include "kits/draw/gl/GpuName.h"

namespace sp
{
/// One compiled variant of a shader. Remembers what its uniforms hold, so that a draw sets only what changed.
class Program
{
public:
    static constexpr int MostTextures = 16; // that every card takes at once

    /// Set by the renderer, not by parameters.
    enum Builtin : uint8_t
    {
        NoBuiltin,
        ObjectToWorld,
        WorldToView,
        WorldToClip,
        FlatColour, // drawn instead of the shader's colour when its alpha is not 0
        AlphaScale
    };

    struct Uniform
    {
        GLint location;
        GLenum type;
        int size;
        Builtin builtin = NoBuiltin;
        Dictionary::Key name;
        int parameter = -1; // place in the shader's list; -1: only a global variable
        PipelineState::Variable* variable;
        uint32_t variableVersion = 0; // of the value that it holds; 0: not the variable's
        int unit = -1;                // of textures
        std::vector<uint8_t> held;
    };

    /// Where the values lie in buffers of one layout: bytes from their start, or -1.
    struct Places
    {
        std::vector<int> uniforms;
        int bones = -1;
        int boneCount = 1;
        std::vector<std::pair<int, int>> values; // all that the uniforms take: from where, how many bytes
        size_t end = 0;                          // of those values
        struct Part
        {
            int from, to, size; // bytes in the buffer, and in the texels of a copy
        };
        std::vector<Part> lights; // that the buffer has
        bool takesLights = false;

        void AddLight(int from, int to, int size);

        /// Whether the program takes the same from both.
        bool AreEqual(const uint8_t* a, const uint8_t* b) const;
    };

    /// Null when it does not compile or link or has too many textures: the log is traced with file and line.
    static std::unique_ptr<Program> Compile(const ShaderSource&, const std::string& optionDefines,
                                            PipelineState&);

    GLuint GetName() const { return mGpu.Get(); }
    std::vector<Uniform>& GetUniforms() { return mUniforms; }
    /// Stays where it is as long as the program.
    const Places& FindPlaces(const ShaderSource&, const RunTimeStruct::Buffer&);

    /// Where posed vertices find the matrices of the first copy, and how far it is to those of the next one.
    /// The program must be in use.
    void SetMatrixPlace(int first, int step);

    /// Converts the value to what the uniform holds. The program must be in use.
    static void SetValue(Uniform&, ParamType, const void* data, int count);
    static void SetFloats(Uniform&, const float*, int count);

    /// For programs without copies. The program must be in use.
    void SetObjectToWorld(const Math::Matrix4f&);

    uint32_t viewVersion = 0; // of the matrices it holds

private:
    Program() = default;
    /// Gives the number of its textures.
    int ListUniforms(const ShaderSource&, PipelineState&);

    GpuName mGpu;
    std::vector<Uniform> mUniforms;
    std::vector<std::pair<uint32_t, std::unique_ptr<Places>>> mPlaces; // by the layout's id
    int mObjectToWorld = -1;                                           // place among the uniforms
    bool mTakesLights = false;                                         // of copies
    GLint mMatrixPlace = -1;                                           // its uniform
    int mHeldMatrixPlace[2] = {-1, 0};                                 // its value
};

}
