#pragma once

#include "kits/online/Core.h"

/// Whatever uses the online layer owns one. The first gives the layer its memory and its clock, the last
/// takes them away. Main thread.
class QuazalInitializer
{
public:
    QuazalInitializer();
    ~QuazalInitializer();
    QuazalInitializer(const QuazalInitializer&) = delete;
    QuazalInitializer& operator=(const QuazalInitializer&) = delete;
};

namespace Quazal
{

/// The program's millisecond clock, which wraps after 49 days, made wide. The layer's clock while it lives.
class CustomTimeProvider : public TimeProvider
{
public:
    CustomTimeProvider();
    ~CustomTimeProvider() override;

    uint64_t GetTime() override;

private:
    uint32_t mLast = 0, mWraps = 0; // guarded by the layer's lock
};

}
