// Synchronises labelled dimensions and arrays with their parameters, in both directions. Reporting parameters take
// their value from a dimension.
#include "Constraints/RefPlaneConstraints.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Kernova/DLLAccess_Kernova.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/GeomRefExpr.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/VecOps.h"
#include "Parameters/FamilyParamUtil.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "Wallix/VWall.h"

#include <algorithm>

// Copies lengths and counts between a family's labelled dimensions or arrays and its parameter
// sets, and answers questions about what a dimension refers to. updateDimsFromFamily() pushes the
// default parameters out to segments and array counts. updateFamilyFromDim() brings back the value
// of one changed element, while updateReportingParamFromDim() collects measured lengths and then
// recalculates formulas. The rule for which labels may report is shared by the labelling query and
// the commit check. Code that writes the type table also writes the defaults. Plane offsets wait
// in m_datumPlaneOffsets until they are collected.
#define A_SOURCE "Elem\\Family"

namespace {

// Calls the function for each geometry reference of the dimension until it returns false.
template <class Function>
bool allGeomRefs(const Dimension& dimension, const Function& function) {
    // A dimension without any geometry references gives true, since nothing was refused. Callers
    // that need at least one reference have to test for it themselves.
    ElementEvaluatorNested evaluator(ElementEvaluatorKind::Nested, &dimension);
    for (int r = 0; r < dimension.getNumWitnessRefs(evaluator); ++r) {
        const Ref* ref = dimension.getWitnessRef(evaluator, r);
        // A null witness reference is passed over and does not count as a refusal.
        for (int i = 0; ref && i < ref->getNumGeomRefs(); ++i) {
            if (!function(*ref->getGeomRef(i)))
                return false;
        }
    }
    return true;
}

// On true, the value has the requested storage type and can be read with the matching getter. On
// false a warning was raised, and the callers leave the segment or array as it is.
bool readParam(const FamilyParams& params, ElementId id, StorageTypeEnum::Enum type, const char* wrongType,
               ParamStorage* value) {
    // getParam() returns an error code, so a nonzero result means failure.
    if (params.getParam(nullptr, id, value))
        return A_WARNED(false, "updateDimsFromFamily: Error getting parameter value");
    if (value->getStorageType() != type)
        return A_WARNED(false, wrongType);
    return true;
}

void updateDimension(Dimension* dimension, const FamilyParams& params) {
    ElementEvaluatorNested evaluator(ElementEvaluatorKind::Nested, dimension);
    // Segments carry their own labels, so one without a usable parameter is skipped and the others
    // are still updated.
    for (int s = 0; s < dimension->getNumSegs(evaluator); ++s) {
        const ElementId paramId = dimension->getSegParamId(evaluator, s);
        ParamStorage stored;
        if (!paramId.isValid() || !readParam(params, paramId, StorageTypeEnum::STU_DOUBLE,
                                             "updateDimsFromFamily: Parameter value is not a double", &stored))
            continue;
        const double value = stored.getDbl();
        // An unlocked segment is driven only if quilletProtoLockedWhenLabeled() holds for its
        // dimension. Otherwise it keeps its length although it has a label.
        if (!dimension->quilletProtoLockedWhenLabeled() && !dimension->isSegLocked(evaluator, s))
            continue;
        // Both values must agree before the segment is skipped, because the shown length can be
        // right while the lock still holds an old one. With a parameter of 3.0, a value of 3.0 and
        // a locked value of 2.5, both are written again.
        if (almostEqual(dimension->getSegValue(evaluator, s), value) &&
            almostEqual(dimension->getSegLockedValue(evaluator, s), value))
            continue;
        dimension->setSegValue(evaluator, s, value);
        dimension->setSegLockedValue(evaluator, s, value);
        // A dimension that belongs to a sketch also marks the sketch result, so that the new
        // length reaches it in regeneration. This happens only after a segment was written.
        if (dimension->getSketchAnyId().isValid())
            dimension->getDocument()->markAtomTouched(Sketch::getResultAtom(dimension->getSketchAnyId()));
    }
}

void updateArray(Element* array, const FamilyParams& params) {
    DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    const ElementId paramId = arrays.getCountParam(array);
    ParamStorage stored;
    if (!paramId.isValid() || !readParam(params, paramId, StorageTypeEnum::STU_INT,
                                         "updateDimsFromFamily: Parameter value is not an int", &stored))
        return;
    const int count = stored.getInt();
    // This test comes before the range test, so an array that already has the requested count
    // raises no error, whatever that count is.
    if (arrays.getCount(array) == count)
        return;
    // setCount() returns zero on success. Counts below 2 are not tried, and a failed setCount()
    // falls through to the same error. Going from 4 to 1, for example, posts InvalidParameterValue
    // without calling setCount().
    if (count >= 2) {
        if (!arrays.setCount(array, array->getDocument(), count))
            return;
        A_WARN("Can't change pattern in family");
    }
    Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::InvalidParameterValue));
    failure->setMessageString(arrays.getBadCountText(array));
    failure->setRefsToShow(array->getId());
    array->getDocument()->postError(std::move(failure));
}

}  // namespace

