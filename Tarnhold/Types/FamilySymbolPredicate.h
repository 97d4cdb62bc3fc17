// Predicates for the types offered in lists, and for the types that an instance can change to.
#pragma once

#include "Ostrel/Arr.h"
#include "TovelDB/Search/SymbolPredicate.h"

// Accepts master types whose family matches a category; see symbolMatchesFamCategory.
class FamilySymbolPredicateBase : public SymbolPredicate {
    A_CLASS(FamilySymbolPredicateBase)
public:
    FamilySymbolPredicateBase() = default;
    FamilySymbolPredicateBase(ElementId categoryId, bool onlyCurveDriven, bool ignoreAdaptive)
        : m_categoryId(categoryId), m_onlyCurveDriven(onlyCurveDriven), m_ignoreAdaptive(ignoreAdaptive) {}
    ElementId getCategoryId() const { return m_categoryId; }

    // SymbolPredicate
    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    void getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const override;

protected:
    bool shouldIgnoreAdaptiveComponents() const { return m_ignoreAdaptive; }
    bool mergeImpl(const SymbolPredicate& other) override;  // only with an equal category; changes nothing

private:
    ElementId m_categoryId;
    bool m_onlyCurveDriven = false;
    bool m_ignoreAdaptive = true;
};

class FamilySymbolPredicate : public FamilySymbolPredicateBase {
    A_CLASS(FamilySymbolPredicate)
public:
    using FamilySymbolPredicateBase::FamilySymbolPredicateBase;

    // SymbolPredicate
    void getAllSymbols(const ADocument& doc, kvo::Set<ElementId>* types) const override;
    Owner<SymbolPredicate> copy() const override;  // also accepts types without a curve
};

// Accepts mullions that aren't corner mullions.
class NonCornerMullionSymbolPredicate : public FamilySymbolPredicateBase {
    A_CLASS(NonCornerMullionSymbolPredicate)
public:
    explicit NonCornerMullionSymbolPredicate(ElementId categoryId)
        : FamilySymbolPredicateBase(categoryId, false, false) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate&) override { return true; }
};

// Accepts the types that building systems allow for certain instances.
class HylFamilySymbolPredicate : public FamilySymbolPredicateBase {
    A_CLASS(HylFamilySymbolPredicate)
public:
    HylFamilySymbolPredicate(ElementId categoryId, Arr<ElementId> instanceIds)
        : FamilySymbolPredicateBase(categoryId, false, false), m_instanceIds(std::move(instanceIds)) {}

    bool operator()(const ElemRecAccess& type, const ControlledConstDocAccess& doc) const override;
    Owner<SymbolPredicate> copy() const override;

protected:
    bool mergeImpl(const SymbolPredicate& other) override;  // adds the instances of a predicate for the same category

private:
    Arr<ElementId> m_instanceIds;
};
