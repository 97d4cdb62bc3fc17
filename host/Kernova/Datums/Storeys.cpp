/*
 * Pairs the levels of one storey with those of another, and moves elements or their copies between
 * them. listLevels reads the levels an element uses in a fixed order, and findLevelPartners and
 * findStoreyAbove build a map from old levels to new ones. transformToStorey takes such a map: it
 * works out how far each element rises, replaces its levels, and then moves it only by what the
 * new level doesn't contribute by itself. Elements that rest on others take their rise from the
 * lowest one below. The rises must be known before the first level is replaced, because they are
 * read from the old levels.
 */
#include "Kernova/Datums/Storeys.h"

#include "Ferrox/DLLAccess_Ferrox.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

ElementId getGroundOfPart(const Element* part) {
    if (const auto* plane = asKindOf<const SketchPlane>(part))
        return plane->getRefElemId_();
    return asKindOf<const Instance>(part) ? part->getAssocLevelId() : ElementId();
}

ElementId getStoreyId(const Element& element) {
    const ElementId tied = LevelTie::getLevelId(&element);
    return tied.isValid() ? tied : element.getAssocLevelId();
}

// ---- Moving elements of a storey ------------------------------------------------------------------------------------

Trf withoutRiseOfLevel(const Element& element, const MovePickPredicate& moved, const Trf& trf) {
    // If the level moves too, it lifts the element, so the vertical part is taken off here or the
    // element would rise twice. A shift by (2, 0, 3) becomes (2, 0, 0); a rotation in the
    // transform is kept.
    const ElementId level = getStoreyId(element);
    return level.isValid() && moved.isMoved(level) ? Trf::translation({0.0, 0.0, -trf.getOrigin().z}) * trf : trf;
}

Err StoreyMoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    return genericTrfImpl(trf, PickIsMemberOfElementIdSet(ids), atoms);
}

Err StoreyMoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    return transform(withoutRiseOfLevel(*getElement(), moved, trf), atoms);
}

Arr<SketchPlane*> getOwnPlanes(const Sketch& sketch) {
    const ADocument* doc = sketch.getDocument();
    Arr<SketchPlane*> planes;
    for (const ElementId id : ElemDepFunctions::getChildren(doc, sketch.getId()))
        if (auto* plane = doc->getElementAs<SketchPlane>(id); plane && plane->getSketchId_() == sketch.getId())
            planes.push_back(plane);
    return planes;
}

// Prefers a plane that the sketch already owns, so repeated calls don't add equal ones. Otherwise
// a new plane is only made if the frame lies in the level and faces up: with the level at 3.0, a
// frame at 3.2 returns false and leaves the sketch unchanged.
bool putSketchOnLevel(Sketch* sketch, const Level& level, const Trf& frame) {
    ADocument* doc = sketch->getDocument();
    for (const SketchPlane* own : getOwnPlanes(*sketch))
        if (own->getRefElemId_() == level.getId() && own->getFrame().isEqual(frame, kVecTolerance)) {
            sketch->setSketchPlaneId(own->getId());
            return true;
        }
    const bool isOnLevel = std::abs(frame.getOrigin().z - level.getElevation()) <= kVecTolerance &&
                           vecAlmostEqual(frame.getZ(), {0.0, 0.0, 1.0});
    if (isOnLevel)
        sketch->setSketchPlaneId(
            doc->addElement(new SketchPlane(doc, newOnDatumPlaneRef(&level), sketch->getId(), &frame)));
    return isOnLevel;
}

// ---- Repeating elements on another storey ---------------------------------------------------------------------------

double getRise(const ADocument& doc, ElementId from, ElementId to) {
    // From a level at 6 to one at 3 the rise is -3. If either id isn't a level it is 0, and
    // transformToStorey relies on that for levels without a partner.
    const Level *lower = doc.getElementAs<Level>(from), *upper = doc.getElementAs<Level>(to);
    return lower && upper ? upper->getElevation() - lower->getElevation() : 0.0;
}

double getRise(const ADocument& doc, const LevelPartners& partners) {
    for (const auto& [level, partner] : partners)
        if (level != partner)
            return getRise(doc, level, partner);
    return 0.0;
}