// ---- From parameters to dimensions --------------------------------------------------------------------------------

void Family::updateDimsFromFamily() {
    ADocument* doc = getDocument();
    const AllowUnplacedElemAccess access(doc);
    const FamilyParams& params = *getDefaultParams();
    for (ElementId id : getContents().getIds()) {
        Element* element = doc->getElement(id);
        if (auto* dimension = asKindOf<Dimension>(element))
            updateDimension(dimension, params);
        else if (element && DLLAccess_Replico::getInstance().isArray(element))
            updateArray(element, params);
    }
    // Marked on each call while driven dimensions are enabled, even if no segment or array needed
    // a new value.
    if (areDrivenDimsEnabled())
        markAtomTouched(AtomType::DrivenDimsEval);
}

// ---- From dimensions to parameters --------------------------------------------------------------------------------

void Family::updateFamilyFromDim(Element* changed, int segment, bool onlySoleUse, bool allTypes) {
    if (!changed) {
        A_WARN("updateFamilyFromDim called with pChangedElem == NULL");
        return;
    }
    // Dimensions and arrays differ only in where the parameter and its value come from. A segment
    // gives a double and an array count an int, and this storage type is compared with that of
    // each parameter set below.
    ElementId paramId;
    ParamStorage value;
    if (const auto* dimension = asKindOf<Dimension>(changed)) {
        ElementEvaluatorNested evaluator(ElementEvaluatorKind::Nested, dimension);
        paramId = dimension->getSegParamId(evaluator, segment);
        value = ParamStorage(dimension->getSegValue(evaluator, segment));
    } else if (DLLAccess_Replico::getInstance().isArray(changed)) {
        paramId = DLLAccess_Replico::getInstance().getCountParam(changed);
        value = ParamStorage(DLLAccess_Replico::getInstance().getCount(changed));
    } else {
        A_WARN("updateFamilyFromDim called with an element other than a Dimension or BaseArray");
        return;
    }
    // With onlySoleUse, a parameter used more than once is left alone, since a new value would
    // reach its other users too. A reporting parameter is exempt because it takes its value from
    // the dimension anyway.
    if (!paramId.isValid() || (onlySoleUse && countAllFamParamUses(this, paramId, false) > 1 &&
                               !getDefaultParams()->isReportingParam(paramId)))
        return;

    auto setIn = [&](FamilyParams* params, const ParamStorage& newValue) {
        if (params->setParam(paramId, newValue))
            A_WARN("updateFamilyFromDim: Error setting parameter value");
    };
    // Without allTypes only the defaults receive the value, and the type table is not opened for
    // writing.
    if (!allTypes) {
        setIn(getDefaultParamsForWrite(), value);
        return;
    }
    // Serves as the mark of a parameter that has not been filled in. Sets that compare equal to it
    // receive the new value, while others keep their own unless the parameter is reporting.
    const ParamStorage empty(value.getStorageType());
    // Holds what the defaults must show at the end. Say the new value is 5.0, the defaults are
    // empty, the current type has 3.0 and another type is empty. The defaults and the other type
    // get 5.0, the current type keeps 3.0, and carried ends as 3.0, which then replaces the 5.0 in
    // the defaults.
    ParamStorage carried = value;
    FamilyTypeTable* table = getFamilyTypeTableForWrite();
    for (int row = -1; row < table->size(); ++row) {  // -1: the defaults
        FamilyParams* params = row < 0 ? getDefaultParamsForWrite() : &(*table)[row].m_params;
        ParamStorage old;
        // A set that cannot be read, or that holds another storage type, is skipped with a
        // warning. The remaining rows are still processed.
        if (params->getParam(getDocument(), paramId, &old) || old.getStorageType() != value.getStorageType()) {
            A_WARN("getParam() failed or returned wrong type");
            continue;
        }
        if (old == empty || params->isReportingParam(paramId))
            setIn(params, value);
        // Read back after the possible write above, so it is the final value of the row. The
        // defaults come first and are overridden by the current type, if there is one.
        if (row < 0 || row == table->getIndex())
            params->getParam(getDocument(), paramId, &carried);
    }
    setIn(getDefaultParamsForWrite(), carried);  // the defaults show the current type
}

