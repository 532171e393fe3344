#include "kits/fault/Rand.h"

#include <cerrno>
#include <mutex>

#include <sys/random.h>

namespace Crt
{

namespace
{

struct Generator
{
    std::recursive_mutex mutex;
    uint32_t state = 1;
};

/// Never destroyed: static objects may draw in their destructors.
Generator& TheGenerator()
{
    static Generator& generator = *new Generator;
    return generator;
}

}

int Rand()
{
    Generator& generator = TheGenerator();
    const std::lock_guard lock(generator.mutex);
    generator.state = generator.state * 214013u + 2531011u;
    return int(generator.state >> 16 & RandMax);
}

void Srand(uint32_t seed)
{
    Generator& generator = TheGenerator();
    const std::lock_guard lock(generator.mutex);
    generator.state = seed;
}

uint32_t RandStrong()
{
    uint32_t value = 0;
    while (getrandom(&value, sizeof value, 0) != sizeof value && errno == EINTR)
    {
    }
    return value;
}

RandLock::RandLock()
{
    TheGenerator().mutex.lock();
}

RandLock::~RandLock()
{
    TheGenerator().mutex.unlock();
}

}
