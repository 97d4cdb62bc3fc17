// The grips and lines shown for selected beams and braces. The grips are created by the structure module.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/MultilineData.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GCurve.h"
#include "Pictal/GGroup.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Trussel/DLLAccess_Trussel.h"

namespace {

// Builds what a selected beam or brace shows: its grips, its lines and the graphics of its control
// data. createControls is a chain of stages in which the restriction flags, the detail level and
// the instance's user data decide how far it gets, and each early return drops the stages after
// it. Grips from the structure module pass through one local helper, while the user data adds its
// controls to the list itself. generateGraphicsForControlData is independent of that chain.
DebugModes::DebugMode s_noLocationLine("DontDisplayStructuralLocationLine", DebugModeCategory::Behavior,
                                       "Do not display structural elements' location line on selection.");

// Bits of restriction.flags, where a set bit suppresses controls. kNotAtEnd is indexed by end, so
// flags 10 (2 + 8) drop the grip of end 0 and those along the curve but keep end 1.
constexpr unsigned kNotAtEnd[] = {2, 4}, kNotOnCurve = 8, kNoDragging = 16;
constexpr int kDragCommands[] = {47018, 47019};

// The size of an icon that looks the same at every scale.
double getIconSize(const DBView& view, const GView* shown) {
    constexpr double size = 3;
    if (shown)
        return size / (view.getViewScale_() * shown->getModelScale() * shown->getDeviceScale());
    // Without a GView there are no model and device scales to divide by, so the size is converted
    // from display units instead.
    return AUnits::getUniversalUnits(DisplayUnitType::ControlSize, size) / view.getViewScale_();
}

// A mode that isn't found counts as not disabled, so the handles are shown by default.
bool showsShapeHandles() {
    const DebugModes::DebugMode* disabled = DebugModes::findDebugMode("StructFramShapeHandlesDisabled");
    return !disabled || !*disabled;
}

}  // namespace

void FamInstCurveDriver::createControls(const Element* element, ADocument* doc, Arr<ElementId>* created,
                                        ElementId viewId, const GView* shown,
                                        RestrictTempElemCreation restriction) const {
    // Another kind of element leaves inst null and the type NonStructural, so the test below
    // returns before inst is used.
    const auto* inst = asKindOf<const FamilyInstance>(element);
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    const StructuralType::Enum type = inst ? inst->getStructType() : StructuralType::NonStructural;
    const bool isBeam = type == StructuralType::Beam;
    if ((!isBeam && type != StructuralType::Brace) || structure.hidesControls(doc))
        return;
    const ElementId id = inst->getId();
    const auto* view = doc->getElementAs<DBView>(viewId);
    const auto isAllowed = [&](unsigned flag) { return !(restriction.flags & flag); };
    const auto finish = [&](Element* control) {
        if (control)
            finishCreatingControl(control, doc, created, viewId);
    };
    // Stands before the return for coarse braces, which therefore still get this one grip.
    if (view && isAllowed(kNoDragging))
        finish(structure.createSizedControl(doc, id, getIconSize(*view, shown)));
    if (!isBeam && view && view->getViewDetailLevel() == ViewDetailLevel::Coarse)
        return;  // drawn as a symbol

    // Falls back to Line without a curve or with kNotOnCurve, which switches off both branches
    // below.
    const int curveType = getCurve() && isAllowed(kNotOnCurve) ? getCurve()->curveType() : CurveType::Line;
    if (curveType == CurveType::Arc)
        finish(structure.createEndControl(doc, id, 2));
    for (int quarter = 3; curveType == CurveType::ClosedCurve && quarter <= 6; ++quarter)
        finish(structure.createEndControl(doc, id, quarter));
    // Tags come from idxToTag because a bare index 0 or 1 would mean an end of the member.
    if (const auto* points = asKindOf<const MultilineData>(getControlData()); points && isAllowed(kNotOnCurve))
        for (int i = 0; i < points->getPoints().size(); ++i)
            finish(structure.createEndControl(doc, id, MultilineData::idxToTag(i)));
    const FamInstUserData* data = inst->getFamInstUserData();
    if (!data)
        return;
    // These controls replace the remaining ones: end grips, drag controls, location line, shape
    // handles and joins.
    if (data->shouldCreateLocationCurveOffsettingControls(doc)) {
        data->createLocationCurveOffsettingControls(doc, shown, id, viewId, created);
        return;
    }
    for (int end = 0; end < 2; ++end)
        if (isAllowed(kNotAtEnd[end]))
            finish(structure.createEndControl(doc, id, end));
    for (int end = 0; isBeam && isAllowed(kNoDragging) && end < 2; ++end)
        finish(structure.createDragControl(doc, view, id, kDragCommands[end]));
    if (!s_noLocationLine)
        data->createLocationLineControl(doc, shown, id, viewId, created);
    if (showsShapeHandles())
        data->createShapeHandleControls(doc, shown, id, viewId, created);
    if (!DebugModes::DisallowJoinForStructuralFramingEndDisabled)
        data->createJoinControls(doc, shown, id, viewId, created);
}

Owner<GGroup> FamInstCurveDriver::generateGraphicsForControlData(const Element* inst) const {
    const auto* points = asKindOf<const MultilineData>(getControlData());
    if (!points || !getCurve())
        return nullptr;
    const CategoryTableInterface* categories = inst->getDocument()->getStyleSettings()->getCategoryTable();
    Owner<GGroup> graphics(new GGroup);
    graphics->setGStyleId(categories->getGStyleId(OST_Lines, GStyleType::Projection));
    // The group owns its nodes, so it gets a copy and the driver keeps its curve.
    graphics->attachSubNode(Owner<GNode>(getCurve()->copy()));
    OwnerArr<GCurve> lines;
    if (points->generateGraphics(&lines)) {
        // A nested group lets these lines have their own style and display code without changing
        // the curve's.
        Owner<GGroup> ghost(new GGroup);
        ghost->setGStyleId(categories->getGStyleId(OST_IOSGhost, GStyleType::Projection));
        ghost->setDisplayCode(points->showsLines() ? DisplayCode::Normal : DisplayCode::Mass);
        for (int i = 0; i < lines.size(); ++i)
            ghost->attachSubNode(Owner<GNode>(lines.release(i)));
        graphics->attachSubNode(Owner<GNode>(ghost.release()));
    }
    return graphics;
}
