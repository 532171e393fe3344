#pragma once

#include <cstdint>
#include <string>
#include <type_traits>

#include "fx/data/FXBase.h"
#include "fx/data/FXMetaProperty.h"
#include "fx/data/FXVariant.h"

/// One named setting of one effect object, for those who don't know the object's class.
class FXProperty
{
public:
    enum NodeKind
    {
        NoNode,
        TypeNode,
        ShaderNode,
        EnvironmentNode,
        ComponentNode
    };

    explicit FXProperty(const FXMetaProperty& meta) : mMeta(meta) {}
    virtual ~FXProperty() = default;

    const FXMetaProperty& GetMetaProperty() const { return mMeta; }

    virtual FXVariant GetValue() const = 0;
    virtual bool SetValue(const FXVariant& value) = 0; // false: of another type; nothing changes

    // Properties that refer to another object. On the others the first two only trace a line.
    virtual bool SetNode(FXBase* node);
    virtual FXBase* GetNode() const;
    virtual NodeKind GetNodeKind() const { return NoNode; }
    virtual const char* GetNodeClass() const { return nullptr; } // null: several fit

    virtual uint32_t GetMemorySize() const = 0;

private:
    FXMetaProperty mMeta;
};

/// Stands for a member of the object. Enumerations and single bytes travel as whole numbers.
template<class T> class FXMappedProperty : public FXProperty
{
public:
    FXMappedProperty(const FXMetaProperty& meta, T& member) : FXProperty(meta), mMember(member) {}

    FXVariant GetValue() const override { return FXVariant(Carried(mMember)); }
    bool SetValue(const FXVariant& value) override
    {
        Carried carried{};
        if (!value.Get(carried))
        {
            return false;
        }
        mMember = T(carried);
        return true;
    }
    uint32_t GetMemorySize() const override { return 12; }

private:
    using Carried = std::conditional_t<sizeof(T) == 1 && !std::is_same_v<T, bool>, int32_t, T>;

    T& mMember;
};

/// What the properties that stand for a link share.
class FXNodeProperty : public FXProperty
{
public:
    FXNodeProperty(const FXMetaProperty& meta, NodeKind kind, const char* nodeClass)
        : FXProperty(meta), mKind(kind), mClass(nodeClass)
    {}

    FXVariant GetValue() const override; // the name of what it refers to
    bool SetValue(const FXVariant&) override { return false; }
    NodeKind GetNodeKind() const override { return mKind; }
    const char* GetNodeClass() const override { return mClass; }
    uint32_t GetMemorySize() const override { return 16; }

protected:
    void ReportWrongClass(const FXBase& node) const;

private:
    NodeKind mKind;
    const char* mClass;
};

template<class Target, FXProperty::NodeKind Kind> class FXLinkProperty : public FXNodeProperty
{
public:
    FXLinkProperty(const FXMetaProperty& meta, FXPtr<Target>& link, const char* nodeClass = nullptr)
        : FXNodeProperty(meta, Kind, nodeClass), mLink(link)
    {}

    bool SetNode(FXBase* node) override
    {
        auto* target = dynamic_cast<Target*>(node);
        if (node && !target)
        {
            ReportWrongClass(*node);
            return false;
        }
        mLink = target;
        return true;
    }
    FXBase* GetNode() const override { return mLink.Get(); }

private:
    FXPtr<Target>& mLink;
};

class FXEnvironment;
class FXType;
using FXTypeProperty = FXLinkProperty<FXType, FXProperty::TypeNode>;
using FXEnvironmentProperty = FXLinkProperty<FXEnvironment, FXProperty::EnvironmentNode>;
template<class Shader> using FXShaderProperty = FXLinkProperty<Shader, FXProperty::ShaderNode>;
template<class Component> using FXComponentProperty = FXLinkProperty<Component, FXProperty::ComponentNode>;

/// Holds the value of a shader's variable: bool, int, float, packed colour or vector.
template<class T> class FXVarProperty : public FXProperty
{
public:
    FXVarProperty(Dictionary::Key name, const T& value)
        : FXProperty(FXVariantMetaProperty(name)), mValue(value)
    {}

    FXVariant GetValue() const override { return FXVariant(mValue); }
    bool SetValue(const FXVariant& value) override { return value.Get(mValue); }
    uint32_t GetMemorySize() const override { return sizeof(T) > 4 ? 28 : 20; }

private:
    T mValue;
};

/// Holds the name of a shader's texture.
class FXTextureVarProperty : public FXProperty
{
public:
    FXTextureVarProperty(Dictionary::Key name, std::string texture)
        : FXProperty(FXTextureMetaProperty(name)), mTexture(std::move(texture))
    {}

    FXVariant GetValue() const override { return FXVariant(mTexture); }
    bool SetValue(const FXVariant& value) override { return value.Get(mTexture); }
    uint32_t GetMemorySize() const override { return 41 + uint32_t(mTexture.size()); }

private:
    std::string mTexture;
};

/// Holds a value of any type.
class FXVariantProperty : public FXProperty
{
public:
    /// Takes the value over: the caller's is empty afterwards.
    FXVariantProperty(Dictionary::Key name, FXVariant& value)
        : FXProperty(FXVariantMetaProperty(name)), mValue(std::exchange(value, FXVariant()))
    {}

    FXVariant GetValue() const override { return mValue; }
    bool SetValue(const FXVariant& value) override
    {
        mValue = value;
        return true;
    }
    uint32_t GetMemorySize() const override { return 52 + mValue.GetMemorySize(); }

private:
    FXVariant mValue;
};

template<class T> void FXBase::Map(const FXMetaProperty& meta, T& member)
{
    AddProperty(new FXMappedProperty<T>(meta, member));
}
