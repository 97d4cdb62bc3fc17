// The values of a new instance: those determined by its placement, and those copied from another instance.
#define A_SOURCE "Elem\\FamInstCreation"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Ferrox/CoverDataHelper.h"
#include "Hosting/CarryingFaces.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <cmath>

using PlacementType = FamilyPlacementType;

namespace {

// A null view gives `None`, so callers can compare types without a null test, and `isPlan` is
// false for it.
ViewType::Enum getType(const DBView* view) { return view ? view->getViewType() : ViewType::None; }
bool isPlan(ViewType::Enum type) { return type == ViewType::FloorPlan || type == ViewType::CeilingPlan; }

// Sets both levels, then the offset that lengthens the column, then the other one. In any other order, levels of one
// column would be combined with offsets of the other.
void takeEnds(FamilyInstance* column, const FamilyInstance& source) {
    // Has to be read before the loop changes the column. Index 1 is the top. If a column from 0 to
    // 3 takes the ends 4 and 7 on the same level, the top goes to 7 first, then the base to 4;
    // base first would put it above the top. For the ends -6 and -2 the base goes first. A value
    // that can't be read from the source is skipped.
    const bool isHigher = source.getRefLevelOffset(1) > column->getRefLevelOffset(1);
    for (const ElementId id : {FAMILY_BASE_LEVEL_PARAM, FAMILY_TOP_LEVEL_PARAM,
                               isHigher ? FAMILY_TOP_LEVEL_OFFSET_PARAM : FAMILY_BASE_LEVEL_OFFSET_PARAM,
                               isHigher ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM})
        if (ParamStorage value; getParamValue(&source, id, &value) == Err_Success)
            setParamValue(column, id, value);
}

}  // namespace

// ---- Two passes ------------------------------------------------------------------------------------------------

Err FreeInstCreator::updateNewElemParams(ADocument* doc, const DBView* view, FamilyInstance* instance, bool secondPass,
                                         const ParamSet* source, ParamSet* snapshot) const {
    // The first pass fills `snapshot` and takes no `source`; the second takes the filled set as
    // `source` and no `snapshot`. Other combinations are refused.
    if (!doc || !instance || secondPass != (source != nullptr) || secondPass == (snapshot != nullptr))
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    const bool isDummy = instance->isDummy();
    // True for a real column whose source has levels at both ends. Its ends then come from the
    // source by `takeEnds`, not from the levels and height given to the creator.
    const bool hasEndsOfSource = !isDummy && m_familyPlacementType == PlacementType::TwoLevelsBased &&
                                 m_pCopyParamsSource && hasLevelRefs(m_pCopyParamsSource, true);
    if (!secondPass) {
        createFamInstUserData(instance, instance->getCategoryId());
        if (instance->getStructType() != StructuralType::NonStructural)
            instance->createAnalyticalModelElement();
        CoverDataHelper::addCoverData(doc, instance);
        // Comes before `copyParams`, because a dummy is its own source there: its snapshot has to
        // contain the level set here.
        if (const Err err = updateDataPerFreeInstType(doc, view, instance, false))
            return err;
        Arr<ElementId> excluded;
        const ViewType::Enum viewType = getType(view);
        // A level left out of the snapshot can't be written back by the second pass. In a section,
        // an instance placed on level B would otherwise end up on level A of its source. For a
        // dummy in a plan, `keepViewDependentData` decides.
        if (isOneLevelBased(m_familyPlacementType) &&
            (viewType == ViewType::Section || (isDummy && isPlan(viewType) && keepViewDependentData())))
            excluded.push_back(FAMILY_LEVEL_PARAM);
        copyParams(doc, isDummy ? instance : m_pCopyParamsSource, snapshot, &excluded);
        if (hasEndsOfSource)
            takeEnds(instance, *m_pCopyParamsSource);
        return Err_Success;
    }
    if (!isDummy) {
        const auto* type = doc->getElementAs<FamilySymbol>(m_symbolId);
        // Puts such a component back at the insertion point before its placement data is updated.
        if (m_pCopyParamsSource && type && m_pView &&
            HYLLevelBasedComponent::isHYLLevelBasedComponentInElev_impl(
                type->getCategoryId(), type->behaviorType(), HYLLevelBasedComponent::isOneLevelBasedComponent(type),
                m_pView))
            instance->setInstanceOrigin(m_insertionPoint);
        // Skipped for a column with the ends of its source, since `setLevelDataInColumn` would
        // replace the levels that the first pass took over.
        if (const Err err = hasEndsOfSource ? Err_Success : updateDataPerFreeInstType(doc, view, instance, true))
            return err;
        FamInstUserData* data = instance->getFamInstUserData();
        // A failure here leads to a warning, and the instance is still completed.
        if (data && data->determineInitialAnalyticalConstraints(instance, FamInstUserData::Access(instance, data)))
            A_WARN("Unable to initialize analytical constraints on Family-based Structural Element");
    }
    // Comes last, so that the values of the snapshot prevail over those the steps above have set.
    // For a dummy, this is all the second pass does.
    copyParams(doc, source, instance);
    return Err_Success;
}

