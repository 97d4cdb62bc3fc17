// The graphics of instances in plans: seen from above, cut by the cut plane, or hidden.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Graphics/AnnotationContent.h"
#include "Graphics/CommonFamInstGRepUtil.h"
#include "Graphics/FamInstFaceFinisher.h"
#include "Graphics/FittingGraphics.h"
#include "Graphics/MassInstDisplayGRep.h"
#include "Graphics/PlanCuts.h"
#include "Graphics/SlantedColumnSymbol.h"
#include "Instances/CategoryTraits.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/FamilyContent/FamGeomCommon.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GElement.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/AnnotationFamilyToGGroupOptions.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

using CommonFamInstGRepUtil::generateInstanceGRepBase;

namespace {

// The detail level is asked for the instance's category, so two instances in the same view can
// differ.
bool isCoarse(const FamilyInstance& instance, const DBView* view) {
    return view->getViewDetailLevel(instance.getCategoryId()) == ViewDetailLevel::Coarse;
}

}  // namespace

// Adds to the result of generatePlanGRepInternal what doesn't depend on how the instance was
// drawn: mass display, details for custom profiles, connectors and center lines of fittings.
GRep* FamilyInstance::generatePlanGRep(const DBView* view, bool* visible, bool skipFabricationShape) {
    bool isInView = !visible || *visible;
    Owner<GRep> graphics(generatePlanGRepInternal(view, &isInView, skipFabricationShape));
    setVisible(visible, isInView);
    // Only a hidden instance ends here. Null for one that is in view means the stored
    // representation, and that case goes on, since connectors may still call for graphics of its
    // own.
    if (!graphics && !isInView)
        return nullptr;
    if (getCategoryId() == OST_Mass)
        MassInstDisplayGRep::processMassInst(this, view, &graphics);
    if (const DetailrepHelper* details = getDetailrepHelper())
        details->addDetailForCustomProfile(view, graphics.get(), this);
    const auto* connectors = asKindOf<FamilyInstanceConnectorManager>(getConnectorManager());
    // Without connectors the result is final, and null still stands for the stored representation.
    if (!connectors || connectors->numConnectors() == 0)
        return graphics.release();
    // Connectors are drawn into graphics made for this view. If the stored representation was to
    // be used, the instance's graphics are therefore generated here first.
    if (!graphics)
        graphics = generateInstanceGRepBase(this, view, skipFabricationShape);
    if (!graphics)
        return nullptr;
    connectors->generateGRep(view, graphics.get());
    if (shouldDrawFittingCenterLine(view, this)) {
        // The lines are gathered in a group of their own, which is attached only if something was
        // added, so that no empty node ends up in the graphics.
        Owner<GGroup> lines(new GGroup);
        addFittingCenterLineCurves(view, this, lines.get());
        if (lines->numSubNodes() > 0)
            graphics->attachSubNode(std::move(lines));
    }
    return graphics.release();
}

// ---- Transform into the view -----------------------------------------------------------------------------------

