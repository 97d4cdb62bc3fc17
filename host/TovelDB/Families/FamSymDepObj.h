// Something that the types of a family depend on because of one of the family's elements, such as the type of a nested
// instance. The objects are computed when the family is loaded (FamilyBase::computeFamSymDepObjs) and stored with it.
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

    // Adds the atoms that a type with these parameters depends on. `path` holds the families passed on the way through
    // nested types. True if the nested type or its family isn't in this document.
    virtual bool addParentAtoms(const ADocument*, const FamilyParams& /*typeParams*/, Arr<Atom>* /*parents*/,
                                Arr<Atom>* /*orderOnly*/, kvo::Set<const FamilyBase*>* /*path*/) const {
        return false;
    }
    virtual bool addFinishParentAtoms(const ADocument*, const FamilyParams&, Arr<Atom>*,
                                      kvo::Set<const FamilyBase*>*) const {
        return false;
    }
    // Converts the object from the family's content document to the project.
    virtual void getRemappedCopy(Owner<FamSymDepObj>*, const ADocument* /*content*/, const ADocument* /*project*/,
                                 const FamilyParams& /*projectParams*/,
                                 const kvo::Map<ElementId, ElementId>& /*small2Big*/) const {}
    virtual bool addDeletionParents(kvo::Set<ElementId>*) const { return false; }
    // True if the object no longer has a purpose.
    virtual bool updateForDeletion(Element*, const kvo::Closure1<ElementId, bool>&, const WriteAccess<FamSymDepObj>&) {
        return false;
    }
    virtual bool isLessThan(const ADocument*, const FamSymDepObj& other) const;  // by class name
    virtual AString dumpAsString(const ADocument*) const;

    // The ids that the object refers to, to check whether a remapping affects it.
    kvo::Set<ElementId> getReferencedIds() const;
    // Painted faces don't create any dependency.
    static void addFSDOs4Paint(const Element*, OwnerArr<FamSymDepObj>*) {}
};
