#include "TovelDB/Regeneration/RegenDependencyIndex.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Exceptions.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/ElementSteps.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>

void RegenDependencyIndex::link(const Atom& parent, const Atom& dependant) {
    if (parent.isWildcard())
        m_wildcards[parent.getType()].insert(parent);
    m_dependants[parent].insert(dependant);
    m_indices[{parent.getType(), parent.getElementId().getInt()}].insert(parent.getOtherData());
}

void RegenDependencyIndex::unlink(const Atom& parent, const Atom& dependant) {
    auto found = m_dependants.find(parent);
    if (found == m_dependants.end())
        return;
    found->second.erase(dependant);
    if (!found->second.empty())
        return;
    m_dependants.erase(found);
    if (parent.isWildcard())
        m_wildcards[parent.getType()].erase(parent);
    auto indices = m_indices.find({parent.getType(), parent.getElementId().getInt()});
    indices->second.erase(parent.getOtherData());
    if (indices->second.empty())
        m_indices.erase(indices);
}

void RegenDependencyIndex::update(ElementId element, std::vector<Step> steps) {
    std::erase_if(steps, [](const Step& step) { return step.parents.empty(); });
    auto stored = m_steps.find(element.getInt());
    if (stored == m_steps.end() ? steps.empty() : stored->second == steps)
        return;
    remove(element);
    for (const Step& step : steps) {
        for (const Atom& parent : step.parents)
            link(parent, step.atom);
    }
    if (!steps.empty())
        m_steps[element.getInt()] = std::move(steps);
}

void RegenDependencyIndex::remove(ElementId element) {
    m_changedTexts.insert(element);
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

void RegenDependencyIndex::rebuild() {
    for (ElementId id : m_doc->getAllElementIds())
        ElementSteps(*m_doc->getElement(id)).storeIn(*this);
    m_changed.clear();
}

void RegenDependencyIndex::collectDependants(const Atom& atom, std::vector<Atom>* dependants) const {
    if (atom.getOtherData() != -1) {
        collectNaming(atom, dependants);
    } else if (auto indices = m_indices.find({atom.getType(), atom.getElementId().getInt()}); indices != m_indices.end()) {
        for (int index : indices->second)
            collectNaming(Atom(atom.getType(), atom.getElementId(), index), dependants);
    }
}

void RegenDependencyIndex::collectClasses(const Atom& atom, std::vector<Atom>* named) const {
    auto wildcards = m_wildcards.find(atom.getType());
    if (wildcards == m_wildcards.end())
        return;
    std::copy_if(wildcards->second.begin(), wildcards->second.end(), std::back_inserter(*named),
                 [&](const Atom& wildcard) { return wildcard.isMatchedBy(atom, m_doc); });
}

void RegenDependencyIndex::collectNaming(const Atom& parent, std::vector<Atom>* dependants) const {
    if (auto found = m_dependants.find(parent); found != m_dependants.end())
        dependants->insert(dependants->end(), found->second.begin(), found->second.end());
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
    update(element, std::move(steps));
    m_changedTexts.erase(element);
}
