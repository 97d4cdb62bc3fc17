// Positions the copies: first their parents are found, then each copy is moved exactly once.
#include "Copying/LevelBasedCutEnv.h"
#include "Copying/LevelMapping.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Trf.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <memory>

namespace {

using IdSet = kvo::Set<ElementId>;

DebugModes::DebugMode s_changeElevationLater(
    "ChangeElevationInDoTranslationIfAny", 5,
    "Move the pasted elements to the destination elevation in doTranslationIfAny instead of moveToNewPlane.");

bool keepsUpright(const Trf& trf) {
    return vecsAreParallelExact({trf.getX().z, trf.getY().z, trf.getZ().z}, {0, 0, 1}) == 1;
}

// Whether the level that the copy has found by itself was replaced.
bool isOnNewLevel(const Element& copy) { return std::fabs(LevelTie::getRiseToCome(&copy)) > kVecTolerance; }

// Whether a component or its plane is on a face of an element that wasn't copied, such as the ceiling of the original
// storey.
bool liesOnOther(const ADocument& doc, ElementId id, const IdSet& copies) {
    const auto* instance = doc.getElementAs<FamilyInstance>(id);
    const auto* plane = doc.getElementAs<SketchPlane>(
        instance && instance->isWorkPlaneBasedInst() ? instance->getFreeFamilyHostId() : id);
    const Element* carrier = plane ? plane->getRefElem_() : nullptr;
    return carrier && !asKindOf<Level>(carrier) && !copies.count(carrier->getId());
}

// An in-place component with a tie raises all of its content itself.
bool isRaisedByTie(const SketchPlane& plane) {
    const ADocument* doc = plane.getDocument();
    const auto* family = doc->getElementAs<Family>(plane.getFamilyId());
    const auto* type =
        family && family->isInPlace() ? doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId()) : nullptr;
    return type && LevelTie::find(doc->getElement(type->getOwnerInstanceId()));
}

// Groups move their members within their sketch planes. If a plane is only used by members, moving it as well would
// move them twice. Face-based members follow their plane.
void leaveOutPlanesOfGroups(const ADocument& doc, IdSet* ids) {
    kvo::Map<ElementId, bool> planes;  // whether everything in the plane moves with a group
    for (const ElementId id : *ids)
        if (const Element* element = doc.getElement(id)) {
            const auto* sketch = asKindOf<Sketch>(element);
            const ElementId plane =
                sketch ? sketch->getSketchPlaneId() : element->getPasteHelper()->getSketchPlaneParentId();
            if (plane.isValid())
                planes.emplace(plane, true).first->second &= isHeldByGroup(*element);
        }
    for (const auto& [id, isOfGroups] : planes) {
        const auto* plane = doc.getElementAs<SketchPlane>(id);
        if (isOfGroups && !(plane && asKindOf<HostObj>(plane->getRefElem_())))
            ids->erase(id);
    }
}

// Places components that must stay upright, and rotates them about the vertical as far as needed. They are removed from
// `ids`, together with their nested parts, which follow them.
void placeUpright(ADocument* doc, const Trf& trf, IdSet* ids) {
    for (const ElementId id : IdSet(*ids)) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (!instance || instance->isElementViewSpecific() || instance->getMoveHelper()->allowMirrorOrRotateZ())
            continue;
        ids->erase(id);
        if (instance->getSuperInstanceId().isValid())
            continue;
        const XYZ up(0, 0, 1), from = instance->getTrf().getOrigin(), direction = instance->getTrf().getX();
        XYZ turned = trf.mapVector(direction);
        turned.z = 0.0;
        Trf turn;
        if (!vecUnit(&turned))
            turn.setToRotation(up, vecAngle(direction, turned, up));
        transformElements(doc, {id}, Trf::translation(trf.mapPoint(from)) * turn * Trf::translation(-from));
    }
}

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
    m_otherLevelIds.clear();
    if (!isSameDocument)
        mapOtherLevels(doc, mapping);
    m_newViewIds.clear();
    if (const Err err = mapDBViewParents(doc, parents, isSameDocument, areKept, m_dbViewInfos, m_levelInfos, mapping,
                                         &m_newViewIds))
        return err;
    return addLevelMappings(parents, m_levelInfos, mapping);
}

