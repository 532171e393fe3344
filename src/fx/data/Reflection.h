#pragma once

#include <array>
#include <bit>
#include <cmath>

#include "fx/data/EffectFile.h"
#include "fx/data/FXRepository.h"
#include "fx/data/TimeVarying.h"
#include "kits/tone/DataAccess.h"

namespace fx
{
template<class Value> void WriteCurve(const TimeVarying<Value>& curve, fs::ByteStreamAdapterExt& stream);
template<class Value> void ReadCurve(TimeVarying<Value>& curve, fs::ByteStreamAdapterExt& stream);

/// The members that a class adds to its base, in the order in which they are stored.
template<class T> class Reflection
{
public:
    using Access = tonekit::DataAccess<T>;
    using WriteMember = void (*)(const T&, fs::ByteStreamAdapterExt&);
    using ReadMember = void (*)(T&, fs::ByteStreamAdapterExt&);

    class List
    {
    public:
        /// A bool, a number or an enumeration of one byte.
        template<class M> void Add(const char* name, M T::*member)
        {
            mEntries.push_back(tonekit::MakeDataAccess(name, mPrototype, mPrototype.*member));
        }
        template<class Target> void Add(const char* name, FXPtr<Target> T::*link)
        {
            Append<tonekit::DataAccessWrappedPointerImp<T, FXPtr<Target>, FXBase, FXPtrReflection>>(
                name, OffsetOf(link));
        }
        template<class Target, size_t Count>
        void Add(const char* name, std::array<FXPtr<Target>, Count> T::*links)
        {
            Append<tonekit::DataAccessWPointerArrayImp<T, FXPtr<Target>, FXBase, FXPtrReflection>>(
                name, OffsetOf(links), uint32_t(Count));
        }
        template<class Value> void Add(const char* name, TimeVarying<Value> T::*curve)
        {
            Append<CurveAccess<Value>>(name, OffsetOf(curve));
        }

        /// A member with a stored form of its own.
        void Add(const char* name, WriteMember write, ReadMember read)
        {
            Append<OwnAccess>(name, write, read);
        }

        template<class Entry, class... Arguments> void Append(Arguments... arguments)
        {
            mEntries.push_back(std::make_unique<Entry>(arguments...));
        }
        template<class M> int32_t OffsetOf(M T::*member) const
        {
            return tonekit::MemberOffset(mPrototype, mPrototype.*member);
        }

    private:
        friend class Reflection;

        const T mPrototype{};
        std::vector<std::unique_ptr<Access>> mEntries;
    };

    /// className: null for a class whose objects are never made by name.
    Reflection(const char* className, void (*describe)(List&))
    {
        List list;
        if constexpr (std::is_base_of_v<FXBase, T>)
        {
            if (className)
            {
                list.template Append<ClassEntry>(className);
            }
        }
        describe(list);
        mLists.versions.push_back({ByteStreamAdapterExt::Version, std::move(list.mEntries)});
    }

    const auto& GetDescriptorList(uint32_t version) const { return mLists.Get(version).list; }

    /// From now on streams may name the class. It replaces another of its name.
    void RegisterFactory() const
    {
        const auto& entry = dynamic_cast<ClassEntry&>(*GetDescriptorList(0).front());
        tonekit::DataAccessFactory<FXBase>::Unregister(entry.GetName());
        entry.Register();
    }

    void Write(const T& object, fs::ByteStreamAdapterExt& stream, bool withClassKey) const
    {
        for (const std::unique_ptr<Access>& entry : GetDescriptorList(ByteStreamAdapterExt::Version))
        {
            switch (entry->GetCategory())
            {
            case Access::Value:
                WriteValue(static_cast<Basic&>(*entry), object, stream);
                break;
            case Access::Array:
                WriteArray(static_cast<tonekit::DataAccessArray<T>&>(*entry), object, stream);
                break;
            case Access::Pointer:
                static_cast<tonekit::DataAccessPointer<T>&>(*entry).Write(object, stream);
                break;
            case Access::ClassEntry:
                if (withClassKey)
                {
                    WriteNamedField32(stream, "Factory", KeyOf(entry->GetName()).value);
                }
            }
        }
    }

    /// The class key has been read by the one who made the object.
    void Read(T& object, fs::ByteStreamAdapterExt& stream, uint32_t version) const
    {
        bool hasCount = false;
        for (const std::unique_ptr<Access>& entry : GetDescriptorList(version))
        {
            switch (entry->GetCategory())
            {
            case Access::Value:
                ReadValue(static_cast<Basic&>(*entry), object, stream);
                break;
            case Access::Array:
                ReadArray(static_cast<tonekit::DataAccessArray<T>&>(*entry), object, stream,
                          std::exchange(hasCount, true));
                break;
            case Access::Pointer:
                static_cast<tonekit::DataAccessPointer<T>&>(*entry).Read(object, stream);
            }
        }
    }

private:
    using Basic = tonekit::DataAccessBasic<T>;
    using ClassEntry = tonekit::DataAccessFactoryReg<FXBase, T>;

    template<class Value> struct CurveAccess : tonekit::DataAccessPointer<T>
    {
        using tonekit::DataAccessPointer<T>::DataAccessPointer;
        bool Write(const T& object, fs::ByteStreamAdapterExt& stream) override
        {
            WriteCurve(this->template At<TimeVarying<Value>>(object, this->offset), stream);
            return true;
        }
        bool Read(T& object, fs::ByteStreamAdapterExt& stream) override
        {
            ReadCurve(this->template At<TimeVarying<Value>>(object, this->offset), stream);
            return true;
        }
    };

    struct OwnAccess : tonekit::DataAccessPointer<T>
    {
        OwnAccess(const char* name, WriteMember writer, ReadMember reader)
            : tonekit::DataAccessPointer<T>(name, 0), write(writer), read(reader)
        {}
        bool Write(const T& object, fs::ByteStreamAdapterExt& stream) override
        {
            write(object, stream);
            return true;
        }
        bool Read(T& object, fs::ByteStreamAdapterExt& stream) override
        {
            read(object, stream);
            return true;
        }

        WriteMember write;
        ReadMember read;
    };

    static void WriteValue(Basic& entry, const T& object, fs::ByteStreamAdapterExt& stream)
    {
        float number = 0;
        uint8_t byte = 0;
        entry.GetFloat(object, number);
        entry.GetUChar(object, byte);
        if (entry.GetKind() == Basic::Float)
        {
            WriteNamedField32(stream, entry.GetName().c_str(), std::bit_cast<uint32_t>(number));
        }
        else
        {
            WriteNamedField8(stream, entry.GetName().c_str(), byte);
        }
    }

    static void ReadValue(Basic& entry, T& object, fs::ByteStreamAdapterExt& stream)
    {
        if (entry.GetKind() == Basic::Float)
        {
            const float number = std::bit_cast<float>(ReadNamedField32(stream));
            if (!std::isfinite(number))
            {
                throw fs::StreamException(entry.GetName() + " is no number");
            }
            entry.SetFloat(object, number);
        }
        else if (entry.GetKind() == Basic::Bool)
        {
            entry.SetBool(object, ReadNamedField8(stream) != 0);
        }
        else
        {
            entry.SetUChar(object, ReadNamedField8(stream));
        }
    }

    static void WriteArray(tonekit::DataAccessArray<T>& entry, const T& object,
                           fs::ByteStreamAdapterExt& stream)
    {
        const uint32_t count = entry.GetCount(object);
        WriteNamedField32(stream, entry.GetName().c_str(), count);
        if (count > 0)
        {
            stream.adapter().WriteGenericStruct(entry.GetData(object), count * size_t(entry.elementSize));
        }
    }

    /// The arrays of a class share one count, which the stream repeats.
    static void ReadArray(tonekit::DataAccessArray<T>& entry, T& object, fs::ByteStreamAdapterExt& stream,
                          bool hasCount)
    {
        const uint32_t count = ReadNamedField32(stream);
        const uint64_t bytes = count * uint64_t(entry.elementSize);
        if (bytes > stream.adapter().GetRemaining() || (hasCount && count != entry.GetCount(object)))
        {
            throw fs::StreamException(entry.GetName() + " has a wrong length");
        }
        void* data = entry.Resize(object, count);
        if (count > 0 && !data)
        {
            throw fs::StreamException("out of memory");
        }
        if (count > 0)
        {
            stream.adapter().ReadGenericStruct(data, bytes);
        }
    }

    tonekit::DataAccessList<T> mLists;
};
}

