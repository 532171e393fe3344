#include "kits/world/Animator.h"

#include <atomic>

namespace
{
std::atomic<uint32_t> nextSerial{0};
}

EntityAnimator::EntityAnimator() : serial(nextSerial++) {}

EntityAnimator::~EntityAnimator() = default;
