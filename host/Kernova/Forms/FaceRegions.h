// Faces whose painted regions become faces of their own. Solids are never made so.
#pragma once

class Element;

inline bool needsMissingConvertFaceRegionsToFacesGStep(const Element*) { return false; }
