/*
 * Carries dimension constraints from one group over to the other groups of the same type, pairing
 * members by their index. The first group that reaches admitsConstraint becomes the root of its
 * type; constraints in its copies are turned away, while root members are paired with their
 * counterparts. Later, run translates the manager's results, both keys and values, from the root
 * to each copy. This needs the groups and member pairs that admitsConstraint records, so it must
 * come first. With the debug mode off, all constraints are admitted and nothing is transferred.
 */
#include "Constraints/FamDimConstrGroup.h"

#include "Constraints/GrefAndDirRegistry.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"

#define A_SOURCE "Elem\\FamDimConstrGroup"

namespace {
DebugModes::DebugMode s_propagateGroups("FamDimConstrPropagateGroups", 5,
                                        "Dimension constraints in one copy of a group also apply to its other copies.");
}

// ---- A single group type ------------------------------------------------------------------------------------------

FamDimConstrGroupRecord::FamDimConstrGroupRecord(ElementId groupId, const ADocument* doc,
                                                 const Arr<ElementId>& allGroups)
    : m_doc(doc), m_rootId(groupId) {
    // If the id isn't that of a group, the record keeps it as its root but has no copies, so
    // nothing is ever paired for it.
    const Element* root = doc->getElement(groupId);
    if (!root || !DLLAccess_Gathra::getInstance().isGroupElement(root)) {
        A_WARN("Not a group");
        return;
    }
    for (ElementId other : allGroups) {
        // Groups with the same type are copies of each other; the root itself is left out.
        if (other != groupId && doc->getElement(other)->getTypeId() == root->getTypeId())
            m_copyIds.append(other);
    }
}

// Pairs a root member with the member at the same index in each copy: what is at index 4 in the
// root corresponds to index 4 in the copies. Ids that aren't members of the root are ignored.
void FamDimConstrGroupRecord::registerRootMember(ElementId id) {
    const Element* root = m_doc->getElement(m_rootId);
    const GroupHelper* rootHelper = root ? root->getGroupHelper() : nullptr;
    const int index = rootHelper ? rootHelper->getMemberIndex(id) : -1;
    // The test for an empty list must come before m_copyIds[0]. The first copy stands for all of
    // them when checking whether the member is already registered.
    if (index < 0 || m_copyIds.empty() || m_members[m_copyIds[0]].count(id))
        return;
    for (ElementId copyId : m_copyIds) {
        const GroupHelper* helper = m_doc->getElement(copyId)->getGroupHelper();
        const ElementId member = helper ? helper->getMemberIdFromIndex(index) : ElementId();
        // A copy without a counterpart gets no entry, so getCopyElementId later returns an invalid
        // id for it.
        if (member.isValid())
            m_members[copyId][id] = member;
    }
}

// A pure lookup that registers nothing. An invalid result means that the member wasn't registered
// or that this copy has no counterpart.
ElementId FamDimConstrGroupRecord::getCopyElementId(ElementId rootMember, ElementId copyId) const {
    auto copy = m_members.find(copyId);
    if (copy == m_members.end())
        return ElementId();
    auto member = copy->second.find(rootMember);
    return member == copy->second.end() ? ElementId() : member->second;
}

// ---- All groups of a family ---------------------------------------------------------------------------------------

FamDimConstrGroupContext::FamDimConstrGroupContext(const ADocument* doc, const Family* family) : m_doc(doc) {
    // The list of groups stays empty when propagation is off, as admitsConstraint then creates no
    // records.
    if (!isOn())
        return;
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = doc->getElement(id);
        if (element && DLLAccess_Gathra::getInstance().isGroupElement(element))
            m_allGroups.append(id);
    }
}

bool FamDimConstrGroupContext::isOn() { return s_propagateGroups; }

FamDimConstrGroupRecord* FamDimConstrGroupContext::findRecord(ElementId groupId) const {
    auto found = m_recordOfGroup.find(groupId);
    return found == m_recordOfGroup.end() ? nullptr : found->second;
}

ElementId FamDimConstrGroupContext::getRecordedGroup(ElementId id) const {
    auto found = m_groupOfElement.find(id);
    return found == m_groupOfElement.end() ? ElementId() : found->second;
}

