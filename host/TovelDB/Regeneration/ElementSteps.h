// The deterministic steps of one element, asked once together with what they depend on.
//
// A large regeneration holds those of all its elements at once and looks into them again and again. So they take little
// memory and lie close together.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

#include <span>
#include <vector>

class Element;
class RegenDependencyIndex;
class RegenStep;

class ElementSteps {
public:
    struct Own {
        Atom atom;
        Owner<RegenStep> step;       // null once a regeneration has taken it
        bool followsFinish = false;  // depends on the finish of its own element, so the finish does not wait for it

    private:
        friend class ElementSteps;
        int firstParent = 0, endOfParents = 0;
    };

    explicit ElementSteps(Element& element);
    ElementSteps(ElementSteps&&);
    ElementSteps& operator=(ElementSteps&&);
    ~ElementSteps();

    const std::vector<Own>& getSteps() const { return m_steps; }
    // Real ones, not those that only order, ascending.
    std::span<const Atom> getParents(const Own& own) const {
        return {m_parents.data() + own.firstParent, m_parents.data() + own.endOfParents};
    }
    Own* find(const Atom& atom);
    // Steps of the element that name its atom as parent; index -1 reaches those that name any index.
    void collectFollowers(const Atom& atom, std::vector<Atom>* followers) const;
    void storeIn(RegenDependencyIndex& index) const;

    // How many steps have been asked for their parents so far, in all documents.
    static long& askCount();

private:
    void markFollowersOfFinish();
    template <class Visit>
    void visitFollowers(const Atom& atom, Visit&& visit) const;

    ElementId m_elementId;
    std::vector<Own> m_steps;
    std::vector<Atom> m_parents;  // of all steps
    struct Place {                // of an atom of the element
        int type, index, step;
        auto operator<=>(const Place&) const = default;
    };
    std::vector<Place> m_places;     // of the steps, ascending
    std::vector<Place> m_followers;  // parent within the element, step that names it; ascending
};
