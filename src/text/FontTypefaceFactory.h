#pragma once

#include <memory>

#include "text/FontTypeface.h"

class LuaConfig;

/// Makes the typefaces of one kind from their descriptions.
class FontTypefaceFactory
{
public:
    virtual ~FontTypefaceFactory() = default;

    /// The "type" of the descriptions that it understands; letter case does not count.
    virtual const char* GetTypeName() const = 0;

    /// description: the table "font" is entered. Null when it cannot be done.
    virtual std::unique_ptr<FontTypeface> CreateTypeface(const char* name, const char* path,
                                                         const LuaConfig& description) = 0;

protected:
    /// The size in pixels for the present display mode. False when the description has none that makes sense.
    static bool ReadFontSize(const LuaConfig& description, float& size);

    static void ReadSpecialChars(const LuaConfig& description, FontTypeface& typeface);
};
