/*
 * Stores a room as an outline, a height and a distance above its level, and keeps these consistent
 * while the room is drawn, moved, copied or follows its walls. Later changes of the outline go
 * through followWalls or transformOutline, which test the new loop by making a floor from it, call
 * preTouch, and drop the cached floor. transformRoom also updates the distance from the level,
 * from which finishOrGetParents later puts the outline back at the right height. Numbers of copies
 * are handled by two registered functions: one restores the number, the other finds free ones.
 */
#include "Zonara/RoomElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/PendingState.h"
#include "Zonara/RoomPlan.h"
#include "Zonara/RoomsWithin.h"
#include "Zonara/WallsAround.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <string>

A_CLASS_DEF(RoomElem, Element, A_CREATE)
A_FIELDS(RoomElem, 1, A_F(m_oOutline), A_F(m_height), A_F(m_heightAboveLevel))

const RegisterPendingState RoomElem::s_wallsWhenDrawn(&RoomElem::m_wallsWhenDrawn);
const RegisterPendingState RoomElem::s_hasFollowedWalls(&RoomElem::m_hasFollowedWalls);

// Callers use hasFaces() on the result to test an outline: without curves, or if addFace makes no
// face, the geometry stays empty.
static Owner<Geometry> makeFloor(const CurveLoop& outline) {
    Owner<Geometry> floor(new Geometry);
    if (outline.getNumCurves() > 0)
        floor->addFace(Plane({0.0, 0.0, 1.0}, outline.getCurve(0)->getEnd(0)), outline);
    return floor;
}

RoomElem::RoomElem() = default;
RoomElem::RoomElem(ADocument* doc, Owner<CurveLoop> outline, double height)
    : Element(doc), m_oOutline(std::move(outline)), m_height(height) {}
RoomElem::~RoomElem() = default;

RoomElem* RoomElem::create(ADocument* doc, Owner<CurveLoop> outline, double height, ElementId phaseId) {
    const EarlierCalls::Whole call(doc);  // the walls may have just been moved
    if (!outline || !makeFloor(*outline)->hasFaces() || !DoubleValidation::isSize_(height))
        return nullptr;
    auto* room = new RoomElem(doc, std::move(outline), height);
    doc->addElement(room);
    if (phaseId.isValid())  // otherwise, the current phase
        room->setPhaseCreated_(phaseId);
    if (const DesignOptionMgr* options = DesignOptionMgr::get(doc))
        options->takeIn(room);
    for (const ElementId text : {ROOM_NUMBER, ROOM_NAME})
        room->setParameterStorage(text, AString());
    ElementId levelId;
    bool isFound = false;
    findLevelNear(doc, room->getBase(), 0.0, 1e-6, false, &levelId, &isFound, ElementId(), ElementId());
    // Without a level, the distance stays 0 and finishOrGetParents leaves the height of the
    // outline alone.
    if (const auto* level = doc->getElementAs<Level>(levelId)) {
        room->setAssocLevelId_Internal(levelId);
        room->m_heightAboveLevel = room->getBase() - level->getElevation();
    }
    // Comes last, so that the walls are gathered for a room that already has its phase, design
    // option and level.
    room->m_wallsWhenDrawn = std::make_shared<WallsAround>(*room);
    return room;
}

// In groups and arrays, each room keeps its own number.
static void keepOwnNumber(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    const Owner<ParameterValue> number =
        asKindOf<const RoomElem>(&former) ? former.getParameterValue(ROOM_NUMBER) : nullptr;
    if (number && asKindOf<RoomElem>(copy))
        copy->setParameterStorage(ROOM_NUMBER, number->asStorage());
}
static const RegisterCopyRepair kKeepOwnNumber(nullptr, nullptr, keepOwnNumber);

static std::string getNumber(const Element& room) {
    const Owner<ParameterValue> number = room.getParameterValue(ROOM_NUMBER);
    return number && number->isString() ? number->asString().c_str() : "";
}

