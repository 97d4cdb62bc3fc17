// Texts, labels and leaders of annotation families. They follow the view: its scale, and the way in which it is read.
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

// Left, right, bottom and top of the box round an annotation, in the middle of each side.
using BoxMiddlePoints = std::array<XYZ, 4>;

// What an annotation instance shows besides the lines of its type; nothing for instances of the model.
void addAnnotationContentToGRep(const FamilyInstance* instance, GGroup* graphics, const DBView* view);

// Draws the type of an annotation family with its texts. The points, which may be null, are those of its box.
// Err_NotFound: no such type; Err_Failure: not an annotation, or a label cannot be drawn.
Err addAnnotationFamilyToGGroup(const ControlledConstDocAccess& doc, ElementId typeId,
                                const AnnotationFamilyToGGroupOptions& options, GGroup* graphics,
                                BoxMiddlePoints* points = nullptr);

// Of a generic annotation, in its own view when that is given or known; else it fails.
Err getGenericAnnotationBoxMiddlePoints(const FamilyInstance* instance, BoxMiddlePoints* points, const DBView* view);
