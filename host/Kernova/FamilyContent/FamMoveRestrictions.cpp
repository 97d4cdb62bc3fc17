/*
 * Keeps a list of unit directions, each paired by index with the element that causes it.
 * Restrictions are added singly or merged from another list, and computeBasis reduces them to the
 * space they span. When elements are deleted, their entries go too, so the basis has to be
 * computed again afterwards.
 */
#include "Kernova/FamilyContent/FamMoveRestrictions.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"

A_CLASS_DEF(FamMoveRestrictions, AObject, A_CREATE)
A_FIELDS(FamMoveRestrictions, 1, A_F(m_dirs), A_F(m_elemIds))

void FamMoveRestrictions::addRestriction(const XYZ& dir, ElementId element) {
    XYZ unit = dir;
    // A zero vector has no direction and is dropped silently.
    if (vecUnit(&unit) != Err_Success)
        return;
    // Duplicates are only dropped for the same element. Two elements may record the same
    // direction, so that it still holds when one of them is deleted.
    for (int i = 0; i < m_dirs.size(); ++i)
        if (m_elemIds[i] == element && vecsAreParallel(m_dirs[i], unit) != 0)
            return;
    m_dirs.push_back(unit);
    m_elemIds.push_back(element);
}

void FamMoveRestrictions::merge(const FamMoveRestrictions& other) {
    for (int i = 0; i < other.m_dirs.size(); ++i)
        addRestriction(other.m_dirs[i], other.m_elemIds[i]);
}

void FamMoveRestrictions::computeBasis(Matrix* basis, const PickPredicate* predicate) const {
    *basis = Matrix(0, 3, false);
    for (int i = 0; i < m_dirs.size(); ++i)
        if (!predicate || (*predicate)(m_elemIds[i]))
            addToBasis(m_dirs[i].data(), basis);
}

void FamMoveRestrictions::addParentIds(kvo::Set<ElementId>* ids) const {
    for (ElementId id : m_elemIds)
        if (id.isValid())
            ids->insert(id);
}

void FamMoveRestrictions::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    addParentIds(parents);
}

bool FamMoveRestrictions::updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    bool changed = false;
    // Runs backwards because erasing shifts the later entries: after entry 2 is erased, entries 1
    // and 0 are still in place. Restrictions without a valid element stay.
    for (int i = m_elemIds.size() - 1; i >= 0; --i)
        if (m_elemIds[i].isValid() && isDeleted(m_elemIds[i])) {
            m_dirs.erase(m_dirs.begin() + i);
            m_elemIds.erase(m_elemIds.begin() + i);
            changed = true;
        }
    return changed;
}

bool FamMoveRestrictions::operator==(const FamMoveRestrictions& other) const {
    // Order matters: the same restrictions recorded in another sequence compare as different.
    if (m_dirs.size() != other.m_dirs.size())
        return false;
    for (int i = 0; i < m_dirs.size(); ++i)
        if (m_elemIds[i] != other.m_elemIds[i] || !vecAlmostEqual(m_dirs[i], other.m_dirs[i]))
            return false;
    return true;
}

void FamMoveRestrictions::dump(ADumpContext& out) const {
    for (int i = 0; i < m_dirs.size(); ++i)
        out.printf("%d: (%g, %g, %g)\n", m_elemIds[i].getInt(), m_dirs[i].x, m_dirs[i].y, m_dirs[i].z);
}
