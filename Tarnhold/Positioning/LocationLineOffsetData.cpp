/*
 * Stores the offset settings for the two ends of a member and reports changes to the positioning
 * cell that owns them. The getters check the index and return a copy of the array entry. The
 * setters check the index, return early if nothing would change, call touch and only then write.
 * Touching has to come first because the owner is to be notified before the old values are lost.
 * Deletion of a reference element goes through setOffsetAtEnd and so follows the same path.
 */
#include "Positioning/LocationLineOffsetData.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/VecOps.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/Element.h"

A_CLASS_DEF(LocationLineOffsetData, AObject, A_CREATE)
A_FIELDS(LocationLineOffsetData, 1, A_F(m_pOwnerCell), A_F(m_offset), A_F(m_offsetType), A_F(m_offsetYRefType),
         A_F(m_offsetZRefType), A_F(m_refElemId), A_F(m_isOffsettingEnabled))

#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\LocationLineOffsetData.gen", signature }

namespace {
// Runs before any array access, since an index such as -1 or 2 would read outside the two entries.
// The caller passes its own entry point and line so that the error names the public method.
void checkEnd(const EntryPoint& ep, int line, int end) {
    ep.check<ArgumentException>(line, end == 0 || end == 1, "idx", "idx must be 0 or 1");
}
}  // namespace

// Without an owner cell, as in a default constructed object, values can be changed and nobody is
// notified.
void LocationLineOffsetData::touch(int end) const {
    if (m_pOwnerCell)
        m_pOwnerCell->preTouchElementAndTouchOffsetAtom(end);
}

// The text argument repeats the result type as it is spelled in the signature string, so the two
// must be changed together.
#define A_GETTER(result, text, name, member)                                   \
    result LocationLineOffsetData::name(int idx) const {                       \
        A_ENTRY(text " __cdecl LocationLineOffsetData::" #name "(int) const"); \
        checkEnd(ep, __LINE__, idx);                                           \
        return member[idx];                                                    \
    }
A_GETTER(XYZ, "class XYZ", getOffsetAtEnd, m_offset)
A_GETTER(LocationLineOffsetType::Enum, "enum LocationLineOffsetType::Enum", getOffsetTypeAtEnd, m_offsetType)
A_GETTER(OffsetYReferenceType::Enum, "enum OffsetYReferenceType::Enum", getOffsetYRefTypeAtEnd, m_offsetYRefType)
A_GETTER(OffsetZReferenceType::Enum, "enum OffsetZReferenceType::Enum", getOffsetZRefTypeAtEnd, m_offsetZRefType)
A_GETTER(ElementId, "class ElementId", getRefElemIdAtEnd, m_refElemId)
A_GETTER(bool, "bool", isOffsettingEnabledAtEnd, m_isOffsettingEnabled)

void LocationLineOffsetData::enableOffsettingAtEnd(int idx, bool enable) {
    A_ENTRY("void __cdecl LocationLineOffsetData::enableOffsettingAtEnd(int,bool)");
    checkEnd(ep, __LINE__, idx);
    if (m_isOffsettingEnabled[idx] == enable)
        return;
    touch(idx);
    m_isOffsettingEnabled[idx] = enable;
}

bool LocationLineOffsetData::resetOffsettingAtEnd(int idx) {
    A_ENTRY("bool __cdecl LocationLineOffsetData::resetOffsettingAtEnd(int)");
    checkEnd(ep, __LINE__, idx);
    // Skips the touch if the end is already reset. A new object is not in that state, because its
    // offset type starts as JoinedElem: the first reset touches and writes, a second one returns
    // here. An offset within the tolerance counts as zero and is left as it is.
    if (!m_isOffsettingEnabled[idx] && m_offsetType[idx] == LocationLineOffsetType::Disabled &&
        vecLength(m_offset[idx]) <= kVecTolerance && !m_refElemId[idx].isValid() &&
        m_offsetYRefType[idx] == OffsetYReferenceType::Disabled &&
        m_offsetZRefType[idx] == OffsetZReferenceType::Disabled)
        return true;
    touch(idx);
    m_isOffsettingEnabled[idx] = false;
    m_offsetType[idx] = LocationLineOffsetType::Disabled;
    m_offset[idx] = XYZ();
    m_refElemId[idx] = ElementId();
    m_offsetYRefType[idx] = OffsetYReferenceType::Disabled;
    m_offsetZRefType[idx] = OffsetZReferenceType::Disabled;
    return true;
}

void LocationLineOffsetData::setOffsetAtEnd(int idx, LocationLineOffsetType::Enum offsetType, const XYZ& offset,
                                            ElementId refElemId) {
    A_ENTRY(
        "void __cdecl LocationLineOffsetData::setOffsetAtEnd(int,enum LocationLineOffsetType::Enum,"
        "const class XYZ &,class ElementId)");
    ep.named(__LINE__, offsetType, "offsetType");
    checkEnd(ep, __LINE__, idx);
    // The coordinates are compared exactly, without the tolerance used in resetOffsettingAtEnd, so
    // even a tiny change is stored and reported.
    const XYZ& old = m_offset[idx];
    if (m_offsetType[idx] == offsetType && m_refElemId[idx] == refElemId && old.x == offset.x && old.y == offset.y &&
        old.z == offset.z)
        return;
    touch(idx);
    m_offsetType[idx] = offsetType;
    m_offset[idx] = offset;
    m_refElemId[idx] = refElemId;
}

void LocationLineOffsetData::setOffsetRefAtEnd(int idx, ElementId refElemId, OffsetYReferenceType::Enum offYRef,
                                               OffsetZReferenceType::Enum offZRef) {
    A_ENTRY(
        "void __cdecl LocationLineOffsetData::setOffsetRefAtEnd(int,class ElementId,"
        "enum OffsetYReferenceType::Enum,enum OffsetZReferenceType::Enum)");
    ep.named(__LINE__, offYRef, "offYRef");
    ep.named(__LINE__, offZRef, "offZRef");
    checkEnd(ep, __LINE__, idx);
    if (m_refElemId[idx] == refElemId && m_offsetYRefType[idx] == offYRef && m_offsetZRefType[idx] == offZRef)
        return;
    touch(idx);
    // The reference element is shared with setOffsetAtEnd, so the later of the two calls decides
    // it. The offset and its type are kept.
    m_refElemId[idx] = refElemId;
    m_offsetYRefType[idx] = offYRef;
    m_offsetZRefType[idx] = offZRef;
}

void LocationLineOffsetData::addDeletionParents(kvo::Set<ElementId>* parents) const {
    for (const ElementId id : m_refElemId)
        if (parents && id.isValid())
            parents->insert(id);
}

void LocationLineOffsetData::updateForDeletion(Element* elem, const kvo::Closure1<ElementId, bool>& isDeleted) {
    A_ENTRY(
        "void __cdecl LocationLineOffsetData::updateForDeletion(class Element *,"
        "const class kvo::Closure1<class ElementId,bool> &)");
    ep.notNull(__LINE__, elem, "elem");
    for (int end = 0; end < 2; ++end)
        if (m_refElemId[end].isValid() && isDeleted(m_refElemId[end])) {
            // Only the end whose reference is deleted is cleared: if end 0 refers to A, end 1 to B
            // and only B goes, end 0 keeps its offset. The enabled flag and the y and z reference
            // types are not changed.
            elem->preTouch();
            setOffsetAtEnd(end, LocationLineOffsetType::Disabled, XYZ(), ElementId());
        }
}
