// Instances that are in a document only to be looked at, for the preview of a type: with a type of their own, and in
// a copy of the host that their family was drawn for.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;
class Family;
class FamilyInstance;
class Pick;

// Far from everything else, in the open transaction. What is drawn flat belongs to the view. All or nothing; the host
// is -1 when the family needs none.
Err createPreviewInstance(ADocument* doc, ElementId typeId, ElementId levelId, ElementId viewId,
                          ElementId* previewTypeId, ElementId* previewElementId, ElementId* previewHostId);
bool familyPreviewShouldHaveSpecificDBView(const Element* element);
// Where the preview shows a parameter.
void getPreviewPicksForParam(const FamilyInstance* instance, ElementId parameterId, OwnerArr<Pick>* picks);

// The flag says that the host is the body on whose face a work-plane-based family was drawn.
Err copyDummyHostFromFamily(ADocument* doc, const Family* family, ElementId* hostId, bool* onWorkPlaneExtrusion);
ElementId createSketchPlaneOnHostFace(ADocument* doc, ElementId hostId);  // -1 when the host has no such face
