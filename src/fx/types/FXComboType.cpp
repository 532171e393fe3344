#include "fx/types/FXComboType.h"

#include "fx/data/FXObject.h"
#include "fx/data/FXProperty.h"
#include "fx/types/FXShapes.h"
#include "kits/core/Random.h"

namespace
{
class FXComboObj : public FXGroupObject
{
public:
    FXComboObj(FXComboType& type, FXObject* parent, uint8_t lod) : FXGroupObject(type, parent)
    {
        const uint32_t firstDraw = FXRandom().GetIndex();
        for (const FXPtr<FXType>& child : type.children)
        {
            if (!child)
            {
                continue;
            }
            if (type.locksChildRandom)
            {
                FXRandom().SetIndex(firstDraw);
            }
            CreateChild(*child, lod);
        }
    }

    void Start() override
    {
        StartChildren();
        mIsFinished = !GetFirstChild();
        ComputeBounds();
    }

    void OnCollide() override
    {
        VisitChildren([](FXObject& child) { child.OnCollide(); });
    }

    void Update(float seconds, bool isCatchUp) override
    {
        UpdateChildren(seconds, nullptr, mTransform, isCatchUp);
        mIsFinished = !GetFirstChild();
    }

    void Render(const FXRenderContext& context) override
    {
        if (GetType().IsEnabled())
        {
            RenderChildren(context, static_cast<const FXComboType&>(GetType()).invertsDrawOrder);
        }
    }
};
}

void FXComboType::Describe(Members& members)
{
    members.Add("Invert_Draw_Order", &FXComboType::invertsDrawOrder);
    members.Add("Random", &FXComboType::isRandom);
    members.Add("Lock_Child_Random", &FXComboType::locksChildRandom);
    members.Add("FXPtrList", &FXComboType::children);
}

void FXComboType::ListProperties()
{
    for (int slot = 0; slot < SlotCount; ++slot)
    {
        AddProperty(new FXTypeProperty(fx::DescribeSlot(slot), children[size_t(slot)]));
    }
    Map(FXBoolMetaProperty("Invert_Draw_Order",
                           "Invert the drawing order of the effects FX1=ontop FX8=bottom"),
        invertsDrawOrder);
    Map(FXBoolMetaProperty("Random", "Choose a random effect"), isRandom);
    Map(FXBoolMetaProperty("Lock_Child_Random", "Forces children to have the same random variables"),
        locksChildRandom);
    MapLod();
}

float FXComboType::GetLifetime() const
{
    float longest = 0.5f;
    for (const FXPtr<FXType>& child : children)
    {
        longest = std::max(longest, child ? child->GetLifetime() : 0);
    }
    return longest;
}

bool FXComboType::IsLooping() const
{
    return std::ranges::any_of(children,
                               [](const FXPtr<FXType>& child) { return child && child->IsLooping(); });
}

FXType* FXComboType::ChooseChild() const
{
    int slots[SlotCount] = {0, 1, 2, 3, 4, 5, 6, 7};
    for (int last = SlotCount - 1; last >= 0; --last)
    {
        int& drawn = slots[FXRandom().GetRange(0, last)];
        if (FXType* child = GetChild(drawn))
        {
            return child;
        }
        std::swap(drawn, slots[last]);
    }
    return nullptr;
}

FXObject* FXComboType::CreateObject(FXObject* parent, uint8_t lod)
{
    if (FXType* chosen = isRandom ? ChooseChild() : nullptr)
    {
        return chosen->CreateObject(parent, lod);
    }
    return FXObject::Create<FXComboObj>(*this, parent, lod);
}

void FXComboType::GetMemoryStats(FXMemoryStats& stats) const
{
    FXType::GetMemoryStats(stats);
    stats.bytes += sizeof(FXComboType) - sizeof(FXType);
}
