/*
 * Places a connector on a sketch plane of a family and supplies its position, index and parameters
 * to the family's types. The position is stored relative to the plane, and getFrame combines the
 * two whenever the model position is needed. A new connector starts on planes of its own and moves
 * to the face of a form or part once one is found, now or in a later call. computeAndSetFamilyData
 * finally turns the connectors of a family into the cells that describe them.
 */
#include "Ductory/ConnectorElem.h"

#include "Ductory/ConnectorDataCell.h"
#include "Formex/Geometry.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Drawing.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GPoint.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>
#include <cmath>
#include <optional>

A_CLASS_DEF(ConnectorElem, Element, A_CREATE)
A_FIELDS(ConnectorElem, 1, A_F(m_connectorIdx), A_F(m_domain), A_F(m_type), A_F(m_profile), A_F(m_sketchPlaneId),
         A_F(m_place), A_F(m_isCentred))

// ---- Connector indices -------------------------------------------------------------------------------------------

// The last index assigned in the family. Components identify their connectors by index, so the index of a deleted
// connector is not reused.
class LastConnectorIndexCell : public Cell {
    A_CLASS(LastConnectorIndexCell)
public:
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    // Incremented before use, so the first connector of a family gets index 1.
    int m_last = 0;
};
A_CLASS_DEF(LastConnectorIndexCell, Cell, A_CREATE)
A_FIELDS(LastConnectorIndexCell, 1, A_F(m_last))

struct ConnectorIndices {
    // Copy n of a connector has the original's index plus n times this number: the second copy of
    // connector 3 is 200003.
    static constexpr int kCopies = 100000;  // higher than all other indices

    // Adds the counter cell on first use. The counter only goes up, so each call returns a new
    // index.
    static int getNext(FamilyBase* family) {
        if (!family->getCells().getUniqueCell<LastConnectorIndexCell>())
            family->addCell(new LastConnectorIndexCell);
        return ++family->getCellsForWrite().getUniqueCellFW<LastConnectorIndexCell>()->m_last;
    }
    // A connector that isn't inside a loaded family belongs to the family that the document itself
    // defines. The result is null if there is neither, and callers then leave the index alone.
    static FamilyBase* getFamily(const ConnectorElem& connector) {
        const ADocument* doc = connector.getDocument();
        FamilyBase* family = doc->getElementAs<FamilyBase>(connector.getFamilyId());
        return family ? family : doc->getOwnerFamilyBase();
    }
    static void number(ConnectorElem* connector) {
        if (FamilyBase* family = getFamily(*connector)) {
            connector->preTouch();
            connector->m_connectorIdx = getNext(family);
        }
    }
    // The nth copy of a connector always gets the same index, even if an array is made smaller and larger again.
    static void numberCopy(ConnectorElem* copy, const kvo::Set<int>& taken) {
        // Surface connectors get the next number of the counter, like new ones.
        if (copy->getConnectorType() == ConnectorType::Surface)  // these only have one kind of index
            return number(copy);
        // Starts from the original even if a copy was copied. With 3 and 100003 taken, a copy of
        // either tries 3, then 100003, and gets 200003; if 100003 has become free, it is used
        // again.
        int index = ConnectorElem::getOriginalIndex(copy->m_connectorIdx);
        while (taken.contains(index))
            index += kCopies;
        copy->preTouch();
        copy->m_connectorIdx = index;
    }
    // A copy in the same family is a new connector; a copy in another family represents the original.
    static void settleCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
        for (const ElementId id : copies) {
            auto* copy = doc->getElementAs<ConnectorElem>(id);
            const FamilyBase* family = copy ? getFamily(*copy) : nullptr;
            if (!family)
                continue;
            // Collected anew for each copy, so that indices given to earlier copies in this loop
            // count as taken. The copy itself is left out, or its own index would always seem to
            // be taken.
            kvo::Set<int> taken;
            for (const auto& [member, index] : family->getContents())
                if (const auto* other = doc->getElementAs<ConnectorElem>(member); other && other != copy)
                    taken.insert(other->getConnectorIndex());
            if (taken.contains(copy->getConnectorIndex()))
                numberCopy(copy, taken);
        }
    }
    // A copy that is recreated, as in an array, remains the same connector.
    static void keepIndex(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
        // Called with elements of any kind; unless both are connectors, nothing happens.
        const auto* from = asKindOf<ConnectorElem>(&former);
        if (auto* to = asKindOf<ConnectorElem>(copy); from && to)
            to->m_connectorIdx = from->m_connectorIdx;
    }
};

