#pragma once

#include "text/FontTypefaceFactory.h"

/// Typefaces from font files that lie beside their descriptions. Letters that a file lacks are taken from
/// the faces that are installed on the system.
///
///     font = { type = "FreeType2", file = "dejavusans.ttf", sizeDefault = 13 }
class FontTypefaceFactoryFT2 final : public FontTypefaceFactory
{
public:
    FontTypefaceFactoryFT2();
    ~FontTypefaceFactoryFT2() override;

    const char* GetTypeName() const override { return "FreeType2"; }
    std::unique_ptr<FontTypeface> CreateTypeface(const char* name, const char* path,
                                                 const LuaConfig& description) override;

private:
    class Files;
    std::shared_ptr<Files> mFiles; // shared with the typefaces
};
