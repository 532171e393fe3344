#pragma once

class FormFactories;

/// The chat tab, the list of friends and the question of a friend request.
void RegisterChatForms(FormFactories& forms);