// Gives 3 for 200003, and an index below the step unchanged.
int ConnectorElem::getOriginalIndex(int connectorIndex) { return connectorIndex % ConnectorIndices::kCopies; }

static const RegisterCopyRepair kSettleCopies(ConnectorIndices::settleCopies, nullptr, ConnectorIndices::keepIndex);

// ---- Position ----------------------------------------------------------------------------------------------------

ConnectorElem* ConnectorElem::create(ADocument* doc, ElementId sketchPlaneId, const XYZ& point,
                                     ConnectorDomainType::Enum domain, bool isReversed, double turnedBy) {
    const auto* plane = doc->getElementAs<SketchPlane>(sketchPlaneId);
    if (!plane)
        return nullptr;
    // Converts the point to coordinates of the plane. Dropping z then projects it onto the plane,
    // so the point doesn't have to lie on it exactly.
    XYZ inPlane = plane->getFrame().invert().mapPoint(point);
    inPlane.z = 0.0;
    Trf place;
    place.setToRotation({0, 0, 1}, turnedBy);
    // Reverses x and z but not y, which is half a turn about y. Reversing z alone would make the
    // frame left-handed.
    if (isReversed)
        place = Trf(-place.getX(), place.getY(), -place.getZ(), XYZ());
    place.setOrigin(inPlane);
    auto* connector = new ConnectorElem(doc);
    connector->m_domain = domain;
    if (domain == ConnectorDomainType::Electrical)
        connector->m_profile = ConnectorProfileType::Unknown;  // wires have no profile
    connector->m_sketchPlaneId = sketchPlaneId;
    connector->m_place = place;
    doc->addElement(connector);
    ConnectorIndices::number(connector);
    return connector;
}

namespace {
struct CarryingFace {
    GeomRef ref;  // without an element if no face was found
    double area = 0;
    bool isAround = false;  // the place is in a hole of the face, such as the open end of a duct

    // Any face beats none, and a face that contains the place beats one around it, whatever their
    // areas. Between two of the same kind the smaller wins, but only by more than the tolerance:
    // 0.02 beats 0.05, while equal areas leave the earlier one in place.
    bool isBetterThan(const CarryingFace& other, double tolerance = 0) const {
        if (!ref.getElementId().isValid() || !other.ref.getElementId().isValid())
            return ref.getElementId().isValid();
        return isAround == other.isAround ? area < other.area - tolerance : other.isAround;
    }
};
}  // namespace

// The smallest flat face of a form, or of a part from another family, that contains the place and faces the same way.
// If there is none, the smallest one around it.
static CarryingFace findFaceAt(const Element& body, const Trf& place) {
    CarryingFace found;
    const auto* form = asKindOf<GenSweep>(&body);
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    // A form offers its own geometry without a placement, and nothing if it is a void. Solids of
    // any other body come from its graphics, each with its placement.
    if (!form) {
        parseForGeometryIn3d(body.getGRep(), &solids, &trfs);
    } else if (form->getGeometry() && !form->isVoid()) {
        solids.append(form->getGeometry());
        trfs.append(Trf());
    }
    for (int k = 0; k < solids.size(); ++k) {
        // Brings the place into the coordinates of the solid, in which its faces are described.
        const Trf inSolid = trfs[k].invert() * place;
        for (int i = 0; i < solids[k]->getNumFaces(); ++i) {
            const Face* face = solids[k]->getFace(i);
            const GeomRef ref(body.getId(), face->getTag(), !form);
            const XYZ& point = inSolid.getOrigin();
            double distance = 0.0;
            int state = PointInFace::Outside;
            // The order matters: distance and state are filled in by the calls before they are
            // tested, and these return a nonzero error on failure. A parallel result of 1 excludes
            // faces that look the opposite way. The state also lets a place in a hole through,
            // which isPntWithinFace then tells apart.
            if (face->isPlanar() && !face->projectPntToSurf(point, nullptr, &distance) &&
                std::abs(distance) <= kVecTolerance && !face->pntxyzWithinFace(point, TessEpsCntrl(), &state, true) &&
                state != PointInFace::Outside && vecsAreParallel(face->getNormal(point), inSolid.getZ()) == 1 &&
                (form || getGNodeFromGeomRef(&body, ref) == face))  // not a face of a component nested in the part
                if (const CarryingFace next{ref, face->getArea(), !face->isPntWithinFace(point, kVecTolerance)};
                    next.isBetterThan(found))
                    found = next;
        }
    }
    return found;
}

