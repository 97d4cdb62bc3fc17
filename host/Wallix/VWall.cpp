#define A_SOURCE "Wallix\\VWall"
#include "Wallix/VWall.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/CurveDriver.h"
#include "Kernova/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "Pictal/GLine.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AtomType.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/GeomRef.h"
#include "TovelDB/GeomStepList.h"
#include "TovelDB/ParameterValue.h"
#include "TovelDB/RegenStep.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"

A_CLASS_DEF(VWall, HostObj, A_ABSTRACT)
A_FIELDS(VWall, 1, A_F(m_oDriver), A_F(m_height), A_F(m_isFlipped), A_F(m_isStructural))
A_CLASS_DEF(SWall, VWall, A_CREATE)
A_FIELDS(SWall, 1)

VWall::VWall() : m_oDriver(new CurveDriver) { m_oDriver->setElement_(this); }

VWall::VWall(ADocument* doc, Owner<GCurve> curve, ElementId typeId, ElementId levelId, double height)
    : HostObj(doc, typeId), m_oDriver(new CurveDriver), m_height(height) {
    setCategoryId(OST_Walls);
    setAssocLevelId_Internal(levelId);
    m_oDriver->setElement_(this);
    m_oDriver->setCurve(this, std::move(curve), false, false);
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}

VWall::~VWall() = default;

// ---- Shape --------------------------------------------------------------------------------------------------------

const GCurve* VWall::getCurve() const { return m_oDriver->getCurve(); }

CurveDriver* VWall::getCurveDriverForWrite() {
    preTouch();
    return m_oDriver.get();
}

void VWall::addBodyParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::Curve, getId()));
    parents->push_back(Atom(AtomType::CurveEnd, getId(), 0));
    parents->push_back(Atom(AtomType::CurveEnd, getId(), 1));
    parents->push_back(Atom(AtomType::Param, getId(), WALL_USER_HEIGHT_PARAM));
    parents->push_back(Atom(AtomType::DatumPlane, getBaseLevelId()));
}

double VWall::getBaseElevation() const {
    const auto* level = getADocument() ? getADocument()->getElementAs<Level>(getBaseLevelId()) : nullptr;
    return level ? level->getElevation() : 0.0;
}

Err VWall::setHeight(double height) {
    if (!DoubleValidation::isLength_(height) || height <= 0.0)
        return Err_InvalidInput;
    if (height == m_height)
        return Err_Success;
    preTouch();
    m_height = height;
    markAtomTouched(AtomType::Param, WALL_USER_HEIGHT_PARAM);
    return Err_Success;
}

void VWall::setFlipped(bool flipped) {
    if (flipped == m_isFlipped)
        return;
    preTouch();
    m_isFlipped = flipped;
    markAtomTouched(AtomType::Curve);
}

void VWall::setStructural(bool structural) {
    if (structural == m_isStructural)
        return;
    preTouch();
    m_isStructural = structural;
}

bool VWall::makeOtherLikeMe(HostObj* other) const {
    auto* wall = asKindOf<VWall>(other);
    if (!wall || !getCurve() || !HostObj::makeOtherLikeMe(other))
        return false;
    wall->setAssocLevelId_Internal(getBaseLevelId());
    wall->setFlipped(m_isFlipped);
    return wall->setHeight(m_height) == Err_Success &&
           wall->getCurveDriverForWrite()->setCurve(wall, getCurve()->copy(), true, true) == Err_Success;
}

Err VWall::move(const double* vector, Arr<Atom>* atoms) {
    if (!atoms)
        return getCurveDriverForWrite()->transformCurve(this, Trf::translation(vector));
    atoms->push_back(Atom(AtomType::Curve, getId()));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 0));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 1));
    return Err_Success;
}

// ---- Faces --------------------------------------------------------------------------------------------------------

int VWall::getSideFaceId(int side, bool withInsertHoles) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    if (!step || side < 0 || side > 1)
        return -1;
    return step->getFaceId(withInsertHoles ? FaceHist(FaceHistoryKind::SweepSide, side)
                                           : FaceHist(HostBodyGStep::UncutSide, side));
}

const Face* VWall::getSideFace_(int side) const {
    return asKindOf<Face>(getGeometryFromId(getSideFaceId(side, false)));
}

// ---- Element ------------------------------------------------------------------------------------------------------

void VWall::getAllAtoms(Arr<Atom>* atoms) const {
    m_oDriver->getAllAtoms(this, atoms);
    HostObj::getAllAtoms(atoms);
}

