-- A player who has chosen this item begins the match with one more squad.
Bags = { ArmyItemBag = { itemName = "sbps\\halvorn\\rifles", armyBlueprint = "racebps\\allied_rifle_division.lua" } }
