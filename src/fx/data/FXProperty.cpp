#include "fx/data/FXProperty.h"

#include "kits/fault/Fault.h"

bool FXProperty::SetNode(FXBase*)
{
    dbTimeStampedTracefAux("SetNode is not allowed on not node properties.");
    return false;
}

FXBase* FXProperty::GetNode() const
{
    dbTimeStampedTracefAux("GetNode is not allowed on not node properties.");
    return nullptr;
}

FXVariant FXNodeProperty::GetValue() const
{
    const FXBase* node = GetNode();
    return FXVariant(std::string(node ? node->GetName() : ""));
}

void FXNodeProperty::ReportWrongClass(const FXBase& node) const
{
    constexpr const char* names[] = {"", "FXTypeProperty", "FXShaderProperty", "FXEnvironmentProperty",
                                     "FXComponentProperty"};
    dbTimeStampedTracefAux("%s::SetValue: '%s' is not a valid type.", names[mKind], node.GetName());
}
