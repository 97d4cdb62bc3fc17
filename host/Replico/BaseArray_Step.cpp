// Rotates the step of an array with whatever carries its members, such as their wall. The array notes the position of
// that carrier whenever the step is right, and later turns the step by the difference.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Instances/LevelMemberOwner.h"
#include "Kernova/Instances/TwinCarriers.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Wallix/HostObj.h"

// All steps are the same, so a row on a wall that becomes curved stays straight.
Trf BaseArray::getWayTo(int index) const {
    Trf way;
    for (int i = 0; i < m_copies[index - 1].m_place; ++i)
        way = m_step * way;
    return way;
}

bool BaseArray::hasNewRise(const FormerElements::Map& former) const {
    const auto before = former.find(getId());
    return before != former.end() && before->second &&
           !almostEqual(static_cast<const BaseArray*>(before->second)->m_step.getOrigin().z, m_step.getOrigin().z);
}

// In-place components don't have a host, but may be drawn on one. Their family contains a sample of it.
static const Element* findHostOfContent(const ADocument& doc, const Element& element) {
    const auto* type = doc.getElementAs<ElementType>(element.getTypeId());
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (family && family->isInPlace())
        for (const auto& [id, index] : family->getContents())
            if (const auto* plane = doc.getElementAs<SketchPlane>(id))
                if (const auto* host = doc.getElementAs<HostObj>(family->getDummysCounterpart(plane->getRefElemId_())))
                    return host;
    return nullptr;
}

// The wall, floor, component or plane that moves the element with it; -1 if there is none.
static ElementId findCarrier(const ADocument& doc, ElementId id, Trf* frame) {
    const Element* element = doc.getElement(id);
    const auto* owner = asKindOf<const LevelMemberOwner>(element);
    const Element* host = doc.getElement(owner ? owner->getCarrierId() : findHost(doc, element));
    if (!host && element)
        host = findHostOfContent(doc, *element);
    if (const auto* body = asKindOf<const HostObj>(host); body && body->getBodyFrame(frame)) {
        const CurveDriver* driver = body->getCurveDriver();
        if (const auto* arc = driver ? asKindOf<GArc>(driver->getCurve()) : nullptr)
            frame->scaleRight(arc->getRadius());  // shows when the wall has become curved or straight
        return host->getId();
    }
    if (DLLAccess_Tarnhold* module = asKindOf<const Instance>(host) ? DLLAccess_Tarnhold::getInstance() : nullptr) {
        module->getFrameOfFamily(host, frame);
        return host->getId();
    }
    ElementId planeId;
    WorkPlaneInterface::hasWorkPlaneParam(asKindOf<const Instance>(element), &planeId);
    const auto* plane = doc.getElementAs<SketchPlane>(planeId);
    if (!plane || asKindOf<Level>(plane->getRefElem_()))
        return ElementId();
    *frame = plane->getFrame();
    return plane->getRefElemId_().isValid() ? plane->getRefElemId_() : planeId;
}

// Of the first element that isn't carried by another member.
ElementId BaseArray::findCarrier(ElementId* carried, Trf* frame) const {
    for (const ElementId id : m_first)
        if (const ElementId carrier = ::findCarrier(*getDocument(), id, frame);
            carrier.isValid() && !m_first.contains(carrier)) {
            *carried = id;
            return carrier;
        }
    return ElementId();
}

void BaseArray::noteCarrier() {
    ElementId carried;
    Trf frame;
    const ElementId carrier = findCarrier(&carried, &frame);
    if (carrier == m_carrierId && frame.isEqual(m_carrierFrame, 0.0))
        return;
    preTouch();
    m_carrierId = carrier;
    m_carrierFrame = frame;
}

// Parts of a family may be repeated away from the plane that carries the first one, such as the slats of a louvre. If
// the plane tilts, each of them tilts by itself.
static bool leadsOff(const Element* carrier, const Trf& frame, const Trf& step) {
    const Trf next = step * frame;
    return !asKindOf<const HostObj>(carrier) && !asKindOf<const Instance>(carrier) &&
           (vecsAreParallel(next.getZ(), frame.getZ()) != 1 ||
            !almostEqual(vecDot(next.getOrigin() - frame.getOrigin(), frame.getZ()), 0.0));
}

// The row stays if the next member is on another wall. If only the first one was moved to another wall, the next one is
// still where it was. Copies of in-place components have no carrier.
void BaseArray::followCarrier() {
    const ADocument& doc = *getDocument();
    ElementId carried;
    Trf now, ofNext;
    const ElementId carrier = findCarrier(&carried, &now);
    const ElementId* twin = m_copies.empty() ? nullptr : kvo::find(m_copies[0].m_twins, carried);
    const ElementId next = twin ? ::findCarrier(doc, *twin, &ofNext) : ElementId();
    if (!twin || !m_carrierId.isValid() || (next.isValid() && next != m_carrierId))
        return noteCarrier();
    const auto *first = doc.getElementAs<Instance>(carried), *copy = doc.getElementAs<Instance>(*twin);
    const Trf way = now * m_carrierFrame.invert();
    double scale = 1.0;
    if (carrier == m_carrierId && isInAFamily() && leadsOff(doc.getElement(carrier), m_carrierFrame, m_step))
        return;  // the frame stays as it was when the row was drawn: at another angle, the step may be in the plane
    if (carrier == m_carrierId && way.isConformal(&scale) && almostEqual(scale, 1.0))
        turnStep(way);
    else if (carrier != m_carrierId && m_step.isTranslation() && first && copy && doc.getElementAs<HostObj>(carrier))
        turnStep(first->getTrf() * copy->getTrf().invert());
    noteCarrier();
}

void BaseArray::turnStep(const Trf& way) {
    preTouch();
    bool isMirrored = false;
    way.isConformal(nullptr, &isMirrored);
    m_step = way * m_step * way.invert();
    m_axis = (isMirrored ? -1.0 : 1.0) * way.mapVector(m_axis);
    m_carrierId = ElementId();  // it may have been moved, too
}