// The planes count as used only if something other than the family or the planes themselves depends on them.
static void deleteIfUnused(ADocument* doc, const kvo::Set<ElementId>& planes) {
    // The planes are deleted together or not at all: one user from outside keeps both. Families
    // are ignored as users because they list their contents.
    for (const ElementId plane : planes)
        for (const ElementId user : ElemDepFunctions::getUsers(doc, plane))
            if (!planes.count(user) && !doc->getElementAs<FamilyBase>(user))
                return;
    doc->deleteElementsAndChildren(planes);
}

// The connector follows the form or part whose face it is on, and then needs no planes of its own. Where a nozzle is
// flush with its casing, the nozzle carries the connector, because its face is smaller. False if there is no face.
static bool attachToFormFace(ConnectorElem* connector) {
    ADocument* doc = connector->getDocument();
    CarryingFace carrier;
    // Forms are searched before parts, and only those of the connector's own family. With the
    // tolerance, a face of practically equal area doesn't displace one found earlier.
    for (const ARuntimeClass* kind : {GenSweep::s_GetARunTimeClass(), Instance::s_GetARunTimeClass()})
        for (ElemIter it(*doc, kind); !it.isDone(); it.increment())
            if (const Element* body = it.getElement(); body->getFamilyId() == connector->getFamilyId())
                if (const CarryingFace face = findFaceAt(*body, connector->getFrame());
                    face.isBetterThan(carrier, kVecTolerance))
                    carrier = face;
    if (!carrier.ref.getElementId().isValid())
        return false;
    // Has to be read before the work plane changes, as it identifies the planes that may be
    // deleted afterwards.
    const ElementId formerId = connector->getWorkPlaneId();
    connector->setWorkPlaneId(
        Drawing(doc).draw(new SketchPlane(doc, newGeomOnPlaneRef(carrier.ref), ElementId()))->getId());
    // Comes after the change of plane, because until then the connector itself would depend on the
    // old one and keep it. The former sketch plane must still exist, since its reference plane is
    // looked up through it.
    deleteIfUnused(doc, {formerId, doc->getElementAs<SketchPlane>(formerId)->getRefElemId_()});
    return true;
}

ConnectorElem* ConnectorElem::create(ADocument* doc, const XYZ& point, const XYZ& facing,
                                     ConnectorDomainType::Enum domain) {
    XYZ normal = facing;
    // A direction of zero length is refused before anything has been drawn.
    if (vecUnit(&normal) != Err_Success)
        return nullptr;
    const EarlierCalls::Whole call(doc);  // forms that have just been drawn have their faces now
    // Two directions perpendicular to the normal. The reference plane contains the point and both
    // of them, so it is perpendicular to the facing direction.
    const XYZ along = 5.0 * getOrientedOrthoVecFrom(normal), across = vecCross(normal, along);
    Drawing drawing(doc);
    auto* datum = drawing.draw(new RefPlane(doc, ElementId(), ElementId(), across, point - along, point + along));
    const SketchPlane* plane = drawing.addSketchPlane(datum);
    // The sketch plane may look either way along the normal. If its z is (0, 0, -1) and the
    // connector should face (0, 0, 1), the product is -1 and the connector is reversed on the
    // plane.
    ConnectorElem* connector = create(doc, plane->getId(), point, domain, vecDot(plane->getZVector(), normal) < 0);
    // If there is no face yet, the search is repeated later. If that finds none either, the
    // connector stays on the planes drawn above.
    if (!attachToFormFace(connector))
        callLater<attachToFormFace>(*connector);  // the form may be drawn next
    return connector;
}

// The face of a form or part on which the plane lies; null if there is none.
static const Face* findFaceOf(const SketchPlane& plane, Trf* placement) {
    const Element* carrier = plane.getRefElem_();
    const PlaneRef* ref = plane.getRestrictedPlaneRefAccess().getPlaneRef();
    const GeomRef* name = ref ? ref->getDefiningGeomRef() : nullptr;
    if (!name)
        return nullptr;
    // The geometry of a form needs no placement, so this branch leaves the argument alone; the
    // caller must pass an identity. For a part, the placement is returned along with the face.
    if (const auto* form = asKindOf<const GenSweep>(carrier))
        return form->getGeometry() ? form->getGeometry()->getFaceWithTag(name->getGeomTag()) : nullptr;
    return asKindOf<const Instance>(carrier) ? asKindOf<Face>(getGNodeFromGeomRef(carrier, *name, placement)) : nullptr;
}

