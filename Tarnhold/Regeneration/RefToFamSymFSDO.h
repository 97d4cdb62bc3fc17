// The dependency of a family's types on the type used by a nested instance. A parameter of the outer family can choose
// that type, and its values can depend on other parameters. It is therefore evaluated for each outer type, and
// continues through all nesting levels, including families with their own document.
#pragma once

#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Parameters/FamilyParams.h"

class FamilySymbol;

class RefToFamSymFSDO : public FamSymDepObj {
    A_CLASS(RefToFamSymFSDO)
public:
    using ParamMap = kvo::Map<ElementId, ElementId>;

    // `small2BigParams` maps parameters of the nested family to the outer parameters that drive them. The key `typeId`
    // maps to the parameter that chooses the type.
    RefToFamSymFSDO(ElementId typeId, const FamilyParams& instanceParams, const ParamMap& small2BigParams);

    bool addParentAtoms(const ADocument* doc, const FamilyParams& typeParams, Arr<Atom>* parents, Arr<Atom>* orderOnly,
                        kvo::Set<const FamilyBase*>* path) const override;
    bool addFinishParentAtoms(const ADocument* doc, const FamilyParams& typeParams, Arr<Atom>* parents,
                              kvo::Set<const FamilyBase*>* path) const override;
    void getRemappedCopy(Owner<FamSymDepObj>* copy, const ADocument* content, const ADocument* project,
                         const FamilyParams& projectParams,
                         const kvo::Map<ElementId, ElementId>& small2Big) const override;
    bool addDeletionParents(kvo::Set<ElementId>* ids) const override;
    bool updateForDeletion(Element* holder, const kvo::Closure1<ElementId, bool>& isDeleted,
                           const WriteAccess<FamSymDepObj>& access) override;
    bool isLessThan(const ADocument* doc, const FamSymDepObj& other) const override;
    AString dumpAsString(const ADocument* doc) const override;

    // Return the nested type used by an outer type with these parameters, and its values there.
    const FamilySymbol* findFamSym(const ADocument* doc, const FamilyParams& typeParams) const;
    void computeFamSymParams(const ADocument* doc, const FamilyParams& typeParams, FamilyParams* params) const;

private:
    RefToFamSymFSDO() = default;                // for reading documents
    const ElementId* findDrivingParam() const;  // the parameter that chooses the type; null if there is none

    ElementId m_famSymId;
    FamilyParams m_instParams;
    ParamMap m_small2BigFamParamIds;
};

// Adds everything that a type with these parameters depends on because of its family's content, as atoms of `doc`. Also
// searches the family's own document if it has one.
void addParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                              Arr<Atom>* parents, Arr<Atom>* orderOnly);
void addFinishParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                                    Arr<Atom>* parents);
