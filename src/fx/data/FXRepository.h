#pragma once

#include "fx/data/FXBase.h"

/// What is known of a class of effect data without an object of it.
struct FXClassRecord
{
    Dictionary::Key key; // of its name; effect files hold it
    FXBase::Category category = FXBase::NoCategory;
    FXBase* (*create)(Dictionary::Key name, FXBase* parent) = nullptr; // null when memory is out
};

/// The classes of effect data by name. Main thread.
class FXRepository
{
public:
    /// Replaces an earlier class of that name. The record must last.
    static void Register(const FXClassRecord& record);
    static void Release(Dictionary::Key classKey);

    /// Empty, and a line in the log, for an unknown class.
    static FXPtr<FXBase> CreateClass(FXBase* parent, Dictionary::Key name, Dictionary::Key classKey);
};

/// Finds what an effect refers to by name.
class FXTypeSource
{
public:
    virtual ~FXTypeSource() = default;

    /// Null when there is none. It stays the source's.
    virtual FXBase* LoadType(const std::string& name) = 0;
};
