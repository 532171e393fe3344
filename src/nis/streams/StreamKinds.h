#pragma once

class StreamManager;

namespace NIS
{
class ScreenFadeHolder;

/// The factories of all kinds of stream. Tools, which only read and write, have no screen.
void RegisterStreamKinds(StreamManager& factories, ScreenFadeHolder* screen);
}
