// The deterministic steps of an element with their parents, queried once.
//
// A large regeneration holds the steps of all its elements and searches them repeatedly, so they are stored compactly.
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
        Owner<RegenStep> step;       // null after a regeneration has taken it
        bool followsFinish = false;  // depends on the element's finish, which therefore doesn't wait for it

    private:
        friend class ElementSteps;
        int firstParent = 0, endOfParents = 0;
    };

    explicit ElementSteps(Element& element);
    ElementSteps(ElementSteps&&);
    ElementSteps& operator=(ElementSteps&&);
    ~ElementSteps();

    const std::vector<Own>& getSteps() const { return m_steps; }
    // Without order-only parents, in ascending order.
    std::span<const Atom> getParents(const Own& own) const {
        return {m_parents.data() + own.firstParent, m_parents.data() + own.endOfParents};
    }
    Own* find(const Atom& atom);
    // Steps of the element that depend on its atom. Index -1 matches any index.
    void collectFollowers(const Atom& atom, std::vector<Atom>* followers) const;
    void storeIn(RegenDependencyIndex& index) const;

    // The number of steps queried for their parents so far, in all documents.
    static long& refreshCount();

private:
    void markFollowersOfFinish();
    template <class Visit>
    void visitFollowers(const Atom& atom, Visit&& visit) const;

    ElementId m_elementId;
    std::vector<Own> m_steps;
    std::vector<Atom> m_parents;  // of all steps
    struct Place {                // position of an atom of the element
        int type, index, step;
        auto operator<=>(const Place&) const = default;
    };
    std::vector<Place> m_places;     // of the steps, in ascending order
    std::vector<Place> m_followers;  // parent within the element and the step that depends on it; ascending
};
