// Finds the elements of which a document has only one, without a scan. The document keeps it up to date as elements
// come and go.
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class UniqueElementsTracking : public AppInfo {
    A_CLASS(UniqueElementsTracking)
public:
    UniqueElementsTracking() = default;
    explicit UniqueElementsTracking(ADocument* doc) : AppInfo(doc) {}

    int getInfoType() const override { return AppInfoType::UniqueElements; }
    ElementId getUniqueElementId(int kind) const;  // -1 when there is none
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementReplaced(ElementId id, ADocument* doc) override;

private:
    kvo::Map<int, ElementId> m_idsByKind;
};
