// Iterates over the members of a family that are of a certain kind. This is called many times per regeneration, and
// most families have no such members. Most members are long runs of curves and parameters, so the class is only looked
// up once per run.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Families/FamilyBase.h"

// `isOfKind` must depend on the element's class only.
template <class IsOfKind, class Work>
void forEachMemberOfKind(const FamilyBase& family, IsOfKind isOfKind, Work work) {
    const ADocument* doc = family.getDocument();
    if (!doc->getElementTable().hasAny(isOfKind))
        return;
    const ARuntimeClass* otherClass = nullptr;  // the last class that was not of this kind
    for (const auto& [id, index] : family.getContents()) {
        Element* element = doc->getElement(id);
        if (!element || element->getRuntimeClass() == otherClass)
            continue;
        if (isOfKind(element))
            work(element);
        else
            otherClass = element->getRuntimeClass();
    }
}
