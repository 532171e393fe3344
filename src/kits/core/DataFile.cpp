#include "kits/core/DataFile.h"

#include "kits/fault/Fault.h"

DataFile::DataFile(const std::string& path)
    : LuaConfig(path), mUnread(*this), mIsLoaded(LuaConfigSave::LoadLua(*this, path))
{}

void DataFile::TellUnread()
{
    for (const std::string& problem : mUnread.Find())
    {
        dbWarningfAux(dbChannel("DATA"), "%s: %s", GetName(), problem);
    }
}