// Sets what follows from the placement type: levels, owner view or work plane. Both passes of
// `updateNewElemParams` use it. A placement type without a case of its own is an error.
Err FreeInstCreator::updateDataPerFreeInstType(ADocument* doc, const DBView* view, FamilyInstance* instance,
                                               bool secondPass) const {
    if (!doc || !instance)
        return A_WARNED(Err_InvalidInput, "invalid input ADocument pointer or DBView pointer");
    switch (m_familyPlacementType) {
        case PlacementType::OneLevelBased:
        case PlacementType::OneLevelBasedHosted:
        case PlacementType::Adaptive: {
            const bool inPlan = isPlan(getType(view));
            // A dummy in a plan takes the level of that plan. Other dummies take `m_levelId`, as
            // do real instances in the first pass or outside plans. A real instance in a plan
            // keeps its level in the second pass.
            const auto* plan = inPlan && instance->isDummy() ? asKindOf<DBViewPlan>(view) : nullptr;
            if (plan)
                instance->setAssocLevelId(plan->getLevelId());
            else if (instance->isDummy() || !secondPass || !inPlan)
                instance->setAssocLevelId(m_levelId);
            return Err_Success;
        }
        case PlacementType::TwoLevelsBased:
            return setLevelDataInColumn(doc, instance, m_levelId, m_topLevelId, m_levelIsColumnTop, m_columnHeight);
        case PlacementType::ViewBased:
            if (!view) {
                A_WARN_SEVERITY(5, "QX_FIC validation failed: NULL dbview for a view-specific type!");
                return Err_InvalidInput;
            }
            // An instance that doesn't belong to a view is turned to face it instead, by means of
            // its z axis.
            if (needsOwnerView(doc, instance)) {
                instance->setOwnerDBView(view);
            } else {
                XYZ direction;
                view->getViewDirections(nullptr, nullptr, &direction);
                instance->setZAxis(direction);
            }
            return Err_Success;
        case PlacementType::WorkPlaneBased:
            updateWorkPlaneData(instance, secondPass);
            return Err_Success;
        default:
            A_WARN_SEVERITY(10, "bad m_familyPlacementType");
            return Err_InvalidInput;
    }
}

void FreeInstCreator::updateWorkPlaneData(FamilyInstance* instance, bool secondPass) const {
    // Stays false for an instance without a work plane. If the work plane is a level, nothing
    // below applies.
    bool isLevel = false;
    if (instance->isWorkPlaneBasedInst())
        instance->getWorkPlaneRefId(&isLevel);
    if (isLevel)
        return;
    instance->setScheduleOnlyLevelId(m_levelId);
    // The level for schedules is set in both passes, the position only in the second.
    if (!secondPass)
        return;
    if (!instance->getPointOnFaceDriver()) {
        const Owner<ParameterValue> offset = instance->getParameterValue(INSTANCE_FREE_HOST_OFFSET_PARAM);
        // The error is tested first, so `asDouble` is called only on a usable value. With an
        // offset of, say, 0.5, the instance keeps its origin; with 0 or no readable offset, it
        // goes to the insertion point.
        if (getErrFromParameterValue(offset) || offset->asDouble() == 0.0)
            instance->setInstanceOrigin(m_insertionPoint);
        return;
    }
    // Read before the move, so that the direction from before it can be passed to both calls.
    XYZ direction;
    instance->getRefDir(&direction);
    if (!moveOnFace(instance, m_insertionPoint, direction))
        instance->setRefDir(direction);
}

