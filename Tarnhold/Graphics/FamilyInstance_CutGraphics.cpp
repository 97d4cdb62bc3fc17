// The graphics of instances in sections, and in 3D views with a section box. Cutting is expensive, so anything on only
// one side of the cut is omitted or drawn whole.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Family/Family.h"
#include "Formex/GenericFaceFinisherBase.h"
#include "Formex/Plane.h"
#include "Graphics/CommonFamInstGRepUtil.h"
#include "Graphics/FittingGraphics.h"
#include "Graphics/MassInstDisplayGRep.h"
#include "Graphics/PlanCuts.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/FamilyContent/LightFixtureSourceExclusionMgr.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GElement.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Viewer.h"
#include "Types/FamilySymbol.h"

#include <limits>

GRep* FamilyInstance::generateSectionGRep(const DBView* view, bool* visible, bool skipFabricationShape) {
    if (!asKindOf<DBViewSection>(view)) {
        if (visible)
            *visible = false;
        return nullptr;
    }
    // Cutting comes first. The mass step gets the owner itself and so can replace the graphics,
    // and the details are then added to whatever it left. Both steps also run if the cut gave
    // null.
    Owner<GRep> graphics(generateSectionGRepInternal(view, visible, skipFabricationShape));
    if (getCategoryId() == OST_Mass)
        MassInstDisplayGRep::processMassInst(this, view, &graphics);
    if (const DetailrepHelper* details = getDetailrepHelper())
        details->addDetailForCustomProfile(view, graphics.get(), this);
    return graphics.release();
}

GRep* FamilyInstance::generateSectionGRepInternal(const DBView* view, bool* visible, bool skipFabricationShape) {
    // A view without a cutter passes null, which generateCutGRep takes as "nothing is cut".
    return generateCutGRep(view, view->getConstCutter().get(), visible, skipFabricationShape);
}

