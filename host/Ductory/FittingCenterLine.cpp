/*
 * Draws the centre lines of fittings and accessories from the positions and directions of their
 * end connectors. Creating FittingProperties for a fitting also adds the document's one
 * FittingCenterLine, if it doesn't exist yet. That element serves all fittings: getCurves receives
 * one, collects its ends, finds their corner and returns either an arc or straight lines to the
 * corner. An upgrade adds the properties to fittings that have none.
 */
#include "Ductory/FittingCenterLine.h"

#include "Ductory/CurveIds.h"
#include "Kernova/Curves/CenterLine.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Files/Upgrade.h"

#include <cmath>
#include <vector>

A_CLASS_DEF(FittingProperties, DesignPropertyManager, A_CREATE)
A_FIELDS(FittingProperties, 1, A_F(m_fitting))

namespace {

using Ends = std::vector<Trf>;  // the Z axes point out of the fitting

// Connectors without a coordinate system are left out, so there can be fewer ends than connectors.
Ends getEnds(const Element& fitting) {
    Ends ends;
    if (const ConnectorManager* connectors = fitting.getConnectorManager())
        for (const Connector* connector : connectors->getConnectors(ConnectorType::End))
            if (Trf frame; connector->getCoordinateSystem(&frame) == Err_Success)
                ends.push_back(frame);
    return ends;
}

// The intersection of two end axes, or the point halfway between them.
XYZ findCorner(const Ends& ends) {
    // Needs at least two ends, which getCurves checks. The first end is the reference for all
    // others.
    const XYZ start = ends[0].getOrigin(), along = ends[0].getZ();
    for (const Trf& end : ends) {
        const double cosine = vecDot(along, end.getZ());
        // Skips the first end itself and those within about 2.6° of parallel, for which the
        // divisor below would approach zero. In a tee that starts with its straight run, the
        // branch therefore determines the corner.
        if (std::abs(cosine) > 0.999)
            continue;
        const XYZ way = end.getOrigin() - start;
        // The point on the first axis that is closest to the other one, so it is defined even if
        // they don't quite intersect. With ends at (-1, 0, 0) and (0, 1, 0) pointing outwards
        // along -X and +Y, the factor is -1 and the corner is the origin.
        return start + (vecDot(way, along) - cosine * vecDot(way, end.getZ())) / (1.0 - cosine * cosine) * along;
    }
    return 0.5 * (start + ends[1].getOrigin());
}

// A bend round the corner; null if the ends have another arrangement.
Owner<GCurve> makeBend(const Ends& ends, const XYZ& corner) {
    const XYZ from = ends[0].getOrigin(), to = ends[1].getOrigin();
    const double reach = vecDist(from, corner);
    XYZ inwards = 0.5 * (from + to) - corner;
    const double depth = vecLength(inwards);  // distance from the corner to the line between the ends
    // An arc touching both axes needs two ends equally far from the corner. In a straight fitting
    // the corner is the midpoint, so `inwards` has no direction; returning here also avoids
    // dividing by a zero depth. `depth` must be taken before vecUnit changes the vector.
    if (ends.size() != 2 || std::abs(vecDist(to, corner) - reach) > kVecTolerance || vecUnit(&inwards) != Err_Success)
        return nullptr;
    // From similar right triangles. A 90° bend with a reach of 1 has half = depth = 0.707, so the
    // radius is 1, the centre is 1.414 from the corner, and the arc passes the corner at a
    // distance of 0.414.
    const double half = 0.5 * vecDist(from, to), radius = reach * half / depth;
    const double toCenter = reach * reach / depth;
    return GArc::throughPoints(from, corner + (toCenter - radius) * inwards, to);
}

class FittingCenterLine : public CenterLine {
    A_CLASS(FittingCenterLine)
public:
    static constexpr int kKey = 1005;  // key of a unique element
    explicit FittingCenterLine(ADocument* doc) : CenterLine(doc) {}
    int getUniqueElementKey() const override { return kKey; }
    ElementId getCategoryId() const override { return OST_CenterLine; }

    void getCurves(const Element& fitting, OwnerArr<GCurve>* curves) const override {
        const Ends ends = getEnds(fitting);
        if (ends.size() < 2)
            return;
        const XYZ corner = findCorner(ends);
        if (Owner<GCurve> bend = makeBend(ends, corner)) {
            curves->append(std::move(bend));
            return;
        }
        // One line per end, so a tee gets three that meet in the corner. An end at the corner
        // itself is skipped, because its line would have no length.
        for (const Trf& end : ends)
            if (vecDist(end.getOrigin(), corner) > kVecTolerance)
                curves->append(Owner<GCurve>(new GLine(end.getOrigin(), corner)));
    }

protected:
    FittingCenterLine() = default;
};
A_CLASS_DEF(FittingCenterLine, CenterLine, A_CREATE)
A_FIELDS(FittingCenterLine, 1)

const Upgrade kCenterLines("giveFittingsCenterLines", ReleaseVersion::Release11, "e39c5a07-46d1-4b72-8f0e-5a1b7c94d263",
                           [](Element& element) {
                               // Elements that already have a manager keep it.
                               if (FittingProperties::areNeededBy(&element) && !element.getDesignPropertyManager())
                                   element.createDefaultDesignPropertyManager();
                           });

}  // namespace

FittingProperties::FittingProperties(Element* fitting) : m_fitting(fitting) {
    ADocument* doc = fitting->getDocument();
    // The lookup by key keeps this element unique, however many fittings are created. A fitting
    // without a document adds nothing.
    if (doc && !doc->getUniqueElement(FittingCenterLine::kKey))
        doc->addElement(new FittingCenterLine(doc));
}

bool FittingProperties::areNeededBy(const Element* element) {
    return isOneOf(element->getCategoryId(), {OST_DuctFitting, OST_PipeFitting, OST_DuctAccessory, OST_PipeAccessory,
                                              OST_CableTrayFitting, OST_ConduitFitting});
}

// Returns a default ElementId if the fitting, its document or the centre line element doesn't
// exist.
ElementId FittingProperties::centerLineId() const {
    const ADocument* doc = m_fitting ? m_fitting->getDocument() : nullptr;
    const Element* line = doc ? doc->getUniqueElement(FittingCenterLine::kKey) : nullptr;
    return line ? line->getId() : ElementId();
}

int FittingProperties::getFlags() const { return 0x400; }  // updates its systems when a new type lacks connectors
