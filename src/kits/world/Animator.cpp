#include "kits/world/Animator.h"

#include <atomic>

static std::atomic<uint32_t> nextSerial{0};

EntityAnimator::EntityAnimator() : serial(nextSerial++) {}

EntityAnimator::~EntityAnimator() = default;
