#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "kits/host/Input.h"

/// A row of "data:art/cursor/cursorlist.lua".
struct CursorListEntry
{
    std::string name; // also of the image "data:art/cursor/<name>.tga"
    int32_t hotspotX, hotspotY;
};

/// The mouse pointers, by name in any letter case. Main thread.
class CursorManager
{
public:
    ~CursorManager();

    /// Null before Cursor::Setup and after Shutdown.
    static CursorManager* Instance();
    static void Shutdown();

    /// Reads the file. Rows that lack something are left out; false when there is no list.
    static bool Load(std::vector<CursorListEntry>& entries);

    /// Images have 32 x 32 pixels. A second pointer of one name hides the first. False: no such image.
    bool LoadCursor(const char* name, int32_t hotspotX, int32_t hotspotY);

    /// The same, and the old pointer of the name goes, unless there is no new one.
    bool ReplaceCursor(const char* name, int32_t hotspotX, int32_t hotspotY);

    /// False, and nothing changes, for unknown names.
    bool SetCursor(const char* name);

    /// Keeps the platform's count of hiding and showing and sets it as at the program's start, hidden once.
    /// SyncVisibility brings the count back.
    void SaveVisibility();
    void SyncVisibility();

private:
    struct CursorEntry
    {
        std::string name;
        Plat::Input::CursorHandle handle;
    };

    static constexpr size_t None = SIZE_MAX;

    size_t FindPlace(std::string_view name) const;
    void Select(size_t index);

    std::vector<CursorEntry> mCursors; // by name without regard to case, newer ones first
    size_t mCurrent = None;
    int mVisibilityCount = 0; // as kept; above 0 the pointer is hidden
};

namespace Cursor
{
enum Mode : int32_t
{
    MODE_Platform = 1 // pointers of the window system
};

/// Makes the manager and selects the pointer "default". False when that is missing or there is a manager.
bool Setup(Mode);
}
