#pragma once

#include <gtest/gtest.h>

#include "kits/fault/TestLog.h"
#include "tests/kits/core/TempFolder.h"
#include "tests/kits/draw/TestDevice.h"
#include "text/Font.h"
#include "text/FontDB.h"
#include "text/FontTypefaceFT2.h"
#include "text/FontTypefaceWin.h"

/// A device, the font database with its factories, and a folder "Data:Font" with font files and no
/// descriptions.
class FontTest : public testing::Test
{
protected:
    static constexpr int Width = 800, Height = 600;

    FontTest()
    {
        const std::filesystem::path fonts = "/usr/share/fonts/truetype/dejavu";
        std::filesystem::create_directory(data.Path("Font"));
        std::filesystem::create_symlink(fonts / "DejaVuSans.ttf", data.Path("Font/dejavusans.ttf"));
        std::filesystem::create_symlink(fonts / "DejaVuSansMono.ttf", data.Path("Font/dejavusansmono.ttf"));
    }

    ~FontTest() override
    {
        FontDB::Destroy();
        Inv::Shutdown();
        sp::Device::Shutdown();
    }

    /// The null device unless a test looks at pixels.
    void Start(bool draws = false)
    {
        ASSERT_TRUE(StartTestDevice(draws, Width, Height));
        FontDB::Create();
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryWin>());
        FontDB::Instance()->RegisterFactory(std::make_unique<FontTypefaceFactoryFT2>());
    }

    /// Writes the description and loads it.
    bool AddFont(const char* name, const std::string& table)
    {
        const std::string file = std::string("Font/") + name + ".fnt";
        data.Write(file.c_str(), "font = { " + table + " }");
        return FontDB::Instance()->LoadFontFile(("Data:" + file).c_str());
    }

    TempFolder data{"data"};
};
