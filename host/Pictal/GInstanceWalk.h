// A step down from an instance into the graphics of its type. Types may, in damaged documents, contain themselves: on
// the way down each type is entered once, and a repeat is reported and returns nothing.
#pragma once

class GInstance;
class GRep;

class GInstanceWalk {
public:
    explicit GInstanceWalk(const GInstance& instance);
    ~GInstanceWalk();
    GInstanceWalk(const GInstanceWalk&) = delete;
    const GRep* getGRep() const { return m_grep; }  // null when there is none, or on a repeat

private:
    const GRep* m_grep = nullptr;
    const GInstanceWalk* m_outer;
    static const GInstanceWalk*& innermost();
};
