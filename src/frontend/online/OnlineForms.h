#pragma once

class FormFactories;

/// The forms of the online service, and those that frame all others: tab bar and online widget.
void RegisterOnlineForms(FormFactories& forms);
