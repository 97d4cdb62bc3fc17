// Finds the instances and types of each category without searching all elements.
#pragma once

#include "Ostrel/TemporaryValueSetter.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

struct ElemOrSymbol {
    enum Enum : int {
        Symbol = 2,  // types
    };
};

class ElementTracking : public AppInfo {
    A_CLASS(ElementTracking)
public:
    explicit ElementTracking(ADocument* doc);
    int getInfoType() const override { return AppInfoType::ElementTracking; }
    static ElementTracking* getOrCreate(ADocument* doc);

    // 1: instances, 2: types (ElemOrSymbol). False for groups of categories.
    bool trackingElementType(ElementId categoryId, int elemOrSymbol) const;
    // Adds the elements of the category. Design options other than the main model are not supported; the last argument
    // has no effect.
    void getOpenedElemsOfType(ElementId categoryId, int elemOrSymbol, kvo::Set<ElementId>* ids,
                              ElementId designOption = ElementId(-2), int = 1) const;
    void onElementChangeCategory(ElementId id);

    TemporaryValueSetter2<ElementTracking, bool> setSuppressElementMakeTransientWarning(bool suppress) {
        return {this, &ElementTracking::m_suppressTransientWarning, suppress};
    }

    // The index can be rebuilt from the elements, so undo doesn't keep a copy.
    bool copyAppInfoForUndo() const override { return false; }
    void rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) override;
    Err onElementAddition(ElementId id, ADocument* doc) override;
    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;
    Err onElementReplaced(ElementId id, ADocument* doc) override;
    Err onElementSetTransient(ElementId id, ADocument* doc) override;
    void makeConsistent(ADocument* doc) override;

protected:
    ElementTracking() = default;

private:
    struct Place {
        int m_kind;
        ElementId m_id;  // the category; for family types the family, which determines their category
        auto operator<=>(const Place&) const = default;
    };
    void enter(ElementId id);
    void leave(ElementId id);

    // Not stored
    std::map<Place, kvo::Set<ElementId>> m_elements;
    std::map<ElementId, Place> m_places;
    kvo::Set<ElementId> m_changedCategory;
    bool m_suppressTransientWarning = false;
    bool m_isComplete = false;  // false after it was read from a file
};
