/*
 * Keeps a railing and its row of supports in step with its type and with the floor, roof or wall
 * that carries it. The ends are stored in plan together with the carrier's frame at that time;
 * getStart() and getEnd() apply the carrier's movement since then, and noteCarrier() stores the
 * result with the new frame during an update. The overrides for places tell where the supports
 * stand, while finishOrGetParents either lists what the railing depends on or updates it and draws
 * the rail.
 */
#include "Stepwell/Railing.h"

#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Stepwell/BaseRailingSym.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/PhasesOfHost.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>

A_CLASS_DEF(Railing, LevelMemberOwner, A_CREATE)
A_FIELDS(Railing, 1, A_F(m_start), A_F(m_end), A_F(m_hostId), A_F(m_isCarried), A_F(m_carrierFrame), A_F(m_aboveLevel),
         A_F(m_isMirrored))

static const ElementDrawer kRailings(Railing::s_GetARunTimeClass(), drawLinesInReach);

Railing::Railing(ADocument* doc) : LevelMemberOwner(doc) { setCategoryId(OST_StairsRailing); }

Railing* Railing::create(ADocument* doc, const BaseRailingSym* type, ElementId hostId, const XYZ& start,
                         const XYZ& end) {
    const Element* host = doc->getElement(hostId);
    const ElementId levelId = asKindOf<const Level>(host) ? hostId : host ? getStoreyId(*host) : ElementId();
    if (!type || !doc->getElement(levelId))
        return nullptr;
    Owner<Railing> railing(new Railing(doc));
    railing->LevelMemberOwner::changeTypeIdImpl(type->getId(), nullptr, false);
    railing->m_hostId = hostId;
    railing->m_isCarried = true;
    railing->setAssocLevelId_Internal(levelId);
    // Host, level and m_isCarried must be set by now, since moveEnds looks up the carrier to store
    // its frame. Passing true skips the outline check for the new railing.
    if (railing->moveEnds(start, end, true))
        return nullptr;
    // moveEnds compared the floor's frame with the default one, so a floor with a mirrored frame
    // would have made this true.
    railing->m_isMirrored = false;  // regardless of its floor
    doc->addElement(railing.get());
    return railing.release();
}

const BaseRailingSym* Railing::getType() const { return getDocument()->getElementAs<BaseRailingSym>(getTypeId()); }

Err Railing::setEnds(const XYZ& start, const XYZ& end) { return moveEnds(start, end, false); }

Err Railing::moveEnds(const XYZ& start, const XYZ& end, bool isFollowing) {
    const XYZ from(start.x, start.y, 0.0), to(end.x, end.y, 0.0);
    const BaseRailingSym* type = getType();
    // Heights are dropped first, so an upright line has length zero and is refused. Without a
    // type, the number of supports isn't checked.
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(to) || vecDist(from, to) < 0.01 ||
        (type && countPlaces(vecDist(from, to), type->getSpacing()) > kMaxMembers))
        return Err_InvalidInput;
    const bool isSame = vecAlmostEqual(from, getStart()) && vecAlmostEqual(to, getEnd());
    if (!isFollowing && !isSame && refuseOwnOutline(*this))
        return Err_Forbidden;
    preTouch();
    // Must come before m_carrierFrame changes: a reflection of the carrier since the last storing
    // shows only in the difference between the old and new frames.
    m_isMirrored = isMirrored();
    m_start = from;
    m_end = to;
    if (const HostObj* carrier = getCarrier())
        carrier->getBodyFrame(&m_carrierFrame);
    touchPlaces();
    return Err_Success;
}

Err Railing::transformPlan(const Trf& trf) {
    const Err err = moveEnds(trf.mapPoint(getStart()), trf.mapPoint(getEnd()), true);
    // The ends alone can't show a reflection: a line mirrored in itself keeps its ends, but its
    // supports change sides.
    if (!err && trf.det() < 0.0)
        m_isMirrored = !m_isMirrored;
    return err;
}

// Two reflections cancel: if the stored flag is true and the carrier has been mirrored since, the
// result is false.
bool Railing::isMirrored() const { return m_isMirrored != (getTransformOfCarrier().det() < 0.0); }

Err Railing::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    // Read before the base call, after which getType() returns the new type.
    const BaseRailingSym *former = getType(), *type = getDocument()->getElementAs<BaseRailingSym>(newTypeId);
    if (!type)
        return Err_InvalidInput;
    const ElementId before = former ? former->getSupportTypeId() : ElementId();
    const Err err = LevelMemberOwner::changeTypeIdImpl(newTypeId, out, resetDoorFlip);
    if (!err) {
        changeMemberTypes(before, type->getSupportTypeId());
        touchPlaces();
    }
    return err;
}

