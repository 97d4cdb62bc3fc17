// What dimensions can refer to on an instance: its type's references, transformed to the instance.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Plane.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "JoinCleanup/JoinControlFaces.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PlaneRef.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/SelfDims.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/Placing.h"
#include "Placement/SnapReferences.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// The type of an instance between two levels contains it at the height of its lower level. The base offset isn't
// included, so things attached to a column stay in place when it is lengthened.
XYZ getFootInType(const FamilyInstance& instance) {
    // Reference 0 is the lower level, and only an instance with level references has one. Without
    // it, or if it isn't a Level, the height is zero and the foot is the type's origin.
    const auto* level =
        hasLevelRefs(&instance, false) ? instance.getDocument()->getElementAs<Level>(instance.getRefId(0)) : nullptr;
    // A lower level at elevation 10 gives (0, 0, 10). x and y stay zero, so the foot only moves
    // along the type's z axis.
    return {0.0, 0.0, level ? level->getElevation() : 0.0};
}

// The plane of a face in the type's coordinates. Reports the parents even if a new type has no solids yet.
Err getPlaneOfFace(const FamilySymbol& type, int tag, Plane* plane, Arr<Atom>* parents, const XYZ& foot = XYZ()) {
    if (parents)
        parents->push_back(Atom(AtomType::Finish, type.getId()));
    const auto* face = asKindOf<Face>(type.getGeometryFromId(tag));
    // A curved face has no single plane and fails just like a missing one. The plane isn't written
    // in either case.
    if (!face || !face->isPlanar())
        return Err_Failure;
    // A null plane turns the call into a test of whether the tag is a planar face, with the
    // parents as a by-product.
    if (plane) {
        XYZ point, normal;
        face->evaluate({0.0, 0.0}, &point, &normal);
        // The mirror only enters the frame that makePlaneInFace gets. Point and normal come
        // straight from the face and aren't mirrored here.
        Trf mirror;
        if (type.isMirrored())
            FamilySymbol::getMirrorTrf(&mirror);
        *plane = makePlaneInFace(Trf::translation(foot) * mirror, point, normal);
    }
    return Err_Success;
}

// Finds the face that a reference means on a member with its own solids. If an end was trimmed or extended, the face
// that now closes it replaces the original one.
class OwnFace {
public:
    // Holds the member by reference, so it must not outlive it. The copy step may be null, which
    // find() tests before anything uses it.
    OwnFace(const FamilyInstance& member, const GeomRef& ref)
        : m_member(member),
          m_copy(CopyGeomToInstGStep::getCopyStep(&member)),
          m_tag(ref.getGeomTag()),
          m_isOfType(ref.isInSymbol()) {}

