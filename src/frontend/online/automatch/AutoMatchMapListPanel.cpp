#include "frontend/online/automatch/AutoMatchMapListPanel.h"

#include "frontend/core/FEHelpers.h"
#include "frontend/core/FEOnline.h"
#include "kits/calc/Text.h"
#include "kits/fault/Fault.h"
#include "world/WorldManager.h"

void AutoMatchMapListPanel::BindWidgets()
{
    BindProxy(mList, "MapVetoListBox");
}

void AutoMatchMapListPanel::AddMap(const Net::AutomatchMap& map)
{
    const ScenarioDesc scenario = FEHelpers::GetScenarioDescByName(map.name);
    if (scenario.IsNull())
    {
        dbTimeStampedTracefAux("AutoMatchMapListPanel - Unable to find scenario for map %s",
                               ToUtf8(map.name));
        mMissingMaps.push_back(map.name);
        return;
    }
    AutoMatchMapRow& row = *mRows.emplace_back(std::make_unique<AutoMatchMapRow>());
    row.map = map;
    row.RegisterProxy(row.box, "MapCheckBox");
    mList.BindCustomItem(mList.AddItem(""), row);
    row.box.SetChecked(true);
    row.box.SetText(scenario.name.text);
    row.box.BindCheckButtonClickedByUser(
        [this, &row](UI::CheckButton*, bool isChecked) { OnMapChecked(row, isChecked); });
}

void AutoMatchMapListPanel::Clear()
{
    mRows.clear();
    mMissingMaps.clear();
    mList.DeleteAllItems();
}

void AutoMatchMapListPanel::SetEnabled(bool isEnabled)
{
    mList.SetEnabled(isEnabled);
    for (const auto& row : mRows)
    {
        row->box.SetEnabled(isEnabled);
    }
}

void AutoMatchMapListPanel::OnMapChecked(AutoMatchMapRow& row, bool isChecked)
{
    if (!isChecked && std::ssize(GetVetoedMaps()) > MaxVetoes)
    {
        isChecked = true;
        row.box.SetChecked(true);
        dbTimeStampedTracefAux(" Not allowed to select more then %d maps", MaxVetoes);
    }
    mOnChanged(row.map.id, isChecked);
}

void AutoMatchMapListPanel::SetVetoedMapIDs(const std::vector<uint32_t>& ids)
{
    const bool isLeader = FEOnline::Automatch()->IsTeamLeader();
    for (const auto& row : mRows)
    {
        row->box.SetChecked(std::ranges::count(ids, row->map.id) == 0);
        row->box.SetEnabled(isLeader);
    }
}

void AutoMatchMapListPanel::SetAllowedMapNames(const std::vector<std::u16string>& names)
{
    int vetoes = 0;
    for (const auto& row : mRows)
    {
        const bool isAllowed = std::ranges::count(names, row->map.name) > 0;
        row->box.SetChecked(isAllowed);
        if (!isAllowed && ++vetoes == MaxVetoes)
        {
            return;
        }
    }
}

bool AutoMatchMapListPanel::IsAnyAllowed() const
{
    return std::ranges::any_of(mRows, [](const auto& row) { return row->box.IsChecked(); });
}

std::vector<std::u16string> AutoMatchMapListPanel::GetMapsToAvoid() const
{
    std::vector<std::u16string> names = GetVetoedMapNames();
    std::ranges::copy(mMissingMaps, std::back_inserter(names));
    names.resize(std::min<size_t>(names.size(), MaxVetoes));
    return names;
}

std::vector<Net::AutomatchMap> AutoMatchMapListPanel::GetVetoedMaps() const
{
    std::vector<Net::AutomatchMap> maps;
    for (const auto& row : mRows)
    {
        if (!row->box.IsChecked())
        {
            maps.push_back(row->map);
        }
    }
    return maps;
}

std::vector<std::u16string> AutoMatchMapListPanel::GetVetoedMapNames() const
{
    std::vector<std::u16string> names;
    for (const Net::AutomatchMap& map : GetVetoedMaps())
    {
        names.push_back(map.name);
    }
    return names;
}

std::vector<std::pair<std::u16string, bool>> AutoMatchMapListPanel::GetMapStates() const
{
    std::vector<std::pair<std::u16string, bool>> states;
    for (const auto& row : mRows)
    {
        states.emplace_back(row->map.name, row->box.IsChecked());
    }
    return states;
}