void VWall::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    m_oDriver->getDetermRegenSteps(this, steps);
    HostObj::getDetermRegenSteps(steps);
}

void VWall::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    parents->insert(getTypeId());
    if (getBaseLevelId().isValid())
        parents->insert(getBaseLevelId());
    m_oDriver->addDeletionParents(this, args, parents, dependencies, referenced);
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}

Err VWall::listParams(Arr<ElementId>* ids) const {
    ids->push_back(WALL_USER_HEIGHT_PARAM);
    return HostObj::listParams(ids);
}

Owner<ParameterValue> VWall::getParameterValueImpl(ElementId paramId) const {
    if (paramId == WALL_USER_HEIGHT_PARAM)
        return Owner<ParameterValue>(new DoubleParameterValue(m_height));
    return HostObj::getParameterValueImpl(paramId);
}

Err VWall::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (paramId != WALL_USER_HEIGHT_PARAM)
        return HostObj::setParameterValueImpl(paramId, value);
    return value && value->isDouble() ? setHeight(value->asDouble()) : Err_InvalidInput;
}

// ---- Straight walls -----------------------------------------------------------------------------------------------

namespace {

void appendLine(CurveLoop* loop, const XYZ& start, const XYZ& end, int tag) {
    Owner<GCurve> line(new GLine(start, end));
    line->setTag(tag);
    loop->append(std::move(line));
}

// A side of the wall from end to end and from bottom to top, whatever is cut out of the wall.
bool addHiddenSide(Geometry* geometry, int side, const XYZ& start, const XYZ& end, const XYZ& up, double height) {
    CurveLoop loop;
    appendLine(&loop, start, end, 0);
    appendLine(&loop, end, end + height * up, 1);
    appendLine(&loop, end + height * up, start + height * up, 2);
    appendLine(&loop, start + height * up, start, 3);
    const XYZ along = (end - start).unit();
    const FaceHist history(HostBodyGStep::UncutSide, side);
    Face* face = geometry->addFace(Plane(along, up, vecCross(along, up), start), loop, &history);
    if (face)
        face->setDisplayCode(DisplayCode::Hidden);
    return face != nullptr;
}

}  // namespace

SWall::SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, line.copy(), typeId, levelId, height) {}

Err SWall::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const {
    const double width = getWidth();
    const auto* line = asKindOf<GLine>(getCurve());
    if (!line || line->isDegenerate() || width <= 0.0 || !getADocument()->getElementAs<Level>(getBaseLevelId()))
        return Err_Failure;
    const XYZ up(0.0, 0.0, 1.0);
    const XYZ toLeft = 0.5 * width * vecCross(up, line->getDirection());
    XYZ ends[2] = {line->getEnd(0), line->getEnd(1)};
    for (XYZ& end : ends)
        end.z = getBaseElevation();

    // Sides and ends are named by the tags of the outline: 0 and 1 the sides, 2 and 3 the ends.
    OwnerArr<CurveLoop> outline;
    outline.append(new CurveLoop);
    appendLine(outline[0], ends[0] - toLeft, ends[1] - toLeft, 1);
    appendLine(outline[0], ends[1] - toLeft, ends[1] + toLeft, 3);
    appendLine(outline[0], ends[1] + toLeft, ends[0] + toLeft, 0);
    appendLine(outline[0], ends[0] + toLeft, ends[0] - toLeft, 2);

    Owner<Geometry> body(new Geometry), sides(new Geometry);
    body->setGenerator(generator);
    sides->setGenerator(generator);
    if (const Err err = extrudeLoops(body.get(), outline, up, 0.0, getHeight()))
        return err;
    if (!addHiddenSide(sides.get(), 0, ends[1] + toLeft, ends[0] + toLeft, up, getHeight()) ||
        !addHiddenSide(sides.get(), 1, ends[0] - toLeft, ends[1] - toLeft, up, getHeight()))
        return Err_Failure;
    *solid = std::move(body);
    *hidden = std::move(sides);
    return Err_Success;
}

VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool, bool, bool, bool, ElementId requestedId) {
    const auto* line = asKindOf<GLine>(&curve);
    if (wallClass != WallClass::Basic || !line || line->isTooShort() || !doc->getElementAs<HostObjAttr>(typeId) ||
        !doc->getElementAs<Level>(levelId) || !DoubleValidation::isLength_(height) || height <= 0.0)
        return nullptr;
    auto* wall = new SWall(doc, *line, typeId, levelId, height);
    doc->addElement_impl(wall, requestedId);
    return wall;
}