    // Null if the face no longer exists.
    const Face* find() const {
        // findCopy and getEnd use m_copy without a test of their own and rely on this one.
        if (!m_copy || !m_member.getGRep())
            return nullptr;
        // A tag of the member itself counts as having existed. A tag of the type counts only if
        // the copy history lists it, which findCopy reports through wasThere.
        bool wasThere = !m_isOfType;
        const Face* face = m_isOfType ? findCopy(&wasThere) : getFace(m_tag);
        // An end is looked up only for a face that did exist and is gone. A type's face that was
        // never copied stays null instead of being answered with an unrelated end face.
        const int end = face || !wasThere ? -1 : getEnd();
        return end == -1 ? face : findClosingFace(m_member, end);
    }

private:
    const Face* getFace(int tag) const { return asKindOf<const Face>(m_member.getGeometryFromId(tag)); }
    // keys[0] is the kind of origin, keys[1] the tag in the type, and the row's id the face on the
    // member. A copy that is gone doesn't end the search, as a later row may match too. wasCopied
    // can be true while the result is null.
    const Face* findCopy(bool* wasCopied) const {
        const GeomHistTable& copies = m_copy->getFaceHists();
        for (int row = 0; row < copies.size(); ++row)
            if (const int* keys = copies.getKeys(row); keys[0] == FaceHistoryKind::CopiedFace && keys[1] == m_tag) {
                *wasCopied = true;
                if (const Face* face = getFace(copies.getId(row)))
                    return face;
            }
        return nullptr;
    }
    // The end of the member that the face was at.
    int getEnd() const {
        // A face of the member leads to the step that generated it, and a join or adjustment step
        // knows its end. For a type's face the maker is null, so the direction of the face decides
        // further down.
        const GeomStep* maker =
            m_isOfType ? nullptr : m_member.getGeomSteps().findGStep(m_member.getGeomGeneratorIdFromId(m_tag));
        if (const auto* step = asKindOf<const ConcreteJoinGStep>(maker))
            return step->getEnd();
        if (const auto* step = asKindOf<const AdjustEndGStep>(maker))
            return step->getEnd();
        FaceHist history;
        Plane plane;
        const FamilySymbol* type = m_member.getComputedSymbol();
        const GCurve* curve = m_member.getCurveDriver() ? m_member.getCurveDriver()->getCurve() : nullptr;
        // The order matters: key 1 of the history, the type's tag, is read only after
        // getFaceHistForId has succeeded. getPlaneOfFace returns an Err, so its failure makes the
        // condition true.
        if (!curve || (!m_isOfType && !m_copy->getFaceHistForId(m_tag, &history)) ||
            getPlaneOfFace(*type, m_isOfType ? m_tag : history.getKey(1), &plane, nullptr))
            return -1;
        // The plane is in the type's coordinates and the curve in the model's, so the normal has
        // to be mapped before the two are compared.
        const XYZ normal = m_member.getTrf().mapVector(plane.getNorm());
        // An end face points out of the member: against the tangent at the start, along it at the
        // far end. On a curve along (1, 0, 0), a normal of (-1, 0, 0) gives 0, (1, 0, 0) gives 1,
        // and the side normal (0, 1, 0) gives -1.
        return vecsAreParallel(normal, -curve->getTangent(0)) == 1  ? 0
               : vecsAreParallel(normal, curve->getTangent(1)) == 1 ? 1
                                                                    : -1;
    }

    const FamilyInstance& m_member;
    const CopyGeomToInstGStep* m_copy;
    const int m_tag;
    const bool m_isOfType;
};

// The missing face may have been merged into a face of a joined element.
Err getPlaneOfReplacement(const FamilyInstance& member, const GeomRef& ref, Plane* plane, Arr<Atom>* parents) {
    for (int list = GStepType::Element; list <= GeomStepList::kNumLists; ++list)
        for (const GeomStep* step : member.getGeomSteps().getGList(list)) {
            int tag = -1;
            ElementId id;
            // A replacement on the member itself is skipped, since asking the member would lead
            // straight back into its own getPlaneFromGeomRef.
            if (!step->replaceRef(ref.getGeomTag(), &tag, &id) || id == member.getId())
                continue;
            // The other element resolves the new tag by its own rules. If the id leads to no
            // element, the search goes on with the next step.
            if (const Element* other = member.getDocument()->getElement(id))
                return other->getPlaneFromGeomRef(GeomRef(id, tag), plane, parents);
        }
    return Err_Failure;
}

}  // namespace