static std::optional<XYZ> findMiddleOfFace(const SketchPlane& plane) {
    Trf placement;
    const Face* face = findFaceOf(plane, &placement);
    if (!face)
        return std::nullopt;
    Outline box;
    face->getBBox(&box);
    // The middle of the bounding box can lie off a slanted face, so it is projected onto the
    // plane. For the triangle (1, 0, 0), (0, 1, 0), (0, 0, 1) it is (0.5, 0.5, 0.5), and moving it
    // back along the normal gives (1/3, 1/3, 1/3).
    const XYZ middle = placement.mapPoint(0.5 * (box.getMin() + box.getMax())), normal = plane.getZVector();
    return middle - vecDot(middle - plane.getOrigin(), normal) * normal;
}

Trf ConnectorElem::getFrame() const {
    const auto* plane = getDocument() ? getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId) : nullptr;
    // Without a document or plane, the stored place is returned as it is.
    Trf frame = plane ? plane->getFrame() * m_place : m_place;
    // Calculated anew on each call, so a centred connector stays in the middle when its face
    // changes size. If the face can't be found, the stored place applies.
    if (const std::optional<XYZ> middle = plane && m_isCentred ? findMiddleOfFace(*plane) : std::nullopt)
        frame.setOrigin(*middle);
    // A mirrored frame would be left-handed.
    return frame.det() < 0 ? Trf(frame.getX(), -frame.getY(), frame.getZ(), frame.getOrigin()) : frame;
}

Err ConnectorElem::move(const double* vector, Arr<Atom>* atoms) {
    return vector ? transform(Trf::translation(XYZ(vector)), atoms) : Err_Failure;
}

// Keeps the side of the plane that the connector faces. On a form or part, the connector stays on its face.
Err ConnectorElem::transform(const Trf& trf, Arr<Atom>* atoms) {
    // With a list, only the atom that would change is reported, and nothing moves.
    if (atoms) {
        atoms->append(Atom(AtomType::Finish, getId()));
        return Err_Success;
    }
    const auto* plane = getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId);
    if (!plane)
        return Err_Failure;
    // Applies the transformation in the coordinates of the plane: from plane to model, transformed
    // there, and back. The plane itself doesn't move, so the place takes up the whole change.
    const Trf moved = plane->getFrame().invert() * trf * plane->getFrame() * m_place;
    XYZ x = moved.getX(), origin = moved.getOrigin();
    // Turns the x axis back into the plane. If the transformation has set it upright, nothing is
    // left of it, and the call fails below before anything is changed.
    x.z = 0.0;
    // Movement away from the face is dropped here. On other planes, the connector can be moved off
    // its plane and keeps that distance.
    if (const Element* carrier = plane->getRefElem_();
        asKindOf<const GenSweep>(carrier) || asKindOf<const Instance>(carrier))
        origin.z = 0.0;
    if (vecUnit(&x) != Err_Success)
        return Err_InvalidInput;
    preTouch();
    // The former z is kept and y follows as z x x, so the frame is right-handed on both sides: z =
    // (0, 0, -1) and x = (1, 0, 0) give y = (0, -1, 0).
    m_place = Trf(x, vecCross(m_place.getZ(), x), m_place.getZ(), origin);
    // A connector that has been moved keeps its own place and no longer follows the middle of its
    // face.
    m_isCentred = false;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

namespace {

class ConnectorMoveHelper : public WorkPlaneUserMoveHelper {
public:
    using WorkPlaneUserMoveHelper::WorkPlaneUserMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<ConnectorElem*>(getElement())->transform(trf, atoms);
    }
};

}  // namespace

