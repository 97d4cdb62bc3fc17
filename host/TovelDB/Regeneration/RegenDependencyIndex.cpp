#include "TovelDB/Regeneration/RegenDependencyIndex.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElementSteps.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <string>

// ---- Who names the atoms of one aspect ---------------------------------------------------------------------------

// The last piece that begins before the naming or with it; else the first one.
std::vector<RegenDependencyIndex::Namings::Piece>::iterator RegenDependencyIndex::Namings::findPiece(const Naming& naming) {
    const auto later = std::upper_bound(m_pieces.begin(), m_pieces.end(), naming,
                                        [](const Naming& value, const Piece& piece) { return value < piece.front(); });
    return later == m_pieces.begin() ? later : later - 1;
}

void RegenDependencyIndex::Namings::insert(const Naming& naming) {
    if (m_pieces.empty() || (m_pieces.back().size() >= s_maxSize && m_pieces.back().back() < naming)) {
        m_pieces.emplace_back(1, naming);  // new elements come in order
        return;
    }
    const auto piece = findPiece(naming);
    const auto place = std::lower_bound(piece->begin(), piece->end(), naming);
    if (place != piece->end() && *place == naming)
        return;
    piece->insert(place, naming);
    if (piece->size() > s_maxSize) {
        Piece second(piece->begin() + s_maxSize / 2, piece->end());
        piece->resize(s_maxSize / 2);
        m_pieces.insert(piece + 1, std::move(second));
    }
}

void RegenDependencyIndex::Namings::erase(const Naming& naming) {
    if (m_pieces.empty())
        return;
    const auto piece = findPiece(naming);
    const auto place = std::lower_bound(piece->begin(), piece->end(), naming);
    if (place == piece->end() || *place != naming)
        return;
    piece->erase(place);
    if (piece->empty())
        m_pieces.erase(piece);
}

void RegenDependencyIndex::Namings::collect(std::vector<Atom>* dependants) const {
    for (const Piece& piece : m_pieces)
        for (const Naming& naming : piece)
            dependants->push_back(naming.getDependant());
}

void RegenDependencyIndex::Namings::collect(int index, std::vector<Atom>* dependants) const {
    constexpr int lowest = std::numeric_limits<int>::min();
    const Naming first{index, lowest, lowest, lowest};
    auto piece = const_cast<Namings*>(this)->findPiece(first);
    for (; piece != m_pieces.end() && piece->front().index <= index; ++piece)
        for (auto it = std::lower_bound(piece->begin(), piece->end(), first); it != piece->end() && it->index == index; ++it)
            dependants->push_back(it->getDependant());
}

// ---- Filling -----------------------------------------------------------------------------------------------------

void RegenDependencyIndex::link(const Atom& parent, const Atom& dependant) {
    if (parent.isWildcard()) {
        m_wildcards[parent.getType()][parent].insert(dependant);
        return;
    }
    m_dependants[{parent.getType(), parent.getElementId().getInt()}].insert(
        {parent.getOtherData(), dependant.getType(), dependant.getElementId().getInt(), dependant.getOtherData()});
}

void RegenDependencyIndex::unlink(const Atom& parent, const Atom& dependant) {
    if (parent.isWildcard()) {
        std::map<Atom, std::set<Atom>>& named = m_wildcards[parent.getType()];
        std::set<Atom>& dependants = named[parent];
        dependants.erase(dependant);
        if (dependants.empty())
            named.erase(parent);
        return;
    }
    const auto found = m_dependants.find({parent.getType(), parent.getElementId().getInt()});
    if (found == m_dependants.end())
        return;
    found->second.erase(
        {parent.getOtherData(), dependant.getType(), dependant.getElementId().getInt(), dependant.getOtherData()});
    if (found->second.isEmpty())
        m_dependants.erase(found);
}

// Mostly few of an element's parents are others than before.
void RegenDependencyIndex::update(ElementId element, std::vector<Step> steps) {
    std::erase_if(steps, [](const Step& step) { return step.parents.empty(); });
    std::vector<Step>* stored = nullptr;
    if (const auto found = m_steps.find(element.getInt()); found != m_steps.end())
        stored = &found->second;
    if (stored ? *stored == steps : steps.empty())
        return;
    m_changedTexts.add(element);
    if (!stored) {
        store(element, std::move(steps));
        return;
    }
    using Links = std::vector<std::pair<Atom, Atom>>;
    const auto collect = [](const std::vector<Step>& from) {
        Links links;
        for (const Step& step : from)
            for (const Atom& parent : step.parents)
                links.emplace_back(parent, step.atom);
        std::sort(links.begin(), links.end());
        links.erase(std::unique(links.begin(), links.end()), links.end());
        return links;
    };
    const Links before = collect(*stored), now = collect(steps);
    Links gone, come;
    std::set_difference(before.begin(), before.end(), now.begin(), now.end(), std::back_inserter(gone));
    std::set_difference(now.begin(), now.end(), before.begin(), before.end(), std::back_inserter(come));
    for (const auto& [parent, dependant] : gone)
        unlink(parent, dependant);
    for (const auto& [parent, dependant] : come)
        link(parent, dependant);
    if (steps.empty())
        m_steps.erase(element.getInt());
    else
        *stored = std::move(steps);
}

void RegenDependencyIndex::store(ElementId element, std::vector<Step> steps) {
    for (const Step& step : steps)
        for (const Atom& parent : step.parents)
            link(parent, step.atom);
    m_steps[element.getInt()] = std::move(steps);
}

