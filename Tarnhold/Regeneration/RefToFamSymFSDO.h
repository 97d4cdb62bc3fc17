// What the types of a family depend on through a nested instance: the type that it uses. Which one that is may be a
// parameter of the outer family, and its values may follow others. So the question is asked again for each outer type,
// and passed on to what is nested deeper, into the documents that families keep of their own.
#pragma once

#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Parameters/FamilyParams.h"

class FamilySymbol;

class RefToFamSymFSDO : public FamSymDepObj {
    A_CLASS(RefToFamSymFSDO)
public:
    using ParamMap = kvo::Map<ElementId, ElementId>;

    // The map leads from parameters of the nested family to those of the outer one that they follow; under the type's
    // id is the parameter that chooses the type.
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

    // The nested type that an outer type with these parameters uses, and the values that it has there.
    const FamilySymbol* findFamSym(const ADocument* doc, const FamilyParams& typeParams) const;
    void computeFamSymParams(const ADocument* doc, const FamilyParams& typeParams, FamilyParams* params) const;

private:
    RefToFamSymFSDO() = default;                // when a document is read
    const ElementId* findDrivingParam() const;  // that chooses the type; null when none does

    ElementId m_famSymId;
    FamilyParams m_instParams;
    ParamMap m_small2BigFamParamIds;
};

// All that a type with these parameters waits for because of what its family contains, in terms of its document. A
// family with a document of its own is asked there.
void addParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                              Arr<Atom>* parents, Arr<Atom>* orderOnly);
void addFinishParentAtomsOfContents(const FamilyBase& family, const ADocument* doc, const FamilyParams& params,
                                    Arr<Atom>* parents);
