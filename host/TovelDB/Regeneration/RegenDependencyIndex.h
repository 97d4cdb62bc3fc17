// Which steps depend on which atoms of other elements, as the steps last said. A regeneration follows a change along
// this index, so that it costs what it touches and not what the document holds.
//
// The index is stored with the document: opening asks no step. Elements that changed are asked again by the next
// regeneration.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/ChangedElements.h"

#include <map>
#include <memory>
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

    explicit RegenDependencyIndex(ADocument* doc);
    ~RegenDependencyIndex();

    // ---- Filling ------------------------------------------------------------------------------------------------
    void update(ElementId element, std::vector<Step> steps);
    void remove(ElementId element);
    // Asks the elements that changed since the last regeneration, so that whoever opens the file need not.
    void catchUp();
    void markChanged(ElementId element) {
        if (element != m_kept)
            m_changed.add(element);
    }
    // Undo put it back: what it names may be back as well, and then those that follow it may name others again.
    void markRestored(ElementId element) {
        markChanged(element);
        if (element != m_kept)
            m_restored.insert(element.getInt());
    }
    // Of a change: which elements may depend on others than before it, ascending. The rest need not be asked again when
    // undo puts them back.
    void beginChange() { m_changedSteps = m_changed.get(); }
    std::vector<int> endChange();
    // Such an element is put back now. An invalid id: none is.
    void setKept(ElementId element) { m_kept = element; }
    // Whether such followers have come to those that changed.
    bool hasMoreToAsk() { return std::exchange(m_hasMoreToAsk, false); }
    // Those whose steps name the element. What they follow may lie behind it, such as the family of a type.
    void markFollowersChanged(ElementId element);
    // Elements to be asked again, ascending; the list is empty afterwards.
    std::vector<ElementId> takeChanged();
    std::vector<int> getChanged() const { return m_changed.get(); }
    // Asks the whole document, after an upgrade or when the file has no index.
    void rebuild();

    // ---- Following ----------------------------------------------------------------------------------------------
    // What others name of one element, null when that is nothing. It is found once for all atoms of the element, and
    // stays as long as the version is the same.
    class Namings;
    const Namings* findNamings(ElementId element) const;
    unsigned getVersion() const { return m_version; }
    // Steps that name the atom as parent. An atom with index -1 reaches those that name any index.
    static void collectDependants(const Namings* ofElement, const Atom& atom, std::vector<Atom>* dependants);
    // Parents that steps name by class and that the atom is one of, and the steps that name such a parent: these may be
    // as many as the atoms that it stands for.
    void collectClasses(const Atom& atom, std::vector<Atom>* named) const;
    void collectNaming(const Atom& named, std::vector<Atom>* dependants) const;

    // ---- Storing ------------------------------------------------------------------------------------------------
    // One text for each element that depends on others; an empty one for the rest.
    AString getText(ElementId element) const;
    void restore(ElementId element, const AString& text);  // throws CorruptDataException
    // Elements whose text changed since the last call.
    std::vector<int> takeChangedTexts() { return m_changedTexts.take(); }

private:
    void store(ElementId element, std::vector<Step> steps);
    void link(const Atom& parent, const Atom& dependant);
    void unlink(const Atom& parent, const Atom& dependant);

    ADocument* m_doc;
    std::unordered_map<int, std::vector<Step>> m_steps;              // by element
    std::unordered_map<int, std::unique_ptr<Namings>> m_dependants;  // by element; none is empty
    unsigned m_version = 1;                                          // changes whenever one comes or goes
    std::unordered_map<int, std::map<Atom, std::set<Atom>>>
        m_wildcards;  // by type, the dependants of parents that name a class
    ChangedElements m_changed;
    std::unordered_set<int> m_restored;  // since they were asked last
    bool m_hasMoreToAsk = false;
    ChangedElements m_changedTexts;
    std::vector<int> m_changedSteps;  // of elements, since the change began, or not asked by then
    ElementId m_kept;
};
