#pragma once

#include <cstdint>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "fx/data/FXPtr.h"
#include "kits/core/Dictionary.h"

class FXObjectManagerInterface;
class FXProperty;
class FXPropertyReader;
struct FXClassRecord;
struct FXMetaProperty;

namespace fs
{
class ByteStreamAdapterExt;
}

namespace fx
{
inline constexpr const char* RootFolder = "Data:ART\\FX\\";

/// The name itself when it has an alias, else below the root folder.
std::string MakePath(const std::string& name);
}

/// What a definition takes, with all that it refers to.
struct FXMemoryStats
{
    const char* name = "";
    const char* className = "";
    std::set<std::string> shared; // textures and models
    uint32_t bytes = 0;
};

/// A piece of effect data: a type, a shader, an environment, a component. Loaded once and shared by all live
/// effects that are made from it. Main thread, but for the count of links.
class FXBase : public FXRefCounted
{
public:
    enum Category
    {
        NoCategory = 0,
        TypeCategory = 1,
        ShaderCategory = 2,
        EnvironmentCategory = 4,
        ComponentCategory = 5
    };

    explicit FXBase(Dictionary::Key name = {}, FXBase* parent = nullptr);
    ~FXBase() override;

    /// A dot in the name is a fatal error.
    void SetName(Dictionary::Key name);
    Dictionary::Key GetNameKey() const { return mNameKey; }
    const char* GetName() const { return mName; }

    /// For messages: the name of the effect file that holds it.
    const char* GetRootName() const { return mParent ? mParent->GetRootName() : mName; }

    Category GetCategory() const;
    virtual const FXClassRecord& GetRegistration() const;

    /// Its owner. Without one it has a file of its own, and others refer to it by name.
    FXBase* GetParent() const { return mParent; }
    void SetParent(FXBase* parent) { mParent = parent; }

    // In this order: it has been read, it is about to be used, it is no longer needed.
    virtual void OnLoaded(FXObjectManagerInterface*) {}
    virtual void Prepare() {}
    virtual void Unprepare() {}
    virtual bool NeedsPrepare() const { return false; }
    void PrepareIfNeeded();

    // The stored form. Both throw fs::StreamException.
    virtual void Write(fs::ByteStreamAdapterExt&, bool /*withClassKey*/) const {}
    virtual void Read(fs::ByteStreamAdapterExt&, uint32_t /*version*/) {}

    /// Takes what the text says about its properties, and leaves the others alone.
    virtual void ReadProperties(FXPropertyReader& reader);

    /// Fills in what file or text left open.
    virtual void ApplyDefaults() {}

    /// Lists the properties anew. The list is empty until then: playing needs none.
    void BuildPropertyMap();
    const std::vector<std::unique_ptr<FXProperty>>& GetProperties() const { return mProperties; }
    FXProperty* FindProperty(Dictionary::Key name) const;
    void ListReferenceProperties(std::vector<FXProperty*>& out) const;

    /// What is disabled is not drawn.
    bool IsEnabled() const { return mIsEnabled; }
    void SetEnabled(bool isEnabled) { mIsEnabled = isEnabled; }

    /// One flag for a whole tree of owners, kept by its root.
    bool GetRootFlag(bool localOnly) const;
    virtual void SetRootFlag(bool flag);

    virtual void GetMemoryStats(FXMemoryStats& stats) const; // often adds a fixed number, not a size

protected:
    virtual void ListProperties() {}
    void AddProperty(FXProperty* property); // takes it
    template<class T> void Map(const FXMetaProperty& meta, T& member);

    static void AddMemoryStats(FXMemoryStats& stats, const FXBase* part); // which may be null

private:
    Dictionary::Key mNameKey;
    bool mIsEnabled = true, mRootFlag = false;
    const char* mName = "";
    FXBase* mParent;
    std::vector<std::unique_ptr<FXProperty>> mProperties;
};

/// Belongs to an effect type and can't be spawned by itself.
class FXComponent : public FXBase
{
public:
    static constexpr Category ClassCategory = ComponentCategory;
    using FXBase::FXBase;

    void Prepare() override = 0;
    bool NeedsPrepare() const override { return mNeedsPrepare; }
    void GetMemoryStats(FXMemoryStats& stats) const override;

protected:
    bool mNeedsPrepare = true;
};
