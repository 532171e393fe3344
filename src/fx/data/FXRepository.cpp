#include "fx/data/FXRepository.h"

#include <map>

#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"

namespace
{
std::map<Dictionary::Key, const FXClassRecord*>& GetClassRecords()
{
    static std::map<Dictionary::Key, const FXClassRecord*> records;
    return records;
}
}

void FXRepository::Register(const FXClassRecord& record)
{
    GetClassRecords()[record.key] = &record;
}

void FXRepository::Release(Dictionary::Key classKey)
{
    GetClassRecords().erase(classKey);
}

FXPtr<FXBase> FXRepository::CreateClass(FXBase* parent, Dictionary::Key name, Dictionary::Key classKey)
{
    AssertMainThread();
    const auto found = GetClassRecords().find(classKey);
    if (found == GetClassRecords().end())
    {
        dbTimeStampedTracefAux("FXRepository::CreateClass: Error, Unknown class name, %s",
                               Dictionary::Instance().GetString(classKey));
        return {};
    }
    return found->second->create(name, parent);
}
