// The geographic location of the project. It never changes in this host.
#pragma once

#include "TovelDB/Document/Element.h"

class GeoLocation : public Element {
    A_CLASS(GeoLocation)
public:
    explicit GeoLocation(ADocument* doc) : Element(doc) {}

    // Elements that depend on the project coordinates or the shared coordinates list these atoms as parents.
    static Atom getProjectCoordinatesAtom(const ADocument* doc);
    static Atom getSharedCoordinatesAtom(const ADocument* doc);

private:
    GeoLocation() = default;
};

// Creates the location for a new project. Called when it is known whether the document is a family, which has none.
void handleGeoLocationStuffForNewProjectsOrFamiliesAfterOwnershipSettled(ADocument* doc);
