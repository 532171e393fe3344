#pragma once

#include "nis/curves/ControllerTable.h"
#include "nis/playback/Stream.h"

/// What is alike in all kinds of stream. nis/streams/CameraCutStream.h is the smallest example.
namespace NIS
{
/// Base of a kind's info, which has
///     static constexpr const char* KindName
///     static constexpr bool IsPlaced          channel 0 is a transform, and the stream has channel lists
///     a default constructor                   which fills the channels that are always there
/// Its other members are copied with it.
template<class Info> class InfoOf : public StreamInfo
{
public:
    static StreamKind Kind()
    {
        static const StreamKind kind = GetKeyDictionary().GetKey(Info::KindName);
        return kind;
    }

    StreamKind GetKind() const override { return Kind(); }
    size_t GetSize() const override { return sizeof(Info); }

protected:
    explicit InfoOf(size_t channelCount) : StreamInfo(channelCount) {}

private:
    void CopyFields(const StreamInfo& sameKind) override
    {
        static_cast<Info&>(*this) = static_cast<const Info&>(sameKind);
    }
};

template<class Info> class StreamOf final : public Stream
{
public:
    explicit StreamOf(uint32_t id) : Stream(id, Info::IsPlaced) {}

    Info& GetInfo() override { return mInfo; }
    const Info& GetInfo() const override { return mInfo; }

private:
    Info mInfo;
};

/// The instance of a kind that remembers nothing, and the base of the others.
template<class Info> class InstanceOf : public StreamInstance
{
public:
    InstanceOf(Player& player, const StreamOf<Info>& stream) : StreamInstance(player, stream) {}

    const Info& GetInfo() const { return static_cast<const Info&>(GetStream().GetInfo()); }
};

/// Leaves Write and Load to the kind, and CreateInstance too where an instance needs more than player and
/// stream.
template<class Info, class Instance = InstanceOf<Info>> class FactoryOf : public StreamFactory
{
public:
    StreamKind GetKind() const override { return Info::Kind(); }

    std::unique_ptr<Stream> NewStream(uint32_t id) const override
    {
        return std::make_unique<StreamOf<Info>>(id);
    }

    std::unique_ptr<StreamInstance> CreateInstance(Player& player, const Stream& stream) const override
    {
        if constexpr (std::is_constructible_v<Instance, Player&, const StreamOf<Info>&>)
        {
            if (const StreamOf<Info>* own = Own(stream))
            {
                return std::make_unique<Instance>(player, *own);
            }
        }
        return nullptr;
    }

    bool Save(Chunky& out, const Stream& stream) const final
    {
        const StreamOf<Info>* own = Own(stream);
        if (own)
        {
            Write(out, *own);
        }
        return own != nullptr;
    }

protected:
    static const StreamOf<Info>* Own(const Stream& stream)
    {
        return dynamic_cast<const StreamOf<Info>*>(&stream);
    }

    virtual void Write(Chunky& out, const StreamOf<Info>& stream) const = 0;

private:
    std::unique_ptr<StreamInfo> NewInfo() const override { return std::make_unique<Info>(); }
};

// The data chunk that most kinds begin with: the stream's id alone.
void WriteStreamId(Chunky& out, const Stream& stream);
uint32_t ReadStreamId(Chunky& in);
}
