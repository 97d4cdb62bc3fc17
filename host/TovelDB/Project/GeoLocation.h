// Where the project stands on the earth. Nothing changes it here, so what depends on it is notified once.
#pragma once

#include "TovelDB/Document/Element.h"

class GeoLocation : public Element {
    A_CLASS(GeoLocation)
public:
    explicit GeoLocation(ADocument* doc) : Element(doc) {}

    // What depends on the coordinates of the project, or on those that it shares with others, names these as parents.
    static Atom getProjectCoordinatesAtom(const ADocument* doc);
    static Atom getSharedCoordinatesAtom(const ADocument* doc);

private:
    GeoLocation() = default;
};

// Gives a project the one that it needs, once it is settled whether the document belongs to a family: those have none.
void handleGeoLocationStuffForNewProjectsOrFamiliesAfterOwnershipSettled(ADocument* doc);
