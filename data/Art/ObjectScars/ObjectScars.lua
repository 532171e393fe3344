-- The kinds of scars that OS_CreateLocalScar and OS_CreateAreaScar can name. Each scar shows one of its kind's
-- slices of ObjectScars.txq, chosen at random. "default_scar" stands in for names that are not here.

scars = {
    count = 3,
    BP00 = {name = "default_scar", sliceIndices = {0, 1}}, -- soot
    BP01 = {name = "shell", sliceIndices = {2, 3, 4}},     -- a hole with torn paint around it
    BP02 = {name = "bullet", sliceIndices = {5, 6, 7}},    -- chipped paint
}
