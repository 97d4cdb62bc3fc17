/*
 * Builds the inserts that the wall tests place, and keeps them in position while their hosts
 * change. A type makes a solid in its regeneration step and, unless it is a block, adds a loop
 * that cuts the host. An insert can follow a wall or a face: the follow methods store the data and
 * mark the transform atom as touched, and getDetermRegenSteps then contributes a step that
 * recomputes the transform. That step first names the atoms it depends on and later, in a second
 * kind of call, finds the place and writes it. An insert that follows nothing keeps the transform
 * it was given.
 */
#include "tests/Wallix/Inserts.h"

#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Wallix/VWall.h"

A_CLASS_DEF(Insert, InsertableInst, A_CREATE)
A_FIELDS(Insert, 1, A_F(m_followsWall), A_F(m_seat))

// ---- Types ----------------------------------------------------------------------------------------------------------

class InsertTypeGStep : public GeomStep {
    A_CLASS(InsertTypeGStep)
public:
    explicit InsertTypeGStep(InsertType* type) : GeomStep(type) {}
    int getGStepType() const override { return GStepType::Element; }
    // The solid is the same for every kind and size: 3 wide, 4 deep and 7 high, standing on the
    // origin. The width and height of a type affect only its cutting loop.
    Err regen(Element* type) override {
        OwnerArr<CurveLoop> loops;
        loops.append(InsertType::makeLoop(InsertType::Shaft, 3, 4));
        Owner<Geometry> solid(new Geometry);
        solid->setGenerator(this);
        extrudeLoops(solid.get(), loops, {0, 0, 1}, 0, 7);
        type->getOrCreateAndAddBaseGRep()->attachSubNode(std::move(solid));
        return Err_Success;
    }

private:
    InsertTypeGStep() = default;
};
A_CLASS_DEF(InsertType, InsertableObj, A_CREATE)
A_FIELDS(InsertType, 1)
A_CLASS_DEF(InsertTypeGStep, GeomStep, A_CREATE)
A_FIELDS(InsertTypeGStep, 1)

InsertType::InsertType(ADocument* doc, Kind kind, double width, double height) : InsertableObj(doc) {
    getGeomStepsForWrite().addGStep(new InsertTypeGStep(this));
    // A block gets no loop, so its number of cuts stays 0 and its instances offer their solid as a
    // complex cut instead. Doors cut along y, through the wall, and shafts along z.
    if (kind != Block)
        addCut(makeLoop(kind, width, height), kind == Door ? XYZ(0, 1, 0) : XYZ(0, 0, 1), -1);
}

// A door's loop stands on the origin in the xz plane: 3 by 7 gives corners from (-1.5, 0, 0) to
// (1.5, 0, 7). Other loops lie in the xy plane, centred on the origin: 3 by 4 gives (-1.5, -2, 0)
// to (1.5, 2, 0).
Owner<CurveLoop> InsertType::makeLoop(Kind kind, double width, double height) {
    const XYZ start(-width / 2, kind == Door ? 0 : -height / 2, 0), across(width, 0, 0);
    const XYZ up = height * (kind == Door ? XYZ(0, 0, 1) : XYZ(0, 1, 0));
    return makePolygon({start, start + across, start + across + up, start + up});
}

// ---- Instances ------------------------------------------------------------------------------------------------------

class InsertTrfStep : public RegenStep {
public:
    explicit InsertTrfStep(ElementId id) : RegenStep(AtomType::InstanceTransform, id) {}
    // With a parents array, this only collects dependencies; without one, it moves the insert. A
    // seat takes precedence over the wall in both cases. The transform is written only if it
    // differs, and if no place is found the insert stays where it is and the step still succeeds.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* insert = doc->getElementAs<Insert>(getElementId());
        if (parents && insert->m_seat)
            insert->m_seat->addParentAtoms(doc.getDocument(), parents);
        else if (parents)
            *parents = {GeomStepList::snapshotAtom(insert->m_hostId, GStepType::Join),
                        Atom(AtomType::Curve, insert->m_hostId)};
        else if (Trf trf; findPlace(insert, doc, &trf) && !trf.isEqual(insert->getTrf()))
            insert->setTrf(trf);
        return Err_Success;
    }

private:
    static bool findPlace(Insert* insert, const ControlledDocAccess& doc, Trf* trf) {
        if (insert->m_seat) {
            insert->preTouch();  // the driver stores the result
            return insert->m_seat->regen(doc, false) == Err_Success &&
                   insert->m_seat->getData(doc.getDocument(), nullptr, nullptr, trf) == Err_Success;
        }
        const auto* wall = doc->getElementAs<VWall>(insert->m_hostId);
        XYZ at, point, normal;
        if (!wall)
            return false;
        // The parameter is a distance, while the curve is evaluated by fraction: 4 along a wall of
        // length 10 becomes 0.4, and 0.2 once the wall is 20 long, which is the same distance from
        // its start.
        wall->getCurve()->evaluate(insert->m_hostParam / wall->getCurve()->approxLength(), true, &at);
        at.z = wall->getBaseElevation_();
        // A nonzero result is an error. Otherwise the axes are built from the normal: with (0, 1,
        // 0), the cross product gives x = (1, 0, 0), so the insert is not rotated and its y axis
        // points along the normal.
        if (wall->projectInsertPosition(at, &point, &normal))
            return false;
        *trf = Trf(vecCross(normal, {0, 0, 1}), normal, {0, 0, 1}, point);
        return true;
    }
};

void Insert::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (m_followsWall || m_seat)
        steps->push_back(new InsertTrfStep(getId()));
    InsertableInst::getDetermRegenSteps(steps);
}

void Insert::followWall(double along) {
    preTouch();
    m_followsWall = true;
    m_hostParam = along;
    markAtomTouched(AtomType::InstanceTransform);
}

Err Insert::followFace(const HostObj* host, int face, const XYZ& at) {
    // The seat is prepared in a local owner, so both early returns leave the insert as it was.
    // Only a complete seat is moved in, after preTouch.
    Owner<PointOnFaceDriver> seat(new PointOnFaceDriver(0, host->getId(), false, true));
    const XYZ along(1, 0, 0);
    Pick pick;
    if (!host->convertGeomRefToPick(GeomRef(host->getId(), face), &pick))
        return Err_Failure;
    if (const Err err = seat->setData(getDocument(), pick, at, &along, false, nullptr))
        return err;
    preTouch();
    m_seat = std::move(seat);
    markAtomTouched(AtomType::InstanceTransform);
    return Err_Success;
}

void Insert::setExtraHosts(const Arr<ElementId>& ids) {
    preTouch();
    // Copied before the list is replaced, so that touchCuts also learns of hosts that are no
    // longer listed.
    const Arr<ElementId> former = m_extraHostIds;
    m_extraHostIds = ids;
    touchCuts(former);
}

void Insert::setExplicitHosts(const Arr<ElementId>& ids) {
    preTouch();
    m_explicitHostIds = ids;
    markAtomTouched(AtomType::ExplicitHosts);
}

void Insert::getComplexCutInfoFromSymbolImpl(int, int* reference, const Geometry** geometry, const Geometry**,
                                             const kvo::Set<int>**, Arr<int>*) const {
    // Callers may pass null for either output. The remaining outputs are left untouched, and the
    // geometry still belongs to the type.
    if (reference)
        *reference = -1;
    if (geometry)
        *geometry = getSymbol()->getGeometry();
}
