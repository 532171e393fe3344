#pragma once

/// Runs the application object that stands: the platform around it, its start, its frames, as often as it
/// asks for another run, and its end. The result is for the process to end with.
int RunApplication();

/// RunApplication, and a crash on the way ends the process with the code -10.
int RunApplicationGuarded();