namespace {

// ---- Position relative to the cut ------------------------------------------------------------------------------

GenericCutterBase::Position computePositionWithRespectToCutter(const GRep* graphics, const Outline& box,
                                                               const GenericCutterBase* cutter,
                                                               const LightFixtureSourceExclusionMgr& lights) {
    // Reported as removed, so the instance isn't drawn.
    if (!graphics || !cutter) {
        A_WARN("Bad arguments passed to computePositionWithRespectToCutter");
        return GenericCutterBase::Removed;
    }
    // The box is a quick first test. A nonzero position is final; zero leaves the matter open and
    // leads to the slower outline of the actual graphics.
    if (const GenericCutterBase::Position position = cutter->getPosition(box))
        return position;
    Outline exact;
    // Nodes that the light source manager excludes don't count towards the outline, so they can't
    // make an instance seem to reach the cut.
    const kvo::Closure1<const GNode*, bool> isExcluded = [&](const GNode* node) { return lights.isExcluded(node); };
    if (GOutliner::computeOutline(graphics, &exact, &isExcluded) != Err_Success)
        return GenericCutterBase::Crossing;
    // The exact outline is used only to rule an instance out. Any other answer counts as crossing,
    // as does a failed outline, so in doubt the instance goes on to the cut.
    return cutter->getPosition(exact) == GenericCutterBase::Removed ? GenericCutterBase::Removed
                                                                    : GenericCutterBase::Crossing;
}

// An instance's own solids are in model coordinates, those of the type in type coordinates.
GenericCutterBase::Position computePosition(const FamilyInstance& instance, const GenericCutterBase& cutter,
                                            const GRep& ofType, const Outline& boxOfType, const Trf& inward) {
    const LightFixtureSourceExclusionMgr lights(instance.getDocument());
    Outline box;
    if (CopyGeomToInstGStep::getCopyStep(&instance) && instance.getBBox(&box))
        return computePositionWithRespectToCutter(instance.getGRep(), box, &cutter, lights);
    // The cutter is brought to the type, not the box to the model, because a turned box needs a
    // larger one around it: a 1 by 1 square turned by 45 degrees needs 1.41 by 1.41. The copy
    // keeps the caller's cutter in model coordinates.
    const Owner<GenericCutterBase> local = cutter.copy();
    local->transform(inward);
    return computePositionWithRespectToCutter(&ofType, boxOfType, local.get(), lights);
}

// ---- Structural members in sections ----------------------------------------------------------------------------

double getSectionDepth(const DBViewSection& view) {
    const Viewer* viewer = view.getViewer();
    const double depth = viewer ? viewer->getBoundOffset(2, 1) - viewer->getBoundOffset(2, 0) : 0.0;
    // A missing viewer or a depth that isn't positive means unlimited depth.
    return depth > 0.0 ? depth : std::numeric_limits<double>::max();
}

// Members that extend only slightly beyond the plane are drawn whole. The plane's normal points towards the viewer, and
// the depth is measured away from the viewer.
bool isSectionBoxInDepth(const Outline& box, const DBViewSection& view, const Plane& plane, bool* straddles) {
    // With a deep view, a box from -0.5 to 8 along the viewing direction is drawn whole, as it
    // overhangs the plane by less than 1.0. One from -3 to 8 exceeds the limit on both sides and
    // straddles.
    constexpr double kOverhang = 1.0;
    *straddles = false;
    const XYZ away = -plane.getNorm();
    XYZ near, far;
    for (int axis = 0; axis < 3; ++axis) {
        // Picks, axis by axis, the box corners that are first and last along the viewing
        // direction. The distances of these two bound the whole box.
        const bool isAlong = away[axis] >= 0.0;
        near.data()[axis] = isAlong ? box.getMin()[axis] : box.getMax()[axis];
        far.data()[axis] = isAlong ? box.getMax()[axis] : box.getMin()[axis];
    }
    const double from = vecDot(near - plane.getOrigin(), away), to = vecDot(far - plane.getOrigin(), away);
    const double depth = getSectionDepth(view);
    // Entirely on the viewer's side of the plane, or entirely beyond the depth of the view.
    if (to < kVecTolerance || from > depth - kVecTolerance)
        return false;
    if (to < kOverhang && from > -kOverhang)
        return true;
    // Beyond the overhang on one side only: drawn if the view itself is deeper than the overhang.
    if (!(to > kOverhang && from < -kOverhang))
        return depth > kOverhang;
    *straddles = true;
    return true;
}

// Whether the column follows a line that isn't perpendicular to the view plane.
bool leansAcross(const FamilyInstance& column, const DBView* view) {
    const CurveDriver* driver = column.isCurveDrivenColumn() ? column.getCurveDriver() : nullptr;
    const auto* line = driver ? asKindOf<GLine>(driver->getCurve()) : nullptr;
    // Columns that don't follow a straight line count as not leaning.
    if (!line)
        return false;
    XYZ eye, along, across;
    view->getViewDirections(nullptr, nullptr, &eye);
    // The part of the direction across the line of sight is null exactly when the column points at
    // the viewer.
    return vecDecompose(line->getDirection(), eye, &along, &across) == Err_Success && !vecIsNull(across);
}

// ---- Drawing methods -------------------------------------------------------------------------------------------

enum class Drawing {
    Nothing,
    // The solids stay uncut, but the category's own cut graphics are still added, unlike with
    // ByCategory, which adds them as they are.
    Whole,
    Cut,
    ByCategory  // as stored, plus only what the category adds
};

// For an instance that intersects the cut.
Drawing chooseForSection(const FamilyInstance& instance, const DBViewSection& view, const Outline& boxOfType,
                         const Trf& inward, bool categoryDraws) {
    const StructuralType::Enum use = instance.getStructType();
    // Elevations and non-structural instances have no special treatment.
    if (view.getSectionViewType_() != DBViewSection::SectionOrElevation::Section ||
        use == StructuralType::NonStructural)
        return Drawing::Cut;
    // A leaning column is cut only if its category has supplied no graphics for the section.
    if (use == StructuralType::Column)
        return !categoryDraws && leansAcross(instance, &view) ? Drawing::Cut : Drawing::ByCategory;
    XYZ origin, eye;
    view.getProjectionPlane(&origin, nullptr, nullptr, &eye);
    Plane plane(eye, origin);
    // The box is in type coordinates, so the plane has to be moved there before they are compared.
    plane.transform(inward);
    bool straddles = false;
    if (!isSectionBoxInDepth(boxOfType, view, plane, &straddles))
        return Drawing::Nothing;
    return straddles ? Drawing::Cut : Drawing::ByCategory;
}

// Rendered plants have no solids to cut.
bool vanishesWhenCut(const FamilyInstance& instance, const DBView* view) {
    const ElementId category = instance.getCategoryId();
    // Plants vanish unless both debug modes are on; one alone isn't enough.
    return view->getViewType() == ViewType::ThreeD && (category == OST_Planting || category == OST_Entourage) &&
           !(DebugModes::GfxDontDrawRPCInRealisticViews && DebugModes::GfxDontDrawRPCInRaytraceViews);
}

Drawing chooseDrawing(const FamilyInstance& instance, const DBView* view, const GenericCutterBase& cutter,
                      bool* visible, Owner<GNode>* ofCategory) {
    const GRep* ofType = instance.getGRepFromSymbol();
    Outline box;
    Err err = Err_Success;
    const Trf inward = instance.getTrf().invert(&err);
    // Without graphics or a box in the type, or with a transform that can't be inverted, the
    // position can't be determined, and nothing is drawn.
    if (err || !ofType || !ofType->getBBox(&box))
        return Drawing::Nothing;
    const GenericCutterBase::Position position = computePosition(instance, cutter, *ofType, box, inward);
    // Settles the instances on one side of the cut before any of the costly work below.
    if (position != GenericCutterBase::Crossing)
        return position == GenericCutterBase::Removed ? Drawing::Nothing : Drawing::Whole;
    Drawing drawing = Drawing::Cut;
    if (const auto* section = asKindOf<DBViewSection>(view)) {
        const FamInstUserData* data = instance.getFamInstUserData();
        // Generated before the choice, because for columns the presence of these graphics decides
        // between ByCategory and Cut.
        if (data && instance.getStructType() != StructuralType::NonStructural)
            ofCategory->reset(data->generateCutGRep(&instance, view, &cutter, visible));
        drawing = chooseForSection(instance, *section, box, inward, bool(*ofCategory));
    }
    // Applies only to instances that would be cut. Plants that lie wholly on the kept side have
    // returned above.
    return drawing == Drawing::Cut && vanishesWhenCut(instance, view) ? Drawing::Nothing : drawing;
}

void attach(const FamilyInstance& instance, const DBView* view, bool skipFabricationShape, Owner<GNode> added,
            Owner<GRep>* graphics) {
    if (!added)
        return;
    // Base graphics are made only when there is something to add, so an instance without additions
    // can keep null graphics. If none can be made, the added node is dropped.
    if (!*graphics)
        *graphics = CommonFamInstGRepUtil::generateInstanceGRepBase(&instance, view, skipFabricationShape);
    if (*graphics)
        (*graphics)->attachSubNode(std::move(added));
}

// Cuts the graphics that the category adds to a cut.
Owner<GNode> makeCutOfCategory(const FamilyInstance& instance, const DBView* view, const GenericCutterBase* cutter,
                               bool* visible) {
    const FamInstUserData* data = instance.getFamInstUserData();
    Owner<GGroup> ofCategory(data ? data->generateCutGRep(&instance, view, cutter, visible) : nullptr);
    if (!ofCategory)
        return nullptr;
    // The cut works on a whole GRep, so the group is wrapped in an element and taken out again at
    // the end.
    Owner<GRep> element(new GElement);
    element->attachSubNode(std::move(ofCategory));
    // Skips the cut if it would change nothing.
    if (cutter && !cutter->isAllKept(*element)) {
        DummyFaceFinisher plain;
        element = GRepCutVisitor::cutGRep(&instance, *cutter, plain, element.get(), nullptr);
    }
    // The cut may leave nothing, or something other than a group in first place. Neither is passed
    // on.
    return element && asKindOf<GGroup>(element->getSubNode(0)) ? element->detachSubNode(0) : nullptr;
}

}  // namespace

