// The deterministic steps of one element, asked once together with what they depend on.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

#include <utility>
#include <vector>

class Element;
class RegenDependencyIndex;
class RegenStep;

class ElementSteps {
public:
    struct Own {
        Atom atom;
        Owner<RegenStep> step;      // null once a regeneration has taken it
        std::vector<Atom> parents;  // real ones, not those that only order
        bool followsFinish = false;  // depends on the finish of its own element, so the finish does not wait for it
    };

    explicit ElementSteps(Element& element);
    ElementSteps(ElementSteps&&);
    ElementSteps& operator=(ElementSteps&&);
    ~ElementSteps();

    Own* find(const Atom& atom);
    // Steps of the element that name its atom as parent; index -1 reaches those that name any index.
    void collectFollowers(const Atom& atom, std::vector<Own*>* followers);
    void storeIn(RegenDependencyIndex& index) const;

    // How many steps have been asked for their parents so far, in all documents.
    static long& askCount();

private:
    void markFollowersOfFinish();

    ElementId m_elementId;
    std::vector<Own> m_steps;
    using Places = std::vector<std::pair<Atom, int>>;  // ascending by atom
    Places m_places;     // of the steps
    Places m_followers;  // parent within the element, step that names it
};