// A reference into the type is answered by the type's face first, and then overwritten if the
// member's own solids still have that face. A reference to an own face uses the own solids, then
// the joined elements. The base class handles the rest.
Err FamilyInstance::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    const FamilySymbol* type = getComputedSymbol();
    const bool hasOwnSolids = instanceHasOwnGeometry(this) && !ref.isWholeElement();
    if (!type || (!ref.isInSymbol() && !hasOwnSolids))
        return InsertableInst::getPlaneFromGeomRef(ref, plane, parents);
    // Reported before any face is looked up, so a failed call still names the things whose change
    // could make it succeed.
    if (parents) {
        getTrfParents(parents);
        parents->push_back(Atom(AtomType::InstanceTransform, getId()));  // the transform can be touched on its own
        parents->push_back(Atom(AtomType::SettledType, getId()));        // another type may have the face elsewhere
    }
    const Face* own = hasOwnSolids ? OwnFace(*this, ref).find() : nullptr;
    if (ref.isInSymbol()) {
        // A type's face that is missing or curved ends the call here, even if the own solids have
        // a counterpart.
        if (const Err err = getPlaneOfFace(*type, ref.getGeomTag(), plane, parents, getFootInType(*this)))
            return err;
        if (plane)
            plane->transform(getTrf());
    } else if (!own) {
        return getPlaneOfReplacement(*this, ref, plane, parents);
    }
    if (own && own->isPlanar() && plane) {
        XYZ point, normal;
        own->evaluate({0.0, 0.0}, &point, &normal);
        // The own face is in the model's coordinates, while the plane is built in the type's, as
        // in getPlaneOfFace. Point and normal therefore go inward first, and the finished plane
        // goes back out with the same transform.
        const Trf trf = getTrf(), inward = trf.invert();  // the sides of a sloping beam slope with it
        *plane =
            makePlaneInFace(Trf::translation(getFootInType(*this)), inward.mapPoint(point), inward.mapVector(normal));
        plane->transform(trf);
    }
    // A curved own face fails even if the type's planar face has already filled the plane, so the
    // plane counts only with Err_Success.
    return own && !own->isPlanar() ? Err_Failure : Err_Success;
}

// The driving line determines the references at its ends. The type provides all others, in its own coordinates.
Err FamilyInstance::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double* direction, const Plane* sketchPlane,
                                          Plane* plane, Arr<Atom>* parents) const {
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    // A failure of the driver isn't final: the reference may be one that the type provides.
    if (driver && driver->getUnderlyingRefPlane(this, ref, direction, sketchPlane, plane, parents) == Err_Success)
        return Err_Success;
    const GeomRef* geomRef = ref.getGeomRef(0);
    if (!geomRef || !geomRef->isInSymbol())
        return InsertableInst::getUnderlyingRefPlane(ref, direction, sketchPlane, plane, parents);
    const FamilySymbol* type = getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "Where is the FamilySymbol?");
    // The conversion changes the reference, so it works on a copy and leaves the caller's alone.
    GeomRef ofType = *geomRef;
    convertSymRefToInstRef(ofType, type->getId());
    Trf trf = getTrf();
    if (plane)
        computeTrf(&trf, nullptr, false);
    // Derived only after computeTrf may have replaced trf, so that the way into the type and the
    // way back out belong together.
    const Trf inward = trf.invert();
    // Direction and sketch plane are both optional. Each is mapped on a copy, and a null one is
    // passed on to the type as null.
    const XYZ inType = direction ? inward.mapVector(XYZ(direction)) : XYZ();
    Plane sketch;
    if (sketchPlane) {
        sketch = *sketchPlane;
        sketch.transform(inward);
    }
    Err err = type->getUnderlyingRefPlane(GeomSegInPlaneRef(ofType), direction ? inType.data() : nullptr,
                                          sketchPlane ? &sketch : nullptr, plane, parents);
    // If the type can't answer for this direction or sketch plane, the face's own plane serves
    // instead. If neither was given, the type's error stands.
    if (err && (direction || sketchPlane))
        err = getPlaneOfFace(*type, ofType.getGeomTag(), plane, parents);
    if (!err && plane)
        plane->transform(trf);
    if (parents)
        getTrfParents(parents);
    return err;
}

