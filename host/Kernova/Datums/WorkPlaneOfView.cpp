// The plane in which a view draws. A plan without one uses the plane of its level.
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewEnvironment.h"

ElementId getCurOrDefaultSketchPlaneIdInEnv(ADocument* doc, const DBView* view, bool, bool, bool) {
    const ElementId current = getCurSketchPlaneIdInEnv(doc, view);
    const auto* level = view ? asKindOf<Level>(view->getGenElement()) : nullptr;
    if (current.isValid() || !level)
        return current;
    Owner<SketchPlane> onLevel(new SketchPlane(doc, newOnDatumPlaneRef(level), ElementId()));
    return chooseSketchPlane(doc, 0, view->getId(), onLevel);
}
