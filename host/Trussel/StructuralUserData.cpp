#include "Trussel/StructuralUserData.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(StructuralUserData, FamInstUserData, A_ABSTRACT)
A_FIELDS(StructuralUserData, 1, A_F(m_analyticalModelId))
A_CLASS_DEF(FramingUserData, StructuralUserData, A_CREATE)
A_FIELDS(FramingUserData, 1)
A_CLASS_DEF(ColumnUserData, StructuralUserData, A_CREATE)
A_FIELDS(ColumnUserData, 1)
A_CLASS_DEF(FoundationUserData, StructuralUserData, A_CREATE)
A_FIELDS(FoundationUserData, 1)

StructuralUserData::~StructuralUserData() = default;

void StructuralUserData::addDeletionParents(DeletionParentsArgs*, const FamilyInstance*, kvo::Set<ElementId>*,
                                            kvo::Set<ElementId>* referenced) const {
    if (referenced && m_analyticalModelId.isValid())
        referenced->insert(m_analyticalModelId);
}

bool StructuralUserData::updateForDeletionIfNeeded(UpdateForDeletionArgs*, FamilyInstance*,
                                                   const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*,
                                                   const Access&) {
    if (m_analyticalModelId.isValid() && isDeleted(m_analyticalModelId))
        m_analyticalModelId = ElementId();
    return false;
}
