#include "Stepwell/Railing.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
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

A_CLASS_DEF(Railing, LevelMemberOwner, A_CREATE)
A_FIELDS(Railing, 1, A_F(m_start), A_F(m_end), A_F(m_hostId))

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
    if (railing->setEnds(start, end))
        return nullptr;
    railing->m_hostId = hostId;
    railing->setAssocLevelId_Internal(levelId);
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
    touchPlaces();
    return Err_Success;
}

Err Railing::transformPlan(const Trf& trf) { return setEnds(trf.mapPoint(m_start), trf.mapPoint(m_end)); }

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

// ---- Its supports -------------------------------------------------------------------------------------------------

Arr<int> Railing::getPlaceNumbers() const {
    const BaseRailingSym* type = getType();
    return type ? countUp(countPlaces(vecDist(m_start, m_end), type->getSpacing())) : Arr<int>();
}

bool Railing::getPlace(int number, MemberPlace* place) const {
    const BaseRailingSym* type = getType();
    XYZ way = m_end - m_start;
    if (!type || vecUnit(&way))
        return false;
    place->start = m_start + number * type->getSpacing() * way + XYZ(0.0, 0.0, getBase());
    place->end = place->start + way;
    return true;
}

void Railing::getPlaceParents(Arr<Atom>* parents) const {
    LevelMemberOwner::getPlaceParents(parents);
    if (getTypeId().isValid())
        parents->push_back(Atom(AtomType::GeomStep, getTypeId(), BaseRailingSym::kOwnValues));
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

// ---- Element ------------------------------------------------------------------------------------------------------

Err Railing::finishOrGetParents(Arr<Atom>* parents) {
    if (!parents) {
        const XYZ up(0.0, 0.0, getBase());
        Owner<GRep> graphics(createBaseGRep());
        graphics->attachSubNode(Owner<GNode>(new GLine(m_start + up, m_end + up)));
        addGRep(std::move(graphics));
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
