#pragma once

#include <cstdint>
#include <string>
#include <variant>

#include "fx/data/TimeVarying.h"
#include "kits/core/Dictionary.h"

/// The value of a property, whatever its type. Never converts one type into another.
class FXVariant
{
public:
    enum Type
    {
        Float = 0,
        Bool = 1,
        Int = 2,
        Vector = 3,
        Text = 4,
        Key = 5,
        Colour = 6,
        FloatCurve = 10,
        VectorCurve = 11,
        ColourCurve = 12,
        Empty = 13
    };

    FXVariant() = default;
    template<class T> explicit FXVariant(const T& value) : mValue(value) {}
    template<class V> explicit FXVariant(const TimeVarying<V>& curve) : mValue(curve.Copy()) {}

    Type GetType() const
    {
        constexpr Type types[] = {Empty, Float,  Bool,       Int,         Vector,     Text,
                                  Key,   Colour, FloatCurve, VectorCurve, ColourCurve};
        return types[mValue.index()];
    }

    /// False, and `out` stays, when it holds another type.
    template<class T> bool Get(T& out) const
    {
        const T* value = std::get_if<T>(&mValue);
        if (value)
        {
            out = *value;
        }
        return value != nullptr;
    }

    void Clear() { mValue = {}; }

    /// Of what it holds outside itself.
    uint32_t GetMemorySize() const
    {
        const std::string* text = std::get_if<std::string>(&mValue);
        return text ? uint32_t(text->size() + 1) : 0;
    }

private:
    std::variant<std::monostate, float, bool, int32_t, Math::Vector3f, std::string, Dictionary::Key,
                 MathPrim::PackedColour, TimeVaryingFloat, TimeVaryingVector, TimeVaryingColour>
        mValue;
};
