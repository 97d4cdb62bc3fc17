// Creates instances that only serve as the preview of a type. They have their own type and are placed in a copy of the
// host that their family was drawn for.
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

// Places the preview far away from everything else, within the open transaction. Flat instances belong to the view. On
// failure, nothing is left behind. `previewHostId` is -1 if the family needs no host.
Err createPreviewInstance(ADocument* doc, ElementId typeId, ElementId levelId, ElementId viewId,
                          ElementId* previewTypeId, ElementId* previewElementId, ElementId* previewHostId);
bool familyPreviewShouldHaveSpecificDBView(const Element* element);
// Where the preview highlights a parameter.
void getPreviewPicksForParam(const FamilyInstance* instance, ElementId parameterId, OwnerArr<Pick>* picks);

// `onWorkPlaneExtrusion` returns whether the host is the solid on whose face a work-plane-based family was drawn.
Err copyDummyHostFromFamily(ADocument* doc, const Family* family, ElementId* hostId, bool* onWorkPlaneExtrusion);
ElementId createSketchPlaneOnHostFace(ADocument* doc, ElementId hostId);  // -1 if the host has no such face
