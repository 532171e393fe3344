#include "text/FontTypefaceFactory.h"

#include "kits/draw/Device.h"
#include "kits/fault/Utf.h"
#include "kits/script/LuaConfig.h"

bool FontTypefaceFactory::ReadFontSize(const LuaConfig& description, float& size)
{
    constexpr float DesignHeight = 600, Largest = 4000; // pixels
    if (!LCGetFloat(description, "sizeDefault", size))
    {
        return false;
    }
    bool locked = false;
    LCGetBool(description, "sizeLock", locked);
    const sp::Device* device = sp::Device::Instance();
    if (!locked && device)
    {
        size *= float(device->GetMode().height) / DesignHeight;
    }
    return size > 0 && size < Largest;
}

void FontTypefaceFactory::ReadSpecialChars(const LuaConfig& description, FontTypeface& typeface)
{
    std::string text;
    if (description.GetString("missingChar", text) && !text.empty())
    {
        typeface.SetSpecialChar(FontTypeface::MissingChar, Fault::ToWide(text)[0]);
    }
    if (description.GetString("spaceChar", text) && !text.empty())
    {
        typeface.SetSpecialChar(FontTypeface::SpaceChar, Fault::ToWide(text)[0]);
    }
}