// Created on first request and then kept. The const version below drops const for that reason, as
// do the other helper getters.
MoveHelper* ConnectorElem::getMoveHelper() { return makeOnce<ConnectorMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* ConnectorElem::getMoveHelper() const { return const_cast<ConnectorElem*>(this)->getMoveHelper(); }

PasteHelper* ConnectorElem::getPasteHelper() { return makeOnce<WorkPlaneUserPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* ConnectorElem::getPasteHelper() const { return const_cast<ConnectorElem*>(this)->getPasteHelper(); }

Err ConnectorElem::setWorkPlaneId(ElementId id) {
    const auto *from = getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId),
               *to = getDocument()->getElementAs<SketchPlane>(id);
    if (!to)
        return Err_InvalidInput;
    preTouch();
    // Read before the place and the plane change, because getFrame depends on both.
    const XYZ origin = getFrame().getOrigin();
    m_place = getPlaceInPlane(m_place, from, to);
    m_sketchPlaneId = id;
    const std::optional<XYZ> middle = findMiddleOfFace(*to);
    // A connector that already sits in the middle of its new face stays there from now on. On a
    // plane without such a face there is no middle, and it isn't centred.
    m_isCentred = middle && vecAlmostEqual(*middle, origin, kVecTolerance);
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

SketchHelper* ConnectorElem::getSketchHelper() { return makeOnce<WorkPlaneOf<ConnectorElem>>(m_oSketchHelper, this); }
const SketchHelper* ConnectorElem::getSketchHelper() const {
    return const_cast<ConnectorElem*>(this)->getSketchHelper();
}

void ConnectorElem::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                    const kvo::Set<ElementId>& copied) const {
    addCopiedPlane(getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId), copied, children);
    Element::addCopyChildren(args, children, copied);
}

void ConnectorElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                       DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (m_sketchPlaneId.isValid())
        parents->insert(m_sketchPlaneId);
}

Err ConnectorElem::finishOrGetParents(Arr<Atom>* parents) {
    // With a list, the call names what the connector depends on; without one, it builds the
    // graphics.
    if (parents) {
        parents->append(SketchPlane::atom_(m_sketchPlaneId));
        // The middle of a face can move while its plane stays where it is, as when a box becomes
        // wider. A centred connector therefore also depends on the form or part itself.
        if (const auto* plane = getDocument()->getElementAs<SketchPlane>(m_sketchPlaneId); plane && m_isCentred)
            parents->append(Atom(AtomType::Finish, plane->getRefElemId_()));
    } else {
        // The connector is represented by a single point at its origin.
        Owner<GRep> sign(createBaseGRep());
        sign->attachSubNode(Owner<GNode>(new GPoint(getFrame().getOrigin())));
        addGRep(std::move(sign));
    }
    return Element::finishOrGetParents(parents);
}

// ---- Data and parameters -----------------------------------------------------------------------------------------

void ConnectorElem::setConnectorType(ConnectorType::Enum type) {
    preTouch();
    m_type = type;
    markAtomTouched(AtomType::Finish);
}

void ConnectorElem::setProfile(ConnectorProfileType::Enum profile) {
    preTouch();
    m_profile = profile;
    markAtomTouched(AtomType::Finish);
}

Owner<ParameterValue> ConnectorElem::getParameterValueImpl(ElementId paramId) const {
    Owner<ParameterValue> value = Element::getParameterValueImpl(paramId);
    // A built-in parameter that is defined but has no value yet gives Err_NoValue instead of
    // Err_NotFound, which tells an empty parameter from an unknown one. Other results are passed
    // on unchanged.
    const bool isOpen =
        getErrFromParameterValue(value) == Err_NotFound && paramId.getInt() < 0 && getParamDef(getDocument(), paramId);
    return isOpen ? Owner<ParameterValue>(new SpecialParameterValue(Err_NoValue)) : std::move(value);
}

Err ConnectorElem::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    // Family parameters, undefined ids and null values are left to the base class.
    const ParamDef* definition = paramId.getInt() < 0 ? getParamDef(getDocument(), paramId) : nullptr;
    if (!definition || !value)
        return Element::setParameterValueImpl(paramId, value);
    const ParamStorage wanted = value->asStorage();
    const bool isSize = isOneOf(paramId, {CONNECTOR_RADIUS, CONNECTOR_DIAMETER, CONNECTOR_WIDTH, CONNECTOR_HEIGHT});
    // A size of 0 is accepted, a negative one isn't. The check comes before anything is stored.
    if (!definition->isValidValue(getDocument(), wanted) || (isSize && wanted.getDbl() < 0.0))
        return Err_InvalidInput;
    // Skips values that are already stored, so setting the same value again marks nothing as
    // changed.
    const auto store = [this](ElementId param, const ParamStorage& stored) {
        ParamStorage current;
        if (getParameterStorage(param, &current) && current == stored)
            return;
        setParameterStorage(param, stored);
        markAtomTouched(AtomType::Param, param);
    };
    store(paramId, wanted);
    // Radius and diameter are stored together so that they agree: a radius of 0.05 also stores a
    // diameter of 0.1, and a diameter of 0.1 a radius of 0.05. The second value goes directly to
    // storage; setting it through this method would come back to the first.
    if (paramId == CONNECTOR_RADIUS)
        store(CONNECTOR_DIAMETER, ParamStorage(2 * wanted.getDbl()));
    else if (paramId == CONNECTOR_DIAMETER)
        store(CONNECTOR_RADIUS, ParamStorage(0.5 * wanted.getDbl()));
    return Err_Success;
}