// ---- Positions ---------------------------------------------------------------------------------------------------

// Whether the levels that replace the old ones have other heights.
bool LevelBasedCutEnv::isAnyLevelElsewhere(const ADocument* doc) const {
    return std::fabs(getElevDelta(doc)) > kVecTolerance ||
           std::ranges::any_of(m_levelInfos, [&](const LevelCutLevelInfo& info) {
               const auto* level = doc->getElementAs<Level>(info.m_mappedLevelId);
               return level && !almostEqual(level->getElevation(), info.m_elevation);
           });
}

// Copies can do without the level that a roof has found by itself, so it may not be mapped. Then the nearest one
// replaces it, unless another level of the source is nearer to that one.
ElementId LevelBasedCutEnv::findLevelInstead(ADocument* doc, double elevation) const {
    for (const LevelCutLevelInfo& info : m_levelInfos)
        if (almostEqual(info.m_elevation, elevation) && info.m_mappedLevelId.isValid())
            return info.m_mappedLevelId;
    ElementId found, back;
    double above = 0.0, aboveBack = 0.0;
    const bool isNearest = !findBestMatchingLevel(doc, elevation + getElevDelta(doc), &found, &above) &&
                           !findBestMatchingLevel(getDocument(), elevation - above, &back, &aboveBack) &&
                           almostEqual(aboveBack, -above);
    return isNearest ? found : ElementId();
}

// For levels that the copies could do without, such as that of a ledge, which only its plane refers to.
void LevelBasedCutEnv::mapOtherLevels(ADocument* doc, ParentMappingForPaste* mapping) {
    LevelCutLevelInfoSet levels;
    findExistingLevels(getDocument(), &levels);
    for (const LevelCutLevelInfo& level : levels)
        if (const ElementId instead = findLevelInstead(doc, level.m_elevation);
            instead.isValid() && !getCutting()->cutElements().count(level.m_levelId)) {
            mapping->addMapping(level.m_levelId, instead);
            m_otherLevelIds.insert(instead);
        }
}

// Roofs, gables, and pipes and trusses that are pasted alone are moved to the chosen level like everything that belongs
// to no level. Then they follow the one that replaces theirs, which may be higher or lower above the chosen one.
void LevelBasedCutEnv::followOwnLevels(ADocument* doc) {
    const double rise = getElevDelta(doc);
    if (doc == getDocument() && std::fabs(rise) <= kVecTolerance)
        return;
    for (const ElementId id : getIdArr()) {
        Element* copy = doc->getElement(id);
        auto* component = doc == getDocument() ? nullptr : asKindOf<FamilyInstance>(copy);
        const ElementId* originalId = component ? kvo::find(getCutting()->getPastedToOriginalMap(), id) : nullptr;
        if (const auto* original = originalId ? getDocument()->getElementAs<FamilyInstance>(*originalId) : nullptr)
            followLevelsOfPastedBrace(*original, component);
        const LevelTie* tie = LevelTie::find(copy);
        const auto* plane = tie && doc != getDocument() && !getLevel(doc)
                                ? doc->getElementAs<SketchPlane>(copy->getPasteHelper()->getSketchPlaneParentId())
                                : nullptr;
        if (tie && isOnNewLevel(*copy) && getInPlaceFamilyId(*copy).isValid()) {
            // In the next regeneration, it would be raised too late, and look for its level at its former height.
            const double ownRise = LevelTie::getRiseToCome(copy);
            const ElementId level = tie->getLevelId();
            tie->raise(copy, ownRise);
            LevelTie::changeLevel(copy, level, ownRise);
        } else if (plane || (tie && !isOnNewLevel(*copy))) {
            LevelTie::changeLevel(copy, findLevelInstead(doc, tie->getLevelHeight()),
                                  plane ? findRise(doc, *plane) : rise);
        }
    }
}

