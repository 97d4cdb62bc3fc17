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
#include "TovelDB/Views/StyleSettings.h"

A_CLASS_DEF(ControlIcon, AObject, A_CREATE)
A_FIELDS(ControlIcon, 1, A_F(m_origin), A_F(m_base), A_F(m_viewType), A_F(m_gControlType), A_F(m_commandId),
         A_F(m_bIs2D))

ControlIcon::~ControlIcon() = default;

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
    if (isSeenFromAbove && !box.isEmpty())
        point.z = box.getMax().z;
    const ElementId style =
        doc->getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSFlipControl, GStyleType::Projection);
    const int command = isSelectable ? m_commandId : 0;
    Owner<GNode> control;
    if (m_gControlType == 0)
        control.reset(new GFlipControl(point, m_base, style, command));
    else if (m_gControlType == 1)
        control.reset(new GBiFlipControl(point, m_base, style, command));
    if (!control) {
        A_WARN("Unknown ControlIconType");
        return nullptr;
    }
    if (isSelectable) {
        control->setDisplayCode(kShownAtSelection);
        if (tag >= 0)
            control->setTag(tag);
    }
    Owner<GFilter> filter(new GFilter);
    if (!m_bIs2D && isSeenFromAbove)
        filter->addCondition(Owner<GCondition>(new GConditionDir(FilterConditionType::Parallel, {0, 0, 1})));
    else if (!m_bIs2D)
        filter->addCondition(FilterConditionType::ViewType, FilterComparison::Equal, m_viewType);
    filter->attachSubNode(std::move(control));
    return filter;
}
