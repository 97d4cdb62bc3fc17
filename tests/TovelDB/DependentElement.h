// An element that can depend on others in every possible way.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include <functional>

class DependentElement : public Element {
    A_CLASS(DependentElement)
public:
    explicit DependentElement(ADocument* doc) : Element(doc) {}
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    // Adds the elevations of deleted elements to its own.
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

    kvo::Set<ElementId> m_total;
    kvo::Set<ElementId> m_partial;
    kvo::Map<ElementId, int> m_weights;
    int m_threshold = 1;
    double m_elevation = 0;

private:
    DependentElement() = default;
};

// Operations on these elements in any document.
struct DependentElements {
    static void change(ADocument& doc, const std::function<void()>& work);
    static ElementId add(ADocument& doc, double elevation);
    static double elevation(const ADocument& doc, ElementId id);
};