// The stored default values come from one view. In that view, the placement determines those that depend on the view.
bool FreeInstCreator::keepViewDependentData() const {
    const SymbolIdMgr* defaults = getSymbolIdMgr(m_pDoc);
    // If the defaults come from view 12, this is false in view 12 and true in view 15. It is also
    // true without a view or without defaults.
    return !m_pView || !defaults || m_pView->getId() != defaults->getViewId();
}

// ---- Columns between levels ------------------------------------------------------------------------------------

Err FreeInstCreator::setLevelDataInColumn(ADocument* doc, FamilyInstance* column, ElementId baseLevelId,
                                          ElementId topLevelId, bool levelIsColumnTop, double height) {
    // Ties the column to two levels, or to one level with an offset that gives it its height. The
    // family must have level references, or nothing is changed.
    const FamilySymbol* type = doc && column ? column->getComputedSymbol() : nullptr;
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || !hasLevelRefs(family))
        return Err_InvalidInput;
    const bool hasTop = topLevelId.isValid() &&
                        DocumentJoinHandler::get(doc)->canFirstReferenceSecondAtJoin(column->getId(), topLevelId);
    // Without a usable top level, both ends refer to the base level. The swap below serves columns
    // that hang from their level: `baseLevelId` then goes to the upper end, at index 1.
    Arr<ElementId> levels{baseLevelId, hasTop ? topLevelId : baseLevelId};
    if (levelIsColumnTop)
        std::swap(levels[0], levels[1]);
    column->invalidateAssocLevelId();
    column->setRefIds(levels);
    if (levels[0] == levels[1]) {
        // The top level was given, but both ends still refer to one level, for instance because
        // the column may not refer to the other. The distance between the levels then serves as
        // the height: elevations 0 and 3.5 give 3.5.
        if (topLevelId.isValid()) {
            const auto *base = doc->getElementAs<Level>(baseLevelId), *top = doc->getElementAs<Level>(topLevelId);
            if (!base || !top)
                return Err_InvalidInput;
            height = std::abs(base->getElevation() - top->getElevation());
        }
        // Also covers a top level equal to the base level, where the distance is 0.
        if (std::abs(height) < kVecTolerance)
            height = defaultColumnHeight(family);
        // For a height of 3, a column standing on its level gets a top offset of 3, and one
        // hanging from it a base offset of -3.
        const DoubleParameterValue offset(levelIsColumnTop ? -height : height);
        column->setParameterValue(levelIsColumnTop ? FAMILY_BASE_LEVEL_OFFSET_PARAM : FAMILY_TOP_LEVEL_OFFSET_PARAM,
                                  &offset);
    }
    column->setAssocLevelId(levels[0]);
    return Err_Success;
}

// ---- Queries ---------------------------------------------------------------------------------------------------

bool needsOwnerView(const ADocument* doc, const FamilyInstance* instance) {
    const FamilyBase* owner = doc->getOwnerFamilyBase();
    const ElementId category = instance->getCategoryId();
    // False only for annotations and detail components inside a family that isn't 2D.
    // `updateDataPerFreeInstType` gives those a direction instead of an owner view.
    return !owner || owner->is2d() || (category != OST_GenericAnnotation && category != OST_DetailComponents);
}

bool FreeInstCreator::canShareInstParamsBetweenTypes(const FamilySymbol* type) {
    // This option overrides the rules below, whatever the placement type.
    if (getOptions().m_sharesInstanceParams)
        return true;
    switch (getFamilyPlacementType(type)) {
        case PlacementType::OneLevelBased:
        case PlacementType::OneLevelBasedHosted:
            return type->getCategoryId() == OST_StructuralFoundation;
        case PlacementType::TwoLevelsBased:
        case PlacementType::ViewBased:
        case PlacementType::CurveDrivenStructural:
            return true;
        case PlacementType::WorkPlaneBased:
        case PlacementType::CurveBased:
        case PlacementType::CurveBasedDetail:
        case PlacementType::Adaptive:
        case PlacementType::Invalid:
            return false;
    }
    // Reached only by a value without a case above. The switch has no default, so compilers can
    // warn when a new placement type isn't handled.
    A_WARN("unknown type");
    return false;
}

bool FreeInstCreator::canShareInstParamsBetweenTypes(const FamilyInstance* instance) {
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // An instance without a type gives false, even if the option is set.
    return type && canShareInstParamsBetweenTypes(type);
}
