#pragma once

#include "kits/calc/Types.h"
#include "kits/host/Ime.h"

/// Draws what an input method composes. Its colours stand in "Data:Ime.lua".
class ImeDrawing final : public Plat::Render2DInterface
{
public:
    /// Starts the input method. False when the file lacks a value.
    static bool Load();
    static void Unload();

    /// After the screens.
    static void Render();

    void DrawText(const char* font, const char16_t* text, float x, float y, const float colour[4]) override;
    void MeasureText(const char* font, const char16_t* text, float& width, float& height) override;
    float GetTextWidth(const char* font, const char16_t* text) override;
    void DrawTriangles(const Plat::ImeVertex* vertices, int count) override;
    void DrawTriangleFan(const Plat::ImeVertex* vertices, int count) override;

private:
    static bool ReadStyle();
};
