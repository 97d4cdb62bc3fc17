// Families that were made for a wall, a floor, a ceiling or a roof, changed so that they fit on any face. Their content
// is kept: the host that they were drawn in becomes a plain box, and its holes become voids that cut whatever they
// stand on.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

namespace FamilyUtils {

// Not once components of the family have been placed.
bool familyCanConvertToFaceHostBased_(const ADocument* doc, ElementId familyId);
// Err_NotApplicable: it needs no conversion. After any other failure all is as it was.
Err convertFamilyToFaceHostBased_(ADocument* doc, ElementId familyId);
// The same for callers outside, which check what they are given.
bool familyCanConvertToFaceHostBased(const ADocument* document, ElementId familyId);
Err convertFamilyToFaceHostBased(ADocument* document, ElementId familyId);

}  // namespace FamilyUtils
