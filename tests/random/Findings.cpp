/*
 * Reduces elements to plain lists of corner points and connectors, and compares two such
 * collections as text. findSolids and findOutlets measure what is there, while makeBlock, makeBox
 * and moved build what a formula expects. differenceOf then matches both sides by owner, and
 * compare pairs the things of each owner regardless of their order, within kNear. Figures are
 * matched by name with a tolerance of their own. An empty text means that both sides agree.
 */
#include "Findings.h"

#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Ductory/ConnectorElem.h"
#include "Formex/Edge.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Pictal/GArc.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Regeneration/RegenHelper.h"

#include <algorithm>
#include <cmath>

namespace {

// Points closer than this are one point, both while corners are collected and while solids are
// compared. The same limit applies to the facing of connectors.
constexpr double kNear = 2e-4;

std::string say(const XYZ& point) { return AString::format("(%.3f %.3f %.3f)", point.x, point.y, point.z).c_str(); }

std::string say(const Corners& corners) {
    // The limits start inside out, so that the first corner replaces both. A solid without corners
    // would be printed with these extreme values.
    XYZ low(1e9, 1e9, 1e9), high = -1 * low;
    for (const XYZ& corner : corners)
        for (const int axis : {0, 1, 2}) {
            low[axis] = std::min(low[axis], corner[axis]);
            high[axis] = std::max(high[axis], corner[axis]);
        }
    return AString::format("solid %s .. %s with %d corners", say(low).c_str(), say(high).c_str(),
                           static_cast<int>(corners.size()))
        .c_str();
}
std::string say(const Outlet& outlet) { return "connector at " + say(outlet.at) + " facing " + say(outlet.facing); }

bool contains(const Corners& corners, const XYZ& point) {
    return std::ranges::any_of(corners, [&](const XYZ& corner) { return vecDist(corner, point) < kNear; });
}
// Both directions are needed: the corners of a small solid might all occur in a larger one. The
// numbers of corners aren't compared, so a repeated corner makes no difference.
bool isSame(const Corners& a, const Corners& b) {
    return std::ranges::all_of(a, [&](const XYZ& point) { return contains(b, point); }) &&
           std::ranges::all_of(b, [&](const XYZ& point) { return contains(a, point); });
}
bool isSame(const Outlet& a, const Outlet& b) {
    return vecDist(a.at, b.at) < kNear && vecDist(a.facing, b.facing) < kNear;
}

// A full circle has no corners, and starts anywhere. Its centre stands for them.
XYZ findCorner(const Edge& edge, int end) {
    const auto* arc = asKindOf<GArc>(edge.getCurve());
    // The ends of a circle coincide, while those of a shorter arc differ and are corners as usual.
    const bool isCircle = arc && vecDist(edge.getVertex(0), edge.getVertex(1)) < kNear;
    return isCircle ? arc->getCenter() : edge.getVertex(end);
}

// The order doesn't matter, but everything counts once.
template <class Thing>
std::string compare(const std::string& owner, const std::vector<Thing>& expected, std::vector<Thing> found) {
    // `found` is a copy from which each match is erased, so one thing can't satisfy two
    // expectations. With two equal boxes expected and one found, the first takes it and the second
    // is reported.
    std::string text;
    for (const Thing& thing : expected)
        if (const auto same = std::ranges::find_if(found, [&](const Thing& other) { return isSame(thing, other); });
            same != found.end())
            found.erase(same);
        else
            text += owner + " should have a " + say(thing) + "\n";
    // Whatever is left matched nothing that was expected.
    for (const Thing& thing : found)
        text += owner + " has a " + say(thing) + "\n";
    return text;
}
template <class Things>
std::string compare(const std::map<std::string, Things>& expected, const std::map<std::string, Things>& found) {
    std::string text;
    for (const auto& [owner, things] : expected) {
        const auto same = found.find(owner);
        // An absent owner counts as one with an empty list. It passes if nothing was expected of
        // it, and otherwise each of its things is reported.
        text += compare(owner, things, same == found.end() ? Things() : same->second);
    }
    for (const auto& [owner, things] : found)
        if (!expected.contains(owner))
            text += compare(owner, Things(), things);
    return text;
}

}  // namespace

// The three bits of `i` choose the edges to add: 5 is binary 101 and gives corner + x + z. The
// edges needn't be perpendicular, and may point downwards.
Corners makeBlock(const XYZ& corner, const XYZ& x, const XYZ& y, const XYZ& z) {
    Corners corners;
    for (int i = 0; i < 8; ++i)
        corners.push_back(corner + (i & 1) * x + (i >> 1 & 1) * y + (i >> 2) * z);
    return corners;
}
Corners makeBox(const XYZ& low, const XYZ& high) {
    const XYZ size = high - low;
    return makeBlock(low, {size.x, 0, 0}, {0, size.y, 0}, {0, 0, size.z});
}
Corners moved(Corners corners, const Trf& place) {
    for (XYZ& corner : corners)
        corner = place.mapPoint(corner);
    return corners;
}

