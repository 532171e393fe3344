#pragma once

class FormFactories;

/// The leaderboards, and the statistics of a player and of a team.
void RegisterStatsForms(FormFactories& forms);
