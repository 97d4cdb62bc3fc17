// Descends from an instance into the graphics of its type. In damaged documents, types can contain themselves: if a
// type is already being visited, this is reported and nothing is returned.
#pragma once

class GInstance;
class GRep;

class GInstanceWalk {
public:
    explicit GInstanceWalk(const GInstance& instance);
    ~GInstanceWalk();
    GInstanceWalk(const GInstanceWalk&) = delete;
    const GRep* getGRep() const { return m_grep; }  // null if there is none or the type is already being visited

private:
    const GRep* m_grep = nullptr;
    const GInstanceWalk* m_outer;
    static const GInstanceWalk*& innermost();
};
