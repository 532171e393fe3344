-- The models that are loaded behind the load screen, so that the first tank of a match doesn't make it stutter.
forceprecache = {
    ebpfolders = { "ebps\\halvorn\\rifleman", "ebps\\halvorn\\tank", "ebps\\halvorn\\headquarters" },
    abpfiles = { "art\\models\\halvorn\\commander", "art\\models\\halvorn\\commander_axis" },
}
