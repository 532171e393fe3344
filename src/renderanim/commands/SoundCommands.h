#pragma once

/// sound_attach: a sound that follows a marker. Its control channels get the object's variables of the same
/// names, the values of the contact that started it, and "sound_fow", which rises to 1 while the object is
/// not to be seen.
///
/// False without a database of commands, with which the command also goes.
bool SoundCommandFunction_Register();