namespace {

class ConnectorFamilyHelper : public FamilyHelper {
public:
    explicit ConnectorFamilyHelper(const ConnectorElem* connector) : m_connector(connector) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        if (args->m_invisible)  // this type has no such outlet
            return Err_Success;
        return args->appendConnector(m_connector->getConnectorIndex(), m_connector->getFrame());
    }
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }

private:
    const ConnectorElem* m_connector;
};

// In a row, parameters drive the connector of the first member alone, and the others follow it.
const ConnectorElem* findDriven(const ConnectorElem& connector, const FamilyBase& source) {
    // Member 200003 of an array takes its bindings from connector 3. If that one no longer exists,
    // or the connector isn't in an array, its own bindings are used.
    if (DLLAccess_Replico::getInstance().isCopyInArray(&connector))
        for (const auto& [id, index] : source.getContents())
            if (const auto* first = source.getDocument()->getElementAs<ConnectorElem>(id);
                first && first->getConnectorIndex() == ConnectorElem::getOriginalIndex(connector.getConnectorIndex()))
                return first;
    return &connector;
}

Owner<ConnectorDataCell> describe(const ConnectorElem& connector, const FamilyBase& source,
                                  const kvo::Map<ElementId, ElementId>* paramMap) {
    Owner<ConnectorDataCell> cell(new ConnectorDataCell(connector.getDomain(), connector.getConnectorIndex()));
    cell->m_connectorType = connector.getConnectorType();
    cell->m_profile = connector.getProfile();
    Arr<ElementId> params;
    connector.listAllParams(&params);
    for (const ElementId param : params) {
        ParamStorage value;
        // Parameters without a stored value are left out of the cell.
        if (connector.getParameterStorage(param, &value))
            cell->getRelevantParams()->addParam(connector.getDocument(), param, value);
    }
    for (const auto& [param, familyParam] : PEP::listPropId2FamParmIdBindings(findDriven(connector, source))) {
        // Translates the family parameter to its id in the target family. Without a map, or
        // without an entry in it, the id stays the same.
        const ElementId* mapped = paramMap ? kvo::find(*paramMap, familyParam) : nullptr;
        cell->setDrivingFamParam(param, mapped ? *mapped : familyParam);
    }
    return cell;
}

}  // namespace

FamilyHelper* ConnectorElem::getFamilyHelper() { return makeOnce<ConnectorFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* ConnectorElem::getFamilyHelper() const {
    return const_cast<ConnectorElem*>(this)->getFamilyHelper();
}

Err ConnectorElem::computeAndSetFamilyData(const FamilyBase* source, FamilyBase* family,
                                           const kvo::Map<ElementId, ElementId>* paramMap) {
    if (!family)
        return Err_InvalidInput;
    // The new cells are complete before any old one is removed. Without a source there are none,
    // and the family just loses those it has.
    OwnerArr<ConnectorDataCell> cells;
    if (source)
        for (const auto& [id, index] : source->getContents())
            if (const auto* connector = source->getDocument()->getElementAs<ConnectorElem>(id))
                cells.append(describe(*connector, *source, paramMap));
    int begin = 0, end = 0;
    family->getCells().getBeginAndEnd(CellSortKey::ConnectorData, &begin, &end);
    // With nothing to remove and nothing to add, the family isn't touched.
    if (begin == end && cells.empty())
        return Err_Success;
    // Removes from the end, because each removal shifts the cells behind it: for indices 4 to 6
    // the order is 6, 5, 4. Going forward, removing 4 would move 5 into its place and skip it.
    for (int i = end - 1; i >= begin; --i)
        family->removeCell(family->getCells().getCellByIndex(i));
    // Hands each cell over to the family, in the order of the source's contents.
    for (int i = 0; i < cells.size(); ++i)
        family->addCell(cells.release(i).release());
    return Err_Success;
}
