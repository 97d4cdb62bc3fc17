#include "Zonara/RoomElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <cmath>

A_CLASS_DEF(RoomElem, Element, A_CREATE)
A_FIELDS(RoomElem, 1, A_F(m_oOutline), A_F(m_height))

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
    if (!outline || !makeFloor(*outline)->hasFaces() || !DoubleValidation::isLength_(height) || height <= 0.0)
        return nullptr;
    auto* room = new RoomElem(doc, std::move(outline), height);
    doc->addElement(room);
    room->setPhaseCreated_(phaseId);
    for (const ElementId text : {ROOM_NUMBER, ROOM_NAME})
        room->setParameterStorage(text, AString());
    return room;
}

void RoomElem::fieldsReplaced_() {
    m_oFloor.reset();
    Element::fieldsReplaced_();
}

bool RoomElem::contains(const XYZ& point) const {
    if (!m_oOutline)  // in a damaged file
        return false;
    if (!m_oFloor)
        m_oFloor = makeFloor(*m_oOutline);
    if (!m_oFloor->hasFaces())
        return false;
    const double base = m_oOutline->getCurve(0)->getEnd(0).z, rise = point.z - base;
    return rise >= -c_vecTolerance && rise <= m_height + c_vecTolerance &&
           m_oFloor->getFace(0)->isPntWithinFace({point.x, point.y, base}, 1e-9);
}