// First the copies are moved by the given transform.
Err LevelBasedCutEnv::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    if (const Err err = updateGenericParents(doc, view))
        return err;
    m_translatedIds.clear();
    m_hasRisen = false;
    for (const ElementId id : getIdArr())
        if (Element* copy = doc->getElement(id);
            std::fabs(getElevDelta(doc)) > kVecTolerance && copy && (copy->getSketchHelper() || !isOnNewLevel(*copy)))
            LevelTie::changeLevel(copy, ElementId());
    if (getCutting()->specificDBViewIds().size() == 1)
        if (const Err err = putIntoView(doc, view, trf))
            return err;
    if (s_changeElevationLater || trf.isIdentity())
        return Err_Success;
    const bool staysLevel = keepsUpright(trf) && std::fabs(trf.getOrigin().z) <= kVecTolerance;
    const Trf way = staysLevel ? trf : Trf::translation({0, 0, -getElevDelta(doc)}) * trf;
    IdSet moving(getIdArr().begin(), getIdArr().end());
    leaveOutPlanesOfGroups(*doc, &moving);
    if (way.isTranslation())
        return translateElements(doc, view, way.getOrigin(), moving, moving);
    std::erase_if(moving, [this](ElementId id) { return m_translatedIds.count(id) != 0; });
    if (!keepsUpright(way))
        placeUpright(doc, way, &moving);
    // Rotated elements lose the planes and hosts that would move them up, so they are moved up before the rotation.
    if (keepsUpright(way) && isAnyLevelElsewhere(doc)) {
        if (const Err err = doTranslationIfAny(doc, view, false))
            return err;
        m_hasRisen = true;
        if (const Err err = doc->regenerate(RegenerateOptions("moveToNewPlane")))
            return err;
    }
    const Err err = transformElements(doc, moving, way);
    return err == Err_NotApplicable ? Err_Success : err;
}

// How far the storey that replaces the one of the plane is above it.
double LevelBasedCutEnv::findRise(ADocument* doc, const SketchPlane& plane) const {
    const ElementId* original = kvo::find(getCutting()->getPastedToOriginalMap(), plane.getId());
    const double* storey = original ? kvo::find(m_storeysOfPlanes, *original) : nullptr;
    const auto* other = storey ? doc->getElementAs<Level>(findLevelInstead(doc, *storey)) : nullptr;
    return other ? other->getElevation() - *storey : getElevDelta(doc);
}

// In another project, each plane rises with its own storey, and everything in it follows. Planes at the height of their
// level only rise once they have a host. All of these are removed from `ids`. If a level was chosen, the others rise
// like everything else.
Err LevelBasedCutEnv::raisePlanes(ADocument* doc, const DBView* view, const IdSet& moving, IdSet* ids) {
    for (const ElementId id : IdSet(*ids)) {
        const auto* plane = doc->getElementAs<SketchPlane>(id);
        const Element* carrier = plane ? plane->getRefElem_() : nullptr;
        const bool isOnLevel = asKindOf<const Level>(carrier),
                   isOnMoving = carrier && moving.count(carrier->getId()) && (isOnLevel || !carrier->isPlaceholder());
        if (!plane || (isOnMoving && !isOnLevel))
            continue;
        const bool risesLater =
            isOnMoving && plane->followsReference_() && vecsAreParallel(plane->getZVector(), {0, 0, 1});
        if (getLevel(doc) && !risesLater)
            continue;
        ids->erase(id);
        const double rise = risesLater || isRaisedByTie(*plane) ? 0.0 : findRise(doc, *plane);
        IdSet rising{id};  // a ledge on a wall doesn't follow the plane within itself
        for (const ElementId user : ElemDepFunctions::getChildren(doc, id))
            if (doc->getElement(user)->getCurveDriver())
                rising.insert(user);
        if (const Err err = translateElements(doc, view, {0, 0, rise}, rising, rising))
            return err;
    }
    return Err_Success;
}

