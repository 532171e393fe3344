#pragma once

class FormFactories;

/// The forms that need no network: main menu, campaign, options, medals, saved games.
void RegisterMenuForms(FormFactories& forms);
