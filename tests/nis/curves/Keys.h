/*
 * Helpers for tests that fill curves and turn objects into bytes and back. Written hands a Chunky
 * over a memory stream to a callback and returns the bytes, Saved does so for an object's Save,
 * and ReadFrom runs a callback over such bytes.
 */
#pragma once

#include <gtest/gtest.h>

#include "kits/calc/Vector.h"
#include "kits/vault/Chunky.h"
#include "nis/curves/ControllerTable.h"

/// Keys of time and value.
inline void AddKeys(NIS::Channel& curve, std::initializer_list<Math::Vector2f> keys,
                    uint32_t mode = NIS::EventCurveKey::Linear)
{
    for (const auto& [time, value] : keys)
    {
        auto key = NIS::EventCurveKey::Make(time);
        key->value = value;
        key->inMode = key->outMode = mode;
        curve.AddKey(std::move(key));
    }
}

using Bytes = std::vector<uint8_t>;

template<class F> Bytes Written(F&& write)
{
    RamStream stream;
    Chunky out(stream);
    write(out);
    return stream.GetData();
}

template<class T> Bytes Saved(const T& object)
{
    return Written([&](Chunky& out) { object.Save(out); });
}

template<class F> auto ReadFrom(Bytes bytes, F&& read)
{
    // The stream and reader end with this call, so the result must not refer to them.
    RamStream stream(bytes);
    Chunky in(stream);
    return read(in);
}

/// A data chunk of floats.
inline void WriteFloats(Chunky& out, uint32_t version, std::initializer_list<float> values)
{
    out.WriteDataChunk(DataChunkId, version);
    out.WriteArray(values.begin(), values.size());
    out.PopChunk();
}

// Variadic, because the commas between the coordinates would otherwise split them into separate
// arguments.
#define EXPECT_PLACE(place, ...) EXPECT_LT(Math::Length((place)-Math::Vector3f{__VA_ARGS__}), 1e-3f)
