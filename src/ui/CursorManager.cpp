#include "ui/CursorManager.h"

#include "kits/calc/Text.h"
#include "kits/core/DataFile.h"
#include "kits/fault/Assert.h"
#include "kits/fault/Fault.h"
#include "kits/script/LuaConfig.h"
#include "kits/vault/Path.h"
#include "renderanim/image/Image.h"

namespace
{
constexpr uint32_t Side = 32; // pixels
constexpr const char* ListFile = "data:art/cursor/cursorlist.lua";

std::unique_ptr<CursorManager> manager;

bool IsLessNoCase(std::string_view a, std::string_view b)
{
    return std::ranges::lexicographical_compare(
        a, b, [](char x, char y) { return ToLowerAscii(x) < ToLowerAscii(y); });
}

/// 0 when there is no usable image.
Plat::Input::CursorHandle CreateCursor(const char* name, int32_t hotspotX, int32_t hotspotY)
{
    const std::unique_ptr<Image> image =
        Image::Load(Fault::Format("data:art/cursor/%s.tga", name).c_str(), IT_Colour32);
    if (!image)
    {
        dbWarningfAux(ArtChannel, "Cursor image [%s] not found. Load failed.", name);
        return 0;
    }
    if (image->Width() != Side || image->Height() != Side)
    {
        dbWarningfAux(ArtChannel, "Cursor image [%s] not 32x32. Load failed.", name);
        return 0;
    }
    const auto* pixels = reinterpret_cast<const uint32_t*>(image->GetLevel(0).bytes);
    Plat::Input::CursorDesc cursor{hotspotX, hotspotY, {}};
    for (uint32_t x = 0; x < Side; ++x)
    {
        for (uint32_t up = 0; up < Side; ++up)
        {
            cursor.pixels[x * Side + up] = pixels[(Side - 1 - up) * Side + x];
        }
    }
    return Plat::Input::CreateCursor(cursor);
}
}

CursorManager* CursorManager::Instance()
{
    return manager.get();
}

void CursorManager::Shutdown()
{
    manager.reset();
}

CursorManager::~CursorManager()
{
    for (const CursorEntry& cursor : mCursors)
    {
        Plat::Input::DestroyCursor(cursor.handle);
    }
}

bool CursorManager::Load(std::vector<CursorListEntry>& entries)
{
    AssertMainThread();
    entries.clear();
    DataFile file(ListFile);
    if (!file.IsLoaded() || !file.TableExists("cursorlist"))
    {
        return false;
    }
    file.PushTable("cursorlist");
    for (auto row = file.IterateBegin(); row != file.IterateEnd(); ++row)
    {
        if (row.GetType() != LuaConfig::Table)
        {
            continue;
        }
        file.PushTable(row.GetName());
        std::string name;
        double x = 0, y = 0;
        if (file.GetString("TGAName", name) && name.size() < size_t(fs::MaxPath) &&
            file.GetNumber("XHotspot", x) && file.GetNumber("YHotspot", y))
        {
            const auto pixel = [](double value) { return int32_t(std::clamp(value, 0.0, double(Side - 1))); };
            entries.push_back({name, pixel(x), pixel(y)});
        }
        else
        {
            dbWarningfAux(ArtChannel, "CURSOR -- Failed to read entry in cursor file '%s'", ListFile);
        }
        file.PopTable();
    }
    file.PopTable();
    file.TellUnread();
    return true;
}

/// The first whose name is not less.
size_t CursorManager::FindPlace(std::string_view name) const
{
    const auto place = std::lower_bound(
        mCursors.begin(), mCursors.end(), name,
        [](const CursorEntry& entry, std::string_view n) { return IsLessNoCase(entry.name, n); });
    return size_t(place - mCursors.begin());
}

bool CursorManager::LoadCursor(const char* name, int32_t hotspotX, int32_t hotspotY)
{
    const Plat::Input::CursorHandle handle = CreateCursor(name, hotspotX, hotspotY);
    if (!handle)
    {
        return false;
    }
    const size_t place = FindPlace(name);
    if (place <= mCurrent && mCurrent != None)
    {
        ++mCurrent;
    }
    mCursors.insert(mCursors.begin() + ptrdiff_t(place), {name, handle});
    return true;
}

bool CursorManager::ReplaceCursor(const char* name, int32_t hotspotX, int32_t hotspotY)
{
    if (!LoadCursor(name, hotspotX, hotspotY))
    {
        return false;
    }
    const size_t place = FindPlace(name), old = place + 1;
    if (old < mCursors.size() && StrEqualNoCase(mCursors[old].name, name))
    {
        if (mCurrent == old)
        {
            Select(place);
        }
        Plat::Input::DestroyCursor(mCursors[old].handle);
        mCursors.erase(mCursors.begin() + ptrdiff_t(old));
        if (mCurrent > old && mCurrent != None)
        {
            --mCurrent;
        }
    }
    return true;
}

bool CursorManager::SetCursor(const char* name)
{
    AssertMainThread();
    const size_t place = name ? FindPlace(name) : mCursors.size();
    if (place == mCursors.size() || !StrEqualNoCase(mCursors[place].name, name))
    {
        return false;
    }
    if (place != mCurrent)
    {
        Select(place);
    }
    return true;
}

void CursorManager::Select(size_t index)
{
    mCurrent = index;
    Plat::Input::SetCursor(mCursors[index].handle);
}

void CursorManager::SaveVisibility()
{
    mVisibilityCount = Plat::Input::GetCursorVisibilityCount();
    Plat::Input::FlushCursorVisibility();
}

void CursorManager::SyncVisibility()
{
    for (int count = Plat::Input::GetCursorVisibilityCount(); count < mVisibilityCount; ++count)
    {
        Plat::Input::HideCursor();
    }
    for (int count = Plat::Input::GetCursorVisibilityCount(); count > mVisibilityCount; --count)
    {
        Plat::Input::ShowCursor();
    }
}

bool Cursor::Setup(Mode)
{
    if (manager)
    {
        return false;
    }
    manager = std::make_unique<CursorManager>();
    if (!manager->LoadCursor("default", 0, 0) || !manager->SetCursor("default"))
    {
        manager.reset();
        return false;
    }
    return true;
}
