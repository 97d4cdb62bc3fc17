#include "TovelDB/Helpers/PasteHelper.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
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
    if (!type || !other)
        return ElementId();
    for (ElementId id : other->getElementTable().getIds(type->getRuntimeClass())) {
        const auto* candidate = other->getElementAs<ElementType>(id);
        if (candidate && candidate->getRuntimeClass() == type->getRuntimeClass() && candidate->getFullName() == type->getFullName())
            return id;
    }
    return ElementId();
}