void Family::updateReportingParamFromDim(Owner<FamilyParams>* params) {
    FamilyParams* given = params ? params->get() : nullptr;
    // The sets are compared by their number of named parameters. This is done before anything is
    // written, so a refused call leaves the family's own parameters unchanged too.
    if (given && given->getNumNamedParams() != getDefaultParams()->getNumNamedParams()) {
        A_WARN("FamParams are not compatible");
        return;
    }
    // Both loops use this list. The first one picks out the reporting parameters, the second one
    // also handles the others, whose values may change through formulas.
    const Arr<ElementId> ids = getDefaultParams()->listFamParams(true, true);
    for (ElementId id : ids) {
        if (!getDefaultParams()->isReportingParam(id))
            continue;
        Arr<ElementId> labeled;
        DLLAccess_Kernova::getInstance().getLabeledElems(getDocument(), id, getId(), &labeled);
        // With no labelled element, or with several, there is no single length to report, and the
        // parameter keeps its value.
        if (labeled.size() != 1)
            continue;
        const auto* dimension = getDocument()->getElementAs<Dimension>(labeled[0]);
        if (!dimension) {
            A_WARN("Dimension is gone.");
            return;
        }
        ElementEvaluatorForUpdate evaluator(ElementEvaluatorKind::ForUpdate, dimension);
        // Searches from the last segment down and takes segment 0 without comparing it. With three
        // segments and the label on segment 1, it rejects 2 and stops at 1.
        int segment = dimension->getNumSegs(evaluator) - 1;
        while (segment > 0 && dimension->getSegParamId(evaluator, segment) != id)
            --segment;
        const ParamStorage value(dimension->getSegValue(evaluator, segment));
        getDefaultParamsForWrite()->setParam(id, value);
        // The current type gets the same value as the defaults, so the two agree on the reported
        // length. A negative index means that there is no row to write.
        const int row = getFamilyTypeTable()->getIndex();
        if (row >= 0)
            (*getFamilyTypeTableForWrite())[row].m_params.setParam(id, value);
    }
    // Formulas can depend on the lengths just stored. They must be recalculated before the copy
    // below, or the given set would receive outdated results.
    if (getDefaultParams()->existReportingParam())
        recalcFormulas(nullptr, nullptr, true);
    for (ElementId id : ids) {
        // A value is copied only if both sets can be read and they differ, which leaves equal
        // entries of the given set unwritten.
        ParamStorage own, other;
        if (given && !getDefaultParams()->getParam_(id, &own) && !given->getParam_(id, &other) && !(own == other))
            given->setParam(id, own);
    }
}

// ---- Labelling with reporting parameters --------------------------------------------------------------------------

bool Family::canLabelDimWithReprotingParameter(ElementId dimensionId, ElementId paramId, StdMessage* message,
                                               InvalidReportingStateChange::Enum* reason) const {
    // Both outputs are optional and are filled only on a refusal by one of the rules below. The
    // warnings about bad arguments or a missing definition leave them as they were.
    auto refuse = [&](const StdMessage& text, int why) {
        if (message)
            *message = text;
        if (reason)
            *reason = static_cast<InvalidReportingStateChange::Enum>(why);
        return false;
    };
    if (dimensionId.getInt() < 0 || !paramId.isValid())
        return A_WARNED(false, "Bad arguments");
    // A length measured only between dummy references may feed formulas and properties. As soon as
    // one reference is to something else, the parameter must have neither use, because it could
    // then change the length it reports.
    if (!dimRefsAreAllToHostElem(dimensionId)) {
        const ParamDef* definition = getParamDef(getDocument(), paramId);
        if (!definition)
            return A_WARNED(false, "Cannot get ParamDef");
        if (getDefaultParams()->isUsedInFormulas(paramId))
            return refuse(
                StdMessage(ResourceId{"String_Tovel_WDParameterFormulaIsNotEmpty", 11600}, definition->getName()), 5);
        if (PEP::countFamParamUses(this, paramId, ElementId(), nullptr) > 0)
            return refuse(
                StdMessage(ResourceId{"String_Tovel_ReportParamAssociatedToElemProp", 11547}, definition->getName()),
                6);
    }
    // This second rule applies even if the first one was met. An in-place family must own the
    // dimension and each element it refers to, while other families pass here.
    if (!isInPlace() || ownDimAndAllReferredElems(dimensionId))
        return true;
    return refuse(StdMessage(ResourceId{"String_Tovel_DimAndRefsNotBelongtoOneFam", 12058}), 7);
}