// Decides whether a constraint enters the system, and records what the later transfer needs.
// Constraints outside groups, with a negative group id, are admitted. With groups 10, 11 and 12 of
// one type, a first constraint in 11 makes 11 the root; later ones in 11 are admitted, those in 10
// and 12 are not.
bool FamDimConstrGroupContext::admitsConstraint(const Key& key, ElementId groupId) {
    if (!isOn() || groupId.getInt() < 0)
        return true;
    FamDimConstrGroupRecord* record = findRecord(groupId);
    if (!record) {
        m_records.push_back(std::make_unique<FamDimConstrGroupRecord>(groupId, m_doc, m_allGroups));
        record = m_records.back().get();
        m_recordOfGroup[groupId] = record;
        // The copies must lead to the same record. Otherwise, the first constraint in a copy would
        // start a second record with that copy as its root.
        for (ElementId copyId : record->getCopyIds())
            m_recordOfGroup[copyId] = record;
    }
    const bool isRoot = record->getRootId() == groupId;
    if (isRoot)
        record->registerRootMember(key.getElementId());
    if (const Element* element = m_doc->getElement(key.getElementId())) {
        ElementId itsGroup;
        element->isElementGroupMember(false, &itsGroup, nullptr);
        // The group is stored for rejected constraints, too. As emplace doesn't overwrite, the
        // first group recorded for an element stays.
        m_groupOfElement.emplace(key.getElementId(), itsGroup);
    }
    return isRoot;
}

// Translates a key of the root into one key per copy, keeping the segment number: if member 5 is
// paired with 25 and 45, (5, 2) gives (25, 2) and (45, 2). An element that was never recorded
// counts as a success without copies. The output is written only once all copies are mapped, so
// callers find it unchanged after a failure.
Err FamDimConstrGroupContext::mapKeyToCopies(const Key& key, Copies* copies) const {
    auto recorded = m_groupOfElement.find(key.getElementId());
    if (recorded == m_groupOfElement.end())
        return Err_Success;
    const FamDimConstrGroupRecord* record = findRecord(recorded->second);
    if (!A_ASSERT(recorded->second.getInt() >= 0) || !A_ASSERT(record))
        return Err_Failure;
    if (record->getRootId() != recorded->second)
        return A_WARNED(Err_Failure, "Propagating element in a group that is not a root");
    Copies found{record->getRootId(), {}, {}};
    for (ElementId copyId : record->getCopyIds()) {
        const ElementId member = record->getCopyElementId(key.getElementId(), copyId);
        // One copy without a counterpart makes the whole key fail, even if other copies have one.
        if (!member.isValid())
            return A_WARNED(Err_Failure, "No mapped element in group");
        // Both arrays grow together, so that keys[i] belongs to groupIds[i].
        found.groupIds.append(copyId);
        found.keys.append(Key(member, key.getInt()));
    }
    *copies = found;
    return Err_Success;
}

ElementId FamDimConstrGroupContext::mapElementToCopy(ElementId id, ElementId from, ElementId to) const {
    const FamDimConstrGroupRecord* record = findRecord(from);
    if (!record)
        return A_WARNED(ElementId(), "Invalid fromGroupId");
    // Pairs are stored by root member, so a lookup is possible only from the root to a copy, not
    // back or between copies.
    if (record->getRootId() != from)
        return A_WARNED(ElementId(), "Invalid fromGroupId - not a root");
    const ElementId copy = record->getCopyElementId(id, to);
    if (!copy.isValid())
        A_WARN("No mapped element in group for root element");
    return copy;
}

// Redirects the terms whose dimensions are recorded in the source group. Other terms keep their
// dimension, so a copy can depend on the same outside dimension as the root. Coefficients, segment
// numbers and the offset don't change.
Err FamDimConstrGroupContext::remap(const DimValueExprOwner& expression, ElementId from, ElementId to,
                                    DimValueExprOwner* result) const {
    if (from.getInt() < 0 || !expression.get())
        return A_WARNED(Err_Failure, "Invalid fromGroupId");
    // Works on a deep copy, so that a failure halfway leaves both the source and the result
    // untouched.
    Owner<DimValueExpr> copy(new DimValueExpr(*expression.get()));
    for (DimValueExprEntry& entry : copy->m_entries) {
        if (getRecordedGroup(entry.m_dimId) != from)
            continue;
        entry.m_dimId = mapElementToCopy(entry.m_dimId, from, to);
        if (!entry.m_dimId.isValid())
            return Err_Failure;
    }
    result->set(std::move(copy));
    return Err_Success;
}

