#pragma once

/// What the scripts of menus, console and missions can ask of the game.
namespace GameLua
{
/// Makes the libraries known by their names, before a state asks for one of them.
void RegisterLibraries();
}
