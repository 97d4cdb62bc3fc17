// Handles sections that run exactly along the face between two solids, such as walls placed end to end. If a solid
// behind the section continues in front of it, it is cut a little further back, so that it still appears as cut.
#pragma once

class DBView;
class Element;

class SectionSeams {
public:
    // Active while an element is being drawn.
    class Scope {
    public:
        Scope(const DBView& view, const Element& element);
        ~Scope();
        Scope(const Scope&) = delete;

    private:
        const double m_outer;
    };
    static double getSetback();  // of the element being drawn; usually 0

    // Caches the elements that end at the section while a picture is being drawn.
    class Keeper {
    public:
        Keeper();
        ~Keeper();
        Keeper(const Keeper&) = delete;
    };
};