LevelPartners findStoreyAbove(const ADocument& doc, ElementId level, double rise) {
    if (std::abs(rise) <= kVecTolerance)
        return {};
    Arr<ElementId> levels;
    findAllLevels(&doc, &levels, ElementId(), ElementId());
    LevelPartners partners;
    // Pairs whose distance matches the rise come first and stay, because emplace below doesn't
    // replace them. The rise may be negative, for a storey further down.
    for (const ElementId id : levels)
        for (const ElementId other : levels)
            if (std::abs(getRise(doc, id, other) - rise) <= 1e-6)
                partners[id] = other;
    if (!partners.count(level))
        return level.isValid() ? LevelPartners() : partners;
    const auto findNearest = [&](ElementId from, ElementId there, ElementId other) {
        const double height = doc.getElementAs<Level>(there)->getElevation() + getRise(doc, from, other);
        return findNearestLevel(&doc, height, ElementId(), ElementId())->getId();
    };
    // Storeys are compared one by one, upwards and downwards, because their differences in height add up.
    for (const int step : {1, -1}) {
        ElementId last = level;
        for (int i = levels.find(level) + step; i >= 0 && i < levels.size(); i += step) {
            const ElementId there = partners[last], nearest = findNearest(last, there, levels[i]);
            // A pair only counts if the search back from the partner returns to the same level.
            // With levels at 0, 3, 6.2 and 9.4 and a rise of 3, 0 goes to 3. The level at 3 is
            // then expected to go to 6 and gets 6.2; the way back gives 3.2, which is nearest to
            // 3, so the pair holds. The level at 9.4 finds only itself and gets no partner.
            if (nearest != levels[i] && findNearest(there, last, nearest) == levels[i])
                partners.emplace(levels[i], nearest);
            if (partners.count(levels[i]))  // otherwise it is a landing, or belongs to another house
                last = levels[i];
        }
    }
    return partners;
}

