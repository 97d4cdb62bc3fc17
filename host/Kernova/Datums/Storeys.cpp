#include "Kernova/Datums/Storeys.h"

#include "Ferrox/DLLAccess_Ferrox.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/PlanIndex.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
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
#include <optional>
#include <utility>

ElementId getStoreyId(const Element& element) {
    const ElementId tied = LevelTie::getLevelId(&element);
    return tied.isValid() ? tied : element.getAssocLevelId();
}

ElementId getOwnLevelId(const Element& element) {
    const auto* plane = asKindOf<const SketchPlane>(&element);
    return !plane || plane->getRefElemId_() == element.getAssocLevelId() ? element.getAssocLevelId() : ElementId();
}

kvo::Set<ElementId> findLevelsOfContent(const Element& component) {
    const ADocument* doc = component.getDocument();
    const auto* family = doc->getElementAs<FamilyBase>(getInPlaceFamilyId(component));
    kvo::Set<ElementId> named;
    for (const ElementId id : family ? family->getContents().getIds() : Arr<ElementId>())
        if (const Element* element = doc->getElement(id))
            collectElementIds(*element, &named);
    std::erase_if(named, [doc](ElementId id) { return !doc->getElementAs<Level>(id); });
    return named;
}

// ---- Moving elements of a storey ------------------------------------------------------------------------------------

