// Finds views, and tells what can be seen in them.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Views/DBView.h"

class ADocument;

// The first view of the type that looks that way and is not among the used ones; -1 when there is none.
ElementId findDBViewByDir(const ADocument* doc, ViewType::Enum type, const XYZ& direction,
                          const kvo::Set<ElementId>& used);
// The views that a new level gets.
ViewFamily::Enum getDefaultPlanlikeViewFamily(const ADocument* doc);
// Sheets, legends and the like show no part of the model.
bool isNonModelView(const DBView* view, const void* = nullptr);
// A section or an elevation: its plane stands upright.
bool isVerticalModelView(const DBView* view);
