// Finds the unique elements of a document without a search. The document keeps it up to date (ElementType.cpp).
#pragma once

#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class UniqueElementsTracking : public AppInfo {
    A_CLASS(UniqueElementsTracking)
public:
    UniqueElementsTracking() = default;
    explicit UniqueElementsTracking(ADocument* doc) : AppInfo(doc) {}

    int getInfoType() const override { return AppInfoType::UniqueElements; }
    ElementId getUniqueElementId(int kind) const;  // -1 if there is none
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementReplaced(ElementId id, ADocument* doc) override;

private:
    kvo::Map<int, ElementId> m_idsByKind;
};