void RegenDependencyIndex::remove(ElementId element) {
    m_changedTexts.add(element);
    auto stored = m_steps.find(element.getInt());
    if (stored == m_steps.end())
        return;
    for (const Step& step : stored->second) {
        for (const Atom& parent : step.parents)
            unlink(parent, step.atom);
    }
    m_steps.erase(stored);
}

std::vector<ElementId> RegenDependencyIndex::takeChanged() {
    const std::vector<int> changed = m_changed.take();
    return {changed.begin(), changed.end()};
}

// One that cannot be asked outside of a regeneration is left to the next one.
void RegenDependencyIndex::catchUp() {
    for (ElementId id : takeChanged()) {
        Element* element = m_doc->getElement(id);
        if (!element) {
            remove(id);
            continue;
        }
        try {
            ElementSteps(*element).storeIn(*this);
        } catch (const std::exception&) {
            markChanged(id);
        }
    }
}

void RegenDependencyIndex::rebuild() {
    for (ElementId id : m_doc->getAllElementIds())
        ElementSteps(*m_doc->getElement(id)).storeIn(*this);
    m_changed.clear();
}

void RegenDependencyIndex::collectDependants(const Atom& atom, std::vector<Atom>* dependants) const {
    if (atom.getOtherData() != -1) {
        collectNaming(atom, dependants);
    } else if (const auto found = m_dependants.find({atom.getType(), atom.getElementId().getInt()});
               found != m_dependants.end()) {
        found->second.collect(dependants);
    }
}

void RegenDependencyIndex::collectClasses(const Atom& atom, std::vector<Atom>* named) const {
    const auto wildcards = m_wildcards.find(atom.getType());
    if (wildcards == m_wildcards.end())
        return;
    for (const auto& [wildcard, dependants] : wildcards->second)
        if (wildcard.isMatchedBy(atom, m_doc))
            named->push_back(wildcard);
}

void RegenDependencyIndex::collectNaming(const Atom& parent, std::vector<Atom>* dependants) const {
    if (parent.isWildcard()) {
        const auto wildcards = m_wildcards.find(parent.getType());
        if (wildcards == m_wildcards.end())
            return;
        if (const auto found = wildcards->second.find(parent); found != wildcards->second.end())
            dependants->insert(dependants->end(), found->second.begin(), found->second.end());
        return;
    }
    const auto found = m_dependants.find({parent.getType(), parent.getElementId().getInt()});
    if (found != m_dependants.end())
        found->second.collect(parent.getOtherData(), dependants);
}

// ---- Text: "type,index:parent;parent|..." with a parent as "type,element,index", a wildcard's element as class name ---

AString RegenDependencyIndex::getText(ElementId element) const {
    AString text;
    auto stored = m_steps.find(element.getInt());
    if (stored == m_steps.end())
        return text;
    for (const Step& step : stored->second) {
        text += AString::format("%s%d,%d:", text.isEmpty() ? "" : "|", step.atom.getType(), step.atom.getOtherData());
        for (const Atom& parent : step.parents) {
            const char* separator = &parent == &step.parents.front() ? "" : ";";
            text += parent.isWildcard()
                        ? AString::format("%s%d,%s,%d", separator, parent.getType(), parent.getWildcardClass()->getName(),
                                          parent.getOtherData())
                        : AString::format("%s%d,%d,%d", separator, parent.getType(), parent.getElementId().getInt(),
                                          parent.getOtherData());
        }
    }
    return text;
}

namespace {

class TextReader {
public:
    TextReader(const AString& text, ElementId element) : m_next(text.c_str()), m_element(element) {}

    bool atEnd() const { return *m_next == '\0'; }
    bool skip(char expected) {
        if (*m_next != expected)
            return false;
        ++m_next;
        return true;
    }
    void need(char expected) {
        if (!skip(expected))
            fail();
    }
    int readInt() {
        char* end = nullptr;
        const long value = std::strtol(m_next, &end, 10);
        if (end == m_next || value != static_cast<int>(value))
            fail();
        m_next = end;
        return static_cast<int>(value);
    }
    Atom readParent() {
        const int type = readInt();
        need(',');
        if (*m_next == '-' || (*m_next >= '0' && *m_next <= '9')) {
            const ElementId element(readInt());
            need(',');
            return Atom(type, element, readInt());
        }
        std::string name;
        while (*m_next && *m_next != ',')
            name += *m_next++;
        const ARuntimeClass* elementClass = ARuntimeClass::findClassByPersistentName(name.c_str());
        if (!elementClass)
            fail();
        need(',');
        return Atom(type, elementClass, readInt());
    }

private:
    [[noreturn]] void fail() const {
        throw CorruptDataException(AString::format("dependencies[%d]", m_element.getInt()), "The text ends early");
    }
    const char* m_next;
    ElementId m_element;
};

}  // namespace

void RegenDependencyIndex::restore(ElementId element, const AString& text) {
    TextReader reader(text, element);
    std::vector<Step> steps;
    while (!reader.atEnd()) {
        Step& step = steps.emplace_back();
        const int type = reader.readInt();
        reader.need(',');
        step.atom = Atom(type, element, reader.readInt());
        reader.need(':');
        do
            step.parents.push_back(reader.readParent());
        while (reader.skip(';'));
        if (!reader.skip('|') && !reader.atEnd())
            reader.need('|');
    }
    if (!steps.empty())
        store(element, std::move(steps));
}
