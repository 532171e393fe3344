/*
 * Holds the tables of vertex components and data types, and packs or unpacks vertex values in
 * 32-bit words. The vertex code takes its offsets and stride from the size table here, so a
 * changed size moves the components behind it.
 */
#include "kits/draw/Types.h"

namespace sp
{
const char* GetVertexComponentName(int component)
{
    static const char* const names[ComponentCount] = {
        "position",   "blendIndices", "blendWeights", "normal",     "binormal",   "tangent",
        "colour",     "unused7",      "texCoord0",    "texCoord1",  "texCoord2",  "texCoord3",
        "texCoord4",  "texCoord5",    "texCoord6",    "texCoord7",  "texCoord8",  "texCoord9",
        "texCoord10", "texCoord11",   "texCoord12",   "texCoord13", "texCoord14", "texCoord15"};
    // An unknown component gives an empty string, never null.
    return component >= 0 && component < ComponentCount ? names[component] : "";
}

int DataType_GetSize(DataType type)
{
    // Bytes by type number. A 0 marks a type that cannot be stored, and ComponentList::Set refuses
    // it.
    static const int sizes[16] = {4, 4, 4, 8, 12, 16, 0, 0, 0, 0, 0, 0, 4, 4, 4, 8};
    return type >= 0 && type < 16 ? sizes[type] : 0;
}

uint8_t BlendWeight(uint32_t word, int k)
{
    // Weights lie in the order of colour bytes, so the first is in bits 16 to 23; indices below
    // lie in plain order.
    static const int byteOf[4] = {2, 1, 0, 3};
    return uint8_t(word >> (8 * byteOf[k & 3]));
}

uint8_t BlendIndex(uint32_t word, int k)
{
    return uint8_t(word >> (8 * (k & 3)));
}

uint32_t PackDec3N(const float (&v)[3])
{
    uint32_t word = 0;
    for (int i = 0; i < 3; ++i)
    {
        const int n = int(std::lround(std::clamp(v[i], -1.0f, 1.0f) * 511.0f));
        // The mask keeps ten bits of the two's complement: -1 becomes -511, stored as 513. The top
        // two bits stay 0.
        word |= (uint32_t(n) & 1023u) << (10 * i);
    }
    return word;
}

void UnpackDec3N(uint32_t word, float (&v)[3])
{
    for (int i = 0; i < 3; ++i)
    {
        const int n = int(word << (22 - 10 * i)) >> 22; // brings the sign down
        // Ten bits can also hold -512, which would come out just below -1.
        v[i] = std::max(float(n) / 511.0f, -1.0f);
    }
}

uint32_t Util_CompressVertexDir(const Math::Vector3f& v)
{
    const auto byte = [](float c) {
        // Maps -1 to 0 and 1 to 255. Zero falls on 127.5 and rounds to 128.
        return uint32_t(std::lround(std::clamp(c, -1.0f, 1.0f) * 127.5f + 127.5f));
    };
    return byte(v.x) | byte(v.y) << 8 | byte(v.z) << 16;
}

uint32_t Util_CompressVertexTexcoord2D(float u, float v)
{
    const auto word = [](float c) { return uint32_t(std::lround(std::clamp(c, 0.0f, 1.0f) * 65535.0f)); };
    const uint32_t a = word(u), b = word(v);
    // Swaps the two bytes of both numbers: u = 0.5 is 0x8000 and is stored as 0x0080 in the low
    // half.
    return a >> 8 | (a & 255) << 8 | (b >> 8) << 16 | (b & 255) << 24;
}
}

namespace RunTimeStruct
{
const TypeInfo* GetTypeInfo_sp_Texture()
{
    // A static object, so repeated calls return the same pointer and it stays valid.
    static const TypeInfo info{"sp::Texture", 8, 8};
    return &info;
}
const TypeInfo* GetTypeInfo_sp_Dec3N()
{
    static const TypeInfo info{"sp::Dec3N", 4, 4};
    return &info;
}
const TypeInfo* GetTypeInfo_sp_UByte4N()
{
    static const TypeInfo info{"sp::UByte4N", 4, 4};
    return &info;
}
const TypeInfo* GetTypeInfo_sp_Vector2h()
{
    static const TypeInfo info{"sp::Vector2h", 4, 2};
    return &info;
}
const TypeInfo* GetTypeInfo_sp_Vector4h()
{
    static const TypeInfo info{"sp::Vector4h", 8, 2};
    return &info;
}
}
