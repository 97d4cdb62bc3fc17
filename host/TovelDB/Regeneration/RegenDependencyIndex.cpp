#include "TovelDB/Regeneration/RegenDependencyIndex.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElementSteps.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/InternalSteps.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <string>
#include <unordered_set>

// ---- The steps that depend on an element's atoms -----------------------------------------------------------------

namespace {

struct Naming {  // a step that lists an atom of the element as parent
    int parentType, parentIndex, type, element, otherData;
    auto operator<=>(const Naming&) const = default;
    bool isOf(const Atom& atom) const {
        return parentType == atom.getType() && (atom.getOtherData() == -1 || parentIndex == atom.getOtherData());
    }
};

Naming makeNaming(const Atom& parent, const Atom& dependant) {
    return {parent.getType(), parent.getOtherData(), dependant.getType(), dependant.getElementId().getInt(),
            dependant.getOtherData()};
}

}  // namespace

// Sorted and stored in pieces: thousands of steps may depend on one type or level, and inserting into short pieces is
// fast.
class RegenDependencyIndex::Namings {
public:
    bool isEmpty() const { return m_pieces.empty(); }
    void insert(const Naming& naming);
    void erase(const Naming& naming);
    void collect(const Atom& parent, const Condition& isLeftOut,
                 std::vector<Atom>* dependants) const;  // index -1 matches any index
    template <class Visit>
    void visit(Visit&& visit) const {
        for (const Piece& piece : m_pieces)
            for (const Naming& naming : piece.all)
                visit(naming);
    }

private:
    static constexpr size_t kMaxSize = 128;
    struct Piece {
        Naming first;             // a copy, for finding the piece quickly
        std::vector<Naming> all;  // never empty
    };
    size_t findPiece(const Naming& naming) const;
    std::vector<Piece> m_pieces;
};

RegenDependencyIndex::RegenDependencyIndex(ADocument* doc) : m_doc(doc) {}
RegenDependencyIndex::~RegenDependencyIndex() = default;

// The last piece that starts at or before the naming, or else the first piece.
size_t RegenDependencyIndex::Namings::findPiece(const Naming& naming) const {
    const auto later = std::upper_bound(m_pieces.begin(), m_pieces.end(), naming,
                                        [](const Naming& value, const Piece& piece) { return value < piece.first; });
    return later == m_pieces.begin() ? 0 : later - m_pieces.begin() - 1;
}

void RegenDependencyIndex::Namings::insert(const Naming& naming) {
    if (m_pieces.empty() || (m_pieces.back().all.size() >= kMaxSize && m_pieces.back().all.back() < naming)) {
        m_pieces.push_back({naming, {naming}});  // new elements come in order
        return;
    }
    const size_t at = findPiece(naming);
    std::vector<Naming>& all = m_pieces[at].all;
    const auto place = std::lower_bound(all.begin(), all.end(), naming);
    if (place != all.end() && *place == naming)
        return;
    all.insert(place, naming);
    m_pieces[at].first = all.front();
    if (all.size() > kMaxSize) {
        std::vector<Naming> second(all.begin() + kMaxSize / 2, all.end());
        all.resize(kMaxSize / 2);
        const Naming first = second.front();
        m_pieces.insert(m_pieces.begin() + at + 1, {first, std::move(second)});
    }
}

void RegenDependencyIndex::Namings::erase(const Naming& naming) {
    if (m_pieces.empty())
        return;
    const size_t at = findPiece(naming);
    std::vector<Naming>& all = m_pieces[at].all;
    const auto place = std::lower_bound(all.begin(), all.end(), naming);
    if (place == all.end() || *place != naming)
        return;
    all.erase(place);
    if (all.empty())
        m_pieces.erase(m_pieces.begin() + at);
    else
        m_pieces[at].first = all.front();
}

void RegenDependencyIndex::Namings::collect(const Atom& parent, const Condition& isLeftOut,
                                            std::vector<Atom>* dependants) const {
    constexpr int lowest = std::numeric_limits<int>::min();
    const Naming first{parent.getType(), parent.getOtherData() == -1 ? lowest : parent.getOtherData(), lowest, lowest,
                       lowest};
    for (size_t at = findPiece(first); at < m_pieces.size(); ++at) {
        const std::vector<Naming>& all = m_pieces[at].all;
        auto it = std::lower_bound(all.begin(), all.end(), first);
        for (; it != all.end() && it->isOf(parent); ++it)
            if (Atom dependant(it->type, ElementId(it->element), it->otherData); !isLeftOut || !isLeftOut(dependant))
                dependants->push_back(std::move(dependant));
        if (it != all.end())
            return;
    }
}

