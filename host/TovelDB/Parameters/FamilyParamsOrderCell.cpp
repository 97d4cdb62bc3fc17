/*
 * Keeps the display order of a family's parameters in a cell on that family, and lists the
 * family's parameters. The cell is looked up by its class: find() returns null if there is none,
 * create() adds it when absent, and setupParamsOrder() then replaces the stored ids. When elements
 * are deleted, updateForDeletion() takes their ids out of the list. getAllFamilyParams() reads the
 * family's default set and leaves sorting to the family's sortParams().
 */
#include "TovelDB/Parameters/FamilyParamsOrderCell.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"

A_CLASS_DEF(FamilyParamsOrderCell, Cell, A_CREATE)
A_FIELDS(FamilyParamsOrderCell, 0, A_F(m_order))

const ARuntimeClass* FamilyParamsOrderCell::getUniqueCellClassVirtual() const { return s_GetARunTimeClass(); }

const FamilyParamsOrderCell* FamilyParamsOrderCell::find(const FamilyBase* family) {
    return family ? asKindOf<const FamilyParamsOrderCell>(family->getCells().getUniqueCell(s_GetARunTimeClass()))
                  : nullptr;
}

FamilyParamsOrderCell* FamilyParamsOrderCell::create(FamilyBase* family) {
    if (!hasCell(family))
        family->addCell(new FamilyParamsOrderCell);
    family->preTouch();
    return const_cast<FamilyParamsOrderCell*>(find(family));
}

void FamilyParamsOrderCell::setupParamsOrder(FamilyBase* family, const Arr<ElementId>& ids) {
    family->preTouch();
    m_order = ids;
}

bool FamilyParamsOrderCell::updateForDeletion(Element* element, UpdateForDeletionArgs*,
                                              const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // The remaining ids are collected aside, so the element is touched just when an id really
    // drops out, and before m_order changes. Negative ids stay without asking isDeleted.
    Arr<ElementId> order;
    for (int i = 0; i < m_order.size(); ++i)
        if (m_order[i].getInt() < 0 || !isDeleted(m_order[i]))
            order.append(m_order[i]);
    if (order.size() != m_order.size()) {
        element->preTouch();
        m_order = order;
    }
    return false;
}

Arr<ElementId> getAllFamilyParamsInOrder(const FamilyBase* family, bool) {
    Arr<ElementId> ids;
    getAllFamilyParams(family, &ids, true, true, true, true);
    return ids;
}

void getAllFamilyParams(const FamilyBase* family, Arr<ElementId>* ids, bool typeParams, bool instanceParams, bool,
                        bool sorted) {
    // Cleared before the null check, so that a null family gives an empty list and not the
    // caller's old content.
    ids->clear();
    if (!family)
        return;
    family->getDefaultParams()->listFamParams(ids, typeParams, instanceParams);
    if (sorted)
        family->sortParams(ids);
}
