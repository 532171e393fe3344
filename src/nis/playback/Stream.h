#pragma once

#include <memory>
#include <string>
#include <vector>

#include "kits/calc/Observable.h"
#include "nis/curves/ChannelList.h"

/// A cinematic is a set of streams, each one track of it. A kind of stream brings an info (what the file
/// says), an instance (what one playback remembers), a factory and an executor; nis/playback/StreamKind.h has
/// what is alike in all kinds.
namespace NIS
{
class Player;

/// A key of GetKeyDictionary.
using StreamKind = Dictionary::Key;

struct MemoryStats
{
    std::string kind, name;
    size_t bytes = 0;
};

/// A stream's name, parameters and controllers, one for each of its channels.
class StreamInfo
{
public:
    enum CopyMode
    {
        FreshIds,
        KeepIds
    };

    StreamInfo(const StreamInfo&) = delete;
    virtual ~StreamInfo() = default;

    virtual StreamKind GetKind() const = 0;
    virtual size_t GetSize() const = 0;

    /// Nothing from an info of another kind.
    void CopyFrom(const StreamInfo& other, CopyMode mode);

    virtual const char* GetName() const { return mName.c_str(); }
    void SetName(std::string name) { mName = std::move(name); }

    // Null out of range and for a channel that isn't there.
    virtual uint32_t GetControllerCount() const { return uint32_t(mControllers.size()); }
    virtual Controller* GetController(uint32_t index) const { return GetSlot(index); }

    /// By the channel's own number, whatever a kind makes of GetController. Null too when it is no T.
    template<class T = Controller> T* GetSlot(uint32_t channel) const
    {
        return channel < mControllers.size() ? dynamic_cast<T*>(mControllers[channel].get()) : nullptr;
    }

    /// For loaders and tools; null takes the channel's controller away.
    void SetSlot(uint32_t channel, std::unique_ptr<Controller> controller);

    /// All keys of a channel; none when it isn't there or holds another kind. So they are all of that kind.
    Channel::Keys GetEvents(uint32_t channel, EventKind kind) const;

    /// Calls back with every event of the channel, a T, that has from < frame time <= to.
    template<class T, class F>
    void ForEventsInWindow(uint32_t channel, float from, float to, float framesPerSecond, F&& visit) const
    {
        if (const Channel* events = FindChannel(channel, T::Kind))
        {
            for (const std::unique_ptr<Event>& event : events->GetKeysInWindow(from, to, framesPerSecond))
            {
                visit(static_cast<const T&>(*event));
            }
        }
    }

    virtual bool SetController(uint32_t, std::unique_ptr<Controller>) { return false; }

    // For kinds with optional channels.
    virtual int CreateController(int /*index*/, uint32_t /*id*/) { return -1; }
    virtual int DetachController(int /*index*/) { return -1; }

    // False for a name that the kind doesn't have; letter case doesn't count.
    virtual bool GetParameter(const char* /*name*/, std::string& /*value*/) const { return false; }
    virtual bool SetParameter(const char* /*name*/, const char* /*value*/) { return false; }

    /// Fetches what playing will need, and says whether that is there.
    virtual bool IsValid() const { return true; }

    /// The chunks of the controllers that are there, in the order of their channels.
    void SaveControllers(Chunky& out) const;

protected:
    explicit StreamInfo(size_t channelCount) : mControllers(channelCount) {}

    /// The name alone, so that a kind's own copies its parameters.
    StreamInfo& operator=(const StreamInfo& other);
    virtual void CopyFields(const StreamInfo& sameKind) = 0;

private:
    const Channel* FindChannel(uint32_t channel, EventKind kind) const;

    std::string mName;
    std::vector<std::unique_ptr<Controller>> mControllers;
};

class Stream
{
public:
    virtual ~Stream() = default;

    uint32_t GetId() const { return mId; }
    StreamKind GetKind() const { return GetInfo().GetKind(); }
    bool IsValid() const { return GetInfo().IsValid(); }
    virtual StreamInfo& GetInfo() = 0;
    virtual const StreamInfo& GetInfo() const = 0;