// 101 becomes 102, 1.9 becomes 1.10, and a text without a number at its end gets one.
static std::string getNextNumber(const std::string& number) {
    // If the text consists of digits only, find_last_not_of returns npos, and adding 1 wraps round
    // to 0, so that all of it is taken as the number.
    const size_t end = number.find_last_not_of("0123456789") + 1;
    const std::string digits = number.substr(end);
    // Ten digits may not fit into an int, so such a text is extended like one without digits: Hall
    // becomes Hall 2.
    if (digits.empty() || digits.size() > 9)
        return number + " 2";
    const std::string next = std::to_string(std::stoi(digits) + 1);
    // Keeps the width by padding with zeros: 007 gives 8 and two zeros, so 008, while 99 gives 100
    // without padding.
    return number.substr(0, end) + std::string(digits.size() - std::min(digits.size(), next.size()), '0') + next;
}

// Room numbers are unique, so copies get the next free ones.
static void renumberCopies(ADocument* doc, const kvo::Set<ElementId>& newCopies, const kvo::Set<ElementId>&) {
    // Numbers in use outside the copies, and those given to copies so far. With 101 and 102 in
    // use, two copies of 101 become 103 and 104.
    std::set<std::string> taken;
    Arr<RoomElem*> rooms;
    for (const ElementId id : newCopies)
        if (auto* room = doc->getElementAs<RoomElem>(id); room && !getNumber(*room).empty())
            rooms.push_back(room);
    if (rooms.empty())
        return;
    for (const ElementId id : doc->getElementTable().getIds(RoomElem::s_GetARunTimeClass()))
        if (!newCopies.count(id))
            taken.insert(getNumber(*doc->getElement(id)));
    for (RoomElem* room : rooms) {
        std::string number = getNumber(*room);
        // insert both tests and reserves the number. A copy whose number is free keeps it.
        while (!taken.insert(number).second)
            number = getNextNumber(number);
        room->setParameterStorage(ROOM_NUMBER, ParamStorage(number.c_str()));
    }
}
static const RegisterCopyRepair kRenumberCopies(nullptr, nullptr, nullptr, renumberCopies);

// ---- Moving -------------------------------------------------------------------------------------------------------

class RoomMoveHelper : public StoreyMoveHelper {
public:
    using StoreyMoveHelper::StoreyMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<RoomElem*>(getElement())->transformRoom(trf, atoms);
    }
};

// Used by commands that move rooms to another level.
class RoomHeightHelper : public HeightHelper {
public:
    using HeightHelper::HeightHelper;
    Err getHeightParams(bool, ElementId* levelParam, ElementId* offsetParam, double* value) const override {
        *levelParam = *offsetParam = ElementId();
        *value = 0.0;
        return Err_Success;
    }
    Err changeOffset(ADocument*, bool base, double offset) override {
        // The offset is added to the current height, as it becomes a translation. The top follows
        // the base, so nothing is done for it.
        return base ? room().transformRoom(Trf::translation({0.0, 0.0, offset}), nullptr) : Err_Success;
    }
    double getLevelOffset(bool base) const override { return base ? room().m_heightAboveLevel : 0.0; }
    int getNumLevels() const override { return room().getAssocLevelId().isValid() ? 1 : 0; }
    ElementId getLevelId(int index) const override { return index == 0 ? room().getAssocLevelId() : ElementId(); }
    // The room stays in place, and its height is measured from the new level.
    Err setLevelId(ADocument* doc, int index, ElementId levelId) override {
        const auto* level = doc->getElementAs<Level>(levelId);
        if (index != 0 || !level)
            return Err_InvalidInput;
        room().setAssocLevelIdIfSupported(levelId);
        // Otherwise finishOrGetParents would shift the room by the difference between the levels.
        // With its base at 10 and a new level at 7, the distance becomes 3.
        room().m_heightAboveLevel = room().getBase() - level->getElevation();
        return Err_Success;
    }

private:
    RoomElem& room() const { return *static_cast<RoomElem*>(getElement()); }
};
static const HelperImpl::HelperFactory<RoomHeightHelper, HeightHelper::FactorySlot> kHeightHelpers(
    RoomElem::s_GetARunTimeClass());