namespace {

// -1 if there is none, for instance above the top storey.
ElementId findPartner(const StoreyTransform& way, ElementId level) {
    const ElementId* partner = kvo::find(way.partners, level);
    return partner ? *partner : ElementId();
}

// ---- The levels of an element

using Heights = Arr<HeightHelper::Height>;

Heights getHeights(const Element& element) {
    const Owner<HeightHelper> heights = HeightHelper::createHelper(const_cast<Element*>(&element));
    return heights ? heights->getHeights() : Heights();
}

// Includes the members that the element places.
Arr<const Element*> withMembers(const Element& element) {
    // The list grows while it is walked, so members of members are included; the loop uses an
    // index because push_back may move the storage. The element itself comes first, and getHeight
    // and findCarrier, which stop at the first hit, depend on that.
    Arr<const Element*> all{&element};
    for (int i = 0; i < all.size(); ++i)
        if (const auto* owner = asKindOf<const MemberOwner>(all[i]))
            for (const auto& [place, id] : owner->getMembers())
                if (const Element* member = element.getDocument()->getElement(id))
                    all.push_back(member);
    return all;
}

// The plane on a level in which the slab or line was drawn, or on which the component was placed; null otherwise.
// Doesn't use the type, because former states of an element can't look it up.
const SketchPlane* getPlaneOnLevel(const Element& element) {
    const SketchHelper* slab = element.supportAssocLevelId() ? element.getSketchHelper() : nullptr;
    ElementId id;
    // Three ways lead to the plane: the sketch for anything but instances, the paste helper for
    // instances along a line, and the work plane parameter for other instances. A plane that
    // doesn't refer to a level is dropped at the end.
    if (!asKindOf<const Instance>(&element))
        id = slab && slab->getSketch() ? slab->getSketch()->getSketchPlaneId() : ElementId();
    else if (element.getCurveDriver())
        id = element.getPasteHelper()->getSketchPlaneParentId();
    else
        WorkPlaneInterface::hasWorkPlaneParam(&element, &id);
    const auto* plane = element.getDocument()->getElementAs<SketchPlane>(id);
    return plane && asKindOf<const Level>(plane->getRefElem_()) ? plane : nullptr;
}

// The levels that an in-place component was drawn on or that its parts were placed on; empty for others.
Arr<ElementId> findLevelsOfContent(const Element& component) {
    const ADocument* doc = component.getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(getInPlaceFamilyId(component));
    Arr<ElementId> levels;
    for (const ElementId id : family ? family->getContents().getIds() : Arr<ElementId>())
        if (const ElementId ground = getGroundOfPart(doc->getElement(id)); doc->getElementAs<Level>(ground))
            levels.push_back(ground);
    return levels;
}

// A level that was found automatically only counts if its partner is known.
ElementId getLevelOf(const Element& element, const LevelPartners& partners) {
    const ElementId found = LevelTie::getLevelId(&element);
    return partners.count(found) ? found : getBaseLevelId(element);
}

// Of its line or, without one, of its underside. The line of a wall is not always at its base. NaN if it has neither.
double getHeight(const Element& element) {
    Outline box;
    for (const Element* each : withMembers(element))
        if (const auto* wall = asKindOf<const VWall>(each))
            return wall->getBaseElevation_();
        else if (const CurveDriver* driver = each->getCurveDriver(); driver && driver->getCurve())
            return driver->getCurve()->getEnd(0).z;
        else if (each->getBBox(&box))
            return box.getMin().z;
    return std::nan("");
}

// What the element rests on. A truss or a floor rests on whatever its members rest on.
ElementId findCarrier(const Element& element, const kvo::Set<ElementId>& ids) {
    ElementId carrier;
    for (const Element* member : withMembers(element))
        if (carrier.isValid())
            break;
        else if (member->getCategoryId() == OST_Rebar)
            carrier = DLLAccess_Ferrox::getInstance().findMemberAround(*member, ids);
        else if (const Owner<HeightHelper> heights = HeightHelper::createHelper(const_cast<Element*>(member)))
            carrier = heights->findCarrier(ids);
    return carrier;
}

using Rises = kvo::Map<ElementId, double>;

// What is on a face rises with the level of the wall, which may already be on the new one.
double getRiseOfFace(const Element& element, const kvo::Set<ElementId>& ids, const StoreyTransform& way,
                     const kvo::Set<ElementId>& allMoved) {
    const ADocument& doc = *element.getDocument();
    ElementId id;
    WorkPlaneInterface::hasWorkPlaneParam(asKindOf<const Instance>(&element), &id);
    const auto* plane = doc.getElementAs<SketchPlane>(id);
    const Element* wall = plane && allMoved.count(plane->getRefElemId_()) ? plane->getRefElem_() : nullptr;
    // A wall in ids still has its old level and is matched by it. One outside ids was moved
    // earlier and is matched by the partner: with a pair from 0 to 3, such a wall on the level at
    // 3 gives 3 plus aboveLevels. Without a matching wall, the rise of the transform itself
    // applies.
    for (const auto& [level, partner] : way.partners)
        if (wall && getStoreyId(*wall) == (ids.count(wall->getId()) ? level : partner))
            return getRise(doc, level, partner) + way.aboveLevels;
    return way.trf.getOrigin().z;
}

// The fitting or appliance that holds an end of the pipe. It may be on another level than the pipe finds by itself.
ElementId findFitting(const Element& pipe, const Rises& rises) {
    const ConnectorManager* connectors = LevelTie::find(&pipe) ? pipe.getConnectorManager() : nullptr;
    // Only an element with a LevelTie looks for a fitting, and only a fitting without one is
    // accepted. So the rise that is handed on in findRises is never itself taken from another
    // fitting, and the order of the elements doesn't matter.
    if (connectors)
        for (const ElementId id : connectors->getConnectedObjects(ConnectorType::MaskPhysical))
            if (rises.count(id) && !LevelTie::find(pipe.getDocument()->getElement(id)))
                return id;
    return ElementId();
}

// How far each element rises, either with its level or with whatever carries it.
Rises findRises(const ADocument& doc, const kvo::Set<ElementId>& ids, const StoreyTransform& way,
                const kvo::Set<ElementId>& allMoved) {
    kvo::Set<ElementId> carriers = ids;
    carriers.insert(way.unchanged.begin(), way.unchanged.end());
    Rises rises;
    for (const ElementId id : carriers)
        if (const Element* element = doc.getElement(id)) {
            const ElementId level = getLevelOf(*element, way.partners), partner = findPartner(way, level);
            const double* known = kvo::find(way.rises, id);
            rises[id] = known               ? *known
                        : partner.isValid() ? getRise(doc, level, partner) + way.aboveLevels
                                            : getRiseOfFace(*element, ids, way, allMoved);
        }
    // If all rise alike, fittings and carriers can't change anything. For an empty map the lambda
    // isn't called, so begin is never dereferenced.
    if (std::ranges::all_of(rises, [&](const auto& rise) { return almostEqual(rise.second, rises.begin()->second); }))
        return rises;
    for (auto& [id, rise] : rises)
        if (const ElementId fitting = findFitting(*doc.getElement(id), rises); fitting.isValid())
            rise = rises.at(fitting);
    // Runs after the fittings, so that the rise of a carrier is final. A beam that would rise 2.8
    // by its own level, on a wall that rises 3, also gets 3 and stays on the wall.
    for (const auto& [id, carrier] : findCarriedElements(doc, carriers))
        rises[id] = rises[carrier.id];
    return rises;
}

Err moveUp(ADocument* doc, const Rises& rises, const Trf& inPlan = Trf(),
           const kvo::Set<ElementId>* allMoved = nullptr) {
    // Rises are rounded to nine decimals, because sums such as 0.1 + 0.2 and 0.3 differ in their
    // last bits and would split elements that belong together. inPlan is applied first, then the
    // rise.
    kvo::Map<double, kvo::Set<ElementId>> ways;
    for (const auto& [id, rise] : rises)
        ways[std::round(rise * 1e9) / 1e9].insert(id);  // all that rise alike must move together
    for (const auto& [rise, some] : ways)
        if (const Err err = transformTwins(doc, some, Trf::translation({0.0, 0.0, rise}) * inPlan, nullptr, allMoved))
            return err;
    return Err_Success;
}

// ---- Changing levels

// Replaces the element's levels with their partners, and a plane on one of them with the same plane there.
void changeLevels(ADocument* doc, Element* element, LevelPartners partners) {
    Arr<ElementId> parts{element->getId()};
    if (const auto* family = doc->getElementAs<FamilyBase>(getInPlaceFamilyId(*element))) {
        parts.push_back(element->getTypeId());
        parts.append(family->getContents().getIds());
    }
    // Must happen before the ids are replaced, while the plane's reference still names the old
    // level and leads to the partner.
    const SketchPlane* plane = getPlaneOnLevel(*element);
    const ElementId* partner = plane ? kvo::find(partners, plane->getRefElemId_()) : nullptr;
    if (const auto* level = partner ? doc->getElementAs<Level>(*partner) : nullptr) {
        // The plane keeps its position relative to the level: with a level at 0 and its partner at
        // 3, a frame at 0 goes to 3.
        const double rise = getRise(*doc, plane->getRefElemId_(), *partner);
        const Trf frame = Trf::translation({0.0, 0.0, rise}) * plane->getFrame();
        Owner<SketchPlane> there(new SketchPlane(doc, newOnDatumPlaneRef(level), ElementId(), &frame));
        // partners is a copy that belongs to this call, so the plane can be added to it, and the
        // replacement below then swaps the plane like a level. chooseSketchPlane may return an
        // existing plane instead of the new one.
        if (asKindOf<Instance>(element))
            partners[plane->getId()] = chooseSketchPlane(doc, 1, ElementId(), there, true, element);
        else
            putSketchOnLevel(element->getSketchHelper()->getSketch(), *level, frame);
    }
    for (const ElementId id : parts)
        if (Element* part = doc->getElement(id)) {
            doc->preTouchElement(id);
            remapElementIds(part, partners);
            addDetermStepsToRegen(part, doc, nullptr);
        }
}

// How much higher above its level an element has to be, in addition to the rise of the level itself.
double getRiseAboveLevel(const StoreyTransform& way, ElementId level) {
    // With a partner, the change of level covers the rest. For a shift of 3.5 between levels 3
    // apart and aboveLevels of 0.5 the result is 0.5; without a partner it is the whole 3.5.
    return findPartner(way, level).isValid() ? way.aboveLevels : way.trf.getOrigin().z;
}

// The same for the planes and parts of an in-place component that are on a level.
Rises findRisesOfParts(const Element& component, const StoreyTransform& way, const kvo::Set<ElementId>& allMoved) {
    const ADocument* doc = component.getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(getInPlaceFamilyId(component));
    Rises rises;
    for (const ElementId id : family ? family->getContents().getIds() : Arr<ElementId>())
        if (const ElementId level = getGroundOfPart(doc->getElement(id));
            doc->getElementAs<Level>(level) && !allMoved.count(level))
            rises[id] = getRiseAboveLevel(way, level);
    return rises;
}

Err raisePart(ADocument* doc, ElementId id, double rise) {
    const XYZ up(0.0, 0.0, rise);
    auto* plane = doc->getElementAs<SketchPlane>(id);  // doesn't leave its level by itself
    return plane ? plane->transformPlane(Trf::translation(up), nullptr) : doc->getElement(id)->move(up.data(), nullptr);
}

// Most elements rise with the new level in the next regeneration, as if their own had been raised. Walls, other lines
// and components in a plane don't.
bool followsNewLevel(const Element& element, ElementId former) {
    if (const LevelTie* tie = LevelTie::find(&element))
        return tie->getLevelId() == former;  // new copies have not found theirs yet
    const bool isInPlane = asKindOf<const Instance>(&element) && getPlaneOnLevel(element);
    return !(isInPlane || element.getCurveDriver());
}

Heights getHeightsThere(const Element& element, const StoreyTransform& way) {
    Heights heights = getHeights(element);
    for (auto& [level, offset] : heights) {
        // The offset must be computed before the level is replaced, because the rise is looked up
        // by the old level. If aboveLevels is 0, an end 0.2 above a level with a partner stays at
        // 0.2; without a partner and with a shift of 3 it becomes 3.2.
        offset += getRiseAboveLevel(way, level);
        if (const ElementId partner = findPartner(way, level); partner.isValid())
            level = partner;
    }
    return heights;
}

constexpr FailureDefinitionId kNoLevelThere{"B4D0A1C6-5B0E-4C37-9A53-1E7C0B8E2F41"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kNoLevelThere, FailureSeverity::Error, {"String_Kernova_NoLevelForWalls", 60610});

// For elements whose level has no partner. Walls can't be placed above theirs, and don't lift their inserts, which are
// then measured from the nearest level.
Err riseAboveLevel(ADocument* doc, Element* element, double rise) {
    if (almostEqual(rise, 0.0))
        return Err_Success;
    if (DLLAccess_Wallix::getInstance().isBoundToLevel(element)) {
        doc->postError(Owner<FailureMessage>(new FailureMessage(kNoLevelThere)));
        return Err_Forbidden;
    }
    auto* insert = asKindOf<InsertableInst>(element);
    const auto* level = insert ? doc->getElementAs<Level>(insert->getAssocLevelId()) : nullptr;
    if (!level || !doc->getElementAs<VWall>(insert->getHostId2Cut()))
        return Err_Success;
    // For a level at 3 and a rise of 4, the height is 7. If the nearest level is at 6, the insert
    // is assigned to that one and moved up by the remaining 1.
    const double height = level->getElevation() + rise;
    const Level* nearest = findNearestLevel(doc, height, ElementId(), ElementId());
    insert->setAssocLevelIdIfSupported(nearest->getId());
    return insert->move(XYZ(0.0, 0.0, height - nearest->getElevation()).data(), nullptr);
}

}  // namespace

