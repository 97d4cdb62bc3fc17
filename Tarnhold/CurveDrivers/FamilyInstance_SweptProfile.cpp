// Computes the curve and profile of a swept member. Neither is stored: the solids are measured along the curve and cut
// perpendicular to it.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SlantedColumnUtil.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "CurveDrivers/SweptProfile.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

// ---- The curve of a column without a curve driver --------------------------------------------------------------

namespace {

// From its lower to its upper end.
Owner<GLine> makeLineBetweenLevels(const FamilyInstance& column) {
    // Needs exactly two levels, in the order base, top, to match the offset parameters below.
    Arr<ElementId> levels;
    column.getRefIds(&levels);
    if (levels.size() != 2)
        return nullptr;
    double heights[2];
    const ElementId offsets[] = {FAMILY_BASE_LEVEL_OFFSET_PARAM, FAMILY_TOP_LEVEL_OFFSET_PARAM};
    for (int end : {0, 1}) {
        const auto* level = column.getDocument()->getElementAs<Level>(levels[end]);
        const Owner<ParameterValue> offset = column.getParameterValue(offsets[end]);
        // A missing level or an unreadable offset gives no line at all, because a guessed height
        // would falsify the set-backs measured from it.
        if (!level || getErrFromParameterValue(offset))
            return nullptr;
        heights[end] = level->getElevation() + offset->asDouble();
    }
    // The levels may be in either order. A base at 0 with offset 0.5 and a top at 3 with offset
    // -0.2 give a line from 0.5 to 2.8. Equal heights are refused below, since such a line would
    // have no direction.
    const auto [low, high] = std::minmax(heights[0], heights[1]);
    if (high - low < kVecTolerance)
        return nullptr;
    const XYZ foot = column.getTrf().getOrigin();
    return Owner<GLine>(new GLine({foot.x, foot.y, low}, {foot.x, foot.y, high}));
}

Owner<GLine> makeLineOfGeometry(const FamilyInstance& column) {
    XYZ ends[2];
    // The call returns an error code, so the negation means success.
    if (!SlantedColumnUtil::getColumnGeometryEnds(&column, ends))
        return Owner<GLine>(new GLine(ends[0], ends[1]));
    A_WARN("Slanted column without center Line");
    return nullptr;
}

// ---- Measuring the solids --------------------------------------------------------------------------------------

struct Interval {
    // Starts inverted, so that the first interval added sets both bounds. Until then the length is
    // negative.
    double low = 1e30, high = -1e30;
    double length() const { return high - low; }
    void add(const Interval& other) {
        low = std::min(low, other.low);
        high = std::max(high, other.high);
    }
};

// Finds the parts of the curve along which the solids have a constant section.
class SweepMeasure {
public:
    // Keeps a reference to the curve, which must outlive the measurement. All intervals are
    // parameters on this curve, and eps is applied to them directly.
    SweepMeasure(const GCurve& curve, const XYZ& normal, double eps) : m_curve(curve), m_normal(normal), m_eps(eps) {}

    // Sorts the edges of a solid into those that run along the member and those that end
    // something. Returns false only if a point can't be projected; a solid with fewer than two
    // edges adds nothing.
    bool add(const Geometry& solid) {
        if (solid.getNumEdges() < 2)
            return true;
        for (int i = 0; i < solid.getNumEdges(); ++i) {
            const Edge& edge = *solid.getEdge(i);
            if (!edge.getFace(0) || !edge.getFace(1) || !edge.isActive())
                continue;
            Interval reach;
            if (!project(edge, &reach))
                return false;
            // An edge runs along the member if both of its faces do. On a box, the four long edges
            // lie between side faces and go to m_along; the eight edges around the two end faces
            // go to m_across.
            const bool isAlong =
                edge.getFace(0)->isParallelToVec(m_normal) && edge.getFace(1)->isParallelToVec(m_normal);
            (isAlong ? m_along : m_across).push_back(reach);
            m_all.add(reach);
        }
        return true;
    }

    const Interval& getReach() const { return m_all; }

