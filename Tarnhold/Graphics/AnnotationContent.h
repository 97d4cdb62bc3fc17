// Texts, labels and leaders of annotation families. They depend on the scale of the view and its reading direction.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

#include <array>

class ControlledConstDocAccess;
class DBView;
class ElementId;
class FamilyInstance;
class GGroup;
struct AnnotationFamilyToGGroupOptions;

// The midpoints of an annotation's bounding box: left, right, bottom and top.
using BoxMiddlePoints = std::array<XYZ, 4>;

// Adds the content of an annotation instance except the lines of its type. Does nothing for model instances.
void addAnnotationContentToGRep(const FamilyInstance* instance, GGroup* graphics, const DBView* view);

// Draws the type of an annotation family, including its texts. `points`, which may be null, receives the midpoints of
// its bounding box. Err_NotFound: no such type; Err_Failure: not an annotation, or a label can't be drawn.
Err addAnnotationFamilyToGGroup(const ControlledConstDocAccess& doc, ElementId typeId,
                                const AnnotationFamilyToGGroupOptions& options, GGroup* graphics,
                                BoxMiddlePoints* points = nullptr);

// For a generic annotation in its own view. Fails if the view is neither given nor known.
Err getGenericAnnotationBoxMiddlePoints(const FamilyInstance* instance, BoxMiddlePoints* points, const DBView* view);
