// The directions in which instances of a family can't be moved because its content is constrained to something else.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Helpers/PickPredicate.h"

class ADumpContext;
class DeletionParentsArgs;
class Matrix;

class FamMoveRestrictions : public AObject {
    A_CLASS(FamMoveRestrictions)
public:
    // `element` is what constrains the content; -1 if it can't be identified outside the family.
    void addRestriction(const XYZ& dir, ElementId element);
    void merge(const FamMoveRestrictions& other);
    bool isEmpty() const { return m_dirs.empty(); }

    // Orthonormal rows that span the recorded directions. With a predicate, only directions of accepted elements count.
    void computeBasis(Matrix* basis, const PickPredicate* predicate = nullptr) const;

    void addParentIds(kvo::Set<ElementId>* ids) const;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents) const;

    // Removes the restrictions of deleted elements. True if there were any.
    bool updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted);

    bool operator==(const FamMoveRestrictions& other) const;
    void dump(ADumpContext& out) const override;

private:
    Arr<XYZ> m_dirs;  // parallel to m_elemIds
    Arr<ElementId> m_elemIds;
};
