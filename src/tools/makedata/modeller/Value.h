#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Types.h"

struct lua_State;

namespace Modeller
{
/// What a recipe says, copied out of Lua. Every getter throws std::runtime_error with the value's place in
/// the recipe when it finds something else than it was asked for.
class Value
{
public:
    /// The value at a stack index. A table that is named twice is copied once; functions count as nil.
    static Value FromLua(lua_State* L, int index, const std::string& place);

    explicit operator bool() const { return mKind != Nil && (mKind != Boolean || mNumber != 0); }
    bool IsNil() const { return mKind == Nil; }
    bool IsNumber() const { return mKind == Number; }
    bool IsText() const { return mKind == Text; }
    bool IsTable() const { return mKind == Table; }

    /// Nil when it is missing.
    Value operator[](const std::string& name) const;
    Value At(size_t index) const; // from 0

    // Empty for nil.
    const std::vector<Value>& GetList() const;
    const std::map<std::string, Value>& GetFields() const;

    float GetNumber() const;
    float GetNumber(float absent) const { return IsNil() ? absent : GetNumber(); }
    int GetCount(int absent, int least = 1) const;
    const std::string& GetText() const;
    std::string GetText(const std::string& absent) const { return IsNil() ? absent : GetText(); }
    bool GetFlag(bool absent) const { return IsNil() ? absent : bool(*this); }

    // One number stands for all components.
    Math::Vector2f GetVector2() const;
    Math::Vector2f GetVector2(const Math::Vector2f& absent) const { return IsNil() ? absent : GetVector2(); }
    Math::Vector3f GetVector() const;
    Math::Vector3f GetVector(const Math::Vector3f& absent) const { return IsNil() ? absent : GetVector(); }

    /// 0xRRGGBB as red, green and blue from 0 to 1.
    Math::Vector3f GetColour() const;

    /// The fields `scale`, `turn` and `at`, applied in this order.
    Math::Matrix43f GetPlacement() const;

    /// The same for all mentions of one table.
    const void* GetIdentity() const { return mTable.get(); }

    [[noreturn]] void Refuse(const std::string& reason) const;

private:
    enum Kind
    {
        Nil,
        Boolean,
        Number,
        Text,
        Table
    };
    struct Entries;
    class Copier;

    Kind mKind = Nil;
    double mNumber = 0;
    std::string mText;
    std::shared_ptr<Entries> mTable;
    std::string mPlace; // "tank.shapes[3].size"
};

/// Degrees around z (right side up), then x (nose down), then y (to the right).
Math::Matrix3f MakeTurn(const Math::Vector3f& degrees);

/// Runs FOLDER/NAME.lua and gives the table that it returns. `include "other"` in it runs a file of the
/// same folder once, or the one that a name with an alias leads to.
Value LoadRecipe(const std::string& folder, const std::string& name);
}
