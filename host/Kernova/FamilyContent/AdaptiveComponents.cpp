#include "Kernova/FamilyContent/AdaptiveComponents.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"

A_CLASS_DEF(AdaptiveOwnerFamBaseCell, Cell, A_CREATE)
A_FIELDS(AdaptiveOwnerFamBaseCell, 1, A_F(m_elementIds))

void addAdaptiveOwnerFamCell(ADocument* doc) {
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (family && !getAdaptiveOwnerFamBaseCell(family))
        family->addCell(new AdaptiveOwnerFamBaseCell);
}

const AdaptiveOwnerFamBaseCell* getAdaptiveOwnerFamBaseCell(const FamilyBase* family) {
    return family ? family->getCells().getUniqueCell<AdaptiveOwnerFamBaseCell>() : nullptr;
}

bool isOwnerFamilyAdaptiveComponent(const FamilyBase* family, bool* hasPoints, int* numPoints) {
    const AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCell(family);
    const int count = cell ? cell->getElementIds().size() : 0;
    if (hasPoints)
        *hasPoints = count > 0;
    if (numPoints)
        *numPoints = count;
    return cell != nullptr;
}
