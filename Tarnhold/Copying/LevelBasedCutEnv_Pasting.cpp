// Where the copies go: first their parents are found, then each is moved once.
#define A_SOURCE "CopyPaste\\LevelBasedCutEnv"
#include "Copying/LevelBasedCutEnv.h"
#include "Copying/LevelMapping.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

using IdSet = kvo::Set<ElementId>;

DebugModes::DebugMode s_changeElevationLater(
    "ChangeElevationInDoTranslationIfAny", 5,
    "Move the pasted elements to the destination elevation in doTranslationIfAny instead of moveToNewPlane.");

}  // namespace

// ---- Parents -----------------------------------------------------------------------------------------------------

Err LevelBasedCutEnv::mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                                 const IdSet& parents, ParentMappingForPaste* mapping) {
    const Level* level = getLevel(doc);
    if (const Err err = KrnCuttingEnvironment::mapParents(doc, view, mayCreateLevels, sketchPlaneId, parents, mapping))
        return err;
    ADocument* source = getDocument();
    const AllowUnplacedElemAccess unplaced(doc), unplacedInSource(source);
    const bool isSameDocument = doc == source;
    const unsigned mode = (mayCreateLevels ? LevelMappingMode::CreateMissing : 0u) |
                          (isSameDocument ? LevelMappingMode::SameDocument : 0u);
    bool areKept = false;
    if (const Err err = mapLevelsOfCut(source, doc, mode, getElevDelta(doc), level ? level->getElevation() : 0.0,
                                       &m_levelInfos, &areKept))
        return err;
    m_newViewIds.clear();
    if (const Err err = mapDBViewParents(doc, parents, isSameDocument, areKept, m_dbViewInfos, m_levelInfos, mapping,
                                         &m_newViewIds))
        return err;
    return addLevelMappings(parents, m_levelInfos, mapping);
}

// ---- Places ------------------------------------------------------------------------------------------------------

// A shift already contains the difference of the levels. A turn does not reach what follows its level: that is turned
// at its old height, and then goes up or down with the level.
Err LevelBasedCutEnv::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    if (const Err err = updateGenericParents(doc, view))
        return err;
    m_translatedIds.clear();
    if (getCutting()->specificDBViewIds().size() == 1)
        if (const Err err = putIntoView(doc, view, trf))
            return err;
    if (s_changeElevationLater || trf.isIdentity())
        return Err_Success;
    if (trf.isTranslation()) {
        translateElements(doc, view, trf.getOrigin());
        return Err_Success;
    }
    const XYZ rise(0, 0, getElevDelta(doc));
    IdSet toTurn(getIdArr().begin(), getIdArr().end());
    std::erase_if(toTurn, [this](ElementId id) { return m_translatedIds.count(id) != 0; });
    const Err err = transformElements(doc, toTurn, Trf::translation(-rise) * trf);
    if (err && err != Err_NotApplicable)
        return err;
    return translateElements(doc, view, rise);
}

Err LevelBasedCutEnv::doTranslationIfAny(ADocument* doc, const DBView* view, bool) {
    const double rise = getElevDelta(doc);
    return std::fabs(rise) <= kVecTolerance ? Err_Success : translateElements(doc, view, {0, 0, rise});
}

namespace {

class CopiesAndLevels : public PickIsMemberOfElementIdSet {
public:
    CopiesAndLevels(const IdSet& all, const Arr<const Pick*>& copies)
        : PickIsMemberOfElementIdSet(all), m_copies(copies) {}
    const Arr<const Pick*>* getMovedPicks() const override { return &m_copies; }

private:
    const Arr<const Pick*>& m_copies;
};

}  // namespace