// ---- Host floor, roof or wall ---------------------------------------------------------------------------------------

// A railing that is moved to another storey loses its host. Pitched roofs don't belong to a level.
// When a railing is pasted without its floor, a placeholder is copied with the other things on the floor. It doesn't
// move.
const HostObj* Railing::getCarrier() const {
    const auto* host = m_isCarried ? getDocument()->getElementAs<HostObj>(m_hostId) : nullptr;
    Trf frame;
    // A carrier must supply a frame, though its value isn't used here. A host without a level is
    // accepted whatever the level of the railing.
    return host && !host->isPlaceholder() && host->getBodyFrame(&frame) &&
                   (!host->getAssocLevelId().isValid() || host->getAssocLevelId() == getAssocLevelId())
               ? host
               : nullptr;
}

void Railing::leaveCarrier() {
    preTouch();
    // m_hostId, the stored ends and m_aboveLevel stay, so the railing keeps the place that
    // noteCarrier() last recorded.
    m_isCarried = false;
}

// In old files, handrails on a floor or roof belong to the level below it, and stay there until they are drawn again.
static const Upgrade kFormerFiles("leaveHandrailsOnTheirLevel", ReleaseVersion::Release11,
                                  "5d3e8a71-94c6-4f0b-b2d7-61a9c07f3e28", [](Railing& railing) {
                                      if (!railing.getDocument()->getElementAs<Floor>(railing.getHostId()))
                                          railing.leaveCarrier();
                                  });

// A copied railing loses its pitched roof, unless that was copied, too.
static const RegisterCopyRepair kCopies(
    nullptr, nullptr, nullptr,
    [](ADocument* doc, const kvo::Set<ElementId>& newCopies, const kvo::Set<ElementId>& copies) {
        for (const ElementId id : newCopies) {
            auto* railing = doc->getElementAs<Railing>(id);
            const Element* carrier = railing ? doc->getElement(railing->getCarrierId()) : nullptr;
            if (carrier && !carrier->getAssocLevelId().isValid() && !copies.count(carrier->getId()))
                railing->leaveCarrier();
        }
    });

ElementId Railing::getCarrierId() const { return getCarrier() ? m_hostId : ElementId(); }

Trf Railing::getTransformOfCarrier() const {
    const HostObj* carrier = getCarrier();
    Trf frame;
    if (!carrier || !carrier->getBodyFrame(&frame))
        return Trf();
    // The movement since the ends were stored, with its height taken out below because getGround()
    // supplies that: if a floor moves by (2, 0, 3), the result moves by (2, 0, 0). If the carrier
    // has been tilted, the ends stay as stored.
    const Trf way = frame * m_carrierFrame.invert();
    const bool isLevel = vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0});
    return isLevel ? Trf::translation({0.0, 0.0, -way.getOrigin().z}) * way : Trf();
}

double Railing::getGround() const {
    const HostObj* carrier = getCarrier();
    double top = 0.0;
    // Where the carrier has no top at the start, the last recorded height above the level is used.
    return carrier && carrier->getTopAt(getStart(), &top) ? top : LevelMemberOwner::getGround() + m_aboveLevel;
}

// If the host is deleted, the railing stays in place.
void Railing::noteCarrier() {
    const HostObj* carrier = getCarrier();
    Trf frame;
    if (!carrier && m_isCarried && getDocument()->getElementAs<HostObj>(m_hostId)) {
        preTouch();
        m_hostId = getAssocLevelId();  // permanently, even if it returns to that storey
    }
    if (!carrier || !carrier->getBodyFrame(&frame))
        return;
    // With the level at 3.0 and the floor's top at 3.2 this gives 0.2, which getGround() falls
    // back on once the carrier is gone.
    const double aboveLevel = getGround() - LevelMemberOwner::getGround();
    if (frame.isEqual(m_carrierFrame, 0.0) && aboveLevel == m_aboveLevel)
        return;
    // Ends and mirroring are read while the old frame is still in place. A start stored at x = 1
    // on a floor that has moved by 2 is now stored as 3, and the new frame keeps the movement from
    // being applied twice.
    const XYZ start = getStart(), end = getEnd();
    preTouch();
    m_isMirrored = isMirrored();
    m_start = start;
    m_end = end;
    m_carrierFrame = frame;
    m_aboveLevel = aboveLevel;
}

// ---- Supports -----------------------------------------------------------------------------------------------------

Arr<int> Railing::getPlaceNumbers() const {
    const BaseRailingSym* type = getType();
    return type ? countUp(countPlaces(vecDist(m_start, m_end), type->getSpacing())) : Arr<int>();
}