// Switches from left to centre, to right, and back to left.
Err FamilyInstance::toggleRef(const CurveSegInPlaneRef* ref, Owner<CurveSegInPlaneRef>* toggled, const ADocument*,
                              const XYZ&) const {
    const GeomRef* present = ref->getGeomRef(0);
    const FamilySymbol* type = getComputedSymbol();
    if (!type || !present || !present->isInSymbol())
        return Err_Failure;
    // Null if the type has no face at this position or the face isn't flat.
    const auto getPlane = [type](int position) {
        const Face* face = type->getRefFace(position);
        return face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    };
    for (int position = 0; position < FamilySymbol::kNumRefFaces; ++position) {
        if (type->getRefFaceId(position) != present->getGeomTag())
            continue;
        // The remainder closes the circle: 0 goes to 1, 1 to 2, and 2 back to 0.
        const int next = (position + 1) % 3;
        const Plane *from = getPlane(position), *to = getPlane(next);
        // The cross product vanishes for equal and for opposite normals. Without this test a
        // dimension could jump to a reference that runs in another direction.
        if (!from || !to || !vecIsNull(vecCross(from->getNorm(), to->getNorm())))
            return Err_Failure;
        // The new reference belongs to the caller. It names the instance but carries the type's
        // tag, hence the true. On failure, toggled isn't touched.
        toggled->reset(new CurveSegInPlaneRef(GeomRef(getId(), type->getRefFaceId(next), true)));
        return Err_Success;
    }
    return Err_Failure;
}

// ---- Temporary dimensions of the selected instance ---------------------------------------------------------------

namespace {

// The decimal points matter: 143.0 / 15 is about 9.53 and 79.0 / 15 about 5.27, where whole
// numbers would give 9 and 5.
constexpr double kHostedDistance = 143.0 / 15, kHeightDistance = 4.2, kFreeDistance = 79.0 / 15;
enum DimensionType { Straight = 0, AlongArc = 1, Angle = 2 };

// Turns the references of a type into entries of the caller's list, one add method for each way of
// placing an instance. Entries are appended, never removed. Instance, type and list must outlive
// the object.
class OfferedRefs {
public:
    OfferedRefs(const FamilyInstance& instance, const FamilySymbol& type, Arr<TempDimData>* refs)
        : m_instance(instance), m_type(type), m_refs(refs) {}

    // With bothSides, the left and right references each get their own outward direction.
    // Otherwise the centre reference is offered twice, once to each side.
    void addHosted(bool bothSides) {
        addTopAndBottom();
        const XYZ x = m_instance.getTrf().getX();
        addFace(bothSides ? FamilyPredefRef::Left : FamilyPredefRef::CenterLeftRight, -x, kHostedDistance);
        addFace(bothSides ? FamilyPredefRef::Right : FamilyPredefRef::CenterLeftRight, x, kHostedDistance);
    }

    void addColumn() {
        const XYZ x = m_instance.getTrf().getX(), y = m_instance.getTrf().getY();
        for (const XYZ& direction : {x, -x})
            addFace(FamilyPredefRef::CenterLeftRight, direction, kFreeDistance);
        for (const XYZ& direction : {y, -y})
            addFace(FamilyPredefRef::CenterFrontBack, direction, kFreeDistance);
    }

    // Adds the outermost strong reference on each side, and both references of skew pairs.
    void addStrongRefs() {
        const Trf& trf = m_instance.getTrf();
        const Plane ground(trf.getZ(), XYZ());
        const XYZ directions[] = {trf.getX(), -trf.getX(), trf.getY(), -trf.getY()};
        struct {
            double position = -1e30;
            GeomRef ref;
        } best[4];
        Arr<std::pair<GeomRef, XYZ>> askew;
        // A copy on purpose: it is redirected from the type to this instance, and the type's own
        // list must stay as it is.
        for (GeomRef ref : m_type.getStrongRefs()) {
            ref.setElementId(m_instance.getId());
            ref.setInSymbol(true);
            GLine line;
            if (GeomSegInPlaneRef(ref).getSeg(ground, m_instance.getDocument(), &line, ElementId()) != Err_Success)
                continue;
            bool isStraight = false;
            for (int i = 0; i < 4; ++i) {
                // A reference can only be measured at right angles to its line. A line along y has
                // a dot product of 0 with x and -x, so it competes for those two sides and not for
                // y and -y.
                if (std::abs(vecDot(directions[i], line.getDirection())) > kVecTolerance)
                    continue;
                isStraight = true;
                const double position = vecDot(directions[i], line.getOrigin());
                // With lines at x = -2, 0 and 3, the side x keeps 3, and the side -x keeps the
                // line at -2, whose position there is 2. Of two equal positions the first stays.
                if (position > best[i].position)
                    best[i] = {position, ref};
            }
            XYZ across;
            // A line that is square to none of the four directions gets its own direction across,
            // in the ground plane.
            if (!isStraight && vecCrossUnit(ground.getNorm(), line.getDirection(), &across) == Err_Success)
                askew.push_back({ref, across});
        }
        // A side still at the starting value of -1e30 found no reference and is left out.
        for (int i = 0; i < 4; ++i)
            if (best[i].position > -1e30)
                add(best[i].ref, directions[i], false, kFreeDistance);
        for (const auto& [ref, across] : askew)
            for (const XYZ& direction : {across, -across})
                add(ref, direction, false, kFreeDistance);
    }

