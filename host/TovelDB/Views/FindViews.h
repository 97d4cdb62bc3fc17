// Finds views and classifies them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Views/DBView.h"

class ADocument;

// The first view of this type and direction that isn't in `used`; -1 if there is none.
ElementId findDBViewByDir(const ADocument* doc, ViewType::Enum type, const XYZ& direction,
                          const kvo::Set<ElementId>& used);
// The view family of plans created for new levels.
ViewFamily::Enum getDefaultPlanlikeViewFamily(const ADocument* doc);
// True for views without model elements, such as sheets and legends.
bool isNonModelView(const DBView* view, const void* = nullptr);
// True for sections and elevations.
bool isVerticalModelView(const DBView* view);
