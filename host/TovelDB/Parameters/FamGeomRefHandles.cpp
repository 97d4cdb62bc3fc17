/*
 * Keeps one offset per geometry reference in a sorted map and answers look-ups, comparisons and
 * clean-up on it. The sign of a reference's element id decides how an entry is treated: ids from 0
 * up name document elements and concern addDeletionParentsOrCheck and updateForDeletion, while
 * negative ids hold a member index and concern cleanUpStaleGeomRefs. replaceElementIds moves
 * entries from one form of id to another by building the map anew.
 */
#include "TovelDB/Parameters/FamGeomRefHandles.h"

#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/VecOps.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include <cmath>

A_CLASS_DEF(FamGeomRefHandles, AObject, A_CREATE)
A_FIELDS(FamGeomRefHandles, 0, A_F(m_offsets))

bool FamGeomRefHandles::getHandle(const GeomRef& ref, double* offset) const {
    auto it = m_offsets.find(ref);
    if (it == m_offsets.end())
        return false;
    if (offset)
        *offset = it->second;
    return true;
}

// Overwrites an existing offset. An offset of 0 is stored like any other, so isEmpty() is false
// afterwards.
void FamGeomRefHandles::setHandle(const GeomRef& ref, double offset) { m_offsets[ref] = offset; }

bool FamGeomRefHandles::isEqual(const FamGeomRefHandles& other) const {
    auto b = other.m_offsets.begin();
    // The loop tests only `a` against its end, so equal sizes are what keeps `b` from running past
    // its own.
    if (m_offsets.size() != other.m_offsets.size())
        return false;
    for (auto a = m_offsets.begin(); a != m_offsets.end(); ++a, ++b)
        if (a->first < b->first || b->first < a->first || std::fabs(a->second - b->second) > kVecTolerance)
            return false;
    return true;
}

Err FamGeomRefHandles::evalGeomRefHandle(const ADocument* doc, const GeomRef& ref, XYZ* direction) {
    const Element* element = doc ? doc->getElement(ref.getElementId()) : nullptr;
    Plane plane;
    if (!element)
        return Err_Failure;
    // `direction` is written only on success.
    if (Err err = element->getPlaneFromGeomRef(ref, &plane, nullptr); err != Err_Success)
        return err;
    *direction = plane.getNorm();
    return Err_Success;
}

bool FamGeomRefHandles::addDeletionParentsOrCheck(kvo::Set<ElementId>* parents,
                                                  const kvo::Closure1<ElementId, bool>* isDeleted) const {
    for (const auto& [ref, offset] : m_offsets) {
        const ElementId id = ref.getElementId();
        if (id.getInt() < 0)
            continue;  // a family member
        if (parents)
            parents->insert(id);
        // Stops at the first deleted element, so with both arguments given `parents` is complete
        // only if the result is false.
        if (isDeleted && (*isDeleted)(id))
            return true;
    }
    return false;
}

void FamGeomRefHandles::updateForDeletion(const kvo::Closure1<ElementId, bool>& isDeleted) {
    std::erase_if(m_offsets, [&](const auto& entry) {
        const ElementId id = entry.first.getElementId();
        return id.getInt() >= 0 && isDeleted(id);
    });
}

void FamGeomRefHandles::cleanUpStaleGeomRefs(const kvo::Closure1<int, bool>& isMemberIndex) {
    std::erase_if(m_offsets, [&](const auto& entry) {
        // Here ~id is the member index: id -1 is member 0, and id -3 is member 2.
        const int id = entry.first.getElementId().getInt();
        return id < 0 && !isMemberIndex(~id);
    });
}

void FamGeomRefHandles::replaceElementIds(const kvo::Closure1<ElementId, ElementId>& newId) {
    // The id is part of the map's key, so entries can't be renamed in place. If two references
    // become the same, emplace keeps the offset of the one that came first.
    kvo::Map<GeomRef, double> offsets;
    for (const auto& [ref, offset] : m_offsets) {
        GeomRef renamed = ref;
        renamed.setElementId(newId(ref.getElementId()));
        offsets.emplace(renamed, offset);
    }
    m_offsets.swap(offsets);
}

void FamGeomRefHandles::dump(ADumpContext& out) const {
    out.printf("%d geometry handles\n", static_cast<int>(m_offsets.size()));
    for (const auto& [ref, offset] : m_offsets)
        out.printf("  element %d: %.7g\n", ref.getElementId().getInt(), offset);
}