bool Railing::getPlace(int number, MemberPlace* place) const {
    const BaseRailingSym* type = getType();
    const XYZ start = getStart();
    XYZ way = getEnd() - start;
    if (!type || vecUnit(&way))
        return false;
    // With spacing 1.5, place 2 lies 3.0 along the line. The end lies one unit further and gives
    // the direction, not the size of the support.
    place->start = start + number * type->getSpacing() * way + XYZ(0.0, 0.0, getBase());
    place->end = place->start + way;
    place->isMirrored = isMirrored();
    return true;
}

void Railing::getPlaceParents(Arr<Atom>* parents) const {
    LevelMemberOwner::getPlaceParents(parents);
    // Ties the places to the spacing and support type through the atom that the setters of
    // BaseRailingSym touch.
    if (getTypeId().isValid())
        parents->push_back(Atom(AtomType::GeomStep, getTypeId(), BaseRailingSym::kOwnValues));
    if (const HostObj* carrier = getCarrier())
        parents->push_back(carrier->getBodyAtom());
}

int Railing::getMemberAtomType() const { return AtomType::RailingSupport; }
int Railing::getOwnAtomType() const { return AtomType::RailingSupport; }

Instance* Railing::makeMember(const MemberPlace& place) {
    return getType() ? DLLAccess_Tarnhold::getInstance()->placeInstance(getDocument(), getType()->getSupportTypeId(),
                                                                        place.start, nullptr)
                     : nullptr;
}

void Railing::bindMember(Element* member, ElementId ownerId) const {
    DLLAccess_Tarnhold::getInstance()->setOwnerOfInstance(member, ownerId, false);
}

double Railing::getHeight() const {
    const auto* support = getType() ? getDocument()->getElement(getType()->getSupportTypeId()) : nullptr;
    Outline box;
    // The top of the support type's box above its own origin; a box wholly below it, or none,
    // gives 0.
    return support && support->getBBox(&box) ? std::max(box.getMax().z, 0.0) : 0.0;
}

// ---- Element ------------------------------------------------------------------------------------------------------

namespace {

// Its supports follow in the next round.
void followPhasesOfCarrier(Railing* railing) {
    const ADocument* doc = railing->getDocument();
    const Element* carrier = doc->getElement(railing->getCarrierId());
    if (carrier && AllProjectPhases::get(doc) && canFollowPhasesOf(*carrier, *railing))
        for (const bool ofCreation : {true, false})
            followPhaseOf(*carrier, railing, ofCreation);
}

}  // namespace

Err Railing::finishOrGetParents(Arr<Atom>* parents) {
    // followPhasesOfCarrier() takes over these two phases, so the railing depends on them.
    if (const ElementId carrier = parents ? getCarrierId() : ElementId(); carrier.isValid())
        for (const ElementId phase : {ElementId(PHASE_CREATED), ElementId(PHASE_DEMOLISHED)})
            parents->push_back(Atom(AtomType::Param, carrier, phase.getInt()));
    if (!parents) {
        // Comes first because the rail below is drawn from m_start and m_end directly, without the
        // carrier's movement.
        noteCarrier();
        callLater<followPhasesOfCarrier>(*this);
        const XYZ up(0.0, 0.0, getBase() + getHeight());
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(Owner<GNode>(new GLine(m_start + up, m_end + up)));
        addGRep(std::move(graphics));
    } else if (getType()) {
        // getHeight() measures the support type, so the height of the rail depends on its finished
        // shape.
        parents->push_back(Atom(AtomType::Finish, getType()->getSupportTypeId()));
    }
    return LevelMemberOwner::finishOrGetParents(parents);
}

void Railing::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    // The host is reported as referenced and not as a parent, so that the railing can outlive it.
    if (referenced && m_hostId.isValid())
        referenced->insert(m_hostId);
    LevelMemberOwner::addDeletionParents(args, parents, dependencies, referenced);
}

void Railing::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) {
    preTouch();
    if (m_hostId.isValid() && isDeleted(m_hostId)) {
        const Element* host = doc->getElement(m_hostId);
        // No message if the host is the railing's own level or a placeholder; in the other cases
        // the railing loses what it stood on.
        if (m_hostId != getAssocLevelId() && !(host && host->isPlaceholder()))
            doc->postFailure(Owner<FailureMessage>(new FailureMessage(CarrierFailures::LeftHanging, {getId()})));
        m_hostId = ElementId();
    }
    LevelMemberOwner::updateForDeletion(args, isDeleted, doc);
}