Trf withoutRiseOfLevel(const Element& element, const MovePickPredicate& moved, const Trf& trf) {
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

ElementId findLevelAbove(const ADocument& doc, ElementId id, double rise, bool isExact) {
    const auto* level = doc.getElementAs<Level>(id);
    ElementId found;
    bool isThere = false;
    if (level)
        findLevelNear(&doc, level->getElevation() + rise, 0.0, 1e-6, isExact, &found, &isThere, ElementId(),
                      ElementId());
    return isThere || !isExact ? found : ElementId();
}

LevelPartners findStoreyAbove(const ADocument& doc, ElementId level, double rise) {
    Arr<ElementId> levels;
    findAllLevels(&doc, &levels, ElementId(), ElementId());
    LevelPartners partners;
    kvo::Set<ElementId> taken;
    for (const ElementId id : levels)
        if (const ElementId other = findLevelAbove(doc, id, rise); other.isValid()) {
            partners[id] = other;
            taken.insert(other);
        }
    const ElementId* there = kvo::find(partners, level);
    if (!there)
        return level.isValid() ? LevelPartners() : partners;
    const int steps = levels.find(*there) - levels.find(level);
    for (int i = std::max(0, -steps); i < levels.size() && i + steps < levels.size(); ++i)
        if (!taken.count(levels[i + steps]))
            partners.emplace(levels[i], levels[i + steps]);
    return partners;
}

double getRise(const ADocument& doc, ElementId from, ElementId to) {
    const Level *lower = doc.getElementAs<Level>(from), *upper = doc.getElementAs<Level>(to);
    return lower && upper ? upper->getElevation() - lower->getElevation() : 0.0;
}

double getRise(const ADocument& doc, const LevelPartners& partners) {
    for (const auto& [level, partner] : partners)
        if (level != partner)
            return getRise(doc, level, partner);
    return 0.0;
}

namespace {

// Maps levels to their counterparts on the other storey and adjusts offsets from them.
class OtherStorey {
public:
    OtherStorey(const ADocument& doc, const StoreyTransform& way) : m_doc(doc), m_way(way) {}

    // -1 if there is none, for instance above the top storey.
    ElementId find(ElementId level) const {
        const ElementId* partner = kvo::find(m_way.partners, level);
        return partner ? *partner : findLevelAbove(m_doc, level, m_way.rise);
    }
    double getRise(ElementId level) const {
        const ElementId* partner = kvo::find(m_way.partners, level);
        return !m_doc.getElementAs<Level>(level) ? m_way.trf.getOrigin().z
               : partner                         ? ::getRise(m_doc, level, *partner) + m_way.aboveLevels
                                                 : m_way.rise;
    }
    void replace(ElementId* level, double* offset) const {
        if (!level->isValid())
            return;
        const ElementId other = find(*level);
        *offset += getRise(*level) - ::getRise(m_doc, *level, other);
        if (other.isValid())
            *level = other;
    }

private:
    const ADocument& m_doc;
    const StoreyTransform& m_way;
};

// The insert's wall moves as well but doesn't lift the insert. If the storey has no level at that height, the insert is
// measured from another one.
double raiseInWall(ADocument* doc, InsertableInst* insert, double rise) {
    const ElementId former = insert->getAssocLevelId(), level = findLevelAbove(*doc, former, rise, false);
    const double left = level.isValid() && insert->setAssocLevelIdIfSupported(level) == Err_Success
                            ? rise - getRise(*doc, former, level)
                            : rise;
    return insert->move(XYZ(0.0, 0.0, left).data(), nullptr) == Err_Success ? rise : rise - left;
}

// Moves the outline of a slab from one level to the other. False if it is drawn in a different plane.
bool raiseSketch(ADocument* doc, const Element& element, ElementId from, ElementId to, double rise) {
    const SketchHelper* helper = element.getSketchHelper();
    Sketch* sketch = helper ? helper->getSketch() : nullptr;
    const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
    if (!plane || plane->getRefElemId_() != from)
        return false;
    return putSketchOnLevel(sketch, *doc->getElementAs<Level>(to),
                            Trf::translation({0.0, 0.0, rise}) * plane->getFrame());
}

double raiseContent(ADocument* doc, const Element& component, const OtherStorey& there) {
    LevelPartners levels;
    for (const ElementId id : findLevelsOfContent(component))
        if (const ElementId level = there.find(id); level.isValid())
            levels.emplace(id, level);
    const double rise = getRise(*doc, levels);
    const auto* family = doc->getElementAs<FamilyBase>(getInPlaceFamilyId(component));
    for (const ElementId id : family ? family->getContents().getIds() : Arr<ElementId>())
        if (Element* element = rise != 0.0 ? doc->getElement(id) : nullptr) {
            doc->preTouchElement(id);
            remapElementIds(element, levels);
            addDetermStepsToRegen(element, doc, nullptr);
        }
    return rise;
}

void changeScheduledLevel(Element* element, const OtherStorey& there, const kvo::Set<ElementId>& moved) {
    const Owner<HeightHelper> heights = HeightHelper::createHelper(element);
    const ElementId scheduled = heights ? heights->getScheduledLevelId() : ElementId();
    if (const ElementId other = moved.count(scheduled) ? ElementId() : there.find(scheduled); other.isValid())
        heights->setScheduledLevelId(other);
}

// Assigns the element to the new levels and returns how far that has lifted it.
double changeStorey(ADocument* doc, Element* element, const OtherStorey& there) {
    const ElementId former = element->getAssocLevelId(), level = there.find(former);
    const double rise = there.getRise(former), ofContent = raiseContent(doc, *element, there);
    const Owner<HeightHelper> heights = HeightHelper::createHelper(element);
    if (heights && heights->getNumLevels() == 2) {
        ElementId levels[2];
        double before[2], offsets[2];
        for (const int i : {0, 1}) {
            levels[i] = heights->getLevelId(i);
            before[i] = offsets[i] = heights->getLevelOffset(i == 0);
            there.replace(&levels[i], &offsets[i]);
        }
        for (const int i : {0, 1})
            heights->setLevelId(doc, i, levels[i]);
        // The top goes up first and the base goes down first, so that neither passes the other.
        const int first = offsets[1] > before[1] ? 1 : 0;
        for (const int i : {first, 1 - first})
            if (std::abs(offsets[i] - before[i]) > kVecTolerance)
                heights->changeOffset(doc, i == 0, offsets[i]);
        return rise;
    }
    if (ofContent != 0.0) {
        element->setAssocLevelIdIfSupported(level);
        return ofContent;
    }
    auto* insert = asKindOf<InsertableInst>(element);
    if (insert && former.isValid() && !level.isValid() && doc->getElementAs<VWall>(insert->getHostId2Cut()))
        return raiseInWall(doc, insert, rise);
    if (!level.isValid() || element->setAssocLevelIdIfSupported(level) != Err_Success)
        return 0.0;
    const double up = getRise(*doc, former, level);
    // The height of a wall is that of its line.
    return raiseSketch(doc, *element, former, level, up) || (heights && !element->getCurveDriver()) ? up : 0.0;
}

// ---- Line-based elements

using LineHeights = Arr<HeightHelper::LineHeight>;

LineHeights getLineHeights(const Element& element) {
    const Owner<HeightHelper> heights = asKindOf<const Instance>(&element) && element.getCurveDriver()
                                            ? HeightHelper::createHelper(const_cast<Element*>(&element))
                                            : nullptr;
    return heights ? heights->getLineHeights() : LineHeights();
}

// The plane on a level in which the line was drawn or on which the component was placed; null otherwise. Doesn't use
// the type, because former states of an element can't look it up.
const SketchPlane* getPlaneOnLevel(const ADocument& doc, const Element& element) {
    ElementId id;
    if (!asKindOf<const Instance>(&element))
        return nullptr;
    if (element.getCurveDriver())
        id = element.getPasteHelper()->getSketchPlaneParentId();
    else
        WorkPlaneInterface::hasWorkPlaneParam(&element, &id);
    const auto* plane = doc.getElementAs<SketchPlane>(id);
    return plane && doc.getElementAs<Level>(plane->getRefElemId_()) ? plane : nullptr;
}

// The level of its plane or, if it has none, the first level from which the line's height is measured.
ElementId getLevelOfPlane(const ADocument& doc, const Element& element) {
    if (const SketchPlane* plane = getPlaneOnLevel(doc, element))
        return plane->getRefElemId_();
    const LineHeights heights = getLineHeights(element);
    return heights.empty() ? ElementId() : heights[0].levelId;
}

// Called before the element itself is moved, because it stays in place.
void enterOtherPlane(ADocument* doc, Element* element, const OtherStorey& there) {
    const SketchPlane* plane = getPlaneOnLevel(*doc, *element);
    const auto* level = plane ? doc->getElementAs<Level>(there.find(plane->getRefElemId_())) : nullptr;
    if (!level || level->getId() == plane->getRefElemId_())
        return;
    const double rise = getRise(*doc, plane->getRefElemId_(), level->getId());
    const Trf frame = Trf::translation({0.0, 0.0, rise}) * plane->getFrame();
    Owner<SketchPlane> candidate(new SketchPlane(doc, newOnDatumPlaneRef(level), ElementId(), &frame));
    const ElementId other = chooseSketchPlane(doc, 1, ElementId(), candidate, true, element);
    if (element->getCurveDriver())
        element->getPasteHelper()->setSketchPlaneParentId(other);
    else
        WorkPlaneInterface::setWorkPlaneParam(element, doc, other);
    if (const ElementId own = there.find(element->getAssocLevelId()); own.isValid())
        element->setAssocLevelIdIfSupported(own);
}

// The level of its plane or line or, without these, the element's own level. A level that was found automatically only
// counts if its partner is known.
ElementId getLevelOf(const ADocument& doc, const Element& element, const LevelPartners& partners = {}) {
    const ElementId ofPlane = getLevelOfPlane(doc, element), found = LevelTie::getLevelId(&element);
    return ofPlane.isValid() ? ofPlane : partners.count(found) ? found : element.getAssocLevelId();
}

// Elements on walls and beams rise with them, even if the level of their own line rises by a different amount, and so
// do bars in beams. This must be evaluated before any of them has moved.
class Carriers {
public:
    Carriers(const ADocument& doc, const kvo::Set<ElementId>& ids) : m_doc(doc) {
        for (const ElementId id : ids)
            if (const Element* element = doc.getElement(id))
                m_places.enter(id, getPlan(*element));
    }
    // The lowest of those that carry the element, one on top of the other; -1 if none does.
    ElementId find(ElementId id) {
        const auto [known, isNew] = m_lowest.emplace(id, ElementId());  // first, because there may be rings
        const Element* element = isNew ? m_doc.getElement(id) : nullptr;
        if (!element)
            return known->second;
        bool isHeld = false;
        const MemberOwner* owner = MemberOwner::getOwnerOf(element, &isHeld);
        const ElementId carrier = isHeld ? owner->getId() : findBelow(*element), lowest = find(carrier);
        return m_lowest[id] = lowest.isValid() || isHeld ? lowest : carrier;
    }

private:
    static Outline getPlan(const Element& element) {
        Outline box;
        const CurveDriver* driver = element.getCurveDriver();
        if (!driver || !driver->getCurve())
            return element.getBBox(&box) ? box : Outline();
        driver->getCurve()->addToBBox(&box);
        const XYZ widest(2.0, 2.0, 0.0);
        return {box.getMin() - widest, box.getMax() + widest};
    }
    // A truss or a floor rests on whatever its members rest on.
    ElementId findBelow(const Element& element) {
        const auto* owner = asKindOf<const MemberOwner>(&element);
        if (!owner)
            return findBelow(element, {});
        kvo::Set<ElementId> members;
        for (const auto& [place, id] : owner->getMembers())
            members.insert(id);
        for (const ElementId id : members)
            if (const Element* member = m_doc.getElement(id))
                if (const ElementId carrier = findBelow(*member, members); carrier.isValid())
                    return carrier;
        return ElementId();
    }
    ElementId findBelow(const Element& element, const kvo::Set<ElementId>& others) {
        const bool isBar = element.getCategoryId() == OST_Rebar;
        if (!isBar && getLineHeights(element).empty())
            return ElementId();
        kvo::Set<ElementId> near;
        m_places.findNear(getPlan(element), &near);
        for (const ElementId id : others)
            near.erase(id);
        return isBar ? DLLAccess_Ferrox::getInstance().findMemberAround(element, near)
                     : HeightHelper::createHelper(const_cast<Element*>(&element))->findCarrier(near);
    }

    const ADocument& m_doc;
    PlanIndex<ElementId> m_places;
    kvo::Map<ElementId, ElementId> m_lowest;
};

bool areAlike(const kvo::Map<ElementId, double>& rises) {
    return std::ranges::all_of(
        rises, [&](const auto& rise) { return std::abs(rise.second - rises.begin()->second) <= kVecTolerance; });
}

// How far each element rises, either with its level or with whatever carries it.
kvo::Map<ElementId, double> findRises(const ADocument& doc, const kvo::Set<ElementId>& ids, const StoreyTransform& way,
                                      const OtherStorey& there) {
    kvo::Set<ElementId> carriers = ids;
    carriers.insert(way.unchanged.begin(), way.unchanged.end());
    kvo::Map<ElementId, double> rises;
    for (const ElementId id : carriers)
        if (const Element* element = doc.getElement(id))
            rises[id] = there.getRise(getLevelOf(doc, *element, way.partners));
    if (areAlike(rises))
        return rises;
    Carriers below(doc, carriers);
    for (const ElementId id : ids)
        if (const Element* carrier = doc.getElement(below.find(id)))
            if (const ElementId level = getLevelOf(doc, *carrier); level.isValid())
                rises[id] = there.getRise(level);
    return rises;
}

// Remembers the levels from which lines were measured. Once all elements have moved, the offsets of the lines' ends are
// restored.
class CountedHeights {
public:
    // Includes the members that the element places.
    void note(const ADocument& doc, const Element& element) {
        if (LineHeights heights = getLineHeights(element); !heights.empty())
            m_heights.emplace(element.getId(), std::move(heights));
        if (const auto* owner = asKindOf<const MemberOwner>(&element))
            for (const auto& [place, id] : owner->getMembers())
                if (const Element* member = doc.getElement(id))
                    note(doc, *member);
    }
    void countFrom(ADocument* doc, const OtherStorey& there) {
        for (auto& [id, heights] : m_heights) {
            for (HeightHelper::LineHeight& height : heights)
                there.replace(&height.levelId, &height.offset);
            HeightHelper::createHelper(doc->getElement(id))->setLineHeights(heights);
        }
    }

private:
    kvo::Map<ElementId, LineHeights> m_heights;
};

// The height of its line or underside; none for elements without either.
std::optional<double> findHeight(const Element* element) {
    if (const auto* owner = asKindOf<const MemberOwner>(element); owner && !owner->getMembers().empty())
        element = owner->getDocument()->getElement(owner->getMembers().begin()->second);
    const CurveDriver* driver = asKindOf<const Instance>(element) ? element->getCurveDriver() : nullptr;
    Outline box;
    if (driver && driver->getCurve())
        return driver->getCurve()->getEnd(0).z;
    return element && element->getBBox(&box) ? std::optional(box.getMin().z) : std::nullopt;
}

constexpr FailureDefinitionId kNoLevelThere{"B4D0A1C6-5B0E-4C37-9A53-1E7C0B8E2F41"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kNoLevelThere, FailureSeverity::Error, {"String_Kernova_NoLevelForWalls", 60610});

}  // namespace

ElementId getBaseLevelId(const Element& element) {
    const ElementId ofPlane = getLevelOfPlane(*element.getDocument(), element),
                    level = ofPlane.isValid() ? ofPlane : getOwnLevelId(element);
    const kvo::Set<ElementId> ofMembers =
        !level.isValid() && asKindOf<const MemberOwner>(&element) ? findLevelsOfLines(element) : kvo::Set<ElementId>();
    return ofMembers.empty() ? level : *ofMembers.begin();
}

kvo::Set<ElementId> findLevelsOfLines(const Element& element) {
    kvo::Set<ElementId> levels;
    for (const HeightHelper::LineHeight& height : getLineHeights(element))
        levels.insert(height.levelId);
    if (const auto* owner = asKindOf<const MemberOwner>(&element))
        for (const auto& [place, id] : owner->getMembers())
            if (const Element* member = element.getDocument()->getElement(id))
                levels.merge(findLevelsOfLines(*member));
    levels.erase(ElementId());
    return levels;
}

LevelPartners findLevelPartners(const ADocument& doc, const kvo::Map<ElementId, ElementId>& twins,
                                const kvo::Map<ElementId, const Element*>& former) {
    LevelPartners partners;
    const auto add = [&](ElementId from, ElementId to) {
        if (doc.getElementAs<Level>(from) && doc.getElementAs<Level>(to))
            partners.emplace(from, to);
    };
    for (const auto& [id, twinId] : twins) {
        const Element* const* before = kvo::find(former, id);
        Element *original = before && *before ? const_cast<Element*>(*before) : doc.getElement(id),
                *twin = doc.getElement(twinId);
        if (!original || !twin)
            continue;
        add(getOwnLevelId(*original), getOwnLevelId(*twin));
        add(getLevelOfPlane(doc, *original), getLevelOfPlane(doc, *twin));
        const LineHeights lines = getLineHeights(*original), ofTwin = getLineHeights(*twin);
        for (int i = 0; i < std::min(lines.size(), ofTwin.size()); ++i)
            add(lines[i].levelId, ofTwin[i].levelId);
        const Owner<HeightHelper> from = HeightHelper::createHelper(original), to = HeightHelper::createHelper(twin);
        if (from && to && from->getNumLevels() == 2 && to->getNumLevels() == 2)
            add(from->getLevelId(1), to->getLevelId(1));
    }
    // Levels that were found automatically only correspond if both elements are equally high above theirs.
    for (const auto& [id, twinId] : twins) {
        const Element* const* before = kvo::find(former, id);
        const LevelTie *tie = LevelTie::find(before && *before ? *before : doc.getElement(id)),
                       *ofTwin = LevelTie::find(doc.getElement(twinId));
        if (tie && ofTwin && almostEqual(tie->getHeightAboveLevel(), ofTwin->getHeightAboveLevel()))
            add(tie->getLevelId(), ofTwin->getLevelId());
    }
    return partners;
}

Err transformToStorey(ADocument* doc, const kvo::Set<ElementId>& ids, const StoreyTransform& way,
                      const kvo::Set<ElementId>* allMoved) {
    const double rise = way.trf.getOrigin().z;
    const bool isUpright = vecAlmostEqual(way.trf.getZ(), {0.0, 0.0, 1.0});
    const OtherStorey there(*doc, way);
    const kvo::Map<ElementId, double> rises =
        isUpright ? findRises(*doc, ids, way, there) : kvo::Map<ElementId, double>();
    // Most of the rise comes from the new levels; elements only move by the remaining distance.
    kvo::Map<double, kvo::Set<ElementId>> ways;
    CountedHeights counted;
    for (const ElementId id : ids) {
        Element* element = doc->getElement(id);
        const ElementId level = element ? getLevelOf(*doc, *element, way.partners) : ElementId();
        const double* found = kvo::find(rises, id);
        const double own = found ? *found : 0.0;
        if (std::abs(own) <= kVecTolerance || ids.count(level)) {
            ways[rise].insert(id);
            continue;
        }
        counted.note(*doc, *element);
        changeScheduledLevel(element, there, allMoved ? *allMoved : ids);
        if (getLevelOfPlane(*doc, *element).isValid()) {
            enterOtherPlane(doc, element, there);
            ways[own].insert(id);
            continue;
        }
        const double done = changeStorey(doc, element, there);
        if (level == LevelTie::getLevelId(element))
            LevelTie::changeLevel(element, there.find(level), getRise(*doc, level, there.find(level)));
        if (element->getAssocLevelId() == level && DLLAccess_Wallix::getInstance().isBoundToLevel(element)) {
            doc->postError(Owner<FailureMessage>(new FailureMessage(kNoLevelThere)));
            return Err_Forbidden;
        }
        ways[own - done].insert(id);
    }
    for (const auto& [left, some] : ways)
        if (const Err err = transformTwins(doc, some, Trf::translation({0.0, 0.0, left - rise}) * way.trf, nullptr,
                                           allMoved ? allMoved : &ids))
            return err;
    counted.countFrom(doc, there);
    return Err_Success;
}

CarriedElements findCarriedElements(const ADocument& doc, const kvo::Set<ElementId>& ids) {
    Carriers carriers(doc, ids);
    CarriedElements carried;
    for (const ElementId id : ids)
        if (const ElementId carrier = carriers.find(id); carrier.isValid()) {
            const std::optional<double> own = findHeight(doc.getElement(id)),
                                        below = findHeight(doc.getElement(carrier));
            if (own && below)
                carried[id] = {carrier, *own - *below};
        }
    return carried;
}

Err riseWithCarriers(ADocument* doc, const CarriedElements& carried, const kvo::Map<ElementId, ElementId>& originals) {
    kvo::Map<ElementId, ElementId> copies;
    for (const auto& [copy, original] : originals)
        copies[original] = copy;
    kvo::Map<double, kvo::Set<ElementId>> ways;
    for (const auto& [id, place] : carried) {
        const ElementId *copy = kvo::find(copies, id), *carrier = kvo::find(copies, place.carrierId);
        const std::optional<double> own = copy ? findHeight(doc->getElement(*copy)) : std::nullopt,
                                    below = carrier ? findHeight(doc->getElement(*carrier)) : std::nullopt;
        // Rounded, because all that rise alike must move together.
        const double rise = own && below ? std::round((*below + place.above - *own) * 1e9) / 1e9 : 0.0;
        if (std::abs(rise) > kVecTolerance)
            ways[rise].insert(*copy);
    }
    for (const auto& [rise, moved] : ways)
        if (const Err err = transformTwins(doc, moved, Trf::translation({0.0, 0.0, rise})))
            return err;
    return Err_Success;
}