// ---- Filling -----------------------------------------------------------------------------------------------------

void RegenDependencyIndex::link(const Atom& parent, const Atom& dependant) {
    if (parent.isWildcard()) {
        m_wildcards[parent.getType()][parent].insert(dependant);
        return;
    }
    std::unique_ptr<Namings>& namings = m_dependants[parent.getElementId().getInt()];
    if (!namings) {
        namings = std::make_unique<Namings>();
        ++m_version;
    }
    namings->insert(makeNaming(parent, dependant));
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
    const auto found = m_dependants.find(parent.getElementId().getInt());
    if (found == m_dependants.end())
        return;
    found->second->erase(makeNaming(parent, dependant));
    if (found->second->isEmpty()) {
        m_dependants.erase(found);
        ++m_version;
    }
}

static RegenDependencyIndex::Links collectLinks(const std::vector<RegenDependencyIndex::Step>& steps) {
    RegenDependencyIndex::Links links;
    for (const RegenDependencyIndex::Step& step : steps)
        for (const Atom& parent : step.parents)
            links.emplace_back(parent, step.atom);
    std::sort(links.begin(), links.end());
    links.erase(std::unique(links.begin(), links.end()), links.end());
    return links;
}

// Whether the step cuts its element, or cuts it later.
static bool isCut(const Element& element, const Atom& step) {
    return step.getType() == AtomType::HostInfills ||
           (step.getType() == AtomType::GeomStep && findGeomStepList(element, step) >= GStepType::Cut);
}

// The element's followers may depend on others through it. Inserts are the exception: another cut in their host doesn't
// concern them.
void RegenDependencyIndex::markFollowersChanged(ElementId id, const Links& changed, const Links& all) {
    const Namings* namings = findNamings(id);
    if (!namings)
        return;
    const Element* element = m_doc->getElement(id);
    std::unordered_set<int> unconcerned;
    if (element && std::ranges::all_of(changed, [&](const auto& link) { return isCut(*element, link.second); })) {
        for (const auto& [parent, step] : all)
            if (parent.getType() == AtomType::ExplicitHosts)  // only inserts are named like this
                unconcerned.insert(parent.getElementId().getInt());
        for (const auto& [parent, step] : changed)
            unconcerned.erase(parent.getElementId().getInt());
    }
    namings->visit([&](const Naming& naming) {
        if (unconcerned.contains(naming.element))
            return;
        markChanged(ElementId(naming.element));
        m_hasPendingFollowers = true;
    });
}

// Usually only a few parents of an element have changed.
void RegenDependencyIndex::update(ElementId element, std::vector<Step> steps) {
    std::erase_if(steps, [](const Step& step) { return step.parents.empty(); });
    std::vector<Step>* stored = nullptr;
    if (const auto found = m_steps.find(element.getInt()); found != m_steps.end())
        stored = &found->second;
    if (stored ? *stored == steps : steps.empty())
        return;
    m_changedTexts.add(element);
    m_changedSteps.push_back(element.getInt());
    if (!stored) {
        markFollowersChanged(element, {}, {});
        store(element, std::move(steps));
        return;
    }
    const Links before = collectLinks(*stored), now = collectLinks(steps);
    Links gone, come;
    std::set_difference(before.begin(), before.end(), now.begin(), now.end(), std::back_inserter(gone));
    std::set_difference(now.begin(), now.end(), before.begin(), before.end(), std::back_inserter(come));
    Links changed = gone;
    changed.insert(changed.end(), come.begin(), come.end());
    markFollowersChanged(element, changed, now);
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
    m_changedSteps.push_back(element.getInt());
    auto stored = m_steps.find(element.getInt());
    if (stored == m_steps.end())
        return;
    for (const Step& step : stored->second) {
        for (const Atom& parent : step.parents)
            unlink(parent, step.atom);
    }
    m_steps.erase(stored);
}

void RegenDependencyIndex::markFollowersChanged(ElementId element) {
    if (const Namings* namings = findNamings(element))
        namings->visit([this](const Naming& naming) { markChanged(ElementId(naming.element)); });
}

std::vector<ElementId> RegenDependencyIndex::takeChanged() {
    const std::vector<int> changed = m_changed.take();
    return {changed.begin(), changed.end()};
}