    // A beam or brace runs from left to right. The references of a type have their names as ids.
    void addFraming() {
        const XYZ x = m_instance.getTrf().getX(), y = m_instance.getTrf().getY();
        const FamInstCurveDriver* driver = m_instance.getFamInstCurveDriver();
        // Without a driver no end counts as joined, so both ends are offered.
        const auto isJoined = [&](int end) { return driver && driver->isStructJoinedAtEnd(&m_instance, end, false); };
        // The same reference is offered for an angle and, below, for straight dimensions to both
        // sides.
        if (asKindOf<Face>(m_type.getGeometryFromId(FamilyPredefRef::CenterFrontBack)))
            add(GeomRef(m_instance.getId(), FamilyPredefRef::CenterFrontBack, true), x, false, kFreeDistance, Angle);
        addTag(FamilyPredefRef::CenterFrontBack, y, kFreeDistance);
        addTag(FamilyPredefRef::CenterFrontBack, -y, kFreeDistance);
        if (!isJoined(0))
            addTag(FamilyPredefRef::Left, -x, kFreeDistance);
        if (!isJoined(1))
            addTag(FamilyPredefRef::Right, x, kFreeDistance);
    }

private:
    // The list entry takes ownership of the new reference. The dimension type is passed twice, so
    // both of its uses agree.
    void add(const GeomRef& ref, const XYZ& direction, bool flag, double distance,
             DimensionType dimensionType = Straight) {
        m_refs->push_back(TempDimData(Owner<SegInPlaneRef>(new GeomSegInPlaneRef(ref)), direction, flag, distance,
                                      dimensionType, dimensionType));
    }
    // A tag without a face in the type is skipped silently, so callers needn't test first. On an
    // arc wall the dimension follows the arc.
    void addTag(int tag, const XYZ& direction, double distance) {
        const bool isAlongArc = asKindOf<const ArcWall>(m_instance.getHostElem());
        if (asKindOf<Face>(m_type.getGeometryFromId(tag)))
            add(GeomRef(m_instance.getId(), tag, true), direction, false, distance, isAlongArc ? AlongArc : Straight);
    }
    void addFace(int position, const XYZ& direction, double distance) {
        if (m_type.getRefFaceId(position) != -1)
            addTag(m_type.getRefFaceId(position), direction, distance);
    }

