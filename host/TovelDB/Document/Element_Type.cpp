// Changing the type of an element.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

// Switches an element to another type and finds the master types behind it. changeTypeIdInternal
// reads the former type first, since it can't be told afterwards, and keeps two scope objects
// alive while changeTypeIdImpl stores the new id. Only after success does it call
// needsMakeConsistent on the document. An element without a document can change its type too, but
// then nothing is reported.
Err Element::changeTypeIdInternal(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    const ElementId former = getTypeId();
    const HolesMayWait waiting(m_document, {m_id});
    // Gets null if there was no valid type before or the type stays the same.
    const EarlierCalls::Whole call(former.isValid() && newTypeId != former ? m_document : nullptr);
    const Err result = changeTypeIdImpl(newTypeId, out, resetDoorFlip);
    if (result == Err_Success && m_document)
        m_document->needsMakeConsistent(m_id);
    return result;
}

// Nothing to touch if the element's own step is choosing the type; the step then notifies its dependants itself.
Err Element::changeTypeIdImpl(ElementId newTypeId, ElementId*, bool) {
    if (newTypeId == m_typeId)
        return Err_Success;
    // Called while the old type is still stored; choosing the same type again returns earlier and
    // touches nothing.
    preTouch();
    m_typeId = newTypeId;
    if (!m_document || m_document->getRegenStepRepository()->getRunningElementId() != m_id)
        markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

bool Element::isValidTypeImpl(const ElemRecAccess& candidate) const {
    return candidate.isElementKindOf(ElementType::s_GetARunTimeClass());
}

void Element::getAllMasterIds(kvo::Set<ElementId>* ids) const {
    if (const auto* type = m_document ? m_document->getElementAs<ElementType>(getTypeId()) : nullptr) {
        // A slave type passes the question on, so the set receives its masters and not the slave
        // itself.
        if (type->isASlave())
            type->getAllMasterIds(ids);
        else
            ids->insert(type->getId());
    }
    visitCells(m_cells, [&](const CellInterface& cell) { cell.getAllMasterIds(this, ids); });
}
