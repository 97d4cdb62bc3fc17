#define A_SOURCE "Wallix\\SketchedHost"
#include "Wallix/SketchedHost.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Sketch.h"
#include "Kernova/SketchPlane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Validation.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AtomType.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/GeomStepList.h"
#include "TovelDB/SketchHelper.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"

A_CLASS_DEF(SketchedHost, HostObj, A_ABSTRACT)
A_FIELDS(SketchedHost, 1, A_F(m_sketchId), A_F(m_heightAboveLevel))
A_CLASS_DEF(CeilingAndFloor, SketchedHost, A_ABSTRACT)
A_FIELDS(CeilingAndFloor, 1)
A_CLASS_DEF(Floor, CeilingAndFloor, A_CREATE)
A_FIELDS(Floor, 1)
A_CLASS_DEF(Ceiling, CeilingAndFloor, A_CREATE)
A_FIELDS(Ceiling, 1)
A_CLASS_DEF(RoofBase, SketchedHost, A_ABSTRACT)
A_FIELDS(RoofBase, 1)
A_CLASS_DEF(Roof, RoofBase, A_CREATE)
A_FIELDS(Roof, 1)

namespace {

class SketchedHostSketchHelper : public SketchHelper {
public:
    using SketchHelper::SketchHelper;
    Sketch* getSketch() const override { return static_cast<const SketchedHost*>(getElement())->getSketch(); }
};

XYZ getUpwards(const Sketch& sketch) {
    const XYZ normal = sketch.getResultNorm();
    return normal.z < 0.0 ? -normal : normal;
}

}  // namespace

SketchedHost::SketchedHost() = default;
SketchedHost::SketchedHost(ADocument* doc, ElementId typeId, ElementId categoryId, Sketch* sketch)
    : HostObj(doc, typeId), m_sketchId(sketch->getId()) {
    setCategoryId(categoryId);
    setAssocLevelId_Internal(sketch->getAssocLevelId());
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}
SketchedHost::~SketchedHost() = default;

Floor::Floor(ADocument* doc, ElementId typeId, Sketch* sketch) : CeilingAndFloor(doc, typeId, OST_Floors, sketch) {}
Ceiling::Ceiling(ADocument* doc, ElementId typeId, Sketch* sketch)
    : CeilingAndFloor(doc, typeId, OST_Ceilings, sketch) {}
Roof::Roof(ADocument* doc, ElementId typeId, Sketch* sketch) : RoofBase(doc, typeId, OST_Roofs, sketch) {}

bool SketchedHost::canCreate(const ADocument* doc, ElementId typeId, const Sketch* sketch) {
    return sketch && !sketch->isUsed() && doc->getElementAs<HostObjAttr>(typeId);
}

SketchedHost* SketchedHost::addTo(ADocument* doc, SketchedHost* host, Sketch* sketch) {
    doc->addElement(host);
    sketch->setUser(host->getId());
    return host;
}

Sketch* SketchedHost::getSketch() const {
    return getADocument() ? getADocument()->getElementAs<Sketch>(m_sketchId) : nullptr;
}

// ---- Shape --------------------------------------------------------------------------------------------------------

bool SketchedHost::getHeightAboveLevel(double* height) const {
    *height = m_heightAboveLevel;
    return true;
}

Err SketchedHost::setHeightAboveLevel(double height) {
    if (!DoubleValidation::isLength_(height))
        return Err_InvalidInput;
    if (height == m_heightAboveLevel)
        return Err_Success;
    preTouch();
    m_heightAboveLevel = height;
    markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

bool SketchedHost::makeOtherLikeMe(HostObj* other) const {
    return HostObj::makeOtherLikeMe(other) &&
           static_cast<SketchedHost*>(other)->setHeightAboveLevel(m_heightAboveLevel) == Err_Success;
}

void SketchedHost::addBodyParents(Arr<Atom>* parents) const { parents->push_back(Sketch::getResultAtom(m_sketchId)); }

// Always built upwards, so that the lower cap is the first.
Err SketchedHost::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>*) const {
    const Sketch* sketch = getSketch();
    const double thickness = getThickness();
    if (!sketch || sketch->getCurveLoops().empty() || thickness <= 0.0)
        return Err_Failure;
    const Trf toHeight = Trf::translation({0.0, 0.0, m_heightAboveLevel});
    OwnerArr<CurveLoop> outline;
    for (const CurveLoop* loop : sketch->getCurveLoops())
        outline.append(loop->transformLoop(toHeight));
    Owner<Geometry> body(new Geometry);
    body->setGenerator(generator);
    const double bottom = hangsFromHeight() ? -thickness : 0.0;
    if (const Err err = extrudeLoops(body.get(), outline, getUpwards(*sketch), bottom, bottom + thickness))
        return err;
    *solid = std::move(body);
    return Err_Success;
}

// Straight up or down onto the side that inserts stand on, also where one has cut a hole.
Err SketchedHost::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal, const Arr<XYZ>*) const {
    const Sketch* sketch = getSketch();
    if (!sketch || sketch->getCurveLoops().empty())
        return Err_Failure;
    const XYZ up = getUpwards(*sketch);
    if (up.z <= c_vecTolerance)
        return Err_Failure;
    const double upperSide = hangsFromHeight() ? 0.0 : getThickness();
    const double side = takesInsertsFromBelow() ? upperSide - getThickness() : upperSide;
    const XYZ onSide =
        sketch->getCurveLoops()[0]->getCurve(0)->getEnd(0) + XYZ(0.0, 0.0, m_heightAboveLevel) + side * up;
    if (point)
        point = position + XYZ(0.0, 0.0, vecDot(onSide - position, up) / up.z);
    if (normal)
        normal = takesInsertsFromBelow() ? -up : up;
    return Err_Success;
}

int SketchedHost::getFaceIdForInsert(int side) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    if (!step || side < 0 || side > 1)
        return -1;
    const bool isUpper = (side == 0) != takesInsertsFromBelow();
    return step->getFaceId(FaceHist(FaceHistoryKind::SweepCap, isUpper ? 1 : 0));
}

// ---- Element ------------------------------------------------------------------------------------------------------

SketchHelper* SketchedHost::getSketchHelper() {
    if (!m_oSketchHelper)
        m_oSketchHelper = Owner<SketchHelper>(new SketchedHostSketchHelper(this));
    return m_oSketchHelper.get();
}
const SketchHelper* SketchedHost::getSketchHelper() const { return const_cast<SketchedHost*>(this)->getSketchHelper(); }

void SketchedHost::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::TypeInUse, getId()));
    HostObj::getAllAtoms(atoms);
}

void SketchedHost::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_sketchId);
    parents->insert(getTypeId());
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}
