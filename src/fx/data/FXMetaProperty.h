#pragma once

#include <vector>

#include "kits/core/Dictionary.h"

/// What a property is called and which values make sense for it.
struct FXMetaProperty
{
    enum Kind
    {
        Deprecated = 1,
        Node, // refers to another effect object
        Bool,
        Float,
        Vector,
        Enum,
        Texture,
        Mesh,
        Colour,
        Variant
    };

    FXMetaProperty(Kind propertyKind, Dictionary::Key name, const char* text)
        : key(name), description(text), kind(propertyKind)
    {}
    FXMetaProperty(Kind propertyKind, const char* name, const char* text)
        : FXMetaProperty(propertyKind, KeyOf(name), text)
    {}

    Kind GetKind() const { return kind; }
    const char* GetName() const { return Dictionary::Instance().GetString(key); }

    Dictionary::Key key;
    const char* description;
    Kind kind;
    float minimum = 0, maximum = 0;      // of numbers and vectors; advice, not a limit
    std::vector<const char*> valueNames; // of an enumeration, by value
};

struct FXDeprecatedMetaProperty : FXMetaProperty
{
    explicit FXDeprecatedMetaProperty(const char* name) : FXMetaProperty(Deprecated, name, "Deprecated.") {}
};

template<FXMetaProperty::Kind PropertyKind> struct FXPlainMetaProperty : FXMetaProperty
{
    template<class Name>
    explicit FXPlainMetaProperty(Name name, const char* text = "") : FXMetaProperty(PropertyKind, name, text)
    {}
};
using FXNodeMetaProperty = FXPlainMetaProperty<FXMetaProperty::Node>;
using FXBoolMetaProperty = FXPlainMetaProperty<FXMetaProperty::Bool>;
using FXTextureMetaProperty = FXPlainMetaProperty<FXMetaProperty::Texture>;
using FXMeshMetaProperty = FXPlainMetaProperty<FXMetaProperty::Mesh>;
using FXColourMetaProperty = FXPlainMetaProperty<FXMetaProperty::Colour>;
using FXVariantMetaProperty = FXPlainMetaProperty<FXMetaProperty::Variant>;

template<FXMetaProperty::Kind PropertyKind> struct FXRangedMetaProperty : FXMetaProperty
{
    FXRangedMetaProperty(const char* name, float low, float high, const char* text = "")
        : FXMetaProperty(PropertyKind, name, text)
    {
        minimum = low;
        maximum = high;
    }
};
using FXFloatMetaProperty = FXRangedMetaProperty<FXMetaProperty::Float>;
using FXVectorMetaProperty = FXRangedMetaProperty<FXMetaProperty::Vector>;

struct FXEnumMetaProperty : FXMetaProperty
{
    FXEnumMetaProperty(const char* name, std::initializer_list<const char*> names, const char* text = "")
        : FXMetaProperty(Enum, name, text)
    {
        valueNames = names;
    }
};
