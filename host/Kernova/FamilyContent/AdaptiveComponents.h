// Families whose instances are placed by points of their own, one after the other.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Document/CellInterface.h"

class FamilyBase;

// On the owner family of a document: the points by which its instances are placed, in their order.
class AdaptiveOwnerFamBaseCell : public Cell {
    A_CLASS(AdaptiveOwnerFamBaseCell)
public:
    AdaptiveOwnerFamBaseCell() = default;
    const Arr<ElementId>& getElementIds() const { return m_elementIds; }
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

private:
    Arr<ElementId> m_elementIds;
};

// Makes the document's owner family one of these; it has no points yet.
void addAdaptiveOwnerFamCell(ADocument* doc);
const AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCell(const FamilyBase* family);  // null for other families

// The outputs, which may be null: whether there are such points, and how many.
bool isOwnerFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints);
// No loaded family has such points yet.
inline bool isLoadedFamilyAdaptiveComponent(const FamilyBase* /*family*/, bool* /*hasPoints*/, int* /*numPoints*/) {
    return false;
}
