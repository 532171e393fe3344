#pragma once

#include "text/FontTypefaceFactory.h"

/// Typefaces that are installed on the system, by the name of the face.
///
///     font = { type = "Windows", name = "DejaVu Sans", sizeDefault = 12, bold = true }
class FontTypefaceFactoryWin final : public FontTypefaceFactory
{
public:
    const char* GetTypeName() const override { return "Windows"; }
    std::unique_ptr<FontTypeface> CreateTypeface(const char* name, const char* path,
                                                 const LuaConfig& description) override;
};
