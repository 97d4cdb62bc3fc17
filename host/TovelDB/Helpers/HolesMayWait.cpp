/*
 * Counts, per thread, the scopes in which holes may wait. Scopes that aren't allowed add nothing,
 * so they neither open nor close anything for the scopes around them.
 */
#include "TovelDB/Helpers/HolesMayWait.h"

#include "Kernova/Instances/InsertableInst.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"

#include <algorithm>

namespace {

thread_local int s_numOpen = 0;

// Elements on faces may be at the edge of a hole.
bool isInsert(const ADocument& doc, ElementId id) {
    const auto* insert = doc.getElementAs<InsertableInst>(id);
    const auto* type = insert ? doc.getElementAs<ElementType>(insert->getTypeId()) : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && !family->isWorkPlaneBased() && doc.getElement(insert->getHostId2Cut());
}

}  // namespace

HolesMayWait::HolesMayWait(bool isAllowed) : m_isAllowed(isAllowed) { s_numOpen += m_isAllowed; }
// The test for an empty set is needed because all_of() is true for it.
HolesMayWait::HolesMayWait(const ADocument* doc, const kvo::Set<ElementId>& ids)
    : HolesMayWait(doc && !ids.empty() &&
                   std::ranges::all_of(ids, [doc](ElementId id) { return isInsert(*doc, id); })) {}
// Takes back exactly what the constructor added, so m_isAllowed must not change in between.
HolesMayWait::~HolesMayWait() { s_numOpen -= m_isAllowed; }

bool HolesMayWait::isOpen() { return s_numOpen > 0; }
