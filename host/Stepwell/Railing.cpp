#include "Stepwell/Railing.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Stepwell/BaseRailingSym.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>

A_CLASS_DEF(Railing, LevelMemberOwner, A_CREATE)
A_FIELDS(Railing, 1, A_F(m_start), A_F(m_end), A_F(m_hostId), A_F(m_isCarried), A_F(m_carrierFrame), A_F(m_aboveLevel))

static const ElementDrawer kRailings(Railing::s_GetARunTimeClass(), drawLinesInReach);

Railing::Railing(ADocument* doc) : LevelMemberOwner(doc) { setCategoryId(OST_StairsRailing); }

Railing* Railing::create(ADocument* doc, const BaseRailingSym* type, ElementId hostId, const XYZ& start,
                         const XYZ& end) {
    const Element* host = doc->getElement(hostId);
    const ElementId levelId = asKindOf<const Level>(host) ? hostId : host ? host->getAssocLevelId() : ElementId();
    if (!type || !doc->getElement(levelId))
        return nullptr;
    Owner<Railing> railing(new Railing(doc));
    railing->LevelMemberOwner::changeTypeIdImpl(type->getId(), nullptr, false);
    railing->m_hostId = hostId;
    railing->m_isCarried = true;
    railing->setAssocLevelId_Internal(levelId);
    if (railing->setEnds(start, end))
        return nullptr;
    doc->addElement(railing.get());
    return railing.release();
}

const BaseRailingSym* Railing::getType() const { return getDocument()->getElementAs<BaseRailingSym>(getTypeId()); }

Err Railing::setEnds(const XYZ& start, const XYZ& end) {
    const XYZ from(start.x, start.y, 0.0), to(end.x, end.y, 0.0);
    const BaseRailingSym* type = getType();
    if (!DoubleValidation::isPoint_(from) || !DoubleValidation::isPoint_(to) || vecDist(from, to) < 0.01 ||
        (type && countPlaces(vecDist(from, to), type->getSpacing()) > kMaxMembers))
        return Err_InvalidInput;
    preTouch();
    m_start = from;
    m_end = to;
    if (const Floor* carrier = getCarrier())
        m_carrierFrame = carrier->getSketch()->getPlaceFrame();
    touchPlaces();
    return Err_Success;
}

Err Railing::transformPlan(const Trf& trf) { return setEnds(trf.mapPoint(getStart()), trf.mapPoint(getEnd())); }

Err Railing::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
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

// ---- The floor that it stands on ------------------------------------------------------------------------------------

// Taken to another storey, it leaves the floor.
const Floor* Railing::getCarrier() const {
    const auto* floor = m_isCarried ? getDocument()->getElementAs<Floor>(m_hostId) : nullptr;
    return floor && floor->getSketch() && floor->getAssocLevelId() == getAssocLevelId() ? floor : nullptr;
}

ElementId Railing::getCarrierId() const { return getCarrier() ? m_hostId : ElementId(); }

Trf Railing::getWayOfCarrier() const {
    const Floor* carrier = getCarrier();
    if (!carrier)
        return Trf();
    const Trf way = carrier->getSketch()->getPlaceFrame() * m_carrierFrame.invert();
    const bool isLevel = vecAlmostEqual(way.getZ(), {0.0, 0.0, 1.0});
    return isLevel ? Trf::translation({0.0, 0.0, -way.getOrigin().z}) * way : Trf();
}

double Railing::getGround() const {
    const Floor* carrier = getCarrier();
    XYZ foot;
    return carrier && !carrier->projectInsertPosition(getStart(), &foot, nullptr)
               ? foot.z
               : LevelMemberOwner::getGround() + m_aboveLevel;
}

// When the floor is deleted, the railing stays where it was.
void Railing::noteCarrier() {
    const Floor* carrier = getCarrier();
    if (!carrier)
        return;
    const Trf& frame = carrier->getSketch()->getPlaceFrame();
    const double aboveLevel = getGround() - LevelMemberOwner::getGround();
    if (frame.isEqual(m_carrierFrame, 0.0) && aboveLevel == m_aboveLevel)
        return;
    const XYZ start = getStart(), end = getEnd();
    preTouch();
    m_start = start;
    m_end = end;
    m_carrierFrame = frame;
    m_aboveLevel = aboveLevel;
}

// ---- Its supports -------------------------------------------------------------------------------------------------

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
    place->start = start + number * type->getSpacing() * way + XYZ(0.0, 0.0, getBase());
    place->end = place->start + way;
    return true;
}

void Railing::getPlaceParents(Arr<Atom>* parents) const {
    LevelMemberOwner::getPlaceParents(parents);
    if (getTypeId().isValid())
        parents->push_back(Atom(AtomType::GeomStep, getTypeId(), BaseRailingSym::kOwnValues));
    if (const Floor* carrier = getCarrier())
        parents->push_back(carrier->getCreationAtom());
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
    return support && support->getBBox(&box) ? std::max(box.getMax().z, 0.0) : 0.0;
}

// ---- Element ------------------------------------------------------------------------------------------------------

Err Railing::finishOrGetParents(Arr<Atom>* parents) {
    if (!parents) {
        noteCarrier();
        const XYZ up(0.0, 0.0, getBase() + getHeight());
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(Owner<GNode>(new GLine(m_start + up, m_end + up)));
        addGRep(std::move(graphics));
    } else if (getType()) {
        parents->push_back(Atom(AtomType::Finish, getType()->getSupportTypeId()));
    }
    return LevelMemberOwner::finishOrGetParents(parents);
}

void Railing::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    if (referenced && m_hostId.isValid())
        referenced->insert(m_hostId);
    LevelMemberOwner::addDeletionParents(args, parents, dependencies, referenced);
}

void Railing::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                ADocument* doc) {
    preTouch();
    if (m_hostId.isValid() && isDeleted(m_hostId))
        m_hostId = ElementId();
    LevelMemberOwner::updateForDeletion(args, isDeleted, doc);
}
