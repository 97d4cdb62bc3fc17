/*
 * Represents the analytical line of a physical element as an element of its own. The line comes
 * from the first non-solid geometry step, which addMainGeomStep gets from the physical element's
 * helper; the finishing pass copies the curves of the steps into the graphics. Planes and rigid
 * links are settings that go through a helper created for each call, and the model stores a plane
 * itself only if the helper doesn't take it. Much of the code therefore has to cope with a
 * physical element or helper that is missing.
 */
#include "Loadwise/AnalyticalModel.h"

#include "Loadwise/AnalyticalHelper.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Presence.h"

#include <algorithm>

A_CLASS_DEF(AnalyticalModel, Element, A_CREATE)
A_FIELDS(AnalyticalModel, 1, A_F(m_elementId), A_F(m_projectionPlanes))
A_CLASS_DEF(AnalyticalModelLink, Cell, A_CREATE)
A_FIELDS(AnalyticalModelLink, 1, A_F(m_modelId))

const Element* AnalyticalModel::getAnalyticalModelParent_() const {
    // Null without a document or if the element no longer exists, so callers check the result or
    // pass it to code that accepts null.
    return getDocument() ? getDocument()->getElement(m_elementId) : nullptr;
}
Element* AnalyticalModel::getElementForWrite_() {
    auto* physical = const_cast<Element*>(getAnalyticalModelParent_());
    // Touched before it is handed out, so that callers can change it straight away.
    if (physical)
        physical->preTouch();
    return physical;
}

void AnalyticalModel::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The physical element is a parent, so the model is deleted with it. Planes are only
    // references, and negative values are left out because they are plane codes such as -2 for the
    // top, not elements.
    parents->insert(m_elementId);
    for (const auto& [direction, plane] : m_projectionPlanes)
        if (referenced && plane.getInt() >= 0)
            referenced->insert(plane);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void AnalyticalModel::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                        ADocument* doc) {
    // Plane codes are negative and can't be deleted, so they stay. A direction whose entry is
    // erased has no stored plane any more, and getProjectionDatumPlane_ then returns an invalid id
    // for it unless the helper has one.
    const auto isGone = [&](const auto& entry) { return entry.second.getInt() >= 0 && isDeleted(entry.second); };
    if (std::any_of(m_projectionPlanes.begin(), m_projectionPlanes.end(), isGone)) {
        preTouch();
        std::erase_if(m_projectionPlanes, isGone);
    }
    Element::updateForDeletion(args, isDeleted, doc);
}

// ---- The analytical line ------------------------------------------------------------------------------------------

const GeomStep* AnalyticalModel::getMainGeomStep() const {
    // The first step in the list counts as the main one, so the order in which non-solid steps are
    // added matters.
    const OwnerArr<GeomStep>* steps = hasGeomSteps() ? &getGeomSteps().getGList(GStepType::NonSolid) : nullptr;
    return steps && !steps->empty() ? (*steps)[0] : nullptr;
}
int AnalyticalModel::getMainGeomStepId_() const {
    const GeomStep* step = getMainGeomStep();
    return step ? step->getId() : -1;
}

void AnalyticalModel::addMainGeomStep() {
    Owner<GeomStep> step;
    OwnerArr<Cell> cells;
    if (const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_()))
        helper->getAnalyticalModelGStepAndCells(this, step, cells);
    // The helper may leave the step null, and then the model has no line. Cells are added in
    // either case.
    if (step)
        getGeomStepsForWrite().addGStep(std::move(step));
    for (int i = 0; i < cells.size(); ++i)
        addCell(cells.release(i).release());
}

Owner<GCurve> AnalyticalModel::copyCurve(const GCurve& curve) {
    Owner<GCurve> copy = curve.copy();
    // Set explicitly, so that the copy has the tag of its source whatever copy() does with it.
    copy->setTag(curve.getTag());
    return copy;
}

OwnerArr<GCurve> AnalyticalModel::getCurvesImpl_(const AnalyticalModelOptions& options) const {
    OwnerArr<GCurve> curves;
    Arr<const GNode*> nodes;
    // If only links are wanted, no step is read and the result is empty.
    if (const GeomStep* step = options.isLinksOnly() ? nullptr : getMainGeomStep())
        step->getNonBRepGeomPtrs(&nodes);
    // Unless all curves are wanted, the test for an empty result stops after the first curve;
    // nodes that aren't curves are passed over.
    for (const GNode* node : nodes)
        if (const auto* curve = asKindOf<const GCurve>(node);
            curve && (options.which == AnalyticalModelOptions::AllCurves || curves.empty()))
            curves.append(copyCurve(*curve));
    return curves;
}

OwnerArr<GCurve> AnalyticalModel::getCurves_(AnalyticalCurveType::Enum type) const {
    // Any type other than the two links, including Shape, asks for the main curve.
    return getCurvesImpl({type == AnalyticalCurveType::LinkAtStart ? AnalyticalModelOptions::LinkAtStart
                          : type == AnalyticalCurveType::LinkAtEnd ? AnalyticalModelOptions::LinkAtEnd
                                                                   : AnalyticalModelOptions::MainCurve});
}

