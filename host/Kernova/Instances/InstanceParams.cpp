/*
 * Implements what instances of different kinds share in their parameters: a test for a lost work
 * plane, the type as a text that can be read and assigned, and a change of length of the driving
 * curve. Reading and assigning the type build names with the same makeSymbolName call, so a text
 * that was read finds its type again.
 */
#include "Kernova/Instances/InstanceParams.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Pictal/GLine.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElemIter.h"

// A plane that has lost its reference stays where it is and becomes free.
bool OrphanedElementUtil::isOrphanedElement(const Element* element) {
    // Elements without a sketch helper or a work plane parameter, and those whose plane is gone,
    // count as not orphaned.
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    ElementId planeId;
    if (!helper || !helper->hasWorkPlaneParam(&planeId))
        return false;
    const auto* plane = element->getDocument()->getElementAs<SketchPlane>(planeId);
    return plane && plane->planeRefCanMoveAlongNorm_();
}

Owner<ParameterValue> ElemTypeLabelUtil::getParameterValue(const Element* element) {
    const ADocument* doc = element->getDocument();
    AString name;
    if (doc)
        makeSymbolName(doc, ElemRecAccess(doc, element->getTypeId()), true, &name);
    return ParameterValue::create(ParamStorage(name));
}

Err ElemTypeLabelUtil::setParameterValue(Element* element, const ParameterValue* value) {
    // A member of a group or a copy in an array must stay like its counterparts, so its type can't
    // be changed alone.
    if (isHeldByGroup(*element) || DLLAccess_Replico::getInstance().isCopyInArray(element))
        return Err_Forbidden;
    const ADocument* doc = element->getDocument();
    for (ElemIter it(*doc, ElementType::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const ElemRecAccess type(doc, it.elementId());
        AString name;
        // Cheap tests come before the name is built. The first match in iteration order wins, so
        // if two valid types share a name, the later one can't be chosen by text.
        if (!type.isSlaveSymbol() && element->isValidType(type) && makeSymbolName(doc, type, true, &name) &&
            name == value->asStorage().getStr())
            return element->changeTypeIdInternal(type.id(), nullptr, false);
    }
    return Err_InvalidInput;
}

Err changeCurveInElem(double by, Element* element, const Element*) {
    CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
    const GCurve* curve = driver ? driver->getCurve() : nullptr;
    if (!curve)
        return Err_InvalidInput;
    const double length = curve->exactLengthSlowlyComputed(), start = curve->getEndParam(0),
                 end = curve->getEndParam(1);
    // Written as a negation so that NaN is refused as well. Shortening a curve of length 10 by 10
    // leaves 0 and fails, too.
    if (!(length + by > 0.0))
        return Err_InvalidInput;
    if (const auto* line = asKindOf<const GLine>(curve))  // the end may leave the element to which it was joined
        return driver->setLineEnd(element, 1, line->getEnd(1) + by * line->getDirection());
    // Converts the distance to a parameter step in proportion to the length. With parameters 0 to
    // 3, length 6 and `by` 2, the new end is 3 + 2 * 3 / 6 = 4. This is exact where the parameter
    // advances evenly along the curve, as on an arc.
    return driver->setCurveEndParam(element, 1, end + by * (end - start) / length);
}
