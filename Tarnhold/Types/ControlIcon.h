// A flip arrow of a family, as its types keep it: it shows at placed instances and runs a command when clicked.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/AObject.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class ADocument;
class DBView;
class GNode;
class Outline;
class Trf;

class ControlIcon : public AObject {
    A_CLASS(ControlIcon)
public:
    ControlIcon() = default;
    ControlIcon(const XYZ& origin, const XYZ& base, int viewType, int gControlType, int commandId, bool is2D)
        : m_origin(origin),
          m_base(base),
          m_viewType(viewType),
          m_gControlType(gControlType),
          m_commandId(commandId),
          m_bIs2D(is2D) {}
    // As it is drawn in a view: its arrow points along one of the directions of the view's plane.
    ControlIcon(const DBView* view, ControlIconType::Enum type, const XYZ& origin);
    ~ControlIcon() override;

    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getBaseDir() const { return m_base; }  // of the arrow
    int getCommandId() const { return m_commandId; }
    bool isControlIconType(ControlIconType::Enum type) const;  // the two single arrows are alike
    void transform(const Trf& trf);
    // The arrow, for the views that it belongs to. Seen from above it lies on top of the box. Null for an unknown kind.
    Owner<GNode> newGControl(const ADocument* doc, bool isSelectable, int tag, const Outline& box) const;

private:
    XYZ m_origin;
    XYZ m_base;
    int m_viewType = 0;
    int m_gControlType = 0;  // 0 a single arrow, 1 a two-way arrow
    int m_commandId = -1;    // a CoreId
    bool m_bIs2D = false;
};
