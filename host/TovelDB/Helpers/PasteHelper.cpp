#include "TovelDB/Helpers/PasteHelper.h"

#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/CopyWatchHelper.h"

PasteHelper::~PasteHelper() = default;

Owner<const CopyWatchHelper> PasteHelper::getCopyWatchHelper() const { return nullptr; }

void PasteHelper::insertSpecificDBViewIdsInternal(kvo::Set<ElementId>* ids) const {
    if (m_element && m_element->isElementViewSpecific())
        ids->insert(m_element->getOwnerDBViewId());
}

ElementId ElementTypePasteHelper::getMatchingElementInOtherDocument(const ADocument* other, ElementId*, MatchType::Enum*) const {
    const auto* type = asKindOf<ElementType>(getElement());
    return type && other ? findCounterpart(*other, *type) : ElementId();
}
