// Grips and arrows that appear beside selected elements. They are transient elements; nothing is drawn here, but what
// they would show can be read.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GBitmap.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;

// Adds the control for as long as it is shown, and its id to the list.
void finishCreatingControl(Element* control, const ControlledDocAccess& doc, Arr<ElementId>* created, ElementId viewId);
// The icon of a control at its place.
GBitmap* generateControlGRep(int bitmapType, const XYZ& origin, int command, bool = false, double = 0, double = 0);

// A grip at a place of an element.
class EndControl : public Element {
    A_CLASS(EndControl)
public:
    EndControl(const ControlledDocAccess& doc, ElementId controlled, int end, const XYZ& origin);
    int getEnd() const { return m_end; }
    const XYZ& getOrigin() const { return m_origin; }
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;

protected:
    EndControl() = default;

private:
    ElementId m_controlledId;
    int m_end = -1;
    XYZ m_origin;
};

class CurveElemEndControl : public EndControl {
    A_CLASS(CurveElemEndControl)
public:
    using EndControl::EndControl;

private:
    CurveElemEndControl() = default;
};
class WallEndControl : public EndControl {
    A_CLASS(WallEndControl)
public:
    using EndControl::EndControl;

private:
    WallEndControl() = default;
};
class MemberEndControl : public EndControl {
    A_CLASS(MemberEndControl)
public:
    using EndControl::EndControl;

private:
    MemberEndControl() = default;
};
class DimControl : public EndControl {
    A_CLASS(DimControl)
public:
    using EndControl::EndControl;

private:
    DimControl() = default;
};

// The dimensions that are shown while something is placed. There are none.
class TempDimDataCache {};
