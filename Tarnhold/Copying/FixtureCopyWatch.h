// Copies fixtures from linked documents: components on walls, ceilings or floors. The copies need no host: each has its
// own face, or a height above a level.
#pragma once

#include "Kernova/Instances/LinkedCopies.h"
#include "TovelDB/Search/SymbolPredicate.h"

class FixtureCopyWatchFunctionRegRec : public CopyWatchSettingsFncRegRec {
    A_CLASS(FixtureCopyWatchFunctionRegRec)
public:
    FixtureCopyWatchFunctionRegRec() = default;
    explicit FixtureCopyWatchFunctionRegRec(ElementId categoryId) : m_categoryId(categoryId) {}

    bool typeFilterFunc(const ADocument* doc, const ADocument* linked, ElementId type, ElementId* category,
                        ElementId* copyType) const override;
    Owner<SymbolPredicate> typePredFnc(const ADocument* doc, const ADocument* linked, ElementId type) const override;
    // The types available for copies besides that of the original: those that need no host.
    Owner<SymbolPredicate> typePredForDestinationTypeFnc(const ADocument* doc, const ADocument* linked,
                                                         ElementId type) const;
    bool canBeTypeOfCopies(const ADocument* doc, const ADocument* linked, ElementId linkedType,
                           ElementId type) const override;
    bool elementFilterFnc(const ADocument* doc, const ADocument* linked, ElementId element,
                          const CopyWatchProperties* properties, bool checkType) const override;
    Err copyElementFnc(ADocument* doc, const ADocument* linked, const Arr<ElementId>* ids, Arr<ElementId>* newIds,
                       kvo::Map<ElementId, ElementId>* originals, CopyWatchProperties* properties) const override;

private:
    ElementId m_categoryId;
};

class FixtureSymbolPredicate : public SymbolPredicate {
    A_CLASS(FixtureSymbolPredicate)
public:
    FixtureSymbolPredicate(ElementId categoryId, bool isForCopies)
        : m_categoryId(categoryId), m_isForCopies(isForCopies) {}
    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate& other) override;

private:
    ElementId m_categoryId;
    bool m_isForCopies;
};
