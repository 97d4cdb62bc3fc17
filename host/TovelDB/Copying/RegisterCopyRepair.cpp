/*
 * Calls each registered entry's function for one stage of copying, if the entry has one. Repairs
 * get the document and sets of ids, while the other stages handle a single copy.
 */
#include "TovelDB/Copying/RegisterCopyRepair.h"

void RegisterCopyRepair::callAll(ADocument* doc, const kvo::Set<ElementId>& copies,
                                 const kvo::Set<ElementId>& newCopies) {
    for (const RegisterCopyRepair* one : getAll()) {
        // An entry runs both its repairs before the next entry starts, so a general repair may
        // follow another entry's repair of new copies.
        if (one->m_repair)
            one->m_repair(doc, copies);
        // Updates of existing copies pass no new ones and skip this.
        if (one->m_repairOfNew && !newCopies.empty())
            one->m_repairOfNew(doc, newCopies, copies);
    }
}

void RegisterCopyRepair::prepare(Element* copy, const kvo::Set<ElementId>& originals) {
    for (const RegisterCopyRepair* one : getAll())
        if (one->m_preparation)
            one->m_preparation(copy, originals);
}

void RegisterCopyRepair::handOver(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    for (const RegisterCopyRepair* one : getAll())
        if (one->m_succession)
            one->m_succession(former, copy, twins);
}

void RegisterCopyRepair::follow(const Element* before, const Element& original, Element* copy) {
    for (const RegisterCopyRepair* one : getAll())
        if (one->m_following)
            one->m_following(before, original, copy);
}
