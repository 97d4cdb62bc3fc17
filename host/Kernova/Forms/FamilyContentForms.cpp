/*
 * Turns loops of curves into an extruded form, with a sketch plane and a sketch made for it, and
 * enters elements in their document's family. The loops are checked before anything is added, and
 * the form is registered last, once it exists. A separate search finds the opening that belongs to
 * a host.
 */
#include "Kernova/Forms/FamilyContentForms.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Pictal/FamElemVisibility.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Search/ElemIter.h"

SketchPlane* createNewSketchPlane(ADocument* doc, const Plane& plane) {
    auto* made = new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(plane.getFrame())), ElementId());
    doc->addElement(made);
    return made;
}

ExtrusionElem* createExtrusionFromExtrusionData(ADocument* doc, const SimpleExtrusionData& data, bool isVoid,
                                                int visibility) {
    const EarlierCalls::Whole call(doc);
    if (data.loops.size() == 0 || data.loops[0]->getNumCurves() == 0 || vecIsNull(data.direction))
        return nullptr;
    // The plane passes through the start of the first curve. The direction is reduced to a unit
    // vector, so its length has no influence on the depth.
    const Plane plane(data.direction.unit(), data.loops[0]->getCurve(0)->getEnd(0));
    // Testing start and middle is enough for lines and arcs: in a closed loop, the end of one
    // curve is the start of the next.
    for (const CurveLoop* loop : data.loops)
        for (int i = 0; i < loop->getNumCurves(); ++i)
            for (const double share : {0.0, 0.5})
                if (std::abs(plane.signedDistance(loop->getCurve(i)->getPoint(share))) > kVecTolerance)
                    return nullptr;
    SketchPlane* sketchPlane = createNewSketchPlane(doc, plane);
    auto* sketch = new VarSketch(doc, sketchPlane->getId());
    doc->addElement(sketch);
    for (const CurveLoop* loop : data.loops)
        for (int i = 0; i < loop->getNumCurves(); ++i)
            sketch->addCurve(loop->getCurve(i)->copy());
    ExtrusionElem* form = ExtrusionElem::create(doc, sketch, 0, data.depth, isVoid);
    // This happens, for example, with a depth of 0.0005. The plane and the sketch are already in
    // the document and would remain there without a form, so both are deleted.
    if (!form) {
        doc->deleteElementsAndChildren(Arr<ElementId>{sketchPlane->getId(), sketch->getId()});
        return nullptr;
    }
    registerElementWithFamily(doc, form, visibility);
    return form;
}

void registerElementWithFamily(ADocument* doc, Element* element, int visibility) {
    FamilyBase* family = doc->getOwnerFamilyBase();
    if (family && !family->containsElementId(element->getId()))
        addNewElementToFamily(doc, family, element->getId());
    // The visibility is set even if the document has no family.
    const FamElemVisibility wanted(visibility);
    if (FamilyHelper* helper = element->getFamilyHelper(); helper && !wanted.isUndefined())
        helper->setFamElemVisibility(wanted, true);
}

ComplexOpening* getComplexOpeningFromHostInFamEnv(const Element* host) {
    // Takes the first opening that names this host; the host must not be null.
    for (ElemIter it(*host->getDocument(), ComplexOpening::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (auto* opening = static_cast<ComplexOpening*>(it.getElement()); opening->getHostId() == host->getId())
            return opening;
    return nullptr;
}