namespace {

bool belongsInPlan(const FamilyInstance& instance, const DBView* view) {
    const FamilySymbol& type = *instance.getComputedSymbol();
    // Leaves out instances of the very family that the document defines, instances without a host
    // they need, and truss members while structural framing is coarse. The detail level tested is
    // that of framing, whatever the category of the member.
    return instance.getDocument()->getOwnerFamilyId() != type.getSymbolFamilyId() && hasNecessaryHost(instance) &&
           !(view->getViewDetailLevel(OST_StructuralFraming) == ViewDetailLevel::Coarse && instance.isTrussMember());
}

// A failure is only logged. The caller still gets an element, perhaps an empty one, rather than
// null, which would stand for the stored representation.
GRep* drawPreviewOfTag(const FamilyInstance& instance, const DBView* view) {
    Owner<GElement> graphics(new GElement);
    AnnotationFamilyToGGroupOptions options;
    options.m_view = view;
    if (addAnnotationFamilyToGGroup(instance.getDocument(), instance.getComputedSymbolId(), options, graphics.get()) !=
        Err_Success)
        A_WARN("addAnnotationFamilyToGGroup failed");
    return graphics.release();
}

bool showsBeyondRange(const FamilyInstance& instance, const DBView* view) {
    // Only floor plans are strict about their range. In other plans, and for instances specific to
    // this view, being outside it hides nothing.
    if (view->getViewType() != ViewType::FloorPlan || instance.isElementViewSpecificToDBView(view))
        return true;
    const ElementId category = instance.getCategoryId();
    return isCategoryShownInPlanProjection(view, category) ||
           (category == OST_StructuralFraming && instance.getStructType() == StructuralType::Brace);
}

// In projection these categories are drawn by symbols and references to subinstances instead of
// the general instance graphics, see generateProjectedPlanGRep.
bool isMEPFitting(ElementId category) {
    const ElementId fittings[] = {OST_DuctFitting,   OST_PipeFitting,      OST_DuctAccessory,
                                  OST_PipeAccessory, OST_CableTrayFitting, OST_ConduitFitting};
    return isOneOf(category, fittings);
}

// Columns that are drawn whole are raised to the cut plane, so that nothing below hides them.
bool computePlanCutOffsetTrf(const FamilyInstance& instance, const DBViewPlan* view, const Plane& cutPlane,
                             int condition, Trf* offset) {
    const FamilySymbol& type = *instance.getComputedSymbol();
    // Types with old visibility follow their host: without a free family host, they are raised
    // only if the host is cut and no instance owns the type. Other types go by the condition of
    // the instance itself and also need level references.
    if (type.getVisibilityIsOld()) {
        if (!instance.getFreeFamilyHostId().isValid() &&
            (type.getOwnerInstanceId().isValid() || !instance.getHostElem() ||
             view->getViewCondition(instance.getHostElem()) != PlanViewCondition::Cut))
            return false;
    } else if (condition != PlanViewCondition::Cut || !hasLevelRefs(&instance, false)) {
        return false;
    }
    Plane ofInstance;
    if (instance.getViewPlane(view->getViewType(), &ofInstance) != Err_Success)
        return false;
    constexpr double kClearance = 0.25;
    // With the cut plane at 4.0 and the plane of the instance at 1.0, rise is 3.0. A floor plan
    // then moves the instance by 3.25, just above the cut plane, and a ceiling plan, which looks
    // up, by 2.75, just below it. Either way it ends up on the viewer's side.
    const double rise = cutPlane.getOrigin().z - ofInstance.getOrigin().z;
    *offset = Trf::translation({0, 0, rise + (view->getViewType() == ViewType::FloorPlan ? kClearance : -kClearance)});
    return true;
}

}  // namespace

// Settles the special cases first: instances that don't belong in a plan, previews of tags, and
// flat or view-specific instances. These don't go by the cut plane, so the view condition is asked
// only for what remains.
GRep* FamilyInstance::generatePlanGRepInternal(const DBView* givenView, bool* visible, bool skipFabricationShape) {
    const auto* view = asKindOf<DBViewPlan>(givenView);
    if (!view || !belongsInPlan(*this, view)) {
        setVisible(visible, false);
        return nullptr;
    }
    if (getComputedSymbol()->isPreview() && isTagCategory(getCategoryId()))
        return drawPreviewOfTag(*this, view);
    bool isHandled = false;
    // isHandled, not the pointer, tells whether the case is settled, since null is a valid answer
    // for a hidden instance.
    Owner<GRep> ofView(createdGRepForViewSpecOrHeadOnInst(view, visible, &isHandled, skipFabricationShape));
    if (isHandled)
        return ofView.release();

    const int condition = view->getViewCondition(this);
    switch (condition) {
        case PlanViewCondition::Cut:
            // An instance at the cut plane that needs no cut of its own goes on to the projection.
            // The condition passed along is still Cut, so it can be raised there.
            if (shouldCutInstanceInPlan(view))
                return generateCutPlanGRep(view, visible, skipFabricationShape);
            break;
        case PlanViewCondition::Projection:
            break;
        // Beyond the range some instances still show in projection. The others share the outcome
        // of conditions not listed here and are hidden.
        case PlanViewCondition::BelowOrAbove:
            if (showsBeyondRange(*this, view))
                break;
            [[fallthrough]];
        default:
            setVisible(visible, false);
            return nullptr;
    }
    // This has to be set before the call, because generateProjectedPlanGRep only hands visible on
    // to the user data and doesn't set it itself.
    setVisible(visible, true);
    return generateProjectedPlanGRep(view, condition, visible, skipFabricationShape);
}