Arr<ElementId> listLevels(const Element& element) {
    // The order is fixed: the levels of the plane and of the element, then the heights, then the
    // content. Invalid ids keep their place, because findLevelPartners compares two lists by
    // position and getBaseLevelId takes the first valid entry.
    const auto *plane = getPlaneOnLevel(element), *own = asKindOf<const SketchPlane>(&element);
    // Planes on faces of walls and the like only store the level at which they were created.
    Arr<ElementId> levels{plane ? plane->getRefElemId_() : ElementId(),
                          own ? own->getRefElemId_() : element.getAssocLevelId()};
    for (const Element* each : withMembers(element))
        for (const HeightHelper::Height& height : getHeights(*each))
            levels.push_back(height.levelId);
    levels.append(findLevelsOfContent(element));
    return levels;
}

ElementId getBaseLevelId(const Element& element) {
    for (const ElementId level : listLevels(element))
        if (level.isValid())
            return level;
    return ElementId();
}

LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former) {
    LevelPartners partners, found;
    for (const auto& [id, twinId] : twins) {
        const Element* const* before = kvo::find(former, id);
        const Element *original = before && *before ? *before : doc.getElement(id), *twin = doc.getElement(twinId);
        if (!original || !twin)
            continue;
        const Arr<ElementId> levels = listLevels(*original), ofTwin = listLevels(*twin);
        // The lists can differ in length, for instance if the twin has fewer members, so only the
        // common part is compared. The first pair found for a level stays.
        for (int i = 0; i < std::min(levels.size(), ofTwin.size()); ++i)
            if (doc.getElementAs<Level>(levels[i]) && doc.getElementAs<Level>(ofTwin[i]))
                partners.emplace(levels[i], ofTwin[i]);
        // Levels that were found automatically only correspond if both elements are equally high above theirs.
        const LevelTie *tie = LevelTie::find(original), *other = LevelTie::find(twin);
        if (tie && other && almostEqual(tie->getHeightAboveLevel(), other->getHeightAboveLevel()) &&
            doc.getElementAs<Level>(tie->getLevelId()) && doc.getElementAs<Level>(other->getLevelId()))
            found.emplace(tie->getLevelId(), other->getLevelId());
    }
    partners.merge(found);  // last, because others are more certain
    return partners;
}

Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, StoreyTransform way,
                      const kvo::Set<ElementId>& allMoved) {
    // Levels in allMoved lift their elements themselves, and a level paired with itself changes
    // nothing. With both removed, an empty map means that no element changes its level.
    std::erase_if(way.partners,
                  [&](const auto& pair) { return pair.first == pair.second || allMoved.count(pair.first); });
    const double height = way.trf.getOrigin().z;
    const bool isOnSameStorey = way.partners.empty() && way.rises.empty() && almostEqual(height, 0.0);
    // A transform that tilts or flips the vertical axis can't be split into a shift in plan and a
    // rise, so it is applied as a whole and the levels stay.
    if (isOnSameStorey || !vecAlmostEqual(way.trf.getZ(), {0.0, 0.0, 1.0}))
        return transformTwins(doc, ids, way.trf, nullptr, &allMoved);
    const FreePlacementScope placing;  // columns in inner groups may need other offsets from their levels
    const Rises rises = findRises(*doc, ids, way, allMoved);
    Rises left, withContent, aboveLevels;
    kvo::Set<ElementId> withNewLevels = allMoved;
    for (const auto& [level, partner] : way.partners)
        withNewLevels.insert(partner);
    kvo::Map<ElementId, Heights> heights;
    for (const ElementId id : ids) {
        Element* element = doc->getElement(id);
        if (!element)
            continue;
        const ElementId level = getLevelOf(*element, way.partners), partner = findPartner(way, level);
        const bool isWithItsLevel = allMoved.count(level) != 0;
        // An element whose level moves too gets the whole height and keeps its levels; allMoved
        // tells the last moveUp that the level moves as well.
        left[id] = isWithItsLevel ? height : rises.at(id);
        if (isWithItsLevel)
            continue;
        // The new heights are worked out from the old levels and set after all moves, so that
        // nothing in between can leave other offsets.
        for (const Element* each : withMembers(*element))
            heights[each->getId()] = getHeightsThere(*each, way);
        const Rises ofParts = findRisesOfParts(*element, way, allMoved);
        if (!ofParts.empty() || (partner.isValid() && getInPlaceFamilyId(*element).isValid())) {
            // The swap puts the rise into withContent and leaves 0 in left. So the component rises
            // first, and still takes part in the later move in plan.
            std::swap(left[id], withContent[id]);  // levels only lift what is on them
            LevelTie::changeLevel(element, ElementId());
            // What level and offset don't explain, for instance because a carrier rises further:
            // 3.7 - 3 - 0.5 = 0.2. Each part on a level is raised by this in addition to its own
            // share.
            const double ownRise = rises.at(id) - getRise(*doc, level, partner) - getRiseAboveLevel(way, level);
            for (const auto& [part, rise] : ofParts) {
                withNewLevels.insert(getGroundOfPart(doc->getElement(part)));
                aboveLevels[part] = rise + ownRise;
            }
        } else if (partner.isValid() && followsNewLevel(*element, level)) {
            // The new level lifts the element by this amount itself: of a rise of 3.5 between
            // levels 3 apart, only 0.5 is left to move.
            left[id] -= getRise(*doc, level, partner);
        } else if (const Err err = partner.isValid() ? Err_Success : riseAboveLevel(doc, element, height)) {
            return err;
        }
        // Also needed if the base level has no partner, because another level, such as the one at
        // the top, may have one.
        changeLevels(doc, element, way.partners);
    }
    // Components with content go up without any shift in plan, and here the new levels count as
    // moved. Their parts are adjusted next.
    if (const Err err = moveUp(doc, withContent, Trf(), &withNewLevels))
        return err;
    for (const auto& [part, rise] : aboveLevels)
        if (const Err err = almostEqual(rise, 0.0) ? Err_Success : raisePart(doc, part, rise))
            return err;
    // Taking off the height leaves the shift in plan, to which moveUp adds the rise of each group.
    // With a transform of (5, 0, 3), an element with 0.5 left moves by (5, 0, 0.5).
    if (const Err err = moveUp(doc, left, Trf::translation({0.0, 0.0, -height}) * way.trf, &allMoved))
        return err;
    for (const auto& [id, ends] : heights)
        if (!ends.empty())
            HeightHelper::createHelper(doc->getElement(id))->setHeights(ends);
    return Err_Success;
}