GRep* FamilyInstance::generateCutGRep(const DBView* view, const GenericCutterBase* cutter, bool* visible,
                                      bool skipFabricationShape) {
    // The instance must have a computed symbol: it is dereferenced without a test.
    const FamilySymbol& type = *getComputedSymbol();
    const Family* family = type.getSymbolFamily();
    // A family isn't drawn inside the document that defines it.
    if (!family || getDocument()->getOwnerFamilyId() == family->getId()) {
        setVisible(visible, false);
        return nullptr;
    }
    if (!hasNecessaryHost(*this))
        return nullptr;
    bool isHandled = false;
    Owner<GRep> graphics(createdGRepForViewSpecOrHeadOnInst(view, visible, &isHandled, skipFabricationShape));
    // The flag decides, not the pointer: a handled instance may have null graphics.
    if (isHandled)
        return graphics.release();
    if (family->is2d()) {
        if (!type.isPreview())
            A_WARN_SEVERITY(5,
                            AString::format("2d instance without graphics for this view (id = %d)", getId().getInt()));
        return nullptr;
    }
    // Prepared before the choice of drawing, so that these graphics remain if the instance is
    // drawn whole or the result of the cut isn't used.
    if (m_oFamInstUserData && m_oFamInstUserData->getBuildFabricationShapeForViewFn(view, this))
        graphics = CommonFamInstGRepUtil::generateInstanceGRepBase(this, view, skipFabricationShape);

    Owner<GNode> ofCategory;
    const Drawing drawing = cutter ? chooseDrawing(*this, view, *cutter, visible, &ofCategory) : Drawing::Whole;
    // Comes after chooseDrawing, which passes visible on to the category's data, so the choice has
    // the last word at this point. It also tells the null results apart: visible with nothing of
    // its own, or not drawn.
    setVisible(visible, drawing != Drawing::Nothing);
    if (drawing == Drawing::Nothing)
        return nullptr;
    if (drawing == Drawing::ByCategory) {
        attach(*this, view, skipFabricationShape, std::move(ofCategory), &graphics);
        return graphics.release();
    }
    if (drawing == Drawing::Cut) {
        Owner<GRep> cut = cutInstanceGRepByViewCutter(this, view, visible, skipFabricationShape);
        // Outside 3D views, the cut result of a family that isn't cuttable is discarded, and the
        // graphics from before stay.
        if (family->isCuttable() || view->getViewType() == ViewType::ThreeD)
            graphics = std::move(cut);
    }
    // Reached for Cut and Whole. The graphics that chooseDrawing collected aren't used here; the
    // category's graphics are generated again and cut.
    attach(*this, view, skipFabricationShape, makeCutOfCategory(*this, view, cutter, visible), &graphics);
    if (cutter) {
        // Both fitting steps get the owner, after the category's additions, so they can extend or
        // replace the finished graphics. They need a cutter and are skipped without one.
        addBendFittingCutGRep(view, this, cutter, &graphics);
        cutFittingCenterLines(view, this, cutter, &graphics);
    }
    return graphics.release();
}