// ---- Projection ------------------------------------------------------------------------------------------------

namespace {

void addSymbols(const FamilyInstance& instance, const DBViewPlan* view, bool* visible, GGroup* symbols) {
    if (const FamInstUserData* data = instance.getFamInstUserData())
        if (Owner<GGroup> ofCategory{data->generatePlanGRep(&instance, view, visible)})
            symbols->attachSubNode(std::move(ofCategory));
    addSlantedColumnCoarseSymbol(&instance, symbols, view);
    // The symbol scaled like an annotation is the second choice, tried only if the first one
    // doesn't apply. Success, or another error, ends the search.
    if (generateFittingPlanSymbol(view, &instance, symbols) == Err_NotApplicable)
        generateAnnotationScaledFittingSymbol(view, &instance, symbols);
}

}  // namespace

// If there are no special graphics, the stored representation is used.
GRep* FamilyInstance::generateProjectedPlanGRep(const DBViewPlan* view, int condition, bool* visible,
                                                bool skipFabricationShape) {
    const FamilySymbol& type = *getComputedSymbol();
    const bool isFitting = isMEPFitting(getCategoryId());
    const Family* family = type.getSymbolFamily();
    // A shortcut past symbols and raising, for stand-alone types without a free family host whose
    // family is known and can't be cut. Fittings are excepted, since they may need a symbol.
    if (type.isStandAlone() && !getFreeFamilyHostId().isValid() && !isFitting && family && !family->isCuttable())
        return pretagOrCreateGRep(view, true, skipFabricationShape, nullptr);

    // The symbols are collected before the kind of graphics is chosen, because whether there are
    // any is part of that choice.
    Owner<GGroup> symbols(new GGroup);
    addSymbols(*this, view, visible, symbols.get());
    Plane cutPlane;
    view->getPlanViewCutPlane_(getGRep(), true, &cutPlane);
    Trf offset;
    const bool isMoved = computePlanCutOffsetTrf(*this, view, cutPlane, condition, &offset);
    // The stored representation will do only if there is no fabrication, no move and no symbol.
    // Any one of them calls for graphics built for the view.
    if (!isFabricatedIn(*this, view) && !isMoved && symbols->numSubNodes() == 0)
        return pretagOrCreateGRep(view, true, skipFabricationShape, nullptr);

    Owner<GRep> graphics;
    if (isFitting) {
        // The base holds no more than references to the subinstances; what is drawn of the fitting
        // itself comes from the symbols attached below.
        graphics.reset(createBaseGRep());
        addSubInstanceRefsToGRep(this, graphics.get());
        if (symbols->numSubNodes() > 0)
            addAnnotationContentToGRep(this, symbols.get(), view);
    } else if (isSlantedColumnThatIsActuallySlanted() && isCoarse(*this, view) &&
               hasSlantedColumnCoarseSymbol(this, view)) {
        // Here the coarse symbol takes the place of the column's own graphics, so only the control
        // lines for dragging its ends are added to the base.
        graphics.reset(createBaseGRep());
        addColumnEndDragControlLines(this, graphics.get());
    } else {
        // The offset is passed only if isMoved, since computePlanCutOffsetTrf leaves it unset when
        // it returns false.
        graphics = generateInstanceGRepBase(this, view, skipFabricationShape, isMoved ? &offset : nullptr);
    }
    if (!graphics)
        return A_WARNED(nullptr, "Failed to create Plan GRep");
    if (symbols->numSubNodes() > 0)
        graphics->attachSubNode(std::move(symbols));
    return pretagOrCreateGRep(view, true, skipFabricationShape, std::move(graphics));
}