CarriedElements findCarriedElements(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    kvo::Map<ElementId, ElementId> carriers;
    for (const ElementId id : ids)
        if (const Element* element = doc.getElement(id))
            carriers[id] = findCarrier(*element, ids);
    CarriedElements carried;
    for (const auto& [id, below] : carriers) {
        kvo::Set<ElementId> passed;  // there may be rings
        // Each step overwrites the entry, so the lowest carrier remains: a joist on a beam on a
        // column is recorded with the column. In a ring of two, each ends as its own carrier and
        // so keeps its own rise.
        for (ElementId next = below; next.isValid() && passed.insert(next).second; next = carriers.at(next))
            carried[id] = {next, getHeight(*doc.getElement(id)) - getHeight(*doc.getElement(next))};
    }
    return carried;
}

Err riseWithCarriers(ADocument* doc, const CarriedElements& carried, const kvo::Map<ElementId, ElementId>& originals) {
    kvo::Map<ElementId, const Element*> copies;
    for (const auto& [copy, original] : originals)
        copies[original] = doc->getElement(copy);
    Rises rises;
    // Restores the former height above the carrier: with the carrier's copy at 3.2, a distance of
    // 2.7 and the copy at 5.7, the copy rises by 0.2. If getHeight gives NaN, the comparison fails
    // and the copy stays. Originals without a copy are skipped, and all rises are measured before
    // anything moves.
    for (const auto& [id, below] : carried)
        if (const Element* copy = copies[id], *carrier = copies[below.id]; copy && carrier)
            if (const double rise = getHeight(*carrier) + below.above - getHeight(*copy);
                std::abs(rise) > kVecTolerance)
                rises[copy->getId()] = rise;
    return moveUp(doc, rises);
}
