// Rotates the step of an array when the host of its members was rotated.
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/HostObj.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <numbers>

// All steps are the same, so a row on a wall that becomes curved stays straight.
Trf BaseArray::getWayTo(int index) const {
    Trf way;
    for (int i = 0; i < m_copies[index - 1].m_place; ++i)
        way = m_step * way;
    return way;
}

Trf BaseArray::getFormerStep(const FormerOriginals& former) const {
    const Element* const* self = kvo::find(former, getId());
    return self && *self ? static_cast<const BaseArray*>(*self)->m_step : m_step;
}

// The component itself, or its first part, such as the first support of a handrail.
static const Instance* findComponent(const ADocument& doc, ElementId id) {
    if (const auto* owner = doc.getElementAs<MemberOwner>(id))
        for (const auto& [number, memberId] : owner->getMembers())
            if (const auto* member = doc.getElementAs<Instance>(memberId))
                return member;
    return doc.getElementAs<Instance>(id);
}

// How the component has moved. Fails if it hasn't, or if it isn't a component.
static bool findTransform(const ADocument& doc, const FormerElements& former, ElementId id, const Trf& hand, Trf* way) {
    const Instance* now = findComponent(doc, id);
    const auto* before = now && former.count(now->getId()) ? findFormer<Instance>(former, doc, now->getId()) : nullptr;
    if (before)
        *way = now->getTrf() * hand * before->getTrf().invert();
    return before;
}

// A component was moved to another wall, while its copy is still on the old one.
static bool findTransformToOtherWall(const ADocument& doc, const FormerElements& former, const ArrayCopy& copy,
                                     Trf* way) {
    for (const auto& [original, twin] : copy.m_twins) {
        const ElementId now = findHost(doc, doc.getElement(original)), before = findHost(doc, doc.getElement(twin));
        if (now != before && doc.getElementAs<VWall>(now) && doc.getElementAs<VWall>(before) &&
            findHost(doc, findFormer(former, doc, original)) == before)
            return findTransform(doc, former, original, Trf(), way);
    }
    return false;
}

// Copies that were added in the same change have no former position.
static bool haveAllMovedAlike(const ADocument& doc, const FormerElements& former, const Arr<Arr<ElementId>>& members,
                              const Trf& hand, Trf* way) {
    int numMoved = 0;
    for (const Arr<ElementId>& member : members) {
        const Instance* component = member.empty() ? nullptr : findComponent(doc, member[0]);
        const Element* const* before = component ? kvo::find(former, component->getId()) : nullptr;
        if (before && !*before)
            continue;
        Trf own;
        if (!before || !findTransform(doc, former, member[0], hand, &own) ||
            (numMoved++ > 0 && !own.isEqual(*way, 1e-6)))
            return false;
        *way = own;
    }
    return numMoved > 1;
}

// How the face of a host has moved on which the content of an in-place component is drawn. Only the content has moved
// then, not the component.
static bool findTransformOfContent(const ADocument& doc, const FormerElements& former, const ArrayCopy& copy,
                                   Trf* way) {
    for (const auto& [original, twin] : copy.m_twins) {
        const auto* plane = doc.getElementAs<SketchPlane>(original);
        const auto before = plane && plane->isInAFamily() ? former.find(original) : former.end();
        if (before == former.end() || !before->second || !asKindOf<HostObj>(plane->getRefElem_()))
            continue;
        *way = plane->getFrame() * static_cast<const SketchPlane*>(before->second)->getFrame().invert();
        return true;
    }
    return false;
}

// Mirrored components have another type, and stay right-handed.
static Trf getMirrorOfTypes() {
    Trf mirror;
    if (DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance())
        module->getSymbolMirrorTrf(&mirror);
    return mirror;
}

// The distance or angle between members may have changed, too.
static bool isTurned(const Trf& before, const Trf& now) {
    if (before.isTranslation() && now.isTranslation())
        return !vecAlmostEqual(before.getOrigin().unit(), now.getOrigin().unit());
    XYZ axis, axisNow;
    double angle = 0.0, angleNow = 0.0;
    if (before.extractRotationAxisAndAngle(&axis, &angle) || now.extractRotationAxisAndAngle(&axisNow, &angleNow))
        return true;
    const bool isHalfTurn = almostEqual(std::max(angle, angleNow), std::numbers::pi);  // its axis has no direction
    return !(isHalfTurn ? vecsAreParallel(axis, axisNow) != 0 : vecAlmostEqual(axis, axisNow)) ||
           !(before * now).isEqual(now * before);  // parallel axes
}

// If the host of all members was rotated, such as a wall, the members have rotated with it, and the step must, too. The
// same applies if a component was moved to another wall. If the whole array was moved, the step is already updated.
void BaseArray::followCarrier() {
    const ADocument& doc = *getDocument();
    const DocTransactions::LatestChanges latest(&getDocument()->getTransactions());
    const FormerElements former = CommitRounds::getFormerElements(doc);
    if (m_copies.empty() || isTurned(getFormerStep(former), m_step))
        return;
    Trf way;
    if ((!isInAFamily() && findTransformOfContent(doc, former, m_copies[0], &way)) ||
        (m_step.isTranslation() && findTransformToOtherWall(doc, former, m_copies[0], &way)) ||
        haveAllMovedAlike(doc, former, m_members, Trf(), &way) ||
        haveAllMovedAlike(doc, former, m_members, getMirrorOfTypes(), &way))
        turnStep(way);
}

// Each call of a transaction may rotate the host, or move the first member on it.
static void followCarriers(ADocument* doc) {
    for (ElemIter it(*doc, BaseArray::s_GetARunTimeClass()); !it.isDone(); it.increment())
        static_cast<BaseArray*>(it.getElement())->followCarrier();
}
static const RegisterSettledCheck kFollowCarriers(followCarriers, RegisterSettledCheck::Changes::AlsoMembers);

void BaseArray::turnStep(const Trf& way) {
    preTouch();
    bool isMirrored = false;
    way.isConformal(nullptr, &isMirrored);
    m_step = way * m_step * way.invert();
    m_axis = (isMirrored ? -1.0 : 1.0) * way.mapVector(m_axis);
}
