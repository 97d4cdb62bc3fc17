// Keeps a map from member index to reference kind and name, and translates between those indices
// and the geometry tags of a family type. Both translations get the map through the type's family
// and the geometry step from the type itself, and give -1 if either is missing. The kind decides
// whether a face is looked up by position or by index, and the way back reads the same slots of
// the history. A change to how one direction lays out a history therefore needs the same change in
// the other.
#define A_SOURCE "Elem\\FamilyReferenceIdxMgr"
#include "Family/FamilyReferenceIdxMgr.h"

#include "Family/Family.h"
#include "Formex/GeomTableIters.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFace.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "Types/FamilySymbol.h"

#include <iterator>

A_RECORD_DEF(FamilyReferenceIdxMgr)
A_FIELDS(FamilyReferenceIdxMgr, 1, A_F(m_idxToRefMap))

void FamilyReferenceIdxMgr::setReference(int index, FamilyInstanceReferenceType::Enum type, const AString& name) {
    // An existing entry is replaced as a whole, so leaving out the name clears an earlier one.
    m_idxToRefMap[index] = {type, name};
}

FamilyInstanceReferenceType::Enum FamilyReferenceIdxMgr::getReferenceType(int index) const {
    const auto found = m_idxToRefMap.find(index);
    return found == m_idxToRefMap.end() ? FamilyInstanceReferenceType::NotAReference : found->second.first;
}

AString FamilyReferenceIdxMgr::getReferenceName(int index) const {
    const auto found = m_idxToRefMap.find(index);
    return found == m_idxToRefMap.end() ? AString() : found->second.second;
}

int FamilyReferenceIdxMgr::findIndexByName(const AString& name) const {
    // Entries set without a name have an empty one, and a blank search must not find them.
    // Trimming serves this test only; the comparison below uses the name as given.
    if (name.trimmed().empty())
        return -1;
    for (const auto& [index, reference] : m_idxToRefMap)
        if (reference.second == name)
            return index;
    return -1;
}

void FamilyReferenceIdxMgr::getIndicesOfType(FamilyInstanceReferenceType::Enum type, Arr<int>* indices) const {
    if (!indices) {
        A_WARN("Null pIdxArr");
        return;
    }
    // Indices that are already in the array stay there.
    for (const auto& [index, reference] : m_idxToRefMap)
        if (reference.first == type)
            indices->append(index);
}

void FamilyReferenceIdxMgr::dump(ADumpContext& out) const {
    for (const auto& [index, reference] : m_idxToRefMap)
        out.printf("[%d] : %s : %s\n", index, getReferenceTypeName(reference.first).c_str(), reference.second.c_str());
    out.Flush();
}

AString getReferenceTypeName(FamilyInstanceReferenceType::Enum type) {
    // The kind is used as the position in this table, so the texts must keep the order of the
    // enum. Values outside 0 to 11 give the question marks.
    static constexpr const char* texts[] = {
        "String_Reference_Left",
        "String_Reference_CenterLeftRight",
        "String_Reference_Right",
        "String_Reference_Front",
        "String_Reference_CenterFrontBack",
        "String_Reference_Back",
        "String_Reference_Bottom",
        "String_Reference_CenterElevation",
        "String_Reference_Top",
        "String_Reference_Strong",
        "String_Reference_Weak",
        "String_Reference_NotAReference",
    };
    return type >= 0 && type < static_cast<int>(std::size(texts)) ? AString::loadStr(texts[type]) : AString("???");
}

// ---- References in the geometry of a type ----------------------------------------------------------------------

namespace {
// Positional references have a face history for their position, strong and weak ones for their index.
bool isPositional(FamilyInstanceReferenceType::Enum type) {
    return type < FamilyInstanceReferenceType::StrongReference;
}

const FamilyReferenceIdxMgr* getReferences(const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    if (!family)
        A_WARN("No family");
    return family ? family->getFamilyReferenceIdxMgr() : nullptr;
}

const GeomStep* getBaseStep(const FamilySymbol& type) {
    const GeomStep* step = type.getFamSymBaseGStep();
    if (!step)
        A_WARN("No GeomStep");
    return step;
}
}  // namespace

int FamilySymbol::getRefGeomTagFromIndex(int refIndex) const {
    const FamilyReferenceIdxMgr* references = getReferences(*this);
    const auto type = references ? references->getReferenceType(refIndex) : FamilyInstanceReferenceType::NotAReference;
    // The step is fetched only for real references, so that other indices don't cause its warning.
    const GeomStep* step = type == FamilyInstanceReferenceType::NotAReference ? nullptr : getBaseStep(*this);
    if (!step)
        return -1;
    // The index plays no part here: two members with the same position lead to the same face.
    if (isPositional(type))
        return step->getFaceId(FaceHist(FaceHistoryKind::ReferenceFace, type));
    const MatchingFaceHistTableIter face(*step, FaceHist(FaceHistoryKind::CopiedFace, -1, refIndex));  // with any tag
    return !face.isDone() ? face.getId() : step->getCurveId(CurveHist(CurveHistoryKind::ReferenceCurve, refIndex));
}

int FamilySymbol::getRefIndexFromGeomTag(int geomTag) const {
    const FamilyReferenceIdxMgr* references = getReferences(*this);
    const GeomStep* step = references ? getBaseStep(*this) : nullptr;
    // The histories of this step describe only what it generated itself, so tags from other
    // generators end here.
    if (!step || getGeomGeneratorIdFromId(geomTag) != step->getGeneratorId())
        return -1;
    const GNode* node = getGeometryFromId(geomTag);
    if (asKindOf<GFace>(node)) {
        FaceHist history;
        if (step->getFaceHistForIdAndType(geomTag, FaceHistoryKind::ReferenceFace, &history)) {
            Arr<int> indices;
            // The face tells only the position, which is ambiguous if several members have it:
            // with members 4 and 9 both at the left, the result is -1.
            references->getIndicesOfType(static_cast<FamilyInstanceReferenceType::Enum>(history[1]), &indices);
            return indices.size() == 1 ? indices[0] : -1;
        }
        // The index is in slot 2 of a copied face, after the kind and the tag, but in slot 1 of a
        // reference curve.
        return step->getFaceHistForIdAndType(geomTag, FaceHistoryKind::CopiedFace, &history) ? history[2] : -1;
    }
    CurveHist history;
    const bool isReference =
        asKindOf<GCurve>(node) && step->getCurveHistForIdAndType(geomTag, CurveHistoryKind::ReferenceCurve, &history);
    return isReference ? history[1] : -1;
}
