// Walks through the members of a family that are of some kind. One regeneration does so many times, and most families
// have none. Most members are curves and parameters in long runs: the class of each run is looked up once.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Families/FamilyBase.h"

// isOfKind answers by the class of an element alone.
template <class IsOfKind, class Work>
void forEachMemberOfKind(const FamilyBase& family, IsOfKind isOfKind, Work work) {
    const ADocument* doc = family.getDocument();
    if (!doc->getElementTable().hasAny(isOfKind))
        return;
    const ARuntimeClass* otherClass = nullptr;  // the last one met that is not of the kind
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
