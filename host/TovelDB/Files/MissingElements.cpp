// Finds references to missing elements by asking elements for the ids they depend on.
// forgetMissingElements changes the elements of one class, handing them the same IsMissing test
// that it used to find them. nameElementsWithoutParents only reads, and looks at required parents
// alone.
#define A_SOURCE "TovelDB\\MissingElements"
#include "TovelDB/Files/MissingElements.h"

#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Search/ElemIter.h"

#include <algorithm>

namespace {

class IsMissing : public kvo::Closure1<ElementId, bool> {
public:
    explicit IsMissing(const ADocument* doc) : m_doc(doc) {}
    // An invalid id means that there is no reference at all, so it doesn't count as missing.
    bool operator()(ElementId id) const override { return id.isValid() && !m_doc->getElement(id); }

private:
    const ADocument* m_doc;
};

}  // namespace

bool forgetMissingElements(ADocument* doc, const ARuntimeClass* itsClass, const AString& what) {
    const IsMissing isMissing(doc);
    int numFound = 0;
    for (ElemIter it(*doc, itsClass); !it.isDone(); it.increment()) {
        kvo::Set<ElementId> named;
        DependencySets sets;
        it.getElement()->addDeletionParentsToSets(nullptr, &named, &sets, &named);
        // Ids that appear only as keys of the weights are merged in, so that one test covers them
        // all.
        for (const DependencySets::DependencySet& set : sets.getSets())
            for (const auto& [id, weight] : set.weights)
                named.insert(id);
        // Elements with nothing missing are left untouched. The count is of elements, so one with
        // three missing references counts once.
        if (std::none_of(named.begin(), named.end(), [&](ElementId id) { return isMissing(id); }))
            continue;
        ++numFound;
        UpdateForDeletionArgs args;
        it.getElement()->updateForDeletion(&args, isMissing, doc);
    }
    if (numFound > 0)
        A_WARN(
            AString::format("%d %s referred to missing elements; the references were removed", numFound, what.c_str()));
    return numFound > 0;
}

AString nameElementsWithoutParents(const ADocument& doc) {
    const IsMissing isMissing(&doc);
    AString names;
    for (const ElementId id : doc.getAllElementIds()) {
        kvo::Set<ElementId> parents;
        const Element& element = *doc.getElement(id);
        element.addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        if (std::none_of(parents.begin(), parents.end(), [&](ElementId parent) { return isMissing(parent); }))
            continue;
        const AString name = getNameForUser(element);
        // Gives for example "element 12 (Small (Furniture)), element 15", where the second has no
        // name for the user.
        names += AString::format(names.isEmpty() ? "element %d" : ", element %d", id.getInt());
        if (!name.isEmpty())
            names += " (" + name + ")";
    }
    return names;
}
