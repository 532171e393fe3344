#include "kits/fault/Assert.h"

#include "kits/fault/Fault.h"

#include <pthread.h>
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

void Fault::CalledOnOtherThread(const char* sourceFile, int line, const char* function)
{
    char name[16] = ""; // the longest that the system keeps
    pthread_getname_np(pthread_self(), name, sizeof name);
    dbFatal(sourceFile, line, "%s belongs to the main thread, but was called on \"%s\"", function, name);
}