// Whether the parameter already reported a length that shapes the family before the current change, with the same label
// and used in a formula or a property.
static bool hasShapedBefore(const Family& family, ElementId dimensionId, ElementId paramId) {
    const ADocument* doc = family.getDocument();
    // The former state is needed because the current elements already contain the change that is
    // being checked.
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const auto* dimension = findFormer<Dimension>(former, *doc, dimensionId);
    const auto* before = findFormer<Family>(former, *doc, family.getId());
    // A dimension or family that did not exist before, or a parameter that was not reporting then,
    // cannot count as an earlier case.
    if (!dimension || !before || !before->getDefaultParams()->isReportingParam(paramId))
        return false;
    ElementEvaluator evaluator(dimension);
    // Unlike the search in updateReportingParamFromDim(), this one goes down to -1, so a former
    // dimension without this label is recognised and gives false.
    int seg = dimension->getNumSegs(evaluator) - 1;
    while (seg >= 0 && dimension->getSegParamId(evaluator, seg) != paramId)
        --seg;
    if (seg < 0)
        return false;
    // The candidates are the elements that use the parameter now, but each is then looked up in
    // its former state. An element that was bound only by the current change therefore does not
    // excuse the label.
    Arr<ElementId> bound;
    PEP::countFamParamUses(&family, paramId, ElementId(), &bound);
    return before->getDefaultParams()->isUsedInFormulas(paramId) ||
           std::any_of(bound.begin(), bound.end(), [&](ElementId id) {
               return PEP::getBoundParams(findFormer(former, *doc, id)).count(paramId) != 0;
           });
}

// Rejects reporting parameters that influence the length they report, because their value would never settle. The cause
// may be a label, a formula or a bound property. Families already stored like this can still be edited.
static void checkReportedLengths(ADocument* doc) {
    // Documents without an owner family are passed over, and so is loading.
    const Family* family = getOwnerFamily(doc);
    if (!family || doc->isLoading() || !family->getDefaultParams()->existReportingParam())
        return;
    for (ElementId paramId : family->getDefaultParams()->listFamParams(true, true)) {
        Arr<ElementId> labeled;
        // For a parameter that is not reporting, the list stays empty and the loop below does
        // nothing.
        if (family->isReportingParam(paramId))
            DLLAccess_Kernova::getInstance().getLabeledElems(doc, paramId, family->getId(), &labeled);
        for (ElementId id : labeled) {
            StdMessage why;
            // The tests run from left to right. A missing dimension is skipped first, then the
            // labelling rule fills in the reason, and the former state is searched only for labels
            // that break the rule.
            if (!doc->getElementAs<Dimension>(id) ||
                family->canLabelDimWithReprotingParameter(id, paramId, &why, nullptr) ||
                hasShapedBefore(*family, id, paramId))
                continue;
            Owner<FailureMessage> failure(new FailureMessage(GeneralFailures::GenericError, {id}));
            failure->setMessageString(why.getText());
            doc->postError(std::move(failure));
        }
    }
}
// The check is registered when this static object is constructed, so nothing in the file calls it
// directly.
static const RegisterCommitCheck kReportedLengths(checkReportedLengths);

bool Family::dimRefsAreAllToHostElem(ElementId dimensionId) const {
    const auto* dimension = getDocument()->getElementAs<Dimension>(dimensionId);
    if (!dimension || dimension->getFamilyId() != getId())
        return A_WARNED(false, "Dim does not belong to this family");
    // A family without dummy references gives false at once. Otherwise a dimension with no
    // geometry references would count as being entirely on the host.
    Arr<ElementId> dummyIds;
    getDummyRefIds(&dummyIds);
    return !dummyIds.empty() &&
           allGeomRefs(*dimension, [&](const GeomRef& gref) { return dummyIds.contains(gref.getElementId()); });
}

