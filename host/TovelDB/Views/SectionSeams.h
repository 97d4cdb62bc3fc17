// A section may run exactly along the face between two solids, such as walls that stand end to end. What goes on before
// it is cut there, though the solid itself begins behind it: its section lies a little further back.
#pragma once

class DBView;
class Element;

class SectionSeams {
public:
    // While an element is drawn.
    class Scope {
    public:
        Scope(const DBView& view, const Element& element);
        ~Scope();
        Scope(const Scope&) = delete;

    private:
        const double m_outer;
    };
    static double getSetback();  // of the element that is drawn; 0 for most

    // While one picture is drawn nothing changes: what ends at the section is looked for once.
    class Keeper {
    public:
        Keeper();
        ~Keeper();
        Keeper(const Keeper&) = delete;
    };
};