MoveHelper* RoomElem::getMoveHelper() { return makeOnce<RoomMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* RoomElem::getMoveHelper() const { return const_cast<RoomElem*>(this)->getMoveHelper(); }

Err RoomElem::move(const double* vector, Arr<Atom>* atoms) { return transformRoom(Trf::translation(vector), atoms); }

Err RoomElem::setHeight(double height) {
    if (!DoubleValidation::isSize_(height))
        return Err_InvalidInput;
    if (height == m_height)
        return Err_Success;
    preTouch();
    m_height = height;
    markAtomTouched(AtomType::Finish);  // it may contain other elements now
    return Err_Success;
}

static void compareHeights(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const RoomElem>(&comparison.other), *own = asKindOf<const RoomElem>(&comparison.own);
    if (own && other && own->getHeight() != other->getHeight())
        differing->insert(Setting::Height);
}
static void copyHeight(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const RoomElem>(&from);
    auto* room = asKindOf<RoomElem>(to);
    if (own && room && names->count(Setting::Height))
        room->setHeight(own->getHeight());
}
static const RegisterSettings kHeight(compareHeights, copyHeight);

double RoomElem::getBase() const { return m_oOutline ? m_oOutline->getCurve(0)->getEnd(0).z : 0.0; }

bool RoomElem::hasOutlineOf(const RoomElem& other) const {
    const CurveLoop *own = m_oOutline.get(), *theirs = other.m_oOutline.get();
    if (!own || !theirs || own->getNumCurves() != theirs->getNumCurves())
        return own == theirs;
    // Compares curves at the same index, so the same shape beginning at another corner counts as
    // different. The end of a curve is the start of the next one, and needs no test.
    for (int i = 0; i < own->getNumCurves(); ++i) {
        for (const double place : {0.0, 0.5}) {  // for arcs, the midpoint shows a different radius
            const XYZ away = own->getCurve(i)->getPoint(place) - theirs->getCurve(i)->getPoint(place);
            if (std::hypot(away.x, away.y) > kVecTolerance)
                return false;
        }
    }
    return true;
}

bool RoomElem::setOutline(Owner<CurveLoop> outline) {
    const EarlierCalls::Whole call(getDocument());
    // Unlike hasOutlineOf, areAlike ignores where the loop begins. refuseOwnOutline is only asked
    // about a real change.
    const bool isSame = outline && m_oOutline && areAlike(*outline, *m_oOutline, kVecTolerance);
    return (isSame || !refuseOwnOutline(*this)) && takeOutline(std::move(outline));
}

bool RoomElem::takeOutline(Owner<CurveLoop> outline) {
    if (!followWalls(std::move(outline)))
        return false;
    // Needs the new outline, so it comes after followWalls, which also sets the flag that is
    // cleared here.
    m_wallsWhenDrawn = std::make_shared<WallsAround>(*this);
    m_hasFollowedWalls = false;
    return true;
}

bool RoomElem::followWalls(Owner<CurveLoop> outline) {
    // Tested before anything is touched, so a refused outline leaves the room as it was.
    if (!outline || !makeFloor(*outline)->hasFaces())
        return false;
    preTouch();
    m_oOutline = std::move(outline);
    // getFloor makes the face and its box again from the new outline. m_heightAboveLevel isn't
    // changed, so finishOrGetParents restores the former height of a room with a level.
    m_oFloor.reset();
    m_hasFollowedWalls = true;
    markAtomTouched(AtomType::Finish);  // it may contain other elements now
    return true;
}

void RoomElem::forgetWalls() {
    m_wallsWhenDrawn.reset();
    m_hasFollowedWalls = false;
}

bool RoomElem::transformOutline(const Trf& trf) {
    Owner<CurveLoop> moved = m_oOutline ? m_oOutline->transformLoop(trf) : Owner<CurveLoop>();
    // The vertical axis has to stay vertical, but may point down. Turning about it, moving and
    // mirroring in plan are accepted.
    if (!moved || std::abs(trf.getZ().x) > kVecTolerance || std::abs(trf.getZ().y) > kVecTolerance ||
        !makeFloor(*moved)->hasFaces())
        return false;  // it must stay horizontal
    preTouch();
    m_oOutline = std::move(moved);
    m_oFloor.reset();
    forgetWalls();
    return true;
}

Err RoomElem::transformRoom(const Trf& trf, Arr<Atom>* atoms) {
    // With a list, this is only a question about what would change: the room is reported and
    // nothing moves.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Finish, getId()));
        return Err_Success;
    }
    const double before = getBase();
    if (!transformOutline(trf))
        return Err_InvalidInput;
    // Without this, finishOrGetParents would undo a vertical move. A room raised by 2 from its
    // level gets a distance of 2.
    m_heightAboveLevel += getBase() - before;
    markAtomTouched(AtomType::Finish);  // it may contain other elements now
    return Err_Success;
}

