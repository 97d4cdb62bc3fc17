// A line from an annotation to what it is about, straight or with an elbow.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class DBView;
class Element;
class GGroup;
class Pick;
class Trf;

class Leader : public AObject {
    A_CLASS(Leader)
public:
    explicit Leader(const XYZ& head = XYZ()) : m_head(head), m_elbow(head), m_end(head) {}
    ~Leader() override;

    const XYZ& getHead() const { return m_head; }  // at the annotation
    const XYZ& getEnd() const { return m_end; }    // at what it points to
    void setEnd(const XYZ& end) { m_end = end; }
    bool getHasElbow_() const { return m_hasElbow; }
    const XYZ& getElbow() const { return m_elbow; }
    void setElbow(const XYZ& elbow);
    void transform(const Trf& trf);
    void move(const XYZ& vector);

    // The end follows what the leader points to.
    Err regen(const DBView* view, const Element* element, const Element* owner);
    Err movePick(const XYZ& vector, const Pick& pick);  // one of its points
    // Puts the elbow right after the head has moved; true when something changed.
    bool adjustLeader(const DBView* view);
    void addToCommonGRep(GGroup* group, const DBView* view, const Element* owner, bool) const;

private:
    XYZ m_head;
    XYZ m_elbow;
    XYZ m_end;
    bool m_hasElbow = false;
};

// Of two places where a leader can leave a text, the one nearer to the point.
XYZ getLeaderAttachPnt(const XYZ& point, const XYZ& first, const XYZ& second);