bool Family::ownDimAndAllReferredElems(ElementId dimensionId) const {
    if (dimensionId.getInt() < 0)
        return A_WARNED(false, "Invalid dimension element id");
    const auto* dimension = getDocument()->getElementAs<Dimension>(dimensionId);
    // A single reference to a missing element, or to one of another family, is enough for false.
    // Ownership of the dimension is tested first, so its references are not visited in vain.
    return dimension && dimension->getFamilyId() == getId() && allGeomRefs(*dimension, [&](const GeomRef& gref) {
               const Element* element = dimension->getDocument()->getElement(gref.getElementId());
               if (!element)
                   A_WARN("Referenced element is gone");
               return element && element->getFamilyId() == getId();
           });
}

bool Family::computeHasLabeledDimensions() const {
    for (const auto& [id, index] : getContents()) {
        const auto* dimension = getDocument()->getElementAs<Dimension>(id);
        ElementEvaluator evaluator(dimension);
        if (dimension && dimension->isLabeled(evaluator))
            return true;
    }
    return false;
}

// ---- References ---------------------------------------------------------------------------------------------------

bool Family::dimOverconstrainsFamRefPlanes(ElementId dimensionId) {
    if (!getIsParametric_())
        return false;
    // Declared before the planes are classified and solved, so that it covers both steps. Labelled
    // dimensions then count as constraints in the classification as well as in the solution.
    const LabeledDimsAreAlwaysConstraintsSetter setter(this, true);
    const RefPlaneClasses planes = classifyFamRefPlanes(this, nullptr);
    // A nonzero result of the solver, run with this dimension, is reported as overconstrained.
    return updateDatumPlanePositions(this, planes.solveInput, nullptr, nullptr, dimensionId) != 0;
}

bool Family::isGeomRefFixedForDimDriver(const GeomRef& ref) const {
    // Whatever is allowed as a skeleton reference is fixed. Beyond that, reference lines qualify,
    // and reference points only if isNew2010() holds.
    if (allowSkeletonReference(ref))
        return true;
    const Element* element = getDocument()->getElement(ref.getElementId());
    const auto* curve = asKindOf<CurveElem>(element);
    return (curve && curve->isReferenceLine()) || (isNew2010() && asKindOf<ReferencePoint>(element));
}

// Allowed are planes, levels, and the faces of sample hosts.
bool Family::allowSkeletonReference(const GeomRef& ref) const {
    const Element* element = getDocument()->getElement(ref.getElementId());
    if (!element)
        return A_WARNED(false, "No element in allowSkeletonReference");
    // Elements outside the family are acceptable only to an in-place family, and for them the kind
    // of element is not examined.
    if (element->getFamilyId() != getId())
        return isInPlace();
    if (asKindOf<Level>(element) || asKindOf<RefPlane>(element))
        return true;
    if (!isDummyRefId(element->getId()))
        return false;
    // The tag is traced to the step that generated the geometry. A negative id or an unknown step
    // is refused, and so is geometry from a complex opening step.
    const int stepId = element->getGeomGeneratorIdFromId(ref.getGeomTag());
    const GeomStep* step = stepId >= 0 ? element->getGeomSteps().findGStep(stepId) : nullptr;
    return step && !isComplexOpeningTypeOfGStep(step);
}

