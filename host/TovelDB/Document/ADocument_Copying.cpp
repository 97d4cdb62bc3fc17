// Copies of elements that are in no document but still refer to the original's document.
#include "Ostrel/ADDTable.h"
#include "TovelDB/Copying/DetachedCopyScope.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementAndGRep.h"

Owner<Element> ADocument::copyElement(ElementId id) const {
    const Element* element = getElement(id);
    if (!element)
        return nullptr;
    Owner<Element> copy = copyObject(element);
    copy->m_id = id;
    copy->m_document = const_cast<ADocument*>(this);
    return copy;
}

Owner<Element> ADocument::copyOfCopy(const Element& copy) {
    Owner<Element> another = copyObject(&copy);
    another->m_id = copy.m_id;
    another->m_document = copy.m_document;
    return another;
}

Owner<Element> ADocument::copyElement_(ElementId id, const kvo::Closure1<ElementId, bool>& isGone) const {
    Owner<Element> copy = copyElement(id);
    UpdateForDeletionArgs args;
    if (copy)
        copy->updateForDeletion(&args, isGone, const_cast<ADocument*>(this));
    return copy;
}

Owner<ElementAndGRep> ADocument::copyElemAndGRep(const ElemRecAccess& record,
                                                 const kvo::Closure1<ElementId, bool>* isGone,
                                                 UpdateForDeletionArgs* args) const {
    Owner<Element> copy = copyElement(record.id());
    if (!copy)
        return nullptr;
    UpdateForDeletionArgs ownArgs;
    if (isGone) {
        const DetachedCopyScope detached(this);
        copy->updateForDeletion(args ? args : &ownArgs, *isGone, const_cast<ADocument*>(this));
    }
    return Owner<ElementAndGRep>(new ElementAndGRep(std::move(copy)));
}
