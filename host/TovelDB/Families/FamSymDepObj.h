// What the types of a family depend on through one element of its contents, such as the type of a nested instance. A
// family computes the objects when it is loaded (FamilyBase::computeFamSymDepObjs) and they stay with it.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Atom;
class Element;
class FamilyBase;
class FamilyParams;
template <class T>
class WriteAccess;

class FamSymDepObj : public AObject {
    A_CLASS(FamSymDepObj)
public:
    ~FamSymDepObj() override;

    // Adds what a type with these parameters waits for. The last set holds the families on the way down through nested
    // types. True when the nested type or its family is not in this document.
    virtual bool addParentAtoms(const ADocument*, const FamilyParams& /*typeParams*/, Arr<Atom>* /*parents*/,
                                Arr<Atom>* /*orderOnly*/, kvo::Set<const FamilyBase*>* /*path*/) const {
        return false;
    }
    virtual bool addFinishParentAtoms(const ADocument*, const FamilyParams&, Arr<Atom>*,
                                      kvo::Set<const FamilyBase*>*) const {
        return false;
    }
    // The object as it reads in the project, from the one in the family's content document.
    virtual void getRemappedCopy(Owner<FamSymDepObj>*, const ADocument* /*content*/, const ADocument* /*project*/,
                                 const FamilyParams& /*projectParams*/,
                                 const kvo::Map<ElementId, ElementId>& /*small2Big*/) const {}
    virtual bool addDeletionParents(kvo::Set<ElementId>*) const { return false; }
    // True: the object has become meaningless.
    virtual bool updateForDeletion(Element*, const kvo::Closure1<ElementId, bool>&, const WriteAccess<FamSymDepObj>&) {
        return false;
    }
    virtual bool isLessThan(const ADocument*, const FamSymDepObj& other) const;  // by class name
    virtual AString dumpAsString(const ADocument*) const;

    // Ids that the object names, to see whether a remapping concerns it.
    kvo::Set<ElementId> getReferencedIds() const;
    // Painted faces depend on no type.
    static void addFSDOs4Paint(const Element*, OwnerArr<FamSymDepObj>*) {}
};