    // Whether a single profile extends from end to end, and everything else is at the ends.
    bool isClean() const {
        // The edges along the member must each cover the whole reach within eps. One that stops
        // early means that the section changes there.
        const auto reachesBothEnds = [this](const Interval& one) {
            return one.low <= m_all.low + m_eps && one.high >= m_all.high - m_eps;
        };
        const auto isInside = [this](double place) { return place > m_all.low + m_eps && place < m_all.high - m_eps; };
        return std::all_of(m_along.begin(), m_along.end(), reachesBothEnds) &&
               std::none_of(m_across.begin(), m_across.end(), [&](const Interval& one) {
                   // Any other edge must be flat across the curve and lie at one of the ends. With
                   // a reach from 0 to 10, a bevelled end with an edge from 9.8 to 10 fails
                   // because of its length, and a notch with an edge at 4 because it is inside.
                   return one.length() > m_eps || isInside(one.low) || isInside(one.high);
               });
    }

    // The parts that remain after removing everything that ends along the way.
    Arr<Interval> getEvenParts() const {
        // Starts with the whole reach and takes out the span of each edge in m_across. With a
        // reach from 0 to 10, an edge from 4 to 5 leaves 0 to 4 and 5 to 10, while a flat edge at
        // 4 just splits the reach there. Flat edges at the ends change nothing.
        Arr<Interval> parts{m_all};
        for (const Interval& end : m_across)
            remove(end, &parts);
        return parts;
    }

private:
    bool project(const Edge& edge, Interval* reach) const {
        // Samples the edge at its ends and at evenly spaced parameters between them, so that a
        // curved edge that bulges along the member is measured too. An edge without inner points
        // is sampled at 0, 0.5 and 1; one with three inner points at nine places.
        const int numPoints = edge.getNumInnerPnts() + 2;
        for (int i = 0; i <= 2 * numPoints - 2; ++i) {
            XYZ point;
            double param = 0.0;
            edge.evalxyz(double(i) / (2 * numPoints - 2), &point);
            if (m_curve.projectPoint(point, nullptr, &param))
                return A_WARNED(false, "Unexpectedly projectPoint fails");
            reach->add({param, param});
        }
        return true;
    }

    // Expects the parts in ascending order without overlaps, and keeps them so.
    void remove(const Interval& end, Arr<Interval>* parts) const {
        for (int i = 0; i < int(parts->size());) {
            Interval& part = (*parts)[i];
            // This part begins at or after the end of the removed span, and so do all later ones.
            if (part.low + m_eps >= end.high)
                return;
            if (end.low > part.low + m_eps) {
                // The remainder and the test for a split must be taken before part.high is
                // shortened, because both need the old value.
                const Interval rest{end.high, part.high};
                const bool splits = part.high - m_eps > end.high;
                if (part.high - m_eps > end.low)
                    part.high = end.low;
                if (splits) {
                    parts->insertAt(i + 1, rest);
                    return;
                }
                ++i;
            } else if (end.high > part.high - m_eps) {
                // The part is covered completely. The index stays, because the next part moves
                // into this place.
                parts->removeAt(i);
            } else {
                // Just the beginning is covered: removing 0 to 0.2 from 0 to 10 leaves 0.2 to 10.
                part.low = end.high;
                return;
            }
        }
    }

