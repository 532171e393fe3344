#include "kits/phrase/LocString.h"

#include <utility>

struct LocString::Rep
{
    int key;
    std::u16string text;
};

constinit const LocString LocString::EmptyString;

LocString::LocString(std::u16string_view text, bool)
{
    if (!text.empty())
    {
        mRep = std::make_shared<const Rep>(Rep{-1, std::u16string(text)});
    }
}

LocString::LocString(const char16_t* text)
    : LocString(text ? std::u16string_view(text) : std::u16string_view())
{}

LocString::LocString(const std::u16string& text) : LocString(std::u16string_view(text)) {}

LocString::LocString(int key, std::u16string text)
    : mRep(std::make_shared<const Rep>(Rep{key, std::move(text)}))
{}

int LocString::GetKey() const
{
    return mRep ? mRep->key : 0;
}

const std::u16string& LocString::str() const
{
    static const std::u16string& none = *new std::u16string; // outlives static objects
    return mRep ? mRep->text : none;
}
