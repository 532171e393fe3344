#pragma once

class FormFactories;

/// The forms that make and maintain an account of the online service and its profiles.
void RegisterAccountForms(FormFactories& forms);