// Appends to owners that already exist, so equal names from several sources share one list.
// Figures aren't affected by `place`, and a name that is already there keeps its value.
void Findings::add(const Findings& other, const Trf& place) {
    for (const auto& [owner, theirs] : other.solids)
        for (const Corners& solid : theirs)
            solids[owner].push_back(moved(solid, place));
    // A facing is a direction, so the image of the origin is subtracted to remove the shift. Moved
    // by (5 0 0), (0 0 1) becomes (5 0 1) - (5 0 0), which is (0 0 1) again.
    for (const auto& [owner, theirs] : other.outlets)
        for (const Outlet& outlet : theirs)
            outlets[owner].push_back({place.mapPoint(outlet.at), place.mapPoint(outlet.facing) - place.mapPoint({})});
    figures.insert(other.figures.begin(), other.figures.end());
}

// Figures stay, since they aren't filed by owner.
void Findings::leaveOut(const std::string& owner) {
    solids.erase(owner);
    outlets.erase(owner);
}

// Returns an empty list for a null element and for one without graphics. Corners are mapped by the
// transformation of their node, to which the search contributes `placement`.
std::vector<Corners> findSolids(const Element* element) {
    const GRep* graphics = nullptr;
    Trf placement;
    if (!element || !element->getRegenHelper()->getGRepAndTrfFromElementForElemGeometryData(&graphics, &placement, {}))
        return {};
    Arr<GShownNode> solids;
    // The display code is tested first, so geometry with another code isn't taken either.
    const auto isSolid = [](const GNode* node) -> int {
        if (node->getDisplayCode() != DisplayCode::Normal)  // such as what a component cuts out of others
            return GNodeSearchAnswer::Skip;
        return asKindOf<Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    parseForShownNodes(graphics, GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                       isSolid, &solids, placement);
    std::vector<Corners> found;
    for (const GShownNode& node : solids) {
        const auto* solid = asKindOf<Geometry>(node.m_node);
        Corners corners;
        if (solid->isGeometryOpen())  // such as the hidden faces of walls
            continue;
        // Edges share their ends, so each point is kept once: the 12 edges of a box offer 24 ends,
        // of which 8 remain. Both ends of a circle give the same centre.
        for (int i = 0; i < solid->getNumEdges(); ++i)
            for (const int end : {0, 1})
                if (const XYZ point = node.m_trf.mapPoint(findCorner(*solid->getEdge(i), end));
                    !contains(corners, point))
                    corners.push_back(point);
        // A solid without edges leaves nothing to compare and is dropped.
        if (!corners.empty())
            found.push_back(corners);
    }
    return found;
}

std::vector<Outlet> findOutlets(const Element* element) {
    std::vector<Outlet> found;
    if (const auto* connector = asKindOf<ConnectorElem>(element))
        found.push_back({connector->getFrame().getOrigin(), connector->getFrame().getZ()});
    const auto* component = asKindOf<FamilyInstance>(element);
    // Components without a connector manager have no outlets.
    if (const auto* manager = component ? component->getConnectorManager() : nullptr)
        for (const Connector* connector : manager->getConnectors(ConnectorType::End)) {
            Outlet& outlet = found.emplace_back();
            Trf frame;
            connector->getOrigin(&outlet.at);
            connector->getCoordinateSystem(&frame);
            // The third axis of the frame is the facing, as with getZ for a connector element
            // above.
            outlet.facing = frame.getVec(2);
        }
    return found;
}

std::string differenceOf(const Findings& expected, const Findings& found) {
    std::string text = compare(expected.solids, found.solids) + compare(expected.outlets, found.outlets);
    for (const auto& [name, value] : expected.figures) {
        // The tolerance is relative above 1 and absolute below: a value of 1000 may be off by
        // 0.001, one of 0.01 by 0.000001. The comparison is negated so that NaN counts as a
        // difference.
        const auto same = found.figures.find(name);
        if (same == found.figures.end())
            text += name + " is missing\n";
        else if (!(std::fabs(same->second - value) <= 1e-6 * std::max(1.0, std::fabs(value))))
            text += AString::format("%s is %g, not %g\n", name.c_str(), same->second, value).c_str();
    }
    for (const auto& [name, value] : found.figures)
        if (!expected.figures.contains(name))
            text += AString::format("%s is %g, but shouldn't exist\n", name.c_str(), value).c_str();
    return text;
}
