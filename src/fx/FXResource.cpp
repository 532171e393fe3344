#include "fx/FXResource.h"

#include "fx/FXManager.h"
#include "kits/vault/Services.h"

std::string FXGetFilePath(std::string_view name)
{
    return std::string(fx::RootFolder).append(name).append(".bfx");
}

FXBase* FXResource::GetType() const
{
    FXManager* manager = FXManager::Instance();
    return manager ? manager->TypeGet(GetName()) : nullptr;
}

FXResourceTypeInfo& FXResourceTypeInfo::Instance()
{
    static FXResourceTypeInfo* info = new FXResourceTypeInfo; // the warehouse may ask at the very end
    return *info;
}

void FXResourceTypeInfo::PrepareToLoad(const char* name)
{
    LoadScheduler::AddFileToSharedBatch(FXGetFilePath(name));
}

Inv::NamedResource* FXResourceTypeInfo::Load(const char* name)
{
    auto* resource = new FXResource;
    resource->SetName(name);
    resource->GetType();
    return resource;
}
