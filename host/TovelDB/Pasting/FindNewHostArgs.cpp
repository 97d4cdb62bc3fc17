/*
 * Answers lookups for an element that needs new hosts after a paste, using two maps: placeholder
 * to host, and new element to original. The first belongs to the caller if one was passed,
 * otherwise to the object itself. The second comes from the cutting if that was made in the given
 * document, otherwise from setOriginals.
 */
#include "TovelDB/Pasting/FindNewHostArgs.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/ElementCutting.h"

FindNewHostArgs::FindNewHostArgs(ADocument* doc, const Element* element, IdMap* dummyToHostIds, ElementCutting* cutting,
                                 RemapHostObjsContext* context)
    : m_doc(doc),
      m_dummyToHostIds(dummyToHostIds ? dummyToHostIds : &m_ownMap),
      m_cutting(cutting),
      m_context(context),
      m_oneWay(element),
      m_twoWay(element) {}

ElementId FindNewHostArgs::getMappedId(ElementId id) const {
    const ElementId* mapped = kvo::find(*m_dummyToHostIds, id);
    return mapped ? *mapped : ElementId();
}

const FindNewHostArgs::IdMap* FindNewHostArgs::getPastedToOriginalMap(const ADocument* doc) const {
    return m_cutting && m_cutting->getDocument() == doc ? &m_cutting->getPastedToOriginalMap() : m_originals;
}

ElementId FindNewHostArgs::getSameDocOriginalParentId(ElementId id, bool oneWay) const {
    // Without a map, without an entry, or if the reference test rejects the original, the result
    // is the invalid ID.
    const IdMap* originals = getPastedToOriginalMap(m_doc);
    const ElementId* original = originals ? kvo::find(*originals, id) : nullptr;
    return original && getRefIterTest(oneWay)->testId(m_doc, *original) ? *original : ElementId();
}

void FindNewHostArgs::bringAllNecessaryDummyParentsToLife(ADocument* doc, const kvo::Set<ElementId>& ids) const {
    if (m_cutting)
        m_cutting->bringAllNecessaryDummyParentsToLifeInternal(doc, ids);
}
