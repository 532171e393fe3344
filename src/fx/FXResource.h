#pragma once

#include <string>

#include "kits/core/Inv.h"

class FXBase;

/// The file that holds the effect of that name.
std::string FXGetFilePath(std::string_view name);

/// An effect as the warehouse knows it, so that it can be loaded ahead along with everything else.
class FXResource : public Inv::NamedResource
{
public:
    /// It is the effect manager's, and goes when that is reset. Null without one.
    FXBase* GetType() const;
};

class FXResourceTypeInfo : public Inv::ResourceTypeInfo
{
public:
    static FXResourceTypeInfo& Instance();

    const char* GetTypeName() const override { return "FXResource"; }
    bool CanDeferLoading() const override { return true; }
    void PrepareToLoad(const char* name) override;
    Inv::NamedResource* Load(const char* name) override;
};
