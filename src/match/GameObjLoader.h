#pragma once

#include <memory>
#include <utility>

#include "kits/core/InitList.h"

class GameObjSteps;

/// What is loaded for a match, one step a frame.
///
/// Names, order and weights of the steps are fixed: they drive the progress bar. The match implements some of
/// the steps itself. Subsystems above it register their work for the others; a step without work is done at
/// once.
namespace GameObjLoader
{
/// Relative to the match's own work in the same step.
enum Place
{
    Before, // for example the camera, which the HUD needs
    After   // for example what needs the world that the step "Session" creates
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
void RegisterSteps(const GameObjSteps& work, InitList::Manager& list, InitList::Manager& counterattack);
}
