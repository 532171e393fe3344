#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

/// A text that players read. It never changes and is shared: copying is cheap. Any thread.
class LocString
{
public:
    constexpr LocString() = default;
    LocString(std::u16string_view text, bool unused = false);
    LocString(const char16_t* text); // null is the empty text
    LocString(const std::u16string& text);

    static const LocString EmptyString; // usable before main

    /// The id of the text; 0 for no text, -1 for a text without an id.
    int GetKey() const;

    const std::u16string& str() const;
    const char16_t* c_str() const { return str().c_str(); }
    size_t size() const { return str().size(); }
    bool empty() const { return str().empty(); }
    void reset() { mRep.reset(); }

    operator const std::u16string&() const { return str(); }
    operator std::u16string_view() const { return str(); }

    /// Compares the texts, not their ids.
    template<class T>
        requires std::is_convertible_v<const T&, std::u16string_view>
    bool operator==(const T& other) const
    {
        return std::u16string_view(str()) == std::u16string_view(other);
    }

private:
    friend class Localizer;
    struct Rep;

    LocString(int key, std::u16string text);

    std::shared_ptr<const Rep> mRep;
};
