// Derives from a template's content what its families attach to: the sample wall, reference line or end planes that its
// author drew. They are recorded as the family's dummy references.
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/NewFamily_Template.h"

#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/Family.h"
#include "FramingEnds/StructSetbackFamRef.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

// Identified by name, because these classes belong to other modules.
struct HostRow {
    const char* m_className;
    FamHost::FamilyHosts m_hostType;
};
constexpr HostRow kHosts[] = {{"SWall", FamHost::Wall},
                              {"Floor", FamHost::Floor},
                              {"Ceiling", FamHost::Ceiling},
                              {"Roof", FamHost::Roof},
                              {"ProfileRoof", FamHost::Roof}};

const HostRow* findHostRow(const Element* element) {
    for (const HostRow& row : kHosts) {
        // A class that isn't registered, for instance because its module isn't loaded, gives null.
        // Its row is then skipped and the others still count.
        const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(row.m_className);
        if (kind && element->isKindOf(kind))
            return &row;
    }
    return nullptr;
}

// A family is line-based if and only if it has the length parameter.
void reconcileCurveBased(ADocument* doc, Family* family) {
    const FamilyParams* params = family->getDefaultParams();
    // Only the existence of the parameter matters, so no value is requested, and any result other
    // than "not found" counts as present. A family without default parameters has no length.
    const bool hasLength = params && params->getParam(doc, FAMILY_LINE_LENGTH_PARAM, nullptr) != Err_NotFound;
    // A mismatch is settled towards the simpler family: a surplus parameter is removed, a surplus
    // flag is cleared. The flag is never switched on here.
    if (hasLength && !family->isCurveBased()) {
        A_WARN("Non-curve-based template with FAMILY_LINE_LENGTH_PARAM, removing param");
        family->removeUserParam(FAMILY_LINE_LENGTH_PARAM);
    } else if (!hasLength && family->isCurveBased()) {
        A_WARN("Curve-based template without FAMILY_LINE_LENGTH_PARAM, making non-curve-based");
        family->setCurveBased(false);
    }
}

bool isReferenceLine(const Element* element) {
    const auto* curve = asKindOf<CurveElem>(element);
    // A curved reference line is reported and rejected, and recordHosts then goes on to look for
    // the next one.
    return curve && curve->isReferenceLine() && A_ASSERT(asKindOf<GLine>(curve->getCurve()));
}

struct TemplateContent {
    int m_numHosts = 0;
    int m_numExtrusions = 0;
    ElementId m_extrusionId;  // the last one found
    ElementId m_referenceLineId;
};

// Uses the last sample host and the first reference line, unless that one isn't straight.
TemplateContent recordHosts(ADocument* doc, Family* family, bool wasCurveBased) {
    TemplateContent found;
    // Without a line-based template, the search counts as finished from the start and the line's
    // id stays invalid.
    bool isLineSettled = !wasCurveBased;
    for (const auto& [id, index] : family->getContents()) {
        const Element* element = doc->getElement(id);
        if (!element)
            continue;
        // Each further host overwrites the id and the type of the one before. The count tells the
        // caller only whether there was any.
        if (const HostRow* host = findHostRow(element)) {
            family->updateDummyRefId(id);
            family->updateDummyRefTypeId(host->m_hostType);
            ++found.m_numHosts;
        } else if (asKindOf<ExtrusionElem>(element)) {
            ++found.m_numExtrusions;
            found.m_extrusionId = id;
        } else if (!isLineSettled && isReferenceLine(element)) {
            found.m_referenceLineId = id;
            isLineSettled = true;
        }
    }
    return found;
}

constexpr FailureDefinitionId kSampleWallIsTurned{"5E0B1F7A-93C4-4D26-8A51-C07E2D9B6F38"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kSampleWallIsTurned, FailureSeverity::Warning, {"String_Family_SampleWallIsTurned", 60645});

// Whether the wall runs along X, as it does for every component in a wall.
bool runsAlongX(const VWall& sample) {
    // A curved wall has no single direction and therefore counts as turned.
    const auto* line = asKindOf<GLine>(sample.getCurve_());
    return line && vecsAreParallel(line->getEnd(1) - line->getEnd(0), vecGetBasis(0));
}

void warnOfTurnedWall(const VWall& sample) {
    Owner<FailureMessage> warning(new FailureMessage(kSampleWallIsTurned));
    warning->setRefsToShow(sample.getId());
    sample.getDocument()->postFailure(std::move(warning));
}

// Instances have their origin on the centre line of their wall, or on the face of their slab. The family's origin must
// be at the same place of the sample host, or instances would be offset from the real one.
bool findOriginAtHost(const HostObj& host, int* axis, double* position) {
    // Relies on the check with runsAlongX in setOriginAtHost: along such a wall y is constant, so
    // either end gives the position.
    if (const auto* wall = asKindOf<VWall>(&host)) {
        *axis = 1;
        *position = wall->getCurve_()->getEnd(0).y;
        return true;
    }
    XYZ foot;
    *axis = 2;
    // A result other than zero is an error, and there is then no position to report. Otherwise the
    // height of the projected origin is the height of the face.
    if (host.projectInsertPosition(XYZ(), &foot, nullptr))
        return false;
    *position = foot.z;
    return true;
}

