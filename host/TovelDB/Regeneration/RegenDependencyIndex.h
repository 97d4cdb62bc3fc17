// Records which steps depend on atoms of other elements. Regenerations follow changes along this index, so their cost
// doesn't depend on the size of the document.
//
// The index is saved with the document, so that opening it doesn't query any steps. Changed elements are queried again
// by the next regeneration.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/ChangedElements.h"

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <unordered_map>
#include <utility>
#include <vector>

class ADocument;

class RegenDependencyIndex {
public:
    struct Step {
        Atom atom;
        std::vector<Atom> parents;  // only on other elements, in ascending order
        bool operator==(const Step&) const = default;
    };
    using Links = std::vector<std::pair<Atom, Atom>>;  // parents and steps

    explicit RegenDependencyIndex(ADocument* doc);
    ~RegenDependencyIndex();

    // ---- Filling ------------------------------------------------------------------------------------------------
    void update(ElementId element, std::vector<Step> steps);
    void remove(ElementId element);
    // Queries the elements that have changed since the last regeneration, to avoid doing this when the file is opened.
    void catchUp();
    void markChanged(ElementId element) {
        if (element != m_kept)
            m_changed.add(element);
    }
    // Brackets a change: endChange returns the elements whose dependencies may have changed, in ascending order. Only
    // these must be queried again when the change is undone.
    void beginChange() { m_changedSteps = m_changed.get(); }
    std::vector<int> endChange();
    // Set while an element with unchanged dependencies is being restored; otherwise invalid.
    void setKept(ElementId element) { m_kept = element; }
    // When the dependencies of an element change, those of its followers may, too: they have been added to the changed
    // elements since the last call.
    bool hasPendingFollowers() { return std::exchange(m_hasPendingFollowers, false); }
    // Marks all elements with steps that depend on the element. They may depend on others indirectly, for instance
    // through a type on its family.
    void markFollowersChanged(ElementId element);
    // Returns the elements to query, in ascending order, and clears the list.
    std::vector<ElementId> takeChanged();
    std::vector<int> getChanged() const { return m_changed.get(); }
    // Queries the whole document, after an upgrade or if the file has no index.
    void rebuild();

    // ---- Following ----------------------------------------------------------------------------------------------
    // All dependencies on one element, or null if there are none. Look this up once for all atoms of the element; it
    // stays valid while the version is the same.
    class Namings;
    const Namings* findNamings(ElementId element) const;
    unsigned getVersion() const { return m_version; }
    // Steps that list the atom as parent, except those for which `isLeftOut`, if any, returns true. Index -1 matches
    // any index.
    using Condition = std::function<bool(const Atom&)>;
    static void collectDependants(const Namings* ofElement, const Atom& atom, const Condition& isLeftOut,
                                  std::vector<Atom>* dependants);
    // Class parents (wildcards) that include the atom, and the steps that depend on such a parent. These are separate,
    // because many atoms may share the same steps.
    void collectClasses(const Atom& atom, std::vector<Atom>* named) const;
    void collectNaming(const Atom& named, std::vector<Atom>* dependants) const;

    // ---- Storing ------------------------------------------------------------------------------------------------
    // One text per element; empty if it doesn't depend on others.
    AString getText(ElementId element) const;
    void restore(ElementId element, const AString& text);  // throws CorruptDataException
    // Elements whose text has changed since the last call.
    std::vector<int> takeChangedTexts() { return m_changedTexts.take(); }

private:
    void markFollowersChanged(ElementId element, const Links& changed, const Links& all);
    void store(ElementId element, std::vector<Step> steps);
    void link(const Atom& parent, const Atom& dependant);
    void unlink(const Atom& parent, const Atom& dependant);

    ADocument* m_doc;
    std::unordered_map<int, std::vector<Step>> m_steps;                   // by element
    std::unordered_map<int, std::unique_ptr<Namings>> m_dependants;       // by element; never empty
    unsigned m_version = 1;                                               // changes when an entry is added or removed
    std::unordered_map<int, std::map<Atom, std::set<Atom>>> m_wildcards;  // by type: the dependants of class parents
    ChangedElements m_changed;
    bool m_hasPendingFollowers = false;
    ChangedElements m_changedTexts;
    std::vector<int> m_changedSteps;  // elements whose steps have changed since beginChange, or that were pending then
    ElementId m_kept;
};
