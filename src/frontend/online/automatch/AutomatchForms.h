#pragma once

class FormFactories;

/// The search for opponents, alone or as a team.
void RegisterAutomatchForms(FormFactories& forms);
