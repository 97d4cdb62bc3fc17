/*
 * Default behaviour of paste helpers: no copy watch helper, and only a view-specific element
 * reports its owner view.
 */
#include "TovelDB/PasteHelper.h"

#include "TovelDB/CopyWatchHelper.h"
#include "TovelDB/Element.h"

PasteHelper::~PasteHelper() = default;

Owner<const CopyWatchHelper> PasteHelper::getCopyWatchHelper() const { return nullptr; }

void PasteHelper::insertSpecificDBViewIdsInternal(kvo::Set<ElementId>* ids) const {
    if (m_element && m_element->isElementViewSpecific())
        ids->insert(m_element->getOwnerDBViewId());
}
