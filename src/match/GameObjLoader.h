#pragma once

#include <memory>
#include <utility>

#include "kits/core/InitList.h"

class GameObj;

/// What is loaded for a match, one step a frame.
///
/// The list is fixed: names, order and weights, for they feed the progress bar. Some steps are the match's
/// own. The others belong to subsystems that the match doesn't know: they bring their work under the name of
/// the step. A step that nobody works for says so in the log and is done.
namespace GameObjLoader
{
enum Place
{
    Before, // the match's own work in that step: the camera before the interface that needs it
    After   // it: whatever needs the world, which the step "Session" makes
};

/// Adds work to a step, for all matches to come; not while one runs. Several for one step load in the order
/// of their registration, and unload in reverse. The running match is GameObj::Get(). An entry may remember
/// things from one match to the next. An unknown name is a fatal error.
void Register(const char* stepName, Place place, std::unique_ptr<InitList::Entry> entry);

/// load answers with a bool or a LoadResult.
template<class Load, class Unload> void Register(const char* stepName, Place place, Load load, Unload unload)
{
    Register(stepName, place,
             std::make_unique<InitList::EntryTemplate<Load, Unload>>(std::move(load), std::move(unload)));
}

/// Forgets all that was registered.
void Clear();

/// Fills the lists of a match and of a counterattack. They must not outlive the match object.
void RegisterSteps(GameObj& match, InitList::Manager& list, InitList::Manager& counterattack);
}
