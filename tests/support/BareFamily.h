// Furniture without the planes and views that families begin with.
#pragma once

#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"

// Makes the document that of a new family. To be called within a change.
inline Family* startBareFamily(ADocument* doc) {
    auto* family = new Family(doc);
    doc->addElement(family);
    doc->setOwnerFamilyId(family->getId());
    doc->setFamilyOwned(true);
    family->setFamilyCategoryId(OST_Furniture);
    return family;
}
