#define A_SOURCE "Kernova\\WorkPlaneOfView"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Views/ViewEnvironment.h"

ElementId getCurOrDefaultSketchPlaneIdInEnv(ADocument* doc, const DBView* view, bool, bool, bool) {
    const ElementId id = getCurSketchPlaneIdInEnv(doc, view);
    return id.isValid() ? id : notBuilt<ElementId>("getCurOrDefaultSketchPlaneIdInEnv");
}