// ---- Cut -------------------------------------------------------------------------------------------------------

// The cut in the type's graphics may not match that of the view. For example, a plan may cut a high window that is
// placed lower than in its family, where the plan is below it. If the instance is lower than in the family, the type's
// cut is below that of the view, and nothing looks cut. And if the family has no plan, its type has no cut height.
static bool isMissedByCutOfType(const FamilyInstance& instance, const FamilySymbol& type, const DBView* view) {
    Plane plane, ofInstance;
    XYZ low, high;
    // An error, a cut height of exactly 0.0 or a type without a box leaves nothing to compare, so
    // no miss is reported.
    if (type.getViewGraphicsPlane(view->getViewType(), &plane) || plane.getOrigin().z == 0.0 ||
        !type.getBBox(&low, &high))
        return false;
    const double height = plane.getOrigin().z;
    const auto* plan = asKindOf<DBViewPlan>(view);
    // Lowering counts only for instances hosted by a wall and seen in a plan. The tolerance keeps
    // planes of practically equal height from being taken for lowered ones.
    const bool isLowered = plan && asKindOf<VWall>(instance.getHostElem()) &&
                           !instance.getViewPlane(view->getViewType(), &ofInstance) &&
                           ofInstance.getOrigin().z < plan->getCutPlaneElev_() - kVecTolerance;
    // Height and box are both those of the type. With a box from 5.0 to 8.0 and a cut height of
    // 4.0, 4.0 < 5.0 reports a miss, while a height of 5.0 still counts as a cut.
    return isLowered || height < low.z || height > high.z;
}

bool FamilyInstance::shouldCutInstanceInPlan(const DBView* view) const {
    const StructuralType::Enum use = getStructType();
    // This comes first because coarse beams and braces are not cut even if they have geometry of
    // their own.
    if ((use == StructuralType::Beam || use == StructuralType::Brace) && isCoarse(*this, view))
        return false;
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // Instances with their own geometry and families that are cuttable in the instance need a real
    // cut each time. For other cuttable families the type's graphics already show one, so the
    // instance is cut only where that one misses.
    return instanceHasOwnGeometry(this) ||
           (family &&
            (family->isCuttableInInst() || (family->isCuttable() && isMissedByCutOfType(*this, *type, view))));
}

// Without a cutter the result is null and visible is left untouched, so callers have to initialize
// it. With one, visible tells whether the cut left anything to draw.
Owner<GRep> cutInstanceGRepByViewCutter(FamilyInstance* instance, const DBView* view, bool* visible,
                                        bool skipFabricationShape) {
    const Owner<GenericCutterBase> cutter = view->getConstCutter();
    if (!cutter)
        return nullptr;
    Owner<GRep> fabricated;
    // The cut goes through what this view would show: the fabricated shape if there is one,
    // otherwise the stored representation. The local owner keeps the fabricated graphics alive
    // until the cut is done.
    if (isFabricatedIn(*instance, view))
        fabricated = generateInstanceGRepBase(instance, view, skipFabricationShape);
    Owner<GRep> cut =
        cutGRepWithFaceFinisher(*instance, view, *cutter, fabricated ? fabricated.get() : instance->getGRep());
    setVisible(visible, bool(cut));
    return cut;
}

