// A line from an annotation to what it is about, straight or with an elbow. Its end follows the element that it points
// to.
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
    // The parts that can be picked: tags in the leader's graphics.
    struct Part {
        enum Enum : int { Head = 0, Elbow = 1, End = 2 };
    };

    explicit Leader(const XYZ& head = XYZ()) : m_head(head), m_elbow(head), m_end(head) {}
    ~Leader() override;

    const XYZ& getHead() const { return m_head; }  // at the annotation
    const XYZ& getEnd() const { return m_end; }    // at what it points to
    void setEnd(const XYZ& end) { m_end = end; }
    bool getHasElbow_() const { return m_hasElbow; }
    const XYZ& getElbow() const { return m_elbow; }
    void setElbow(const XYZ& elbow);
    // The end keeps its place on the element from now on; without one it is free.
    void pointTo(const Element* element);
    bool isAttached() const { return m_targetId.isValid(); }

    void transform(const Trf& trf, bool = false);
    void move(const XYZ& vector);
    Err movePick(const XYZ& vector, int part);  // Err_InvalidInput, and nothing moves, when there is no such part

    // Takes the end to where its element is now, and the head to the side of its owner from which it leads there.
    Err regen(const DBView* view, const Element* element, const Element* owner);
    // Brings the elbow back to the height of the head; true when it had left it.
    bool adjustLeader(const DBView* view);
    // With the arrowhead that the type of the owner names.
    void addToCommonGRep(GGroup* group, const DBView* view, const Element* owner, bool) const;
    // The same; it begins at the edge of the annotation.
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

// Of two places where a leader can leave a text, the one nearer to the point.
XYZ getLeaderAttachPnt(const XYZ& point, const XYZ& first, const XYZ& second);
