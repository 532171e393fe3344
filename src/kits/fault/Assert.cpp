#include "kits/fault/Assert.h"

#include "kits/fault/Fault.h"

void Fault::AssertFailed(const char* sourceFile, int line, const char* condition)
{
    dbFatal(sourceFile, line, "Assertion failed: %s", condition);
}
