#define A_SOURCE "Wallix\\VWall"
#include "Wallix/VWall.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "Pictal/GArc.h"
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
#include "Wallix/WallCurveDriver.h"

A_CLASS_DEF(VWall, HostObj, A_ABSTRACT)
A_FIELDS(VWall, 1, A_F(m_oDriver), A_F(m_height), A_F(m_isFlipped), A_F(m_isStructural))
A_CLASS_DEF(SWall, VWall, A_CREATE)
A_FIELDS(SWall, 1)
A_CLASS_DEF(ArcWall, VWall, A_CREATE)
A_FIELDS(ArcWall, 1)

VWall::VWall() : m_oDriver(new WallCurveDriver) { m_oDriver->setElement_(this); }

VWall::VWall(ADocument* doc, Owner<GCurve> curve, ElementId typeId, ElementId levelId, double height)
    : HostObj(doc, typeId), m_oDriver(new WallCurveDriver), m_height(height) {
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
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, getId(), end));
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

void VWall::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                              ADocument* doc) {
    m_oDriver->updateForDeletion(this, args, isDeleted, doc);
    HostObj::updateForDeletion(args, isDeleted, doc);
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

// ---- Solid --------------------------------------------------------------------------------------------------------

namespace {

const XYZ s_up(0.0, 0.0, 1.0);
constexpr int FirstHiddenTag = 100;  // of the curves that curved hidden sides are named after; the outline has 0 to 3

void appendCurve(CurveLoop* loop, Owner<GCurve> curve, int tag) {
    curve->setTag(tag);
    loop->append(std::move(curve));
}
void appendLine(CurveLoop* loop, const XYZ& start, const XYZ& end, int tag) {
    appendCurve(loop, Owner<GCurve>(new GLine(start, end)), tag);
}

// A side of the wall from end to end and from bottom to top, whatever is cut out of the wall.
bool addHiddenSide(Geometry* geometry, int side, const GCurve& curve, double height) {
    const FaceHist history(HostBodyGStep::UncutSide, side);
    Face* face = nullptr;
    if (asKindOf<GLine>(&curve)) {
        const XYZ start = curve.getEnd(0), end = curve.getEnd(1);
        CurveLoop loop;
        appendLine(&loop, start, end, 0);
        appendLine(&loop, end, end + height * s_up, 1);
        appendLine(&loop, end + height * s_up, start + height * s_up, 2);
        appendLine(&loop, start + height * s_up, start, 3);
        const XYZ along = (end - start).unit();
        face = geometry->addFace(Plane(along, s_up, vecCross(along, s_up), start), loop, &history);
    } else {
        CurveLoop loop;
        appendCurve(&loop, curve.copy(), FirstHiddenTag + side);
        const int numFaces = geometry->getNumFaces();
        if (extrudeShellFromCurveLoop(geometry, loop, s_up, height) == Err_Success &&
            geometry->getNumFaces() == numFaces + 1) {
            face = geometry->getFace(numFaces);
            geometry->getGenerator()->updateForFace(face, history);
        }
    }
    if (face)
        face->setDisplayCode(DisplayCode::Hidden);
    return face != nullptr;
}

}  // namespace

// Along the ground, with the wall to its left. Null when the curve is no line or arc on the ground, or turns too
// sharply.
Owner<GCurve> VWall::makeSideCurve(int side) const {
    const GCurve* curve = getCurve();
    const auto* arc = asKindOf<GArc>(curve);
    if (!curve || !curve->isValid() || (arc ? !vecsAreParallel(arc->getNorm(), s_up) : !asKindOf<GLine>(curve)))
        return nullptr;
    Owner<GCurve> result = curve->offset(side == 0 ? -0.5 * getWidth() : 0.5 * getWidth(), s_up);
    if (!result)
        return nullptr;
    if (side == 0)
        result->flip();
    result->move({0.0, 0.0, getBaseElevation() - result->getEnd(0).z});
    return result;
}

Err VWall::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const {
    const Owner<GCurve> left = makeSideCurve(0), right = makeSideCurve(1);
    if (!left || !right || getWidth() <= 0.0 || !getADocument()->getElementAs<Level>(getBaseLevelId()))
        return Err_Failure;

    // Sides and ends are named by the tags of the outline: 0 and 1 the sides, 2 and 3 the ends.
    OwnerArr<CurveLoop> outline;
    outline.append(new CurveLoop);
    appendCurve(outline[0], right->copy(), 1);
    appendLine(outline[0], right->getEnd(1), left->getEnd(0), 3);
    appendCurve(outline[0], left->copy(), 0);
    appendLine(outline[0], left->getEnd(1), right->getEnd(0), 2);

    Owner<Geometry> body(new Geometry), sides(new Geometry);
    body->setGenerator(generator);
    sides->setGenerator(generator);
    if (const Err err = extrudeLoops(body.get(), outline, s_up, 0.0, getHeight()))
        return err;
    if (!addHiddenSide(sides.get(), 0, *left, getHeight()) || !addHiddenSide(sides.get(), 1, *right, getHeight()))
        return Err_Failure;
    *solid = std::move(body);
    *hidden = std::move(sides);
    return Err_Success;
}

// On the ground onto the curve, at the height where it was. The exterior is the outside.
Err VWall::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal, const Arr<XYZ>*) const {
    const GCurve* curve = getCurve();
    XYZ onCurve;
    double param = 0.0;
    if (!curve || curve->closestPoint({position.x, position.y, curve->getEnd(0).z}, &onCurve, &param))
        return Err_Failure;
    if (point)
        point = XYZ(onCurve.x, onCurve.y, position.z);
    if (normal) {
        const XYZ toLeft = vecCross(s_up, curve->getTangent(param, false));
        normal = m_isFlipped ? -toLeft : toLeft;
    }
    return Err_Success;
}

// ---- Straight and curved walls ------------------------------------------------------------------------------------

SWall::SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, line.copy(), typeId, levelId, height) {}

ArcWall::ArcWall(ADocument* doc, const GArc& arc, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, arc.copy(), typeId, levelId, height) {}
const GArc* ArcWall::getCircle() const { return asKindOf<GArc>(getCurve()); }

VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool, bool, bool, bool, ElementId requestedId) {
    const auto* line = asKindOf<GLine>(&curve);
    const auto* arc = asKindOf<GArc>(&curve);
    if (wallClass != WallClass::Basic || (!line && !arc) || curve.isTooShort() || (arc && arc->isClosed()) ||
        !doc->getElementAs<HostObjAttr>(typeId) || !doc->getElementAs<Level>(levelId) ||
        !DoubleValidation::isLength_(height) || height <= 0.0)
        return nullptr;
    VWall* wall = line ? static_cast<VWall*>(new SWall(doc, *line, typeId, levelId, height))
                       : new ArcWall(doc, *arc, typeId, levelId, height);
    doc->addElement_impl(wall, requestedId);
    return wall;
}
