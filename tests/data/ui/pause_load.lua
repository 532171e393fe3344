rows = {
    CampaignListBox = {
        { txtSaveName = "Before the ford", txtDate = "24.12.2025, 18:05" },
        { txtSaveName = "Second try", txtDate = "23.12.2025, 21:40" },
        { txtSaveName = "The bridge is gone", txtDate = "21.12.2025, 20:11" },
    },
    cmbCampaign = { "Halvorn" },
}
selected = { CampaignListBox = 1, cmbCampaign = 1 }
