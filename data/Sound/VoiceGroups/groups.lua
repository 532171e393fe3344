-- The volume groups, each with the group above it or {}.
groups = {
    Music = {},
    LoadScreen = {},
    SFXMaster = {},
    Ambient = "SFXMaster",
    Speech = {},
    SinglePlayerSpeech = "Speech",
    UI = {},
    NIS = {},
}
