// A line from an annotation to its element, either straight or with an elbow. Its end follows the element.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class DBView;
class Element;
class GGroup;
class Outline;
class Trf;

class Leader : public AObject {
    A_CLASS(Leader)
public:
    // The parts that can be picked, used as tags in the leader's graphics.
    struct Part {
        enum Enum : int { Head = 0, Elbow = 1, End = 2 };
    };

    explicit Leader(const XYZ& head = XYZ()) : m_head(head), m_elbow(head), m_end(head) {}
    ~Leader() override;

    const XYZ& getHead() const { return m_head; }  // at the annotation
    const XYZ& getEnd() const { return m_end; }    // at the element
    void setEnd(const XYZ& end) { m_end = end; }
    bool getHasElbow_() const { return m_hasElbow; }
    const XYZ& getElbow() const { return m_elbow; }
    void setElbow(const XYZ& elbow);
    // Attaches the end to a point on the element. Null makes it free.
    void pointTo(const Element* element);
    bool isAttached() const { return m_targetId.isValid(); }

    void transform(const Trf& trf, bool = false);
    void move(const XYZ& vector);
    Err movePick(const XYZ& vector, int part);  // Err_InvalidInput, without changes, if the part doesn't exist

    // Moves the end with its element, and the head to the side of the annotation that faces the end.
    Err regen(const DBView* view, const Element* element, const Element* owner);
    // Moves the elbow back to the height of the head; true if it wasn't there.
    bool adjustLeader(const DBView* view);
    // Uses the arrowhead specified by the type of the owner.
    void addToCommonGRep(GGroup* group, const DBView* view, const Element* owner, bool) const;
    // The same, but starts at the edge of the annotation.
    void addToCommonGRepOutside(GGroup* group, const DBView* view, const Element* owner,
                                const Outline& annotation) const;

private:
    void addLinesFrom(const XYZ& start, const DBView* view, const Element* owner, GGroup* group) const;

    XYZ m_head;
    XYZ m_elbow;
    XYZ m_end;
    bool m_hasElbow = false;
    ElementId m_targetId;
    XYZ m_endOnTarget;  // in the coordinates of the target's type
};

// Of the two possible start points at a text, returns the one closer to `point`.
XYZ getLeaderAttachPnt(const XYZ& point, const XYZ& first, const XYZ& second);
