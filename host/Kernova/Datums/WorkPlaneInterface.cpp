#define A_SOURCE "Kernova\\WorkPlaneInterface"
#include "Kernova/Datums/WorkPlaneInterface.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/PlaneValidator.h"
#include "TovelDB/Helpers/SketchHelper.h"

bool WorkPlaneInterface::hasWorkPlaneParam(const Element* element, ElementId* workPlane, bool) {
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    return helper && helper->hasWorkPlaneParam(workPlane);
}

Err WorkPlaneInterface::setWorkPlaneParam(Element* element, ADocument* doc, ElementId workPlane, const void*) {
    SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    auto* plane = doc->getElementAs<SketchPlane>(workPlane);
    if (!helper || !plane)
        return helper ? Err_InvalidInput : Err_NotApplicable;
    Owner<PlaneValidator> validator;
    Plane wanted;
    plane->getPlane(&wanted);
    if (!helper->allowSketchPlane(SketchHelper::ASPType::Rehost, helper->getSketch(), &validator) ||
        (validator && !validator->isValid(wanted, element->getOwnerDBView())))
        return Err_Forbidden;
    return helper->setWorkPlaneParam(doc, plane, true, nullptr);
}