GRep* FamilyInstance::generateCutPlanGRep(const DBViewPlan* view, bool* givenVisible, bool skipFabricationShape) {
    // The answer is kept in a local, because either the cut or the column symbol can make the
    // instance visible. The caller's flag is written once, at the end.
    bool isVisible = false;
    Owner<GRep> graphics = cutInstanceGRepByViewCutter(this, view, &isVisible, skipFabricationShape);
    graphics.reset(pretagOrCreateGRep(view, isVisible, skipFabricationShape, std::move(graphics)));
    if (getCategoryId() == OST_StructuralColumns) {
        Owner<GGroup> symbol(new GGroup);
        addSlantedColumnCoarseSymbol(this, symbol.get(), view);
        if (symbol->numSubNodes() > 0) {
            // A column that the cutter leaves without graphics can still have its symbol. A bare
            // base then carries it, and the column counts as visible.
            if (!graphics)
                graphics.reset(createBaseGRep());
            graphics->attachSubNode(std::move(symbol));
            isVisible = true;
        }
    }
    setVisible(givenVisible, isVisible);
    return graphics.release();
}

// ---- View-specific instances and annotations -------------------------------------------------------------------

GRep* FamilyInstance::createdGRepForViewSpecOrHeadOnInst(const DBView* view, bool* visible, bool* handled,
                                                         bool skipFabricationShape) {
    *handled = true;
    // handled ends up false only for an instance that is neither planar nor specific to this view,
    // and the caller then treats it like other instances. In all other cases the result is final,
    // even if it is null.
    bool pretags = false;
    const bool isFlat = getVisTypeOfFamInst(this, &pretags) == FamElemVisType::Planar;
    if (isFlat) {
        Owner<GRep> unexpected;
        bool isVisible = false;
        // The call is made for isVisible alone. Graphics in unexpected are logged like an error
        // and then dropped.
        if (FamGeomCommon::generateGRep(this, view, m_famElemVisibility, false, &unexpected, &isVisible) !=
                Err_Success ||
            unexpected)
            A_WARN("Unexpected outcome");
        // A hidden instance ends here with null. A visible one that pretags gets a base with the
        // nodes for pretagging in place of its usual graphics.
        if (!isVisible || pretags) {
            Owner<GRep> graphics;
            if (isVisible) {
                graphics.reset(createBaseGRep());
                InstanceInfo info = getInstanceInfo();
                // Instances that aren't view-specific are scaled by the inverse of the view scale:
                // at 100 the factor is 1.0 / 100 = 0.01. View-specific ones keep their transform.
                if (!isElementViewSpecific())
                    info.getTrfForWrite()->scaleRight(1.0 / view->getViewScale_());
                addGNodesForPretagging(nullptr, info, graphics.get());
            }
            setVisible(visible, bool(graphics));
            return graphics.release();
        }
    } else if (!isElementViewSpecificToDBView(view)) {
        *handled = false;
        return nullptr;
    }
    // Reached by visible planar instances that don't pretag and by those specific to this view.
    setVisible(visible, true);
    Owner<GRep> graphics = generateInstanceGRepBase(this, view, skipFabricationShape);
    pretagGRep(view, graphics.get());
    return graphics.release();
}

// ---- Disciplines -----------------------------------------------------------------------------------------------

bool isCategoryShownInPlanProjection(const DBView* view, ElementId categoryId) {
    // The three categories show whatever the discipline of the view; others need both the service
    // trait and a view of a service discipline.
    return isOneOf(categoryId, {OST_GenericModel, OST_Windows, OST_Casework}) ||
           isMEPCategoryInMEPDisciplineView(view, categoryId);
}

bool isMEPCategoryInMEPDisciplineView(const DBView* view, ElementId categoryId) {
    if (!view)
        return A_WARNED(false, "Bad arguments.");
    const Owner<ParameterValue> discipline = view->getParameterValue(VIEW_DISCIPLINE);
    // The discipline is a set of bits, so one bit in common with AllServices is enough. A missing
    // parameter, or one that isn't an integer, counts as no service discipline.
    return discipline && discipline->isInteger() && (discipline->asInteger() & ViewDiscipline::AllServices) &&
           hasTrait(categoryId, CategoryTrait::IsService);
}
