#pragma once

namespace sp
{
/// What the card of the current context can do, for those who choose its work.
struct CardSpeed
{
    int tier; // 1: a processor that draws by itself, 5: a strong card
    int videoMemoryMB;

    /// Draws for a few milliseconds. The context's state is spoilt afterwards.
    static CardSpeed Measure();
};
}
