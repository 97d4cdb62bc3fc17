// Which steps depend on which atoms of other elements, as the steps last told it. A regeneration follows a change along
// this index, so that it costs what it touches and not what the document holds.
//
// The index is stored with the document: opening asks no step. Elements that changed are asked again by the next
// regeneration.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/ChangedElements.h"

#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class ADocument;

class RegenDependencyIndex {
public:
    struct Step {
        Atom atom;
        std::vector<Atom> parents;  // on other elements only, ascending
        bool operator==(const Step&) const = default;
    };

    explicit RegenDependencyIndex(ADocument* doc) : m_doc(doc) {}

    // ---- Filling ------------------------------------------------------------------------------------------------
    void update(ElementId element, std::vector<Step> steps);
    void remove(ElementId element);
    void markChanged(ElementId element) { m_changed.add(element); }
    // Elements to be asked again, ascending; the list is empty afterwards.
    std::vector<ElementId> takeChanged();
    std::vector<int> getChanged() const { return m_changed.get(); }
    // Asks the whole document, after an upgrade or when the file has no index.
    void rebuild();

    // ---- Following ----------------------------------------------------------------------------------------------
    // Steps that name the atom as parent. An atom with index -1 reaches those that name any index.
    void collectDependants(const Atom& atom, std::vector<Atom>* dependants) const;
    // Parents that steps name by class and that the atom is one of, and the steps that name such a parent: these may be as
    // many as the atoms that it stands for.
    void collectClasses(const Atom& atom, std::vector<Atom>* named) const;
    void collectNaming(const Atom& parent, std::vector<Atom>* dependants) const;

    // ---- Storing ------------------------------------------------------------------------------------------------
    // One text for each element that depends on others; an empty one for the rest.
    AString getText(ElementId element) const;
    void restore(ElementId element, const AString& text);  // throws CorruptDataException
    // Elements whose text changed since the last call.
    std::set<ElementId> takeChangedTexts() { return std::exchange(m_changedTexts, {}); }

private:
    struct Aspect {  // all atoms of one type of one element
        int type;
        int element;
        bool operator==(const Aspect&) const = default;
    };
    struct AspectHash {
        size_t operator()(const Aspect& aspect) const {
            return static_cast<unsigned>(aspect.element) * 0x9E3779B97F4A7C15ull ^ static_cast<unsigned>(aspect.type);
        }
    };

    void link(const Atom& parent, const Atom& dependant);
    void unlink(const Atom& parent, const Atom& dependant);

    ADocument* m_doc;
    std::unordered_map<int, std::vector<Step>> m_steps;  // by element
    std::unordered_map<Atom, std::set<Atom>> m_dependants;
    std::unordered_map<Aspect, std::set<int>, AspectHash> m_indices;  // named as parents of any step
    std::unordered_map<int, std::set<Atom>> m_wildcards;  // by type
    ChangedElements m_changed;
    std::set<ElementId> m_changedTexts;
};
