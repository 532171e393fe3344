#pragma once

#include <array>

#include "fx/data/FXType.h"
#include "fx/data/Reflection.h"

/// Up to eight effects as one, or one of them by chance.
class FXComboType : public FXClass<FXComboType, FXType>
{
public:
    static constexpr const char* ClassName = "FXComboType";
    static constexpr int SlotCount = 8;
    static void Describe(Members& members);

    using FXClass::FXClass;

    float GetLifetime() const override;
    bool IsLooping() const override;
    FXObject* CreateObject(FXObject* parent, uint8_t lod) override;
    int GetChildCount() const override { return SlotCount; }
    FXType* GetChild(int slot) const override { return children[size_t(slot)].Get(); }
    void GetMemoryStats(FXMemoryStats& stats) const override;

    std::array<FXPtr<FXType>, SlotCount> children;
    bool invertsDrawOrder = false; // the first is drawn last
    bool isRandom = false;
    bool locksChildRandom = false; // all draw the same random numbers

protected:
    void ListProperties() override;

private:
    FXType* ChooseChild() const;
};
