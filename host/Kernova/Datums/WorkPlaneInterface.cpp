#define A_SOURCE "Kernova\\WorkPlaneInterface"
#include "Kernova/Datums/WorkPlaneInterface.h"

#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/SketchHelper.h"

bool WorkPlaneInterface::hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool) {
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    return helper && helper->hasWorkPlaneParam(workPlane);
}

Err WorkPlaneInterface::setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void*) {
    SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    auto* plane = doc->getElementAs<SketchPlane>(workPlane);
    if (!helper || !plane)
        return helper ? Err_InvalidInput : static_cast<Err>(7);
    return helper->setWorkPlaneParam(doc, plane, true, nullptr);
}
