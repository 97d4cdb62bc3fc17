// The default helpers for elements whose class doesn't provide any. They are created on demand.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/ProxyLink.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Regeneration/RegenHelper.h"

namespace {

// The helper is kept in the member passed in, so later calls return the same object. It is given
// the element's pointer and is owned by that element.
template <class Helper>
Helper* getOrMake(Owner<Helper>& helper, Element* element) {
    if (!helper)
        helper = Owner<Helper>(new Helper(element));
    return helper.get();
}

}  // namespace

RegenHelper* Element::getRegenHelper() { return getOrMake(m_oRegenHelper, this); }
// Creating a helper doesn't touch the element, so readers may trigger it, too.
const RegenHelper* Element::getRegenHelper() const { return const_cast<Element*>(this)->getRegenHelper(); }
MoveHelper* Element::getMoveHelper() { return getOrMake(m_oMoveHelper, this); }
const MoveHelper* Element::getMoveHelper() const { return const_cast<Element*>(this)->getMoveHelper(); }
PasteHelper* Element::getPasteHelper() { return getOrMake(m_oPasteHelper, this); }
const PasteHelper* Element::getPasteHelper() const { return const_cast<Element*>(this)->getPasteHelper(); }
PartitionHelper* Element::getPartitionHelper() {
    // Must come before getOrMake, which would create the general helper; once one is stored, it is
    // no longer exchanged for the one for types.
    if (!m_oPartitionHelper && asKindOf<ElementType>(this))
        m_oPartitionHelper = Owner<PartitionHelper>(new ElementTypePartitionHelper(this));
    return getOrMake(m_oPartitionHelper, this);
}
const PartitionHelper* Element::getPartitionHelper() const { return const_cast<Element*>(this)->getPartitionHelper(); }

void preTouchForWriteAccess(Element* element) {
    if (element)
        element->preTouch();
}

ProxyLinkBase::ProxyLinkBase(Element* element) : m_element(element) {}

Element* ProxyLinkBase::getElement() const {
    Element* element = m_element.get();
    if (!element)
        return nullptr;
    const ADocument* doc = element->getDocument();
    // An element may still exist after it was taken from its document, or another may have taken
    // over its id. It counts only if the document finds this very object under the id.
    return doc && doc->getElement(element->getId()) == element ? element : nullptr;
}
