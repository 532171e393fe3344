-- A reward is a medal and an army item in one.
Bags = {
    MedalBag = {
        nameKey = "escort",
        name = "$5043",
        description = "$5044",
        detail = "$5045",
        image = "textures/medals/escort",
        unawardedImage = "textures/medals/escort_unawarded",
        largeImage = "textures/medals/escort_large",
        campaignName = "hvn",
        army = "racebps\\allied_rifle_division.lua",
        noCampaignDetail = true,
        reward = 1,
    },
    ArmyItemBag = { itemName = "sbps\\halvorn\\rifles", armyBlueprint = "racebps\\allied_rifle_division.lua" },
}
