#pragma once

#include <cstdint>

#include "kits/core/Inv.h"

/// How a letter is set, in pixels.
struct GlyphMetrics
{
    int advance = 0; // from its pen position to that of the next letter, without kerning
    int lineHeight = 0;
    int left = 0, top = 0;     // the bitmap's corner, from the pen position and from the top of the line
    int width = 0, height = 0; // of the bitmap; 0 for blanks
};

/// Turns UTF-16 characters into letters. The resource's name is the name by which texts ask for the typeface.
/// Main thread.
class FontTypeface : public Inv::NamedResource
{
public:
    struct Letter
    {
        virtual ~Letter() = default;

        char16_t character = 0;
        GlyphMetrics metrics;
        int page = 0;                         // that holds the bitmap
        float u0 = 0, v0 = 0, du = 0, dv = 0; // the bitmap's place there: corner and size, 0 to 1
    };

    enum SpecialChar
    {
        MissingChar, // drawn for what the typeface cannot draw; "?" unless the description names another
        SpaceChar    // drawn for tabs; " "
    };

    /// Draws the letter at its first use. Null when it cannot be drawn. It lives as long as the typeface, at
    /// the same place.
    virtual const Letter* GetLetter(char16_t character) = 0;

    /// Pixels from one letter's pen position to the next one's, never negative. Either may be null.
    virtual int GetAdvance(const Letter* left, const Letter* right) = 0;

    /// Of a line.
    virtual int GetHeight() const = 0;

    /// The path of the description that defined the typeface.
    virtual const char* GetSource() const = 0;

    /// False when not even the missing character can be drawn.
    virtual bool IsValid() = 0;

    virtual char16_t GetSpecialChar(SpecialChar which) const = 0;
    virtual void SetSpecialChar(SpecialChar which, char16_t character) = 0;
};
