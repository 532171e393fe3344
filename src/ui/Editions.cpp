#include "ui/Editions.h"

#include "kits/fault/Format.h"
#include "kits/vault/FilePath.h"

bool Editions::IsPresent(const char* name)
{
    return FilePath::GetFileType(Fault::Format("Data:Scenarios/SP/%s.CAMP", name)) == FilePlain ||
           FilePath::GetFileType(Fault::Format("Data:Mods/%s.edition", name)) == FilePlain;
}

void FEHelpers::BindEditionLogos(EditionLogos& logos, const char* screenName)
{
    static constexpr const char* names[] = {"HVN_logo", "HVNZR_logo", "Qen_logo", "HVN_amber_logo"};
    for (size_t i = 0; i < logos.size(); ++i)
    {
        logos[i].Bind(screenName, names[i]);
        logos[i].Hide();
    }
}

void FEHelpers::ShowEditionBackground(EditionLogos& logos)
{
    using Editions::IsPresent;
    size_t shown = 0;
    if (IsPresent("dlc1") || IsPresent("dlc2") || IsPresent("dlc3"))
    {
        shown = 2;
    }
    else if (IsPresent("kyv1") || IsPresent("kyv2"))
    {
        shown = IsPresent(Editions::Amber) ? 3 : 1;
    }
    for (size_t i = 0; i < logos.size(); ++i)
    {
        logos[i].SetVisible(i == shown);
    }
}
