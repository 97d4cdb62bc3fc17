// Draws slanted columns in coarse plans with the curves of their type's symbol and two centre
// lines across them. The symbol is built in type coordinates and then placed with one transform
// for each cut plane that applies to the column: that of the view and those of its plan regions.
// Drawing and the lookup of a single centre line build the same symbol and the same list of
// placements, so their order is what ties a line's tag to its geometry. Changing the order or the
// number of lines in one place breaks the other.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Graphics/SlantedColumnSymbol.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilter.h"
#include "Pictal/GInstance.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// ---- Symbol in the type ----------------------------------------------------------------------------------------

// The filters for coarse detail, which also determine the viewing direction of the symbol.
Arr<const GNode*> extractColumnCoarsePlanViewSymbolGFilters(const FamilyInstance& column, const DBViewPlan* view) {
    // The filters are tested against made-up view data, a coarse ceiling plan with the z axis as
    // its direction, and not against the real view.
    const XYZ up(0, 0, 1), origin;
    const GFilterTestData data(ViewType::CeilingPlan, &up, &origin, false, ViewDetailLevel::Coarse);
    const kvo::Closure1<const GNode*, int> test = [&](const GNode* node) {
        const auto* filter = asKindOf<GFilter>(node);
        bool isForView = false, isForCoarse = false;
        // Both conditions must be present in the filter and hold. One that only asks for coarse
        // detail is passed over, and so is a node that isn't a filter, for which the loop doesn't
        // run.
        for (int i = 0; filter && i < filter->getNumConditions(); ++i) {
            const GCondition* condition = filter->getCondition(i);
            const auto* number = asKindOf<GConditionInt>(condition);
            isForView = isForView || (condition->getTypeCode() == 7 && condition->holds(data));
            isForCoarse = isForCoarse ||
                          (number && number->getTypeCode() == FilterConditionType::DetailLevel && number->holds(data));
        }
        return isForView && isForCoarse ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    Arr<const GNode*> filters;
    const GInstance node(column.getInstanceInfo());
    if (const GRep* ofType = node.getSymbolGRep_(view))
        parseForGNodes(ofType, test, &filters);
    return filters;
}

// The lines run from side to side through the centre of the curves' bounding box.
struct CoarseSymbol {
    CoarseSymbol(const FamilyInstance& column, const DBViewPlan* view) {
        Outline box;
        for (const GNode* filter : extractColumnCoarsePlanViewSymbolGFilters(column, view))
            for (int i = 0; i < filter->numSubNodes(); ++i)
                if (const auto* curve = asKindOf<GCurve>(filter->getSubNode(i))) {
                    curve->addToBBox(&box);
                    curves.append(curve->copy());
                }
        if (box.isEmpty())
            return;
        const XYZ low = box.getMin(), high = box.getMax(), middle = box.getCenter();
        addLine({low.x, middle.y, 0}, {high.x, middle.y, 0});
        addLine({middle.x, low.y, 0}, {middle.x, high.y, 0});
    }

    OwnerArr<GCurve> curves, lines;

private:
    void addLine(const XYZ& from, const XYZ& to) {
        Owner<GCurve> line(new GLine(from, to));
        // Set before the line is appended, so the tag equals its index in the list.
        line->setTag(lines.size());
        line->setFlags((line->getFlags() & ~0x340u) | 0xA0000A0u);
        lines.append(std::move(line));
    }
};

// Accepts null pointers and doesn't look at the graphics of the type, so the symbol may still turn
// out to be empty.
bool hasSymbol(const FamilyInstance* column, const DBViewPlan* view) {
    if (!column || !view || column->getStructType() != StructuralType::Column || !column->isCurveDrivenColumn() ||
        !column->isSlantedColumnThatIsActuallySlanted() ||
        view->getViewDetailLevel(column->getCategoryId()) != ViewDetailLevel::Coarse)
        return false;
    const Family* family = column->getFamInstFamily();
    return family && !family->isInPlace() && !family->isAdHoc();
}

// ---- Placement -------------------------------------------------------------------------------------------------

XYZ getColumnAxisOffsetAtElevation(const XYZ& bottom, const XYZ& top, double elevation) {
    // The offset is measured from the bottom end and limited to the length of the column. From (0,
    // 0, 0) to (3, 0, 10), elevation 4 gives (1.2, 0, 4), anything below gives zero and anything
    // above the full (3, 0, 10).
    if (elevation <= bottom.z + kVecTolerance)
        return {};
    if (elevation > top.z + kVecTolerance)
        return top - bottom;
    const double rise = top.z - bottom.z;
    // Guards the division for columns with almost no height.
    return rise > kVecTolerance ? ((elevation - bottom.z) / rise) * (top - bottom) : XYZ();
}

// Holds what the placements of one column have in common; the cut planes differ only in their
// elevation.
class GenerateSymbolTrf {
public:
    GenerateSymbolTrf(const DBViewPlan* view, const XYZ& bottom, const XYZ& top, const Trf& trf, const XYZ& axis,
                      double angle)
        : m_view(view), m_bottom(bottom), m_top(top), m_trf(trf), m_axis(axis), m_angle(angle) {
        if (!view)
            A_WARN("NULL view pointer passed to GenerateSymbolTrf ctor.");
    }

    // -1 is the view's own cut plane, which is only used outside all plan regions, unless forced.
    void addTrfForPlanRegion(ElementId region, bool isForced, Arr<Trf>* placements) const {
        if (!m_view)
            return;
        double elevation = m_view->getSlantedColumnSymbolElevation_();
        if (region.isValid() && m_view->getPlanRegionSymbolElev_(region, &elevation) != Err_Success)
            return;
        const XYZ offset = getColumnAxisOffsetAtElevation(m_bottom, m_top, elevation);
        // The axis is tested where this plane meets it. As each region has its own elevation, a
        // slanted column may lie inside a region at one height and outside at another, which can
        // give several placements or none.
        if (!isForced && m_view->isPntInPlanRegion(m_trf.getOrigin() + offset) != region)
            return;
        // The column's transform is first moved along the axis to the cut. The inverse rotation
        // about that point then lays the tilted symbol flat without shifting it.
        const Trf moved = Trf::translation(offset) * m_trf;
        Trf tilt;
        tilt.setToRotationAtPoint(moved.getOrigin(), m_axis, m_angle);
        placements->push_back(tilt.invert() * moved);
    }

private:
    const DBViewPlan* m_view;
    XYZ m_bottom, m_top;
    Trf m_trf;
    XYZ m_axis;
    double m_angle;
};

}  // namespace