    void addTopAndBottom() {
        // The planes are in the type's coordinates, so the vertical is brought there. If an
        // instance is turned by 90 degrees about x so that its y points up, this gives (0, 1, 0),
        // and the y sides become top and bottom.
        const XYZ up = m_instance.getTrf().invert().mapVector({0, 0, 1}).unit();
        Arr<GeomRef> refs;
        m_type.getTempDimRefs(&refs);
        const GeomRef *top = nullptr, *bottom = nullptr;
        double highest = 0.0, lowest = 0.0;
        for (const GeomRef& ref : refs) {
            const auto* face = asKindOf<Face>(m_type.getGeometryFromId(ref.getGeomTag()));
            const auto* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
            if (!plane || !m_type.isRefFaceVisible(ref.getGeomTag()) || !vecIsNull(vecCross(plane->getNorm(), up)))
                continue;
            const double height = vecDot(up, plane->getOrigin());
            // The first suitable face becomes both top and bottom, so bottom is set whenever top
            // is. A single face is offered upwards and downwards. The pointers stay valid because
            // refs no longer changes.
            if (!top || height > highest) {
                top = &ref;
                highest = height;
            }
            if (!bottom || height < lowest) {
                bottom = &ref;
                lowest = height;
            }
        }
        if (!top)
            return;
        add(GeomRef(m_instance.getId(), top->getGeomTag(), true), {0, 0, 1}, true, kHeightDistance);
        add(GeomRef(m_instance.getId(), bottom->getGeomTag(), true), {0, 0, -1}, true, kHeightDistance);
    }

    const FamilyInstance& m_instance;
    const FamilySymbol& m_type;
    Arr<TempDimData>* m_refs;
};

}  // namespace

// Sub-instances and families that aren't models offer nothing, which is a success; grid members
// fail. Only stand-alone instances need a pick of an element. Framing is tested before columns, so
// a beam or brace never gets there.
Err FamilyInstance::getRefsToDimensionFrom(bool bothSides, const Pick* pick, Arr<TempDimData>* refs) const {
    if (m_superInstanceId.isValid())
        return Err_Success;
    if (isGridMember(*this))
        return Err_Failure;
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || !family->isModel())
        return Err_Success;
    OfferedRefs offered(*this, *type, refs);
    const StructuralType::Enum use = getStructType();
    if (!type->isStandAlone())
        offered.addHosted(bothSides);
    else if (!pick || !pick->isElement())
        return Err_Failure;
    else if (use == StructuralType::Beam || use == StructuralType::Brace)
        offered.addFraming();
    else if (type->isColumn())
        offered.addColumn();
    else
        offered.addStrongRefs();
    return Err_Success;
}

// The length of a line-based instance, unless its ends are held.
Err FamilyInstance::createSelfDims(ADocument* doc, const Pick* pick, ElementId viewId, int, const GView* view,
                                   OwnerArr<Dimension>* dimensions, Arr<ElementId>* ids) const {
    if (m_superInstanceId.isValid())
        return Err_Success;
    if (!pick || !pick->isElement())
        return Err_Failure;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    if (!driver || !driver->getCurve())
        return Err_Success;
    const FamInstCurveDriver* framing = getFamInstCurveDriver();
    // One held end is enough to offer no length. That is a success with no dimensions, not an
    // error.
    for (int end : {0, 1})
        if (driver->isJoinedAtEnd(end) || (framing && framing->getStructRef(end).isValid()))
            return Err_Success;
    GeomRef ends[2];
    // With justification the user data may supply the references. An end that is left without a
    // valid element id falls back to the driver's predefined reference.
    if (GeomPosUtil::isGeomJustificationEnabledForElement(this)) {
        if (!m_oFamInstUserData)
            return Err_Failure;
        m_oFamInstUserData->getGeomRefsForTempDim(this, ends);
    }
    for (int end : {0, 1})
        if (!ends[end].getElementId().isValid())
            ends[end] = GeomRef(getId(), driver->getEndPredefRef(end), true);
    XYZ normal;
    if (FamInstUtil::getSketchOrComputedPlaneParams(this, nullptr, &normal, false))
        return Err_Failure;
    // Only a straight line is measured here. The driver makes the dimensions of any other curve
    // itself.
    const auto* line = asKindOf<const GLine>(driver->getCurve());
    if (!line)
        return driver->createSelfDims(doc, this, pick, viewId, doc->getElementAs<DBView>(viewId), ids);
    return createLengthSelfDim(doc, viewId, dimensions, this, *line, 0.0, 0.0, ends[0], ends[1], normal, 0, view);
}
