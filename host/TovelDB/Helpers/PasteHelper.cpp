/*
 * Holds the default paste behaviour, which turns on whether the element is specific to a view:
 * such elements are moved here and report their owner view, and others are left to the caller.
 * Types are matched with a counterpart in the other document.
 */
#include "TovelDB/Helpers/PasteHelper.h"

#include "Ostrel/Trf.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/CopyWatchHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/NamingHelper.h"

PasteHelper::~PasteHelper() = default;

Owner<const CopyWatchHelper> PasteHelper::getCopyWatchHelper() const { return nullptr; }

bool PasteHelper::canParticipateInDBViewBasedCutting() const { return m_element && m_element->isElementViewSpecific(); }

Err PasteHelper::updateForPasteInView(ADocument*, const DBView*, ElementCutting*, const kvo::Set<ElementId>& pasted,
                                      const Trf* trf, const UpdateForPasteArgs*) {
    // A helper without an element gives the same answer as an element that is not view-specific.
    if (!m_element || !m_element->isElementViewSpecific())
        return Err_NotApplicable;
    // A null or identity transform is a success with nothing to move.
    return !trf || trf->isIdentity() ? Err_Success
                                     : m_element->getMoveHelper()->transformWithIds(*trf, pasted, nullptr);
}

void PasteHelper::makeNameUniqueIfNeeded(ADocument* doc) {
    // m_element is used untested below, so an override that answers true needs a helper with an
    // element.
    if (!needsUniqueNameOnPaste(doc))
        return;
    AString name;
    m_element->getName(&name);
    NamingHelper::createHelper(m_element)->setNameUnique(doc, name);
}

void PasteHelper::insertSpecificDBViewIdsInternal(kvo::Set<ElementId>* ids) const {
    if (m_element && m_element->isElementViewSpecific())
        ids->insert(m_element->getOwnerDBViewId());
}

ElementId ElementTypePasteHelper::getMatchingElementInOtherDocument(const ADocument* other, ElementId*,
                                                                    MatchType::Enum*) const {
    // The two output arguments are not written.
    const auto* type = asKindOf<ElementType>(getElement());
    return type && other ? findCounterpart(*other, *type) : ElementId();
}