Err FamDimConstrGroupContext::remap(const GrefAndDir& reference, ElementId from, ElementId to,
                                    GrefAndDir* result) const {
    if (from.getInt() < 0)
        return A_WARNED(Err_Failure, "Invalid fromGroupId");
    GeomRef gref(reference.m_gref);
    // A mismatch only warns; whether the reference can be mapped is decided by the lookup below.
    if (getRecordedGroup(gref.getElementId()) != from)
        A_WARN("GrefAndDir in a wrong group");
    const ElementId copy = mapElementToCopy(gref.getElementId(), from, to);
    if (!copy.isValid())
        return Err_Failure;
    gref.setElementId(copy);
    // Besides the element, the group id must change if it is that of the source, or the new
    // reference would still count as part of the root. Another group id is kept.
    const GrefAndDir* canonical =
        getCanonicalGrefAndDir(gref, reference.m_dimDir, reference.m_groupId == from ? to : reference.m_groupId, m_doc);
    if (!canonical)
        return Err_Failure;
    *result = *canonical;
    return Err_Success;
}

// Only the element is exchanged: the parameter ids and coefficients are carried over in the same
// order.
Err FamDimConstrGroupContext::remap(const ParamExpr& expression, ElementId from, ElementId to,
                                    ParamExpr* result) const {
    if (from.getInt() < 0)
        return A_WARNED(Err_Failure, "Invalid fromGroupId");
    if (getRecordedGroup(expression.getElementId()) != from)
        A_WARN("ParamExpr in a wrong group");
    const ElementId copy = mapElementToCopy(expression.getElementId(), from, to);
    if (!copy.isValid())
        return Err_Failure;
    ParamExpr mapped(copy);
    for (int i = 0; i < expression.getNumEntries(); ++i)
        mapped.addEntry(expression.getParamId(i), expression.getCoef(i));
    *result = mapped;
    return Err_Success;
}

// ---- Transferring the result to copies ----------------------------------------------------------------------------

template <class Map>
void FamDimConstrGroupPropagation::propagate(Map* map, bool replace, const char* warning) {
    // New entries are collected apart from the map. Inserting them during the loop could make it
    // visit them as well and treat the copies as sources.
    Map copied;
    for (const auto& [key, value] : *map) {
        FamDimConstrGroupContext::Copies copies;
        // Non-zero means failure. A key outside the recorded elements succeeds with no copies, so
        // it passes through without a warning and stays as it is.
        if (m_groups.mapKeyToCopies(key, &copies)) {
            A_WARN(warning);
            continue;
        }
        for (int i = 0; i < copies.keys.size(); ++i) {
            typename Map::mapped_type mapped;
            // A value that can't be mapped to one copy is left out for that copy alone; the others
            // still get theirs.
            if (m_groups.remap(value, copies.rootId, copies.groupIds[i], &mapped))
                A_WARN(warning);
            else
                copied.insert_or_assign(copies.keys[i], std::move(mapped));
        }
    }
    for (auto& [key, value] : copied) {
        // With replace, the root's result overrides what the copy already has under the key;
        // without it, an existing entry of the copy wins.
        if (replace)
            map->insert_or_assign(key, std::move(value));
        else
            map->emplace(key, std::move(value));
    }
}

// Applies the transfer to each result map of the manager, after the system has been solved for the
// root groups. The set of propagated drivers has keys but no values, so it is handled separately
// at the end.
void FamDimConstrGroupPropagation::run() {
    if (!FamDimConstrGroupContext::isOn())
        return;
    static constexpr const char* noMapping = "No mapping";
    static constexpr const char* noReference = "No mapping in group propagation of driven dimensions";
    // The two maps of parameter expressions only gain missing entries, whereas the results below
    // overwrite those of the copies.
    propagate(&m_mgr.m_paramExprs, false, noMapping);
    propagate(&m_mgr.m_additionalParamExprs, false, noMapping);
    propagate(&m_mgr.m_drivenDimSegs, true, noMapping);
    propagate(&m_mgr.m_ignoredDimValueExprs, true, noMapping);
    propagate(&m_mgr.m_overconstrDimSegs, true, noMapping);
    propagate(&m_mgr.m_fixedRefs, true, noReference);
    propagate(&m_mgr.m_additionalFixedRefs, true, noReference);
    propagate(&m_mgr.m_redundantConstrs, true, noMapping);
    // Collected separately for the same reason as in propagate: the set must not grow while the
    // loop runs over it.
    kvo::Set<ElementIdIntPair> copied;
    for (const ElementIdIntPair& key : m_mgr.m_propagatedDrivers) {
        FamDimConstrGroupContext::Copies copies;
        if (m_groups.mapKeyToCopies(key, &copies))
            A_WARN(noMapping);
        // After a failure, copies is still empty, so this inserts nothing for that key.
        copied.insert(copies.keys.begin(), copies.keys.end());
    }
    // Forms the union: keys already in the manager's set simply stay behind in the local one.
    m_mgr.m_propagatedDrivers.merge(copied);
}