    const GCurve& m_curve;
    XYZ m_normal;
    double m_eps;
    Interval m_all;
    Arr<Interval> m_along, m_across;
};

// ---- The profile -----------------------------------------------------------------------------------------------

// Arcs are kept; other curves are converted to a chain of lines.
bool addCurve(const Edge& edge, const Face& section, const Trf* trf, GPolyCurve* profile) {
    Owner<GCurve> curve = edge.convertToCrv(&section);
    if (!curve)
        return A_WARNED(false, "Fails to convert edge to curve");
    // Done before the curve is split, so that the lines below are in the same coordinates as kept
    // arcs and lines.
    if (trf)
        curve->transform(*trf);
    if (curve->curveType() == CurveType::Line || curve->curveType() == CurveType::Arc) {
        profile->append(std::move(curve));
        return true;
    }
    // One line more than there are inner points: three inner points give four lines, split at
    // 0.25, 0.5 and 0.75. Neighbouring lines share their end points, so the chain has no gaps.
    const int numLines = edge.getNumInnerPnts() + 1;
    for (int i = 0; i < numLines; ++i)
        profile->append(
            Owner<GCurve>(new GLine(curve->getPoint(double(i) / numLines), curve->getPoint(double(i + 1) / numLines))));
    return true;
}

// The outline of the solids' section at this plane; null if there isn't exactly one.
Owner<GPolyCurve> cutProfile(const Arr<const Geometry*>& solids, const Plane& plane, bool inPlane) {
    // Owns the cut faces. The loops and edges used below belong to them, so this array must live
    // until the profile is finished.
    OwnerArr<Face> sections;
    for (const Geometry* solid : solids)
        solid->cutWithPlane(plane, &sections);
    Arr<const EdgeLoop*> outlines;
    // More than one section, for instance from two separate solids, leaves the list of outlines
    // empty and gives null.
    if (sections.size() == 1)
        sections[0]->getOuterLoops(&outlines);
    if (outlines.size() != 1)
        return nullptr;
    // Maps from the coordinates of the solids to those of the plane. Applied only if the caller
    // wants the profile in its plane.
    const Trf toPlane = plane.getFrame().invert();
    Owner<GPolyCurve> profile(new GPolyCurve);
    for (int i = 0; i < outlines[0]->getNumEdges(); ++i)
        if (!addCurve(*outlines[0]->getEdge(i), *sections[0], inPlane ? &toPlane : nullptr, profile.get()))
            return nullptr;
    return profile;
}

// Perpendicular to the curve.
struct ProfileFrame {
    XYZ x, y, normal;
};

// The profile that covers the largest part of the curve.
Owner<GPolyCurve> findProfile(const Arr<const Geometry*>& solids, const Arr<Interval>& parts, const GCurve& curve,
                              const ProfileFrame& frame, bool inPlane, double eps) {
    struct Found {
        Owner<GPolyCurve> profile;
        double length;
    };
    // One entry for each different profile, with the total length of the parts that have it.
    std::vector<Found> found;
    for (const Interval& part : parts) {
        XYZ middle, direction;
        // The section is constant along a part, so one cut at its middle represents all of it.
        curve.evaluate((part.low + part.high) * 0.5, false, &middle, nullptr, &direction);
        // The cutting plane is built from the fixed frame, so it is perpendicular to the curve
        // only where the curve runs along the frame's normal.
        if (!vecsAreParallel(direction, frame.normal)) {
            A_WARN("Unexpectedly direction of drive curve is wrong");
            continue;
        }
        Owner<GPolyCurve> profile = cutProfile(solids, Plane(frame.x, frame.y, frame.normal, middle), inPlane);
        if (!profile)
            continue;
        const auto same = std::find_if(found.begin(), found.end(), [&](const Found& other) {
            return FamilyInstance::sameProfilePolycurves(other.profile.get(), profile.get(), eps);
        });
        // Parts with equal profiles count together. If lengths of 4 and 3 share one profile and a
        // length of 5 has another, the first wins with 7.
        if (same != found.end())
            same->length += part.length();
        else
            found.push_back({std::move(profile), part.length()});
    }
    // If two totals are equal, the profile found first wins. If no part gave a profile, the result
    // is null.
    const auto longest = std::max_element(found.begin(), found.end(),
                                          [](const Found& a, const Found& b) { return a.length < b.length; });
    return longest == found.end() ? Owner<GPolyCurve>() : std::move(longest->profile);
}

// The curve and its perpendicular frame, in the coordinates of the solids.
struct CurveAmongSolids {
    Owner<GCurve> curve;
    ProfileFrame frame;
};

// A master type is straight and runs along its X axis.
CurveAmongSolids placeInMaster(const GCurve* bentCurve) {
    // The line is centred on the origin: a bent curve of length 6 is represented by X from -3 to
    // 3. The profile axes are then Y and Z.
    const double half = bentCurve ? bentCurve->approxLength() / 2 : 0.0;
    return {Owner<GCurve>(new GLine({-half, 0, 0}, {half, 0, 0})), {{0, 1, 0}, {0, 0, 1}, {1, 0, 0}}};
}

CurveAmongSolids placeInMember(const FamilyInstance& member, const GCurve& chosen, bool usesType) {
    Trf trf = member.getTrf();
    if (const StructCurveDriverBase* driver = member.getStructCurveDriverBase()) {
        // Works on a copy, so that a failed computation leaves the instance's own transform in
        // use.
        Trf ofLine = trf;
        if (!driver->computeTrfFromLine(&member, &ofLine, nullptr))
            trf = ofLine;
    }
    // A column runs along the Z axis of its transform, so its profile lies in X and Y. Other
    // members run along X, with the profile in Y and Z.
    CurveAmongSolids place{chosen.copy(), member.getComputedSymbol()->isColumn()
                                              ? ProfileFrame{trf.getX(), trf.getY(), trf.getZ()}
                                              : ProfileFrame{trf.getY(), trf.getZ(), trf.getX()}};
    // The solids of a type are in the type's coordinates, so the curve and the frame must be moved
    // there before anything is measured. Without this, the projections would be made onto a curve
    // in another place.
    if (usesType) {
        const Trf inward = trf.invert();
        place.curve->transform(inward);
        for (XYZ* vector : {&place.frame.x, &place.frame.y, &place.frame.normal})
            *vector = inward.mapVector(*vector);
    }
    return place;
}

}  // namespace

