#pragma once

#include <memory>

#include "kits/core/InitList.h"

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

using Factory = std::unique_ptr<InitList::Entry> (*)();

/// Adds work to a step; several for one step run in the order of their registration, and are undone in
/// reverse. The entry is made when the step loads and destroyed when it has unloaded. The running match is
/// GameObj::Get(). An unknown name is a fatal error.
void Register(const char* stepName, Place place, Factory factory);

/// Forgets all work that was registered.
void Clear();

/// Fills the list of a match.
void RegisterSteps(InitList::Manager& list);
}