Err computeSlantedColumnSymbolTrfs(const FamilyInstance* column, const DBViewPlan* view, const Trf& trf,
                                   Arr<Trf>* placements) {
    XYZ bottom, top;
    if (!column || !view || !column->isCurveDrivenColumn() || column->getEnds(&bottom, &top) != Err_Success)
        return Err_InvalidInput;
    const XYZ along = top - bottom;
    // Horizontal and at right angles to the lean. For a vertical column it is zero and can't be
    // normalized, so the input is rejected.
    XYZ axis(-along.y, along.x, 0);
    if (vecUnit(&axis) != Err_Success)
        return Err_InvalidInput;
    // The angle by which the type's plan was tilted to match the column.
    const double slope = std::hypot(along.x, along.y) / vecLength(along);
    // For a column along (3, 0, 4) the slope is 3 / 5 = 0.6, its acos is about 53.1 degrees, and
    // the tilt from the vertical is about 36.9 degrees. The clamp keeps rounding errors out of
    // acos.
    const double tilt = std::numbers::pi / 2 - std::acos(std::clamp(slope, -1.0, 1.0));
    const GenerateSymbolTrf generator(view, bottom, top, trf, axis, tilt);
    generator.addTrfForPlanRegion(ElementId(), false, placements);
    for (ElementId region : view->getPlanRegionIds_())
        generator.addTrfForPlanRegion(region, false, placements);
    // If no plane applies, the view's own is used without the region test, so that the column
    // doesn't lose its symbol. The list must be empty on entry for this to work.
    if (placements->empty())
        generator.addTrfForPlanRegion(ElementId(), true, placements);
    return Err_Success;
}

bool hasSlantedColumnCoarseSymbol(const FamilyInstance* column, const DBViewPlan* view) {
    return hasSymbol(column, view) && !extractColumnCoarsePlanViewSymbolGFilters(*column, view).empty();
}

void addSlantedColumnCoarseSymbol(const FamilyInstance* column, GGroup* graphics, const DBViewPlan* view) {
    if (!hasSymbol(column, view))
        return;
    const CoarseSymbol symbol(*column, view);
    Arr<Trf> placements;
    if (symbol.curves.empty() ||
        computeSlantedColumnSymbolTrfs(column, view, column->getTrf(), &placements) != Err_Success)
        return;
    Owner<GGroup> lines(new GGroup);
    lines->setTag(getSlantedColumnSnapRefTag());  // picking its lines creates references to them
    for (int i = 0; i < placements.size(); ++i) {
        const auto place = [&](const GCurve& curve) {
            Owner<GCurve> copy = curve.copy();
            copy->transform(placements[i]);
            return copy;
        };
        for (const GCurve* curve : symbol.curves)
            graphics->attachSubNode(place(*curve));
        for (const GCurve* line : symbol.lines) {
            Owner<GCurve> copy = place(*line);
            copy->setTag(line->getTag() + 2 * i);
            lines->attachSubNode(std::move(copy));
        }
    }
    graphics->attachSubNode(std::move(lines));
}

Err getSlantedColumnCenterLine(const FamilyInstance* column, const DBViewPlan* view, int placement, int line,
                               Owner<GCurve>* centerLine) {
    if (!hasSymbol(column, view))
        return Err_NotApplicable;
    CoarseSymbol symbol(*column, view);
    Arr<Trf> placements;
    // The placement can only be compared with the list after it has been filled, so the order of
    // these tests matters. A symbol without curves has no lines and fails at the line index.
    if (line < 0 || line >= symbol.lines.size() || placement < 0 ||
        computeSlantedColumnSymbolTrfs(column, view, column->getTrf(), &placements) != Err_Success ||
        placement >= placements.size())
        return Err_NotApplicable;
    *centerLine = symbol.lines.ownerAt(line)->copy();
    return (*centerLine)->transform(placements[placement]);
}
