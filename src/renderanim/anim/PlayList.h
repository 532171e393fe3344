#pragma once
#include "kits/pool/MemPool.h"
#include "renderanim/anim/PlayParams.h"
#include <cstdint>
#include <functional>
#include <memory>
namespace ra
{
struct PlayStateHandle
{
    uint32_t serial = 0, index = 0;
}; // {0,0} = invalid; a finished state's handle never becomes valid again
class PlayState
{
public: // blocks from the pool "ra::PlayState"
    enum
    {
        New = 0,
        Playing = 1,
        Stopping = 2,
        Done = 5
    }; // 2 and 5 are read or written by others
    class Modifier
    {
    public:
        std::unique_ptr<Modifier> next;
        virtual ~Modifier();
        virtual bool Update(PlayState&, float dt) = 0;
    }; // runs INSTEAD of the plain advance; false = it is over: dropped, and a state not Done runs on by
       // itself; memory from GetMemoryPool
    Anim* anim;
    int mode /* 0 once 1 clamp 2 loop */, state, arg;
    float time, position /* seconds in the anim */, speed, start, end /* fractions */, weight = 1, fade = 1,
                                                                                       floor = 0;
    const int16_t* channelMap;
    Modifier* modifiers;
    bool SetTime(float playTime); // time and position inside [start,end] x duration by mode; backwards when
                                  // end < start; once: past the end = Done, false
    static MemPoolHandle GetMemoryPool();
};
class PlayList
{
public:
    struct Step
    {
        float from, to;
    }; // the two positions of this advance
    class PlayStateUpdate
    {
    public:
        virtual ~PlayStateUpdate();
        virtual bool OnStart(PlayState&, PlayStateHandle) = 0;
        virtual bool OnFinish(PlayState&) = 0;
        virtual bool OnRemove(PlayState&, PlayStateHandle) = 0;
        virtual bool OnStep(PlayState&, const Step&) = 0;
    };
    class ModifierFactory
    {
    public:
        virtual ~ModifierFactory();
        virtual PlayState::Modifier* Create(const PlayParams&) = 0;
    }; // null: none
    void SetUp(const RunTimeStruct::Layout& pose,
               AnimContext** currentContext); // empties the map, marks changed
    bool Update(float dt); // every state: modifiers or advance by speed x dt, observers' OnStep; Done ones:
                           // OnFinish unless it was Stopping, OnRemove, freed; true when anything advanced,
                           // started, finished, left, or the list was marked changed
    PlayState* Play(const PlayParams&, float weight,
                    PlayStateHandle& out); // starts, OnStart; no anim: null and the invalid handle; variable
                                           // modes 1-3 ask the ModifierFactory
    void StopPlayState(PlayStateHandle);
    PlayState* Find(PlayStateHandle);
    void
    ForEach(const std::function<void(PlayState&, PlayStateHandle)>&); // map order = start order = blending
                                                                      // order, newest first (the newest takes
                                                                      // its share first)
    void AddObserver(PlayStateUpdate*);
    void RemoveObserver(PlayStateUpdate*); // may be called from a callback
    void SetModifierFactory(std::unique_ptr<ModifierFactory>);
    void TearDown(); /* removes all as Update does */
    void Clear();    /* and drops the factory */
};
}