Err RoomElem::finishOrGetParents(Arr<Atom>* parents) {
    const auto* level = getDocument()->getElementAs<Level>(getAssocLevelId());
    // With a list, the level is named as a parent; otherwise the outline is moved to its distance
    // from the level. If the level rises from 10 to 12 and the distance is 0, way is 2.
    // transformOutline is used because transformRoom would add these 2 to the distance.
    if (parents && level)
        parents->push_back(Atom(AtomType::DatumPlane, level->getId()));
    else if (level)
        if (const double way = level->getElevation() + m_heightAboveLevel - getBase(); std::abs(way) > kVecTolerance)
            transformOutline(Trf::translation({0.0, 0.0, way}));
    return Element::finishOrGetParents(parents);
}

const Geometry& RoomElem::getFloor() const {
    if (!m_oFloor) {
        m_oFloor = m_oOutline ? makeFloor(*m_oOutline) : Owner<Geometry>(new Geometry);  // missing in a damaged file
        // The box is filled together with the floor, so m_floorBox is only valid after a call of
        // getFloor.
        m_floorBox.setEmpty();
        m_oFloor->addToBBox(&m_floorBox);
    }
    return *m_oFloor;
}

double RoomElem::getOutlineArea() const { return getFloor().hasFaces() ? getFloor().getFace(0)->getArea() : 0.0; }

const Outline& RoomElem::getFloorBox() const {
    getFloor();
    return m_floorBox;
}

Owner<ParameterValue> RoomElem::getParameterValueImpl(ElementId paramId) const {
    // Computed at each request, so it needs no update when rooms inside this one change.
    if (paramId == HOST_AREA_COMPUTED)
        return ParameterValue::create(ParamStorage(getFreeArea(*this)));
    return Element::getParameterValueImpl(paramId);
}

void RoomElem::fieldsReplaced_() {
    m_oFloor.reset();
    forgetWalls();
    Element::fieldsReplaced_();
}

bool RoomElem::contains(const XYZ& point) const {
    if (!getFloor().hasFaces())
        return false;
    // The point is moved vertically to the outline's height, so the face is only tested in plan.
    // The box, valid since the call of getFloor above, rejects distant points before the costlier
    // test of the face.
    const double rise = point.z - getBase();
    const XYZ foot(point.x, point.y, getBase());
    return rise >= -kVecTolerance && rise <= m_height + kVecTolerance && m_floorBox.contains(foot, kVecTolerance) &&
           getFloor().getFace(0)->isPntWithinFace(foot, kVecTolerance);
}
