#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "text/FontRender.h"
#include "text/FontTypefaceFactory.h"
#include "text/TextCache.h"

/// Where the program's typefaces live. They are loaded from the descriptions "Data:Font/*.fnt" and called by
/// the names of these files. Texts are drawn and measured with the functions of text/Font.h. Main thread.
///
/// The program starts it when the render device stands:
///
///     FontDB::Create();
///     FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryWin>());
///     FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
///     FontDB::Instance()->LoadAll(); // unless the option "nofonts" is given
///
/// and calls Destroy before the device goes.
///
/// A description is a Lua file with a table "font":
///
///     type         "FreeType2" or "Windows": see the factories, which read the rest
///     sizeDefault  pixels at a display height of 600
///     sizeLock     true: the same size at every display height
///     missingChar  drawn for letters that the typeface lacks; "?"
///     spaceChar    drawn for tabs; " "
class FontDB
{
public:
    /// False, and nothing happens, when there is one.
    static bool Create();
    static void Destroy();
    static FontDB* Instance(); // null before Create

    /// Two factories for one type name are a fatal error.
    void RegisterFactory(std::unique_ptr<FontTypefaceFactory> factory);

    /// Always true: a description of an unknown type is passed over, one that fails is reported.
    bool LoadAll();

    /// True when there is a new typeface.
    bool LoadFontFile(const char* path);

    /// Makes all typefaces anew, in the sizes of the present display mode. Happens by itself when that
    /// changes.
    void ReloadAll();

    /// An empty name means the default typeface, which is the first one that was loaded. Null: there is none
    /// of that name.
    FontTypeface* FindTypeface(std::string_view name) const;
    const std::string& GetDefaultName() const { return mDefaultName; }

    FontRender& GetRenderer() { return mRenderer; }

    /// Of what texts are drawn into.
    int GetPixelWidth() const { return mPixelWidth; }
    int GetPixelHeight() const { return mPixelHeight; }
    void SetPixelSize(int width, int height);
    void ResetPixelSize(); // to the display mode's

    /// Null without the typeface. Good until the next call.
    TextCache::Entry* LayOut(std::u16string_view text, const TextLayoutStyle&);

private:
    class ModeChangeCallback;

    FontDB();
    ~FontDB();
    Inv::ResourceRef FindResource(std::string_view name) const;
    FontTypefaceFactory* FindFactory(std::string_view type) const;
    void DropTypefaces();

    static FontDB* sInstance;

    FontRender mRenderer;
    std::vector<std::unique_ptr<FontTypefaceFactory>> mFactories;
    std::vector<Inv::ResourceRef> mTypefaces; // in the order of loading
    std::string mDefaultName;
    int mPixelWidth = 1, mPixelHeight = 1;
    TextCache mTexts;
    std::unique_ptr<ModeChangeCallback> mCallback;
};
