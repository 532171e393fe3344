widgets = { InfoTextLabel = "Old Miller asks to remove a player whose connection is too slow. Do you agree?" }
rows = {
    LagVoteList = {
        { playerNameLabel = "tomtom", complaintsAgainst = "3", votesAgainst = "1", kickCheckBox = true },
        { playerNameLabel = "River Fox", complaintsAgainst = "1", votesAgainst = "0" },
    },
}
