#pragma once

namespace HavokPhy
{
/// Starts kits/physics: its memory comes from a pool of its own, its messages go to the physics channel.
/// Before blueprints are loaded and worlds are made. Main thread; twice is once.
void InitHavokSystem();
void QuitHavokSystem();
bool IsHavokSystemInitialized();

void ReportHavokError(const char* text, void* unused);

inline constexpr int StackAreaBytes = 512 * 1024;

/// The scratch memory of the thread that makes and deletes it.
class StackArea
{
public:
    explicit StackArea(int bytes);
    ~StackArea();
    StackArea(const StackArea&) = delete;
    StackArea& operator=(const StackArea&) = delete;

private:
    void* mArea;
    int mBytes;
};
}
