/*
 * Keeps a registry of filters and asks it which kinds of automatic joins a touched atom can
 * affect. A filter registers itself on construction and leaves on destruction, so the static query
 * works without a list from its caller.
 */
#include "Kernova/Curves/AutoJoinDependencyFilter.h"

#include "TovelDB/Document/Atom.h"
#include "TovelDB/Document/Element.h"

#include <vector>

namespace {
// The local static is created on first use, so filters that are static objects themselves can
// register in whatever order they are constructed.
std::vector<const AutoJoinDependencyFilter*>& getFilters() {
    static std::vector<const AutoJoinDependencyFilter*> filters;
    return filters;
}
}  // namespace

AutoJoinDependencyFilter::AutoJoinDependencyFilter() { getFilters().push_back(this); }
AutoJoinDependencyFilter::~AutoJoinDependencyFilter() { std::erase(getFilters(), this); }

void AutoJoinDependencyFilter::addAutoJoinDependency(int atomType, AutoJoinId::Enum join, int index) {
    m_dependencies.push_back({atomType, index, join});
}

void AutoJoinDependencyFilter::addAutoJoinDependency(int atomType, AutoJoinId::Enum join, ElementId paramId) {
    addAutoJoinDependency(atomType, join, paramId.getInt());
}

kvo::Set<AutoJoinId::Enum> AutoJoinDependencyFilter::getAutoJoins(const Element* element, const Atom& atom) {
    kvo::Set<AutoJoinId::Enum> joins;
    for (const AutoJoinDependencyFilter* filter : getFilters())
        if (element->isKindOf(filter->getFilterClass()) && filter->passesFilter(element))
            for (const Dependency& dependency : filter->m_dependencies)
                if (dependency.atomType == atom.getType() &&
                    (dependency.index == -1 || dependency.index == atom.getOtherData()))
                    joins.insert(dependency.join);
    return joins;
}
