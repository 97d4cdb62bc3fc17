/*
 * Supplies the defaults that dependency objects share: they are ordered and dumped by the name of
 * their runtime class, and their referenced ids are whatever the virtual addDeletionParents
 * reports.
 */
#include "TovelDB/Families/FamSymDepObj.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Families/FamSymRegenData.h"

#include <cstring>

A_CLASS_DEF(FamSymDepObj, AObject, A_ABSTRACT)
A_FIELDS(FamSymDepObj, 0)
A_CLASS_DEF(FamSymRegenData, AObject, A_ABSTRACT)
A_FIELDS(FamSymRegenData, 0)

FamSymDepObj::~FamSymDepObj() = default;
FamSymRegenData::~FamSymRegenData() = default;

bool FamSymDepObj::isLessThan(const ADocument*, const FamSymDepObj& other) const {
    // Two objects of the same class compare as equivalent, so a class needs an override to order
    // its own objects.
    return std::strcmp(getRuntimeClass()->getName(), other.getRuntimeClass()->getName()) < 0;
}

AString FamSymDepObj::dumpAsString(const ADocument*) const { return getRuntimeClass()->getName(); }

kvo::Set<ElementId> FamSymDepObj::getReferencedIds() const {
    kvo::Set<ElementId> ids;
    addDeletionParents(&ids);
    return ids;
}