// Levels that stand for those of the copies count as moved too: what keeps its height above them stays as it is. Copies
// that go up or down on their own levels do not.
Err LevelBasedCutEnv::translateElements(ADocument* doc, const DBView* view, const XYZ& shift) {
    IdSet moving(getIdArr().begin(), getIdArr().end());
    const bool isOnSameLevel = std::fabs(getElevDelta(doc)) <= kVecTolerance && std::fabs(shift.z) > kVecTolerance;
    for (const LevelCutLevelInfo& level : m_levelInfos)
        if (level.m_mappedLevelId.isValid() && !isOnSameLevel)
            moving.insert(level.m_mappedLevelId);
    OwnerArr<Pick> owned;
    Arr<const Pick*> picks;
    for (const ElementId id : getIdArr())
        if (doc->getElement(id) && !m_translatedIds.count(id)) {
            owned.append(new Pick(id));
            picks.push_back(owned.back());
        }
    const CopiesAndLevels areMoving(moving, picks);
    GenTrfArgs args;
    args.viewId = view ? view->getId() : ElementId();
    args.predicate = &areMoving;
    const Err err = MoveHelper::genericTrfPicks(doc, picks, shift, nullptr, args);
    m_translatedIds.insert(moving.begin(), moving.end());
    return err == Err_NotApplicable ? Err_Success : err;
}

// ---- Views -------------------------------------------------------------------------------------------------------

// What belongs to the view, and, when there is nothing else, also what can follow it there.
IdSet LevelBasedCutEnv::findThoseOfView(const ADocument* doc) const {
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    const IdSet requested(getRequestedIdArr().begin(), getRequestedIdArr().end());
    IdSet others(getIdArr().begin(), getIdArr().end());
    std::erase_if(others, [&](ElementId id) { return requested.count(id) != 0; });
    IdSet found, followers;
    bool canAllFollow = true;
    for (const IdSet* ids : {&requested, static_cast<const IdSet*>(&others)}) {
        IdSet ofView;
        for (const ElementId id : *ids) {
            const Element* element = doc->getElement(id);
            if (!element || (groups.isGroupElement(element) && !element->isElementViewSpecific()))
                continue;
            const PasteHelper* helper = element->getPasteHelper();
            IdSet views;
            helper->insertSpecificDBViewIds(&views);
            if (!views.empty())
                ofView.insert(id);
            else if (ElementCutting::isDummy(doc, id) || helper->canParticipateInDBViewBasedCutting())
                followers.insert(id);
            else
                canAllFollow = false;
        }
        if (ids == &requested || canAllFollow)
            found.insert(ofView.begin(), ofView.end());
        if (!canAllFollow)
            return found;
    }
    found.insert(followers.begin(), followers.end());
    return found;
}

Err LevelBasedCutEnv::putIntoView(ADocument* doc, const DBView* view, const Trf& trf) {
    if (!view)
        return Err_Failure;
    const IdSet ids = findThoseOfView(doc);
    // What was drawn for elements that are copied with it stays with these.
    const bool isAllOfView = std::all_of(getRequestedIdArr().begin(), getRequestedIdArr().end(),
                                         [&](ElementId id) { return ids.count(id) != 0; });
    const Trf way = isAllOfView ? trf * getWayToView(view) : trf;
    const UpdateForPasteArgs args(getCutting());
    const bool keepsUpright = vecsAreParallelExact({way.getX().z, way.getY().z, way.getZ().z}, {0, 0, 1}) == 1;
    for (const ElementId id : ids) {
        Element* element = doc->getElement(id);
        const bool isKept = element->isElementGroupMember(true) && element->isLockedForRegen();
        const Err err = isKept ? Err_Success
                               : element->getPasteHelper()->updateForPasteInView(doc, view, nullptr, ids, &way, &args);
        if (err && err != Err_NotApplicable)
            return err;
        if (err == Err_NotApplicable) {
            if (!ElementCutting::isDummy(doc, id))
                continue;
            MoveHelper* helper = element->getMoveHelper();
            if (keepsUpright || helper->allowMirrorOrRotateZ())
                helper->transformWithIds(way, ids, nullptr);
        }
        m_translatedIds.insert(id);
    }
    return Err_Success;
}

Err LevelBasedCutEnv::finishPaste(ADocument* doc, const DBView* view) {
    dropEmptyViews(doc, m_newViewIds);
    return KrnCuttingEnvironment::finishPaste(doc, view);
}
