#include "TovelDB/Project/GeoLocation.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"

A_CLASS_DEF(GeoLocation, Element, A_CREATE)
A_FIELDS(GeoLocation, 1)

namespace {

Atom atomOf(const ADocument* doc, int type) {
    const auto ids = doc->getElementTable().getIds(GeoLocation::s_GetARunTimeClass());
    return Atom(type, ids.empty() ? ElementId() : ids.front());
}

}  // namespace

Atom GeoLocation::getProjectCoordinatesAtom(const ADocument* doc) { return atomOf(doc, AtomType::ProjectCoordinates); }
Atom GeoLocation::getSharedCoordinatesAtom(const ADocument* doc) { return atomOf(doc, AtomType::SharedCoordinates); }

void handleGeoLocationStuffForNewProjectsOrFamiliesAfterOwnershipSettled(ADocument* doc) {
    const auto ids = doc->getElementTable().getIds(GeoLocation::s_GetARunTimeClass());
    if (doc->isFamilyOwned()) {
        for (ElementId id : ids)
            doc->deleteElementAndChildren(id);
    } else if (ids.empty()) {
        doc->addElement(new GeoLocation(doc));
    }
}