// If there are several, the last one counts.
RefPlane* findOriginPlane(ADocument* doc, const Family& family, int axis) {
    RefPlane* last = nullptr;
    for (const auto& [id, index] : family.getContents())
        if (auto* plane = doc->getElementAs<RefPlane>(id);
            plane && plane->definesOrigin() && vecsAreParallel(plane->getNrmVec(), vecGetBasis(axis)))
            last = plane;
    return last;
}

// Searches the ids stored in every other member of the family. The plane itself is skipped, since
// its own ids say nothing about whether others use it.
bool isReferredTo(const ADocument& doc, const Family& family, ElementId id) {
    return std::ranges::any_of(family.getContents(), [&](const auto& member) {
        const Element* element = member.first == id ? nullptr : doc.getElement(member.first);
        kvo::Set<ElementId> named;
        if (element)
            collectElementIds(*element, &named);
        return named.count(id) != 0;
    });
}

// Moves the initial plane there, unless something is drawn on it or dimensioned to it. Left behind, it would fix sides
// that should keep their distance from the host.
void setOriginAtHost(ADocument* doc, const Family& family) {
    // The first dummy reference is the sample host here, because recordHosts has just written it
    // and recordReferenceLine hasn't yet replaced it.
    const auto* host = doc->getElementAs<HostObj>(family.getDummyRefId(0));
    int axis = 0;
    double position = 0.0;
    if (const auto* wall = asKindOf<VWall>(host); wall && !runsAlongX(*wall))
        return warnOfTurnedWall(*wall);
    if (!host || !findOriginAtHost(*host, &axis, &position))
        return;
    RefPlane* plane = findOriginPlane(doc, family, axis);
    // If the sample wall's line is at y = 0.25 and the plane at y = 0, the way is 0.25 and the
    // plane moves by (0, 0.25, 0). Without a plane, the distance is measured from the origin.
    const double way = position - (plane ? plane->getOrigin()[axis] : 0.0);
    const bool isThere = std::abs(way) <= kVecTolerance;
    // A wall without any origin plane gets one even if it stands exactly at 0.
    if (isThere && (plane || axis == 2))  // on slabs, the origin is at height 0 even without a plane
        return;
    if (plane && !isReferredTo(*doc, family, plane->getId())) {
        const XYZ shift = way * vecGetBasis(axis);
        plane->move(shift.data(), nullptr);
        return;
    }
    // The axis is 1 or 2, so 3 - axis is the other one. For a wall (1), the line along X and the
    // direction Z span an upright plane; for a slab (2), X and Y span a horizontal one at the
    // height of its face.
    const XYZ through = position * vecGetBasis(axis), along = 5.0 * vecGetBasis(0);
    plane = new RefPlane(doc, ElementId(), ElementId(), vecGetBasis(3 - axis), through - along, through + along);
    plane->setDefinesOrigin(true);
    doc->addElement(plane);
    plane->markAtomTouched(AtomType::DatumPlane);
}

void recordReferenceLine(Family* family, ElementId lineId) {
    // The flag is cleared and the dummy references stay as they are, so a sample host found
    // earlier remains in use.
    if (!lineId.isValid()) {
        A_WARN("Curve-based template with no single ref line, making non-curve-based");
        family->setCurveBased(false);
        return;
    }
    // Takes the place of a sample host that recordHosts may have entered. The host type None goes
    // with it, as the line isn't a host.
    family->updateDummyRefId(lineId);
    family->setDummyRef(0, new FamilyCurveRef(lineId));
    family->updateDummyRefTypeId(FamHost::None);
}

// A panel is stretched between its outermost planes: left and right, then bottom and top.
void recordPanelPlanes(ADocument* doc, Family* family) {
    // X first, then Z. Four ids are always recorded, two for each axis; an axis without planes
    // contributes invalid ids, so that the others keep their positions in the list.
    constexpr int kAxes[] = {0, 2};
    Arr<ElementId> planes;
    for (int axis : kAxes) {
        ElementId ends[2];
        double positions[2] = {0.0, 0.0};
        for (const auto& [id, index] : family->getContents()) {
            const auto* plane = doc->getElementAs<RefPlane>(id);
            if (!plane || !vecsAreParallel(plane->getNrmVec(), vecGetBasis(axis)))
                continue;
            const double position = plane->getOrigin().data()[axis];
            // The first plane found becomes both ends, and later ones replace an end only if they
            // lie farther out. Planes at -2, 3 and 0 give -2 and 3; of two planes at the same
            // position, the first one found stays.
            for (int end = 0; end < 2; ++end)
                if (!ends[end].isValid() || (end == 0 ? position < positions[0] : position > positions[1])) {
                    ends[end] = id;
                    positions[end] = position;
                }
        }
        planes.push_back(ends[0]);
        planes.push_back(ends[1]);
    }
    family->updateDummyRefIds(planes);
}

}  // namespace