// Two closed profiles may begin at different curves, so each starting point of the first is tried:
// lines A, B, C match B, C, A at shift 1. The reverse order isn't tried, and two empty profiles
// don't count as the same.
bool FamilyInstance::sameProfilePolycurves(const GPolyCurve* a, const GPolyCurve* b, double tolerance) {
    const int count = a->getNumCurves();
    if (count != b->getNumCurves())
        return false;
    for (int shift = 0; shift < count; ++shift) {
        int i = 0;
        // The tolerance is never smaller than kVecTolerance, even if the caller passes zero.
        while (i < count && arcsOrLinesAreTheSame(*a->getCurve((shift + i) % count), *b->getCurve(i),
                                                  std::max(tolerance, kVecTolerance)))
            ++i;
        if (i == count)
            return true;
    }
    return false;
}

// ---- Curve and profile -----------------------------------------------------------------------------------------

bool FamilyInstance::getDrivingCurveAndProfilePolycurve(Owner<GCurve>& drivingCurve, Owner<GPolyCurve>& profile,
                                                        double* setBacks, ViewDetailLevel::Enum detailLevel,
                                                        bool tryCoarserLevels, bool profileInProfilePlane,
                                                        bool useTypeGeometry,
                                                        ProfilePosOnCurveDriver::Enum profilePos) const {
    const ElementId category = getCategoryId();
    if (category != OST_StructuralColumns && category != OST_StructuralFraming)
        return false;
    const GenFamInstCurveDriver* driver = getGenFamInstCurveDriver();
    const FamInstCurveDriver* framing = getFamInstCurveDriver();
    // These are defaults from the driver. They are replaced further down if the solids can be
    // measured cleanly, and they remain set even if the function returns false.
    for (int end : {0, 1})
        if (setBacks && framing)
            setBacks[end] = framing->getSetBack(end);

    // Curved members are created by bending the straight master type.
    const GCurve* geomCurve = driver ? driver->getGeomCurve() : nullptr;
    // Without a master type, a curved member is measured like a straight one, on its own curve.
    const bool isBent = geomCurve && geomCurve->curveType() != CurveType::Line && getMasterFamilySymbol();
    if (isBent && !framing)
        return A_WARNED(false, "Non FamInstCurveDriver is curved one");
    const FamilySymbol* type = isBent ? getMasterFamilySymbol() : getComputedSymbol();
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family || family->shouldExportAsGeometry())
        return false;

    Owner<GLine> ownLine;
    // Columns need a line of their own: from the levels without a driver, or from the ends of the
    // geometry with a column driver.
    if (!driver || getStructColumnCurveDriver()) {
        ownLine = driver ? makeLineOfGeometry(*this) : makeLineBetweenLevels(*this);
        if (!ownLine)
            return false;
    }
    const GCurve* insertionCurve = driver ? GeomPosUtil::getInsertionCurve(driver) : nullptr;
    // The last case can dereference the driver, because an instance without one has its own line
    // by now.
    const GCurve* chosen = ownLine                                                   ? ownLine.get()
                           : GeomPosUtil::isGeomJustificationEnabledForElement(this) ? insertionCurve
                                                                                     : driver->getCurve();
    if (!chosen)
        return false;

    // Decides both the coordinates of the curve and the graphics that are read below. The two must
    // agree, or the solids would be measured against a misplaced curve.
    const bool usesType = isBent || useTypeGeometry || !instanceHasOwnGeometry(this);
    const CurveAmongSolids place = isBent ? placeInMaster(insertionCurve) : placeInMember(*this, *chosen, usesType);
    const GRep* graphics = usesType ? type->getGRep() : getGRep();
    const double eps = TessEpsCntrl().getVertexEps();
    // A given detail level is tried once. Zero tries 3, 2 and 1 in turn and stops at the first
    // level that gives a result or fails. Levels without solids are skipped.
    for (int level = detailLevel ? detailLevel : 3; graphics && level > 0; level = detailLevel ? 0 : level - 1) {
        Arr<const Geometry*> solids;
        parseForGeometry(graphics, GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, level), &solids);
        if (solids.empty())
            continue;
        SweepMeasure measure(*place.curve, place.frame.normal, eps);
        for (const Geometry* solid : solids)
            if (!measure.add(*solid))
                return false;
        const bool isClean = measure.isClean();
        const bool searches = !isClean && profilePos == ProfilePosOnCurveDriver::None;
        // A coarser level may show the member without its cuts and notches. If the caller gave a
        // fixed level, there is no other to try and the result is false.
        if (searches && tryCoarserLevels)
            continue;
        // A clean member, or a caller that asks for a certain profile position, gets one cut in
        // the middle of the whole reach: at 5 for a reach from 0 to 10. Otherwise the even parts
        // compete by length.
        Owner<GPolyCurve> found =
            findProfile(solids, searches ? measure.getEvenParts() : Arr<Interval>{measure.getReach()}, *place.curve,
                        place.frame, profileInProfilePlane, eps);
        if (!found)
            return false;
        profile = std::move(found);
        // The caller gets the curve in the member's coordinates, even if the measuring was done in
        // those of the type.
        drivingCurve = chosen->copy();
        if (isClean && setBacks && !isBent) {  // the length of the master type doesn't match its members
            // The measured curve is a moved copy of this one, so their parameters can be compared.
            // A curve from 0 to 10 with solids from 0.5 to 9 gives 0.5 and 1; solids that reach
            // past an end give a negative set-back.
            setBacks[0] = measure.getReach().low - chosen->getEndParam(0);
            setBacks[1] = chosen->getEndParam(1) - measure.getReach().high;
        }
        return true;
    }
    return false;
}

Owner<SweptProfile> FamilyInstance::getSweptProfile() const {
    Owner<GCurve> curve;
    Owner<GPolyCurve> profile;
    // The zeros remain if there is no framing driver and the solids aren't clean.
    double setBacks[2] = {0.0, 0.0};
    // Takes the finest level that has solids and doesn't fall back to coarser ones, so an uneven
    // member is described by its longest profile. The profile is in the coordinates of its plane.
    if (!getDrivingCurveAndProfilePolycurve(curve, profile, setBacks, static_cast<ViewDetailLevel::Enum>(0), false,
                                            true, false, ProfilePosOnCurveDriver::None))
        return nullptr;
    return Owner<SweptProfile>(new SweptProfile(std::move(curve), std::move(profile), setBacks[0], setBacks[1]));
}

// Does the full computation and discards the result, so a caller that also needs the profile
// should call getSweptProfile and test for null.
bool FamilyInstance::hasSweptProfile() const { return getSweptProfile() != nullptr; }
