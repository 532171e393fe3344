#pragma once

class FormFactories;

/// The forms in which games are found, created and set up.
void RegisterLobbyForms(FormFactories& forms);
