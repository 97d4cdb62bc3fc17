// Converts families for walls, floors, ceilings or roofs into families that can be placed on any face. Their content is
// kept: the sample host becomes a plain box, and its openings become voids that cut whatever the component is placed
// on.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

namespace FamilyUtils {

// False once components of the family have been placed.
bool familyCanConvertToFaceHostBased_(const ADocument* doc, ElementId familyId);
// Err_NotApplicable if the family needs no conversion. Any other failure leaves everything unchanged.
Err convertFamilyToFaceHostBased_(ADocument* doc, ElementId familyId);
// The same for external callers, with checked arguments.
bool familyCanConvertToFaceHostBased(const ADocument* document, ElementId familyId);
Err convertFamilyToFaceHostBased(ADocument* document, ElementId familyId);

}  // namespace FamilyUtils
