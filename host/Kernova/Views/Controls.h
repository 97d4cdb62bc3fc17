// Grips and arrows that appear beside selected elements. They are transient elements: they are never drawn here, but
// their content can be queried.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GBitmap.h"
#include "TovelDB/Document/Element.h"

class ControlledDocAccess;

// Adds a temporary control to the document and its id to the list.
void finishCreatingControl(Element* control, const ControlledDocAccess& doc, Arr<ElementId>* created, ElementId viewId);
// The icon of a control, at its position.
GBitmap* generateControlGRep(int bitmapType, const XYZ& origin, int command, bool = false, double = 0, double = 0);

// A grip on an element.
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

// Temporary dimensions during placement. Not supported, so the cache is empty.
class TempDimDataCache {};