// A slanted column that keeps its angle rises with its foot. Otherwise it would be lengthened there, and end elsewhere.
Err LevelBasedCutEnv::raiseSlantedColumns(ADocument* doc, const DBView* view, const IdSet& moving, IdSet* ids) {
    for (const ElementId id : IdSet(*ids)) {
        const auto* column = doc->getElementAs<FamilyInstance>(id);
        const auto* level = column && column->isCurveDrivenColumnAngleDriven()
                                ? doc->getElementAs<Level>(column->getRefId(FamInstBaseOrTop::Base))
                                : nullptr;
        XYZ foot, top;
        if (!level || column->getEnds(&foot, &top))
            continue;
        ids->erase(id);
        const double height = level->getElevation() +
                              column->getStructColumnCurveDriver()->getStoredRefLevelOffset(FamInstBaseOrTop::Base);
        if (const Err err = translateElements(doc, view, {0, 0, height - foot.z}, {id}, moving))
            return err;
    }
    return Err_Success;
}

// Then the copies move with the levels that replace theirs, as if those had moved from the old levels. Elements keep
// their height above the level. Elements separated from their host face are moved individually.
Err LevelBasedCutEnv::doTranslationIfAny(ADocument* doc, const DBView* view, bool) {
    if (m_hasRisen)
        return Err_Success;
    IdSet ids(getIdArr().begin(), getIdArr().end()), moving = ids, alone;
    moving.insert(m_otherLevelIds.begin(), m_otherLevelIds.end());
    for (const LevelCutLevelInfo& level : m_levelInfos)
        if (level.m_mappedLevelId.isValid())
            moving.insert(level.m_mappedLevelId);
    if (const Err err = doc == getDocument() ? Err_Success : raisePlanes(doc, view, moving, &ids))
        return err;
    for (const ElementId id : ids)
        if (liesOnOther(*doc, id, moving))
            alone.insert(id);
    if (const Err err =
            translateElements(doc, view, {0, 0, getElevDelta(doc)}, alone, IdSet(getIdArr().begin(), getIdArr().end())))
        return err;
    std::erase_if(ids, [&](ElementId id) { return alone.count(id) != 0; });
    if (const Err err = raiseSlantedColumns(doc, view, moving, &ids))
        return err;
    const Err err = translateElements(doc, view, {0, 0, getElevDelta(doc)}, ids, moving);
    if (!err)
        followOwnLevels(doc);
    return err;
}

Err LevelBasedCutEnv::translateElements(ADocument* doc, const DBView* view, const XYZ& way, const IdSet& ids,
                                        const IdSet& moving) {
    if (vecLength(way) <= kVecTolerance)
        return Err_Success;
    OwnerArr<Pick> owned;
    Arr<const Pick*> picks;
    for (const ElementId id : ids)
        if (doc->getElement(id) && !m_translatedIds.count(id)) {
            owned.append(new Pick(id));
            picks.push_back(owned.back());
        }
    const PickIsMemberOfElementIdSet areMoving(moving);
    GenTrfArgs args;
    args.viewId = view ? view->getId() : ElementId();
    args.predicate = &areMoving;
    const Err err = MoveHelper::genericTrfPicks(doc, picks, way, nullptr, args);
    return err == Err_NotApplicable ? Err_Success : err;
}

// ---- Views -------------------------------------------------------------------------------------------------------

// Elements that belong to the view and, if there are no others, those that can follow them into another view.
IdSet LevelBasedCutEnv::findElementsOfView(const ADocument* doc) const {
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
    const IdSet ids = findElementsOfView(doc);
    if (!view)  // none was chosen: use the corresponding view of each element
        for (const ElementId id : ids)
            if (const DBView* own = doc->getElement(id)->getOwnerDBView())
                view = own;
    if (!view)
        return Err_Failure;
    // Annotations stay with the elements that they were drawn for, if those are copied, too.
    const bool isAllOfView = std::all_of(getRequestedIdArr().begin(), getRequestedIdArr().end(),
                                         [&](ElementId id) { return ids.count(id) != 0; });
    const Trf way = isAllOfView ? trf * getTransformToView(view) : trf;
    const UpdateForPasteArgs args(getCutting());
    const bool isUpright = keepsUpright(way);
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
            if (isUpright || helper->allowMirrorOrRotateZ())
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