bool Family::findEquivalentSketchRef(const GeomRef& ref, const XYZ& direction, GeomRef* equivalent,
                                     ElementId* sketchId) const {
    const Element* element = getDocument()->getElement(ref.getElementId());
    const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr;
    if (!helper)
        return false;
    GeomRef local;
    // The result is written while searching, so the caller's reference can be changed even if the
    // function returns false. It may be used only after true.
    GeomRef& result = equivalent ? *equivalent : local;
    auto sketchOf = [&](const GeomRef& gref) {
        const Element* referenced = getDocument()->getElement(gref.getElementId());
        if (const auto* curve = asKindOf<CurveElem>(referenced))
            return curve->getSketchAnyId();
        const auto* point = asKindOf<PointElement>(referenced);
        return point ? point->getSketchAnyId() : ElementId();
    };
    // A negative id stands for no sketch. The function then returns false and leaves sketchId
    // untouched.
    auto answer = [&](ElementId id) {
        if (id.getInt() >= 0 && sketchId)
            *sketchId = id;
        return id.getInt() >= 0;
    };
    // Zero means that the helper knows a directly related reference, and the constraints are then
    // not searched.
    if (!helper->getRelatedInternalRef(ref, direction.data(), &result))
        return answer(sketchOf(result));

    kvo::Map<GeomRef, Arr<XYZ>> asked;
    asked[ref] = Arr<XYZ>{direction};
    Arr<GeomRefExpr> constraints;
    if (helper->getInternalRefConstraints(asked, &constraints))
        return false;
    ElementId candidate;
    // Looks for an equation between the given reference and one other. With coefficients 1 and -1
    // and the direction (1,0,0) for both, the sum is null and the pair is accepted. With 1 and 1
    // the sum is (2,0,0) and the pair is skipped.
    for (const GeomRefExpr& constraint : constraints) {
        if (constraint.getNumEntries() != 2)
            continue;
        const GeomRefExprEntry& a = constraint.getEntry(0);
        const GeomRefExprEntry& b = constraint.getEntry(1);
        const bool isFirst = a.getGref() == ref;
        // Both references have the same position along the direction.
        if ((!isFirst && !(b.getGref() == ref)) || !vecsAreParallelExact(a.getDir(), direction) ||
            !vecIsNull(vecLinCom(a.getCoef(), a.getDir(), b.getCoef(), b.getDir())))
            continue;
        const GeomRef& other = isFirst ? b.getGref() : a.getGref();
        const ElementId itsSketch = sketchOf(other);
        if (itsSketch.getInt() < 0)
            continue;
        // Matches in two different sketches are ambiguous, so no answer is given. Several matches
        // in one sketch are fine, and the first of them is kept as the result.
        if (candidate.isValid() && candidate != itsSketch)
            return false;
        if (!candidate.isValid())
            result = other;
        candidate = itsSketch;
    }
    return answer(candidate);
}

// Adds the building elements that an in-place family is locked to.
static void appendRefsOutside(const Family& family, const ADocument& doc, Arr<GeomRef>* refs) {
    for (const auto& [id, index] : family.getContents()) {
        const auto* dimension = doc.getElementAs<LinearConstraint>(id);
        // Weak dimensions and those that do not constrain are left out, because they lock the
        // family to nothing.
        if (!dimension || dimension->isWeak() || !dimension->isConstraint())
            continue;
        // The function returns true throughout so that the traversal reaches each reference.
        // Duplicates are not removed: an element locked by two dimensions is added twice.
        allGeomRefs(*dimension, [&](const GeomRef& ref) {
            const Element* element = doc.getElement(ref.getElementId());
            if (element && element->getFamilyId() != family.getId())
                refs->push_back(ref);
            return true;
        });
    }
}

// Besides planes, weak dimensions may refer to the sample walls and their sides.
void Family::getRefsForAutodim(const ADocument& doc, Arr<GeomRef>* refs) const {
    if (isInPlace())
        appendRefsOutside(*this, doc, refs);
    // In-place families end here with just their outside references, and ad hoc families that are
    // not in-place add nothing.
    if (isInPlace() || isAdHoc())
        return;
    for (ElementId id : doc.getElementTable().getIds(VWall::s_GetARunTimeClass())) {
        const auto* wall = doc.getElementAs<VWall>(id);
        if (wall->getFamilyId() != getId())
            continue;
        refs->push_back(wall->getWholeElementGeomRef());
        // Curtain walls contribute only the reference to the whole wall. For other walls, a side
        // without a face is skipped.
        for (int side = 0; side < 2 && !wall->hasCurtainWallType_(); ++side)
            if (const Face* face = wall->getSideFace_(side))
                refs->push_back(wall->getGeomRefForGeomTag(face->getTag()));
    }
}

// ---- Plane offsets found by the solver ----------------------------------------------------------------------------

void Family::addDatumPlaneOffset(ElementId planeId, double offset, const Trf& trf) {
    // A plane has at most one entry, so a later offset replaces an earlier one that was not
    // collected.
    m_datumPlaneOffsets.insert_or_assign(planeId, DatumPlaneOffset{offset, trf});
}

Err Family::getAndClearDatumPlaneOffset(ElementId planeId, double* offset, Trf* trf, bool clear) {
    // Without an entry the outputs stay unchanged and Err_Failure is returned. With clear set to
    // false the offset can be read again later.
    auto found = m_datumPlaneOffsets.find(planeId);
    if (found == m_datumPlaneOffsets.end())
        return Err_Failure;
    if (offset)
        *offset = found->second.m_offset;
    if (trf)
        *trf = found->second.m_trf;
    // Erased last, because the iterator is invalid afterwards and the outputs are copied through
    // it.
    if (clear)
        m_datumPlaneOffsets.erase(found);
    return Err_Success;
}