ElementId AnalyticalModel::getCategoryId() const {
    const Element* physical = getAnalyticalModelParent_();
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    const ElementId category = physical && families ? families->getAnalyticalCategory(physical) : ElementId();
    // Used if the physical element is gone, the families interface isn't there, or it knows no
    // category for the element.
    return category.isValid() ? category : Element::getCategoryId();
}

Err AnalyticalModel::finishOrGetParents(Arr<Atom>* parents) {
    // A null list means the finishing pass. The graphics own the nodes attached to them, so they
    // get copies and the steps keep their curves.
    if (!parents) {
        Owner<GRep> graphics(createBaseGRep());
        Arr<const GNode*> nodes;
        for (const GeomStep* step : getGeomSteps().getGList(GStepType::NonSolid)) {
            step->getNonBRepGeomPtrs(&nodes);
            for (const GNode* node : nodes)
                if (const auto* curve = asKindOf<const GCurve>(node))
                    graphics->attachSubNode(copyCurve(*curve));
        }
        addGRep(std::move(graphics));
    }
    return Element::finishOrGetParents(parents);
}

// The line is visible if the member exists.
bool AnalyticalModel::isVisible(const DBView* view) const {
    const Element* physical = getAnalyticalModelParent_();
    // Without a view the answer is yes. Otherwise the view has to be a 3D view in which the
    // physical element is present; if that element is missing, the kind of view alone decides.
    return !view ||
           (view->getViewType() == ViewType::ThreeD && (!physical || getPresence(*view, *physical) == Presence::There));
}

Err AnalyticalModel::listParams(Arr<ElementId>* ids) const {
    ids->push_back(ANALYTICAL_MODEL_LENGTH);
    ids->push_back(ANALYTICAL_MODEL_PHYSICAL_TYPE);
    return Element::listParams(ids);
}

Owner<ParameterValue> AnalyticalModel::getParameterValueImpl(ElementId paramId) const {
    if (paramId == ANALYTICAL_MODEL_PHYSICAL_TYPE) {
        const Element* physical = getAnalyticalModelParent_();
        return Owner<ParameterValue>(new ElementIdParameterValue(physical ? physical->getTypeId() : ElementId()));
    }
    if (paramId != ANALYTICAL_MODEL_LENGTH)
        return Element::getParameterValueImpl(paramId);
    // Stays 0 for a model without a line.
    double length = 0.0;
    for (const GCurve* curve : getCurvesImpl({}))
        length += curve->exactLengthSlowlyComputed();
    return Owner<ParameterValue>(new DoubleParameterValue(length));
}

// The type is stored in the physical element.
Err AnalyticalModel::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (paramId != ANALYTICAL_MODEL_PHYSICAL_TYPE)
        return Element::setParameterValueImpl(paramId, value);
    Element* physical = getElementForWrite_();
    // The result is an error if the physical element is missing, or if the value is null or isn't
    // an element id.
    return physical && value && value->isElementId()
               ? physical->changeTypeIdInternal(value->asElementId(), nullptr, false)
               : Err_InvalidInput;
}

// ---- Planes -------------------------------------------------------------------------------------------------------

ElementId AnalyticalModel::getProjectionDatumPlane_(Direction direction) const {
    const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_());
    // A plane stored by the element itself wins, but only if it is a real element. If the helper
    // gives a negative code or nothing, the model's own entry is used, and that may be a code.
    if (ElementId plane; helper && helper->getPlane(direction, &plane) && plane.getInt() >= 0)
        return plane;
    const auto at = m_projectionPlanes.find(direction);
    return at == m_projectionPlanes.end() ? ElementId() : at->second;
}

void AnalyticalModel::setProjectionDatumPlane_(Direction direction, ElementId plane) {
    const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_());
    // Once the helper has taken the plane, nothing is stored here, so that the same setting isn't
    // kept in two places.
    if (helper && helper->setPlane(direction, plane))
        return;
    preTouch();
    m_projectionPlanes[direction] = plane;
    // The line was computed with the former plane, so its step has to run again.
    if (const GeomStep* step = getMainGeomStep())
        step->markMyAtomTouched();
}

// The line must be recreated.
ElementId AnalyticalModel::translateAndMigrateAnalyticalProjection_(Direction, ElementId stored) {
    if (const GeomStep* step = getMainGeomStep())
        step->markMyAtomTouched();
    // Plane codes pass unchanged, for example -3 for no shift, and so do ids of existing elements.
    // An id whose element is gone becomes invalid.
    return stored.getInt() < 0 || getDocument()->getElement(stored) ? stored : ElementId();
}

// ---- Rigid links --------------------------------------------------------------------------------------------------

bool AnalyticalModel::isValidRigidLinksOption_(RigidLinks option) const {
    const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_());
    // Without a helper no option is valid. In the same case getRigidLinksOption_ returns Disabled
    // and setRigidLinksOption_ does nothing, so callers that need to know whether a setting can
    // take effect ask here first.
    return helper && helper->hasRigidLinksOption(option);
}
AnalyticalModel::RigidLinks AnalyticalModel::getRigidLinksOption_() const {
    const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_());
    return helper ? helper->getRigidLinksOption() : AnalyticalRigidLinksOption::Disabled;
}
void AnalyticalModel::setRigidLinksOption_(RigidLinks option) {
    if (const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(getAnalyticalModelParent_()))
        helper->setRigidLinksOption(option);
}
