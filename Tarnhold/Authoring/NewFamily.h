// New family documents. The family of a category owns all that the document holds, and starts with the views, levels
// and planes that authors of such families expect.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class ADocument;
class AString;
class Family;
class RefPlane;

// Makes the document a family document. Null, with the document as it was, for a category that it does not know and
// when a step fails. Flexible: a generic model whose instances are placed by points.
Family* createFamilyOfCategory(ADocument* doc, ElementId categoryId, bool flexible);

// Gives a document its family: the one that its template brought (the name is not empty), or a new one of the category.
// False, with the document as it was, when there is none to have.
bool createNewFamily(ADocument* doc, const AString& templateName, ElementId categoryId);

// Elevations of families are named after the sides of the object, no longer after the points of the compass.
void renameCompassElevationViews(ADocument* doc);

// The planes at the ends of a framing family and the one in its middle, which defines the origin from now on, in the
// place of any other plane across the member. Both outputs may be null.
void findFramingEndAndCenterPlanes(ADocument* doc, const Family* family, Arr<RefPlane*>* ends, RefPlane** center);

// Reports where the elements of a family document and the contents of its family disagree.
void vetteFamilyContents(ADocument* doc);