    // Null for kinds that have no place in the world. The transform is the info's channel 0.
    StreamContainer* GetChannelLists() const { return mChannelLists.get(); }
    TransformController* GetTransformController() const;
    void SetTransformController(std::unique_ptr<TransformController> controller); // null is ignored

    void GetMemoryStats(MemoryStats& stats) const;

protected:
    Stream(uint32_t id, bool isPlaced);

private:
    uint32_t mId;
    std::unique_ptr<StreamContainer> mChannelLists;
};

class StreamInstance;

struct IStreamInstanceObserver : ast::Observer<IStreamInstanceObserver>
{
    /// Only its address is still good.
    virtual void OnInstanceDestroyed(const StreamInstance* instance) = 0;
};

/// What one playback remembers of one stream.
class StreamInstance : public ast::Observable<IStreamInstanceObserver>
{
public:
    ~StreamInstance() override;

    Player& GetPlayer() const { return mPlayer; }
    const Stream& GetStream() const { return mStream; }
    StreamKind GetKind() const { return mStream.GetKind(); }

    /// Takes out of the game what it has put there: before a jump in time, at the end, and before it goes.
    virtual void Reset() {}

    void GetMemoryStats(MemoryStats& stats) const;

protected:
    StreamInstance(Player& player, const Stream& stream) : mPlayer(player), mStream(stream) {}

private:
    Player& mPlayer;
    const Stream& mStream;
};

/// A tool's copy of a stream, outside any cinematic.
struct StreamBlueprint
{
    StreamKind GetKind() const { return info->GetKind(); }

    std::unique_ptr<StreamInfo> info;
    StreamContainer channelLists;
};

/// Null and false for streams and blueprints of another kind.
class StreamFactory
{
public:
    virtual ~StreamFactory() = default;
    virtual StreamKind GetKind() const = 0;

    /// With the kind's empty channels.
    virtual std::unique_ptr<Stream> NewStream(uint32_t id) const = 0;
    virtual std::unique_ptr<StreamInstance> CreateInstance(Player& player, const Stream& stream) const = 0;
    virtual bool Save(Chunky& out, const Stream& stream) const = 0;

    /// Reads one stream's chunk. Throws what the reader throws.
    virtual std::unique_ptr<Stream> Load(Chunky& in) const = 0;

    std::unique_ptr<Stream> CreateStream(uint32_t id, const StreamBlueprint& blueprint) const;
    std::unique_ptr<Stream> CloneStream(uint32_t id, const Stream& stream) const;
    std::unique_ptr<StreamBlueprint> CreateBlueprint(const Stream& stream) const;

protected:
    virtual std::unique_ptr<StreamInfo> NewInfo() const = 0;
};

/// One step of playback: at most one frame long. Times are seconds of the cinematic.
///
/// Frame times run up to one frame ahead of the others. Over the steps with `newFrame`, the windows
/// (previousFrameTime, frameTime] follow each other without gap or overlap; the first begins before all
/// events, at -1 or earlier.
struct Step
{
    float fromTime, toTime;
    float previousFrameTime, frameTime;
    float framesPerSecond;
    float frameFraction; // how far toTime is between the two frames
    bool newFrame;
};

/// Applies the instances of one kind to the game; it is given no others.
class StreamExecutor
{
public:
    virtual ~StreamExecutor() = default;

    // When playback begins: Stop once, then Start for each.
    virtual void Stop() {}
    virtual void Start(StreamInstance&) {}

    // A jump in time: the first for all streams, then the second.
    virtual void UpdateTransform(float /*time*/, StreamInstance&, bool /*flag*/) {}
    virtual void SetTime(float time, StreamInstance& instance) = 0;

    virtual void Update(const Step& step, StreamInstance& instance) = 0;

    // The end, each for all streams before the next. The first only for a skip: from the last frame that was
    // played, -1 when none was.
    virtual void SkipToEnd(float /*from*/, float /*to*/, StreamInstance&) {}
    virtual void StartAtEndProcess() {}
    virtual void DoAtEnd(float /*time*/, StreamInstance&) {}
};
}
