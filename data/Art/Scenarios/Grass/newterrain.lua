-- The types that a new map starts with; docs/ground.md explains the files.
grass_types = { "meadow", "dry", "flowers", "reeds" }
