#pragma once
bool TextureSelectorCommands_Register();
bool TeamColourCommands_Register();
bool ObjectScarCommands_Register();
void ObjectScarCommands_Unregister(); // false without command registry; scars: unregister Clear, then Create
void TextureSelectorCommands_Unregister();
void TeamColourCommands_Unregister();
