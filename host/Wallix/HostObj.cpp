/*
 * Derives from a host's type and solid what schedules, references and regeneration need. Type data
 * is read through the type element on each call, so a host keeps no copy of its thickness or
 * layers. The first step that makes a solid counts as the body, and its face history tells which
 * faces come from it. Changes of the type arrive through atoms: its structure and width are
 * parents of the host's own layer and join atoms, on which other steps can depend without knowing
 * the type.
 */
#include "Wallix/HostObj.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Mullara/CGDriver.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Wallix/HostInfill.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

A_CLASS_DEF(HostObj, Element, A_ABSTRACT)
A_FIELDS(HostObj, 1)

HostObj::HostObj(ADocument* doc, ElementId typeId) : Element(doc) {
    changeTypeIdInternal(typeId, nullptr, false);
    HostObj::getOrCreatePatternHelper();
}

// Null outside a document or if the type id doesn't lead to a host type, so callers check the
// result before use.
const HostObjAttr* HostObj::getHostObjAttr() const {
    return getDocument() ? asKindOf<HostObjAttr>(getDocument()->getElement(getTypeId())) : nullptr;
}

// The pointer leads into a member of the type, so it mustn't be kept beyond the life of that type.
const CompoundStructure* HostObj::getCompoundStructure_() const {
    const HostObjAttr* type = getHostObjAttr();
    return type && !type->getCompoundStructure().getLayers().empty() ? &type->getCompoundStructure() : nullptr;
}

GeomRef HostObj::getGeomRefForGeomTag(int tag) const { return GeomRef(getId(), tag); }

// The runtime classes must be identical; even a derived class is refused, before a type change is
// tried. At this level only the type is copied.
bool HostObj::makeOtherLikeMe(HostObj* other) const {
    return other->getRuntimeClass() == getRuntimeClass() &&
           other->changeTypeIdInternal(getTypeId(), nullptr, false) == Err_Success;
}

double HostObj::getThickness() const {
    const HostObjAttr* type = getHostObjAttr();
    return type ? type->getTotalLayersWidth() : 0.0;
}

// Measured between the outer edges of the grid. Includes doors, but not walls in cells, which have their own area.
static double getGridArea(const HostObj& host) {
    const CGDriver* driver = host.getCGDriverByTag_(0);
    if (!driver)
        return 0.0;
    // The product of both spans, less the walls in cells: a grid of 6 by 3 with a wall 2 long and
    // 3 high gives 18 - 6 = 12.
    double area = 1.0;
    for (const int direction : {GridDirection::Upright, GridDirection::Level}) {
        const auto& [start, end] = driver->getCurtainGrid().getAxis(direction).getSpan();
        area *= end - start;
    }
    for (const ElementId id : driver->getWallsInCells())
        if (const auto* wall = host.getDocument()->getElementAs<VWall>(id); wall && wall->getCurve())
            area -= wall->getCurve()->approxLength() * wall->getHeight();
    return area;
}

// For schedules, based on the joined and cut solid. The area is that of the centre of the layers, or of the grid.
Owner<ParameterValue> HostObj::getParameterValueImpl(ElementId paramId) const {
    if (paramId != HOST_VOLUME_COMPUTED && paramId != HOST_AREA_COMPUTED)
        return Element::getParameterValueImpl(paramId);
    const Geometry* solid = getGeometry();
    const double volume = solid ? solid->computeVolume() : 0.0, thickness = getThickness();
    // A volume of 2.4 with layers 0.2 thick gives an area of 12. Holes reduce the area because
    // they reduce the volume. Without a thickness the area is 0, which avoids a division by zero.
    const double area = shouldHaveCGDriver() ? getGridArea(*this) : thickness > 0.0 ? volume / thickness : 0.0;
    return Owner<ParameterValue>(new DoubleParameterValue(paramId == HOST_VOLUME_COMPUTED ? volume : area));
}

Err HostObj::getTopOrBottomFaces(bool top, Arr<int>* faceIds) const {
    const Geometry* solid = getGeometry();
    const GeomStep* body = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    if (!solid || !body)
        return Err_Failure;
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        const Face* face = solid->getFace(i);
        XYZ point, normal;
        FaceHist history;
        // Skips faces that are unknown to the body's history, and those that can't be evaluated at
        // their centre.
        if (!body->getFaceHistForId(face->getTag(), &history) || face->evaluateAtCenterOfEnvelope(&point, &normal))
            continue;
        // Any slope beyond the tolerance counts: a roof face with normal.z = 0.7 is a top face,
        // while the sides of an upright wall are neither. Ids are appended; what the array already
        // holds stays.
        if (top ? normal.z > kVecTolerance : normal.z < -kVecTolerance)
            faceIds->push_back(face->getTag());
    }
    return Err_Success;
}

Atom HostObj::getBodyAtom() const {
    const GeomStep* body = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return body ? body->getAtom() : Atom(AtomType::Finish, getId());
}

FamilyHelper* HostObj::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* HostObj::getFamilyHelper() const { return SilentFamilyHelper::get(); }

void HostObj::getAllAtoms(Arr<Atom>* atoms) const {
    for (int type : {AtomType::TypeInUse, AtomType::HostLayers, AtomType::JoinWidth, AtomType::HostInfills})
        atoms->push_back(Atom(type, getId()));
    Element::getAllAtoms(atoms);
}

void HostObj::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    const Atom ofType[] = {Atom(AtomType::CompoundStructure, getTypeId()),
                           HostObjAttr::getTotalLayersWidthAtom(getTypeId())};
    const int ofHost[] = {AtomType::HostLayers, AtomType::JoinWidth};
    // Both arrays are paired by index, so their order must match: layers follow the structure, the
    // join width follows the total width. A new material thus touches HostLayers but not
    // JoinWidth. TypeInUse is a parent of both, since another type can change either.
    for (int i = 0; i < 2; ++i) {
        Owner<DoNothingStep> step(new DoNothingStep(ofHost[i], getId()));
        step->addParent(ofType[i]);
        step->addParent(Atom(AtomType::TypeInUse, getId()));
        steps->push_back(step.release());
    }
    steps->push_back(createInfillStep(*this));
    Element::getDetermRegenSteps(steps);
}

Err HostObj::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    const auto* face = asKindOf<Face>(getGeometryFromId(ref.getGeomTag()));
    if (!face || !face->isPlanar())
        return Err_Failure;
    // With `parents`, only the dependency is collected and `plane` stays unchanged, even if both
    // are given.
    if (parents) {
        // Openings that are drawn on a side of the host must be cut before the host is finished.
        const bool isOfBody = getGeomGeneratorIdFromId(ref.getGeomTag()) == getGeomSteps().firstBRepGStep();
        parents->push_back(isOfBody ? getBodyAtom() : Atom(AtomType::Finish, getId()));
    } else if (plane) {
        // The point at the face's parameter origin can move when an edge is dragged. The body
        // frame, where there is one, keeps the plane's origin independent of that.
        XYZ point, normal;
        face->evaluate({0.0, 0.0}, &point, &normal);
        Trf body;
        *plane = getBodyFrame(&body) ? makePlaneInFace(body, point, normal) : Plane(normal, point);
    }
    return Err_Success;
}
