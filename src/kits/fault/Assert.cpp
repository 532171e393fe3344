#include "kits/fault/Assert.h"

#include "kits/fault/Fault.h"

#include <unistd.h>

bool Fault::IsMainThread()
{
    static thread_local const bool isMain = gettid() == getpid();
    return isMain;
}

void Fault::AssertFailed(const char* sourceFile, int line, const char* condition)
{
    dbFatal(sourceFile, line, "Assertion failed: %s", condition);
}
