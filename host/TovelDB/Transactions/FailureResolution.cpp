/*
 * Implements the resolution that deletes elements: the constructors collect the ids,
 * isCallbackStillNecessary checks whether there is still something to delete, and execute passes
 * all ids on in one call.
 */
#include "TovelDB/Transactions/FailureResolution.h"

#include "Ostrel/ADDTable.h"

#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(FailureResolution, AObject, A_KIND_ONLY)
A_CLASS_DEF(DeleteElements, FailureResolution, A_KIND_ONLY)
A_CLASS_DEF(DoNothingResolution, FailureResolution, A_KIND_ONLY)

FailureResolution::~FailureResolution() = default;

DeleteElements::DeleteElements(ElementId id, FailureCallbackType::Enum callbackType) : FailureResolution(callbackType) {
    m_ids.push_back(id);
}

DeleteElements::DeleteElements(const Arr<ElementId>& ids, FailureCallbackType::Enum callbackType)
    : FailureResolution(callbackType), m_ids(ids) {}

DeleteElements::DeleteElements(const kvo::Set<ElementId>& ids, FailureCallbackType::Enum callbackType)
    : FailureResolution(callbackType) {
    for (ElementId id : ids)
        m_ids.push_back(id);
}

// The document isn't used. The caller owns the new object until it hands it to
// FailureMessage::addResolution.
DeleteElements* DeleteElements::create(const ADocument*, const Arr<ElementId>& ids) { return new DeleteElements(ids); }

DeleteElements* DeleteElements::create(const ADocument*, ElementId id) { return new DeleteElements(id); }

Err DeleteElements::execute(const ControlledDocAccess& doc) { return doc->deleteElementsAndChildren(m_ids); }

bool DeleteElements::isCallbackStillNecessary(const ADocument* doc) const {
    // One remaining element is enough: with ids 5 and 6, the result stays true after 5 is gone. An
    // empty list or a null document gives false.
    for (ElementId id : m_ids)
        if (doc && doc->getElement(id))
            return true;
    return false;
}
