// A furniture family without the planes and views that new families normally have.
#pragma once

#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"

// Turns the document into that of a new family. Call this inside a change.
inline Family* startBareFamily(ADocument* doc) {
    auto* family = new Family(doc);
    doc->addElement(family);
    doc->setOwnerFamilyId(family->getId());
    doc->setFamilyOwned(true);
    family->setFamilyCategoryId(OST_Furniture);
    return family;
}
