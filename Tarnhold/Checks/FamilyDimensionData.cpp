/*
 * Gathers the ids of the dimensions in a family document and answers questions about them by
 * position. initializeData fills the list, and getDimension looks the element up again from its id
 * on each call; isDimensionLock and getGeomRefs build on that. Callers loop from 0 to
 * getDimensionNum() and must expect null or a failure for a position.
 */
#include "Checks/FamilyDimensionData.h"

#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Module/ModuleStatics.h"
#include "TovelDB/Document/ADocument.h"

A_SINGLETON(FamilyDimensionData, s_moduleStatics)

FamilyDimensionData* getOrAddFamilyDimensionData(ADocument* doc) {
    getFamilyDimensionData().getOrAddData(doc);
    return &getFamilyDimensionData();
}

FamilyDimensionData::~FamilyDimensionData() = default;

void FamilyDimensionData::initializeData(ADocument* doc) {
    if (!doc || !doc->isFamilyOwned())
        return;
    m_pADoc = doc;
    m_arrDimIds.clear();
    // Contents hold members of many kinds, so the cast picks out the dimensions.
    if (const auto* family = doc->getElementAs<Family>(doc->getOwnerFamilyId()))
        for (const auto& [id, index] : family->getContents())
            if (doc->getElementAs<Dimension>(id))
                m_arrDimIds.append(id);
}

void FamilyDimensionData::cleanData() {
    m_pADoc = nullptr;
    m_arrDimIds.clear();
}

const Dimension* FamilyDimensionData::getDimension(int index) const {
    // With 3 ids, positions 0 to 2 pass, while -1, 3 or a missing document give null.
    const bool isThere = m_pADoc && index >= 0 && index < getDimensionNum();
    return isThere ? m_pADoc->getElementAs<Dimension>(m_arrDimIds[index]) : nullptr;
}

bool FamilyDimensionData::isDimensionLock(int index) const {
    const Dimension* dimension = getDimension(index);
    if (!dimension)
        return false;
    ElementEvaluator evaluator(dimension);
    for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
        if (dimension->isSegLocked(evaluator, seg))
            return true;
    return false;
}

Err FamilyDimensionData::getGeomRefs(int index, Arr<const GeomRef*>* refs) const {
    const Dimension* dimension = getDimension(index);
    if (!refs || !dimension)
        return Err_Failure;
    const auto* withRefs = asKindOf<const DimWithSegRefs>(dimension);
    // Success with nothing appended; FamilyDimensionReferencesRule then finds no pair and reports
    // the dimension.
    if (!withRefs)
        return Err_Success;
    ElementEvaluator evaluator(dimension);
    for (const WitnessRefInfo& witness : withRefs->getWitnessRefs(evaluator)) {
        if (!witness.getRefPtr())
            continue;
        const GeomRef* ref = witness.getRefPtr()->getDefiningGeomRef();
        // References appended before this point stay in refs, so use them only on success.
        if (!ref)
            return Err_Failure;
        refs->append(ref);
    }
    return Err_Success;
}
