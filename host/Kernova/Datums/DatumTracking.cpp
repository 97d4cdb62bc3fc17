/*
 * Registers a tracker class that accepts an element if it is a DatumPlane, derived kinds included,
 * and a factory that makes one for a document.
 */
#include "Kernova/Datums/DatumTracking.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Ostrel/ADDTable.h"

A_CLASS_DEF(DatumTracking, ElemSetTracking, A_CREATE)
A_FIELDS(DatumTracking, 0)

bool DatumTracking::isTracked(const Element* element) const { return asKindOf<const DatumPlane>(element) != nullptr; }

static const RegisterAppInfo kMaker(AppInfoType::DatumTracking,
                                    [](ADocument* doc) -> AppInfo* { return new DatumTracking(doc); });
