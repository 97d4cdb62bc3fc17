// Turns a type of flip arrow and a view into a few stored values, and later builds the graphics
// for the arrow from them. The view constructor copies the control kind and command from a small
// table, so that drawing and type tests no longer need the view. The finished control is wrapped
// in a filter that limits the views in which it appears.
#define A_SOURCE "Elem\\ControlIcon"
#include "Types/ControlIcon.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GControl.h"
#include "Pictal/GFilter.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"

#include <iterator>

A_CLASS_DEF(ControlIcon, AObject, A_CREATE)
A_FIELDS(ControlIcon, 1, A_F(m_origin), A_F(m_base), A_F(m_viewType), A_F(m_gControlType), A_F(m_commandId),
         A_F(m_bIs2D))

namespace {

struct IconKind {
    int gControlType;
    int commandId;
    bool isAlongFirst;  // uses the first of the two directions in the view plane
};
// Indexed by ControlIconType.
constexpr IconKind kKinds[] = {{0, CoreId::FlipSingle, false},
                               {0, CoreId::FlipSingle, true},
                               {1, CoreId::FlipFacing, false},
                               {1, CoreId::FlipHand, true}};
// Null for a type outside the table, so callers must test the result. With four rows, 3 is the
// last valid type and 4 gives null.
const IconKind* getKind(int type) { return type >= 0 && type < int(std::size(kKinds)) ? &kKinds[type] : nullptr; }

}  // namespace

ControlIcon::ControlIcon(const DBView* view, ControlIconType::Enum type, const XYZ& origin) : m_origin(origin) {
    const IconKind* kind = getKind(type);
    // After a failed check only the origin is set. The other members keep their defaults, such as
    // -1 for the command.
    if (!A_ASSERT(kind && view))
        return;
    XYZ first, second;
    view->getViewDirections(&first, &second, nullptr);
    m_base = kind->isAlongFirst ? first : second;
    m_viewType = view->getViewType();
    m_gControlType = kind->gControlType;
    m_commandId = kind->commandId;
    const auto* family = view->getDocument()->getElementAs<FamilyBase>(view->getFamilyId());
    m_bIs2D = family && family->is2d();
}
ControlIcon::~ControlIcon() = default;

// The type itself isn't stored, so the commands are compared. Types 0 and 1 share FlipSingle,
// while 2 and 3 differ by FlipFacing and FlipHand.
bool ControlIcon::isControlIconType(ControlIconType::Enum type) const {
    const IconKind* kind = getKind(type);
    return kind && kind->commandId == m_commandId;
}

// The origin is mapped as a point and the direction as a vector, so a translation moves the arrow
// without turning it.
void ControlIcon::transform(const Trf& trf) {
    m_origin = trf.mapPoint(m_origin);
    m_base = trf.mapVector(m_base);
}

namespace {
constexpr int kShownAtSelection = 2;  // a display code
}

Owner<GNode> ControlIcon::newGControl(const ADocument* doc, bool isSelectable, int tag, const Outline& box) const {
    const bool isSeenFromAbove = m_viewType == ViewType::FloorPlan || m_viewType == ViewType::CeilingPlan;
    XYZ point = m_origin;
    // Only the height changes: an origin at z = 0 under a box that ends at z = 3 gives z = 3. An
    // empty box has no top, so the origin is used as it is.
    if (isSeenFromAbove && !box.isEmpty())
        point.z = box.getMax().z;
    const ElementId style =
        doc->getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSFlipControl, GStyleType::Projection);
    // A control that isn't selectable is still drawn, but with command 0 and without a display
    // code or tag.
    const int command = isSelectable ? m_commandId : 0;
    Owner<GNode> control;
    if (m_gControlType == 0)
        control.reset(new GFlipControl(point, m_base, style, command));
    else if (m_gControlType == 1)
        control.reset(new GBiFlipControl(point, m_base, style, command));
    if (!control)
        return A_WARNED(nullptr, "Unknown ControlIconType");
    if (isSelectable) {
        control->setDisplayCode(kShownAtSelection);
        if (tag >= 0)
            control->setTag(tag);
    }
    Owner<GFilter> filter(new GFilter);
    // A 2D family gets no condition. The condition for plans tests a direction and not the stored
    // view type, so the arrow isn't tied to the kind of plan it was placed in. Elsewhere the view
    // type must match exactly.
    if (!m_bIs2D && isSeenFromAbove)
        filter->addCondition(Owner<GCondition>(new GConditionDir(FilterConditionType::Parallel, {0, 0, 1})));
    else if (!m_bIs2D)
        filter->addCondition(FilterConditionType::ViewType, FilterComparison::Equal, m_viewType);
    filter->attachSubNode(std::move(control));
    return filter;
}