void findFramingEndAndCenterPlanes(ADocument* doc, const Family* family, Arr<RefPlane*>* ends, RefPlane** center) {
    RefPlane* centerPlane = nullptr;
    RefPlane* originPlane = nullptr;
    for (const auto& [id, index] : family->getContents()) {
        auto* plane = doc->getElementAs<RefPlane>(id);
        if (!plane)
            continue;
        // An end plane is never taken as the centre, even if it has the reference name of one.
        const bool isEnd = getStructEndRefPlaneIndex(plane) != -1;
        const bool isCenter = !isEnd && plane->getReferenceName() == FamilyPredefRef::CenterLeftRight;
        if (isEnd && ends)
            ends->push_back(plane);
        if (isCenter)
            centerPlane = plane;
        // A plane that merely faces along X is only a stopgap while no origin has been found. An
        // end or centre plane that defines the origin replaces it, whichever comes first in the
        // contents.
        const bool mayBeOrigin = isEnd || isCenter || (!originPlane && vecGetBaseIndex(plane->getNrmVec()) == 0);
        if (plane->definesOrigin() && mayBeOrigin)
            originPlane = plane;
    }
    // Without a centre plane, the origin stays where it is. Otherwise the new plane takes the role
    // over and the former one loses it.
    if (centerPlane && centerPlane != originPlane) {
        centerPlane->setDefinesOrigin(true);
        if (originPlane)
            originPlane->setDefinesOrigin(false);
    }
    if (center)
        *center = centerPlane;
}

namespace {

// The end planes come first, in the order of the family's contents, and the centre last. A missing
// plane leaves no gap, so the list may be shorter than three.
void recordFramingPlanes(ADocument* doc, Family* family) {
    Arr<RefPlane*> planes;
    RefPlane* center = nullptr;
    findFramingEndAndCenterPlanes(doc, family, &planes, &center);
    if (center)
        planes.push_back(center);
    Arr<ElementId> ids;
    for (const RefPlane* plane : planes)
        ids.push_back(plane->getId());
    family->updateDummyRefIds(ids);
}

// Locks may be older than the sample's role as a host.
bool isAnythingLockedToHosts(const ADocument* doc, const Family* family) {
    for (const auto& [id, index] : family->getContents()) {
        const auto* dimension = doc->getElementAs<Dimension>(id);
        if (!dimension || dimension->getSketchAnyId().isValid())
            continue;  // handled by the sketch's own solver
        ElementEvaluator evaluator(dimension);
        const auto getContent = [&](int index) -> const Element* {
            // A witness reference may be missing or have no geometry or element. Each of these
            // cases gives null, and the segment is then ignored.
            const Ref* ref = dimension->getWitnessRef(evaluator, index);
            const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
            const Element* element = gref ? doc->getElement(gref->getElementId()) : nullptr;
            return asKindOf<DatumPlane>(element) ? nullptr : element;  // locks to planes are solved anyway
        };
        // Three witness references make two segments, 0 and 1. A locked segment counts if exactly
        // one of its sides is a dummy reference; locks between two hosts, or between two other
        // elements, don't tie the family to its host.
        for (int seg = 0; seg + 1 < dimension->getNumWitnessRefs(evaluator); ++seg)
            if (const Element* from = getContent(seg), *to = getContent(seg + 1);
                from && to && dimension->isSegLocked(evaluator, seg) &&
                family->isDummyRefId(from->getId()) != family->isDummyRefId(to->getId()))
                return true;
    }
    return false;
}

}  // namespace

void adoptFamilyTemplate(ADocument* doc, Family* family) {
    // Read before reconcileCurveBased, which may clear the flag. The reference line is looked up
    // and recorded even then.
    const bool wasCurveBased = family->isCurveBased();
    reconcileCurveBased(doc, family);
    const TemplateContent content = recordHosts(doc, family, wasCurveBased);
    // Must run before recordReferenceLine, which overwrites the reference to the sample host.
    if (content.m_numHosts > 0)
        setOriginAtHost(doc, *family);
    if (wasCurveBased)
        recordReferenceLine(family, content.m_referenceLineId);
    // With no host, a single extrusion can only be the sample of the work plane. With two or more
    // it would be unclear which one is meant, so none is recorded.
    if (content.m_numHosts == 0 && content.m_numExtrusions == 1 && family->isWorkPlaneBased()) {
        family->updateDummyRefId(content.m_extrusionId);
        family->updateDummyRefTypeId(FamHost::WorkPlane);
    }
    family->freezePredefinedLimit();
    if (family->isCurtainPanel())
        recordPanelPlanes(doc, family);
    if (family->getFamilyCategoryId() == OST_StructuralFraming && family->isCrvDriven())
        recordFramingPlanes(doc, family);
    // Comes last because it asks which elements are dummy references, and the steps above still
    // change that.
    if (isAnythingLockedToHosts(doc, family)) {  // only a parametric family follows its hosts
        family->setShouldStayParametric(true);
        family->setIsParametric(true);
        // A failure is only reported; the template is adopted all the same.
        if (family->updateFamilyContentsForChangedParametricity() != Err_Success)
            A_WARN("Failed to make family parametric");
    }
}