std::vector<int> RegenDependencyIndex::endChange() {
    std::vector<int> changed = std::exchange(m_changedSteps, {});
    const std::vector<int> toAsk = m_changed.get();
    changed.insert(changed.end(), toAsk.begin(), toAsk.end());
    std::sort(changed.begin(), changed.end());
    return changed;
}

// Elements that can't be queried outside a regeneration are left to the next one.
void RegenDependencyIndex::catchUp() {
    do {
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
    } while (hasPendingFollowers());
}

void RegenDependencyIndex::rebuild() {
    for (ElementId id : m_doc->getAllElementIds())
        ElementSteps(*m_doc->getElement(id)).storeIn(*this);
    m_changed.clear();
}

const RegenDependencyIndex::Namings* RegenDependencyIndex::findNamings(ElementId element) const {
    const auto found = m_dependants.find(element.getInt());
    return found == m_dependants.end() ? nullptr : found->second.get();
}

void RegenDependencyIndex::collectDependants(const Namings* ofElement, const Atom& atom, const Condition& isLeftOut,
                                             std::vector<Atom>* dependants) {
    if (ofElement)
        ofElement->collect(atom, isLeftOut, dependants);
}

void RegenDependencyIndex::collectClasses(const Atom& atom, std::vector<Atom>* named) const {
    const auto wildcards = m_wildcards.find(atom.getType());
    if (wildcards == m_wildcards.end())
        return;
    for (const auto& [wildcard, dependants] : wildcards->second)
        if (wildcard.isMatchedBy(atom, m_doc))
            named->push_back(wildcard);
}

void RegenDependencyIndex::collectNaming(const Atom& named, std::vector<Atom>* dependants) const {
    const auto wildcards = m_wildcards.find(named.getType());
    if (wildcards == m_wildcards.end())
        return;
    if (const auto found = wildcards->second.find(named); found != wildcards->second.end())
        dependants->insert(dependants->end(), found->second.begin(), found->second.end());
}

// ---- Text ----------------------------------------------------------------------------------------------------------
// Format: "type,index:parent;parent|...", with parents as "type,element,index". For wildcards, the element is a class
// name. Nearby elements are stored relative to the element itself, as in "+2" or "+-1", so that similar elements have
// identical texts.

namespace {

class TextWriter {
public:
    explicit TextWriter(ElementId element) : m_element(element) {}

    void add(const char* text) { m_text += text; }
    void add(int number) {
        char digits[12];
        m_text.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
    }
    void addParent(const Atom& parent) {
        add(parent.getType());
        add(",");
        if (parent.isWildcard())
            add(parent.getWildcardClass()->getName());
        else
            addElement(parent.getElementId());
        add(",");
        add(parent.getOtherData());
    }
    const std::string& getText() const { return m_text; }

private:
    void addElement(ElementId id) {
        constexpr int kNear = 100;
        const int way = id.getInt() - m_element.getInt();
        const bool isNear = id.isValid() && std::abs(way) < kNear;
        add(isNear ? "+" : "");
        add(isNear ? way : id.getInt());
    }

    ElementId m_element;
    std::string m_text;
};

}  // namespace

AString RegenDependencyIndex::getText(ElementId element) const {
    const auto stored = m_steps.find(element.getInt());
    if (stored == m_steps.end())
        return AString();
    TextWriter text(element);
    for (const Step& step : stored->second) {
        text.add(&step == &stored->second.front() ? "" : "|");
        text.add(step.atom.getType());
        text.add(",");
        text.add(step.atom.getOtherData());
        text.add(":");
        for (const Atom& parent : step.parents) {
            text.add(&parent == &step.parents.front() ? "" : ";");
            text.addParent(parent);
        }
    }
    return text.getText();
}

namespace {

class TextReader {
public:
    TextReader(const AString& text, ElementId element)
        : m_next(text.c_str()), m_end(m_next + text.str().size()), m_element(element) {}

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
        int value = 0;
        const auto [next, error] = std::from_chars(m_next, m_end, value);
        if (error != std::errc())
            fail();
        m_next = next;
        return value;
    }
    Atom readParent() {
        const int type = readInt();
        need(',');
        if (skip('+')) {
            const ElementId element(m_element.getInt() + readInt());
            need(',');
            return Atom(type, element, readInt());
        }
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
    const char* m_end;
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
