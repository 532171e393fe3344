#pragma once

namespace ra
{
// Around every part of the frame in which worker threads move objects on. What the frame's single-threaded
// services must not do meanwhile, they find out by IsParallelUpdate. Main thread.

void BeginParallelUpdate();
void EndParallelUpdate();
bool IsParallelUpdate(); // any thread
}
