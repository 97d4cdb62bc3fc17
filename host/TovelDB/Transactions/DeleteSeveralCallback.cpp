/*
 * Deletes the remembered elements that still exist in a single call, and succeeds if none are
 * left.
 */
#include "TovelDB/Transactions/DeleteSeveralCallback.h"

#include "TovelDB/Document/ADocument.h"

Err DeleteSeveralCallback::operator()(ADocument* doc) const {
    Arr<ElementId> ids;
    for (const ElementId id : m_ids)
        if (doc->isElementValid(id))
            ids.push_back(id);
    return ids.empty() ? Err_Success : doc->deleteElementsAndChildren(ids);
}
