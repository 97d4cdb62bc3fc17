// A flip arrow of a family, as stored in its types. It is shown at selected instances and runs a command when clicked.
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
    // Places the arrow along one of the directions of the view plane.
    ControlIcon(const DBView* view, ControlIconType::Enum type, const XYZ& origin);
    ~ControlIcon() override;

    const XYZ& getOrigin() const { return m_origin; }
    const XYZ& getBaseDir() const { return m_base; }  // direction of the arrow
    int getCommandId() const { return m_commandId; }
    bool isControlIconType(ControlIconType::Enum type) const;  // the two kinds of single arrow are treated alike
    void transform(const Trf& trf);
    // Creates the arrow for its views. In plan it is on top of the box. Null for an unknown kind.
    Owner<GNode> newGControl(const ADocument* doc, bool isSelectable, int tag, const Outline& box) const;

private:
    XYZ m_origin;
    XYZ m_base;
    int m_viewType = 0;
    int m_gControlType = 0;  // 0: single arrow, 1: two-way arrow
    int m_commandId = -1;    // a CoreId
    bool m_bIs2D = false;
};