/// Makes T a class that effect files may hold. T has
///     static constexpr const char* ClassName;
///     static void Describe(Members& members);
template<class T, class Base> class FXClass : public Base
{
public:
    using Members = typename fx::Reflection<T>::List;

    explicit FXClass(Dictionary::Key name = {}, FXBase* parent = nullptr) : Base(name, parent) {}

    static void Register()
    {
        FXRepository::Register(GetClassRecord());
        GetReflection().RegisterFactory();
    }

    static const fx::Reflection<T>& GetReflection()
    {
        static const fx::Reflection<T> reflection(T::ClassName, &T::Describe);
        return reflection;
    }

    const FXClassRecord& GetRegistration() const override { return GetClassRecord(); }

    void Write(fs::ByteStreamAdapterExt& stream, bool withClassKey) const override
    {
        GetReflection().Write(static_cast<const T&>(*this), stream, withClassKey);
        Base::Write(stream, false);
    }

    void Read(fs::ByteStreamAdapterExt& stream, uint32_t version) override
    {
        GetReflection().Read(static_cast<T&>(*this), stream, version);
        Base::Read(stream, version);
    }

private:
    static const FXClassRecord& GetClassRecord()
    {
        static const FXClassRecord record{
            KeyOf(T::ClassName), T::ClassCategory,
            [](Dictionary::Key name, FXBase* parent) -> FXBase* { return new T(name, parent); }};
        return record;
    }
};
