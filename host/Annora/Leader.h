// A line from an annotation to what it is about, straight or with an elbow.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/XYZ.h"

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

private:
    XYZ m_head;
    XYZ m_elbow;
    XYZ m_end;
    bool m_hasElbow = false;
};
