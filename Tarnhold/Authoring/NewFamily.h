// Creates the family of a new family document. The family owns everything in the document, and starts with the views,
// levels and planes that its category needs.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class AString;
class Family;
class RefPlane;

// Turns the document into a family document. Returns null, with the document unchanged, for an unknown category or
// after a failure. `flexible` creates a generic model whose instances are placed by points.
Family* createFamilyOfCategory(ADocument* doc, ElementId categoryId, bool flexible);

// Gives a document its family: the one from its template if a name is given, otherwise a new one of the category.
// Returns false, with the document unchanged, if that isn't possible.
bool createNewFamily(ADocument* doc, const AString& templateName, ElementId categoryId);

// Renames elevations that are still named after compass directions; families use the sides of the object.
void renameCompassElevationViews(ADocument* doc);

// Finds the planes at both ends of a framing family and the one in its middle. The latter now defines the origin,
// instead of any other plane perpendicular to the member. Both outputs may be null.
void findFramingEndAndCenterPlanes(ADocument* doc, const Family* family, Arr<RefPlane*>* ends, RefPlane** center);

// Reports elements whose family id disagrees with the family's list of contents.
void vetteFamilyContents(ADocument* doc);
