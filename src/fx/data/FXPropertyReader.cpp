#include "fx/data/FXPropertyReader.h"

#include <algorithm>

#include "fx/data/FXProperty.h"
#include "fx/data/FXRepository.h"
#include "kits/script/LuaConfig.h"
#include "kits/script/LuaRead.h"

class FXPropertyReader::TableScope
{
public:
    TableScope(FXPropertyReader& reader, const std::string& name) : mReader(reader)
    {
        if (!reader.mText.TableExists(name) || !reader.mText.PushTable(name))
        {
            reader.Fail(name, "must be a table");
        }
        reader.mTables.push_back(name);
    }
    ~TableScope()
    {
        mReader.mText.PopTable();
        mReader.mTables.pop_back();
    }
    TableScope(const TableScope&) = delete;
    TableScope& operator=(const TableScope&) = delete;

private:
    FXPropertyReader& mReader;
};

void FXPropertyReader::Fail(const std::string& name, const std::string& reason) const
{
    std::string place;
    for (const std::string& table : mTables)
    {
        place += table + ".";
    }
    throw LuaRead::Exception(place + name + " " + reason);
}

template<class Value> Value FXPropertyReader::Get(const std::string& name)
{
    if constexpr (std::is_same_v<Value, Math::Vector3f>)
    {
        const TableScope scope(*this, name);
        return {Get<float>("1"), Get<float>("2"), Get<float>("3")};
    }
    else if constexpr (std::is_same_v<Value, std::string>)
    {
        std::string text;
        if (!mText.GetString(name, text))
        {
            Fail(name, "must be a text");
        }
        return text;
    }
    else if constexpr (std::is_same_v<Value, bool>)
    {
        if (mText.GetType(name) != LuaConfig::Boolean)
        {
            Fail(name, "must be true or false");
        }
        return mText.GetBoolean(name, false);
    }
    else
    {
        double number = 0;
        using Limits = std::numeric_limits<Value>;
        if (!mText.GetNumber(name, number) || !(number >= Limits::lowest() && number <= Limits::max()))
        {
            Fail(name, "must be a number");
        }
        return Value(number);
    }
}

FXPtr<FXBase> FXPropertyReader::ReadObject(const std::string& table, FXBase* parent, const char* defaultClass)
{
    const TableScope scope(*this, table);
    const bool namesClass = mText.GetType("class") != LuaConfig::Nil || !defaultClass;
    const std::string className = namesClass ? Get<std::string>("class") : defaultClass;
    std::string name;
    if (mText.GetString("name", name) && name.find('.') != name.npos)
    {
        Fail("name", "has a dot");
    }

    const FXPtr<FXBase> object = FXRepository::CreateClass(
        parent, name.empty() ? Dictionary::Key::INVALID : KeyOf(name), KeyOf(className));
    if (!object)
    {
        Fail("class", "is unknown: " + className);
    }
    object->ReadProperties(*this);
    RefuseUnknownNames(*object);
    object->ApplyDefaults();
    return object;
}

void FXPropertyReader::RefuseUnknownNames(const FXBase& object)
{
    for (auto entry = mText.IterateBegin(); entry != mText.IterateEnd(); ++entry)
    {
        const std::string name = entry.GetName();
        if (name != "class" && name != "name" && !object.FindProperty(KeyOf(name)))
        {
            Fail(name, "is no property");
        }
    }
}

void FXPropertyReader::Read(FXProperty& property, FXBase& owner)
{
    if (mText.GetType(property.GetMetaProperty().GetName()) == LuaConfig::Nil)
    {
        return;
    }
    if (property.GetNodeKind() != FXProperty::NoNode)
    {
        ReadNode(property, owner);
    }
    else
    {
        property.SetValue(ReadValue(property));
    }
}

void FXPropertyReader::ReadNode(FXProperty& property, FXBase& owner)
{
    const std::string name = property.GetMetaProperty().GetName();
    const FXPtr<FXBase> node = mText.TableExists(name)
                                   ? ReadObject(name, &owner, property.GetNodeClass())
                                   : FXPtr<FXBase>(mTypes.LoadType(Get<std::string>(name)));
    if (!node)
    {
        Fail(name, "names an effect that can't be loaded");
    }
    if (!property.SetNode(node.Get()))
    {
        Fail(name, "is of the wrong class");
    }
}

FXVariant FXPropertyReader::ReadValue(const FXProperty& property)
{
    const FXMetaProperty& meta = property.GetMetaProperty();
    const std::string name = meta.GetName();
    switch (property.GetValue().GetType())
    {
    case FXVariant::Float:
        return FXVariant(Get<float>(name));
    case FXVariant::Bool:
        return FXVariant(Get<bool>(name));
    case FXVariant::Int:
        return FXVariant(meta.valueNames.empty() ? Get<int32_t>(name) : ReadChoice(name, meta.valueNames));
    case FXVariant::Vector:
        return FXVariant(Get<Math::Vector3f>(name));
    case FXVariant::Colour:
        return FXVariant(Get<MathPrim::PackedColour>(name));
    case FXVariant::FloatCurve:
        return ReadCurve<float>(name);
    case FXVariant::VectorCurve:
        return ReadCurve<Math::Vector3f>(name);
    case FXVariant::ColourCurve:
        return ReadCurve<MathPrim::PackedColour>(name);
    default:
        return FXVariant(Get<std::string>(name));
    }
}

int FXPropertyReader::ReadChoice(const std::string& name, const std::vector<const char*>& choices)
{
    const std::string choice = Get<std::string>(name);
    const auto found = std::find(choices.begin(), choices.end(), choice);
    if (found == choices.end())
    {
        Fail(name, "can't be " + choice);
    }
    return int(found - choices.begin());
}

template<class Value> FXVariant FXPropertyReader::ReadCurve(const std::string& name)
{
    std::vector<float> times;
    std::vector<Value> values;
    int mode = FXCurveLinear;
    if (mText.TableExists(name))
    {
        const TableScope curve(*this, name);
        for (std::string key = "1"; mText.TableExists(key); key = std::to_string(times.size() + 1))
        {
            if (times.size() == TimeVarying<Value>::MaxKeys)
            {
                Fail(key, "is one key too many");
            }
            const TableScope scope(*this, key);
            times.push_back(Get<float>("1"));
            values.push_back(Get<Value>("2"));
        }
        if (mText.GetType("mode") != LuaConfig::Nil)
        {
            mode = ReadChoice("mode", {"linear", "smooth", "spline"});
        }
    }
    TimeVarying<Value> curve;
    if (values.empty())
    {
        curve.SetConstant(Get<Value>(name));
    }
    else
    {
        curve.SetList(uint8_t(mode), times, values);
    }
    return FXVariant(curve);
}
