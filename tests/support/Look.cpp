/*
 * Reduces elements to points, volumes and texts, and describes the first difference between two
 * such measurements. measureLooks turns the building elements of a document into Looks through
 * shapeOf, findNeighbours and the naming functions. differenceOf then pairs elements by id, while
 * differenceOfRedrawn pairs them by kind and distance and hands each pair to differenceOf before
 * it compares the joins. Distances rely on points sorted by x, so whatever fills or moves a Shape
 * has to sort it before it is compared.
 */
#include "tests/support/Look.h"

#include "Annora/TextNote.h"
#include "Formex/CurveLoop.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Connectors/Connector.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Views/DBView.h"
#include "Zonara/RoomElem.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

// Serves as the tolerance for distances, for volumes and for the parallel test of dimension lines,
// so changing it affects all three.
constexpr double kNear = 1e-3;

// For each point, finds the nearest of `others`, and returns the largest of these distances.
// `others` must be sorted by x. Without any points the result is 0; with points but no `others` it
// is 1e9.
double farthestFrom(const std::vector<XYZ>& points, const std::vector<XYZ>& others) {
    double farthest = 0;
    for (const XYZ& point : points) {
        double nearest = 1e9;
        const auto start =
            std::lower_bound(others.begin(), others.end(), point.x, [](const XYZ& p, double x) { return p.x < x; });
        // The difference in x alone is a lower bound for the distance, so the walk can stop once
        // it reaches the best so far. With others on the x axis at 1, 4, 6 and 9 and a point at 5,
        // it starts at 6 and finds 1; 9 is 4 away and ends this loop, and 4 is no nearer and ends
        // the next.
        for (auto it = start; it != others.end() && it->x - point.x < nearest; ++it)
            nearest = std::min(nearest, vecDist(*it, point));
        for (auto it = start; it != others.begin() && point.x - (it - 1)->x < nearest; --it)
            nearest = std::min(nearest, vecDist(*(it - 1), point));
        farthest = std::max(farthest, nearest);
    }
    return farthest;
}

// A room is measured by its outline instead of a GRep: the start and middle of each curve, at the
// bottom and at the room's height, which makes four points per curve. Volume and materials stay
// empty.
Shape shapeOf(const RoomElem& room) {
    Shape shape;
    for (int i = 0; i < room.getOutline().getNumCurves(); ++i)
        for (const double at : {0.0, 0.5})
            for (const double height : {0.0, room.getHeight()})
                shape.points.push_back(room.getOutline().getCurve(i)->getPoint(at) + XYZ(0, 0, height));
    shape.sort();
    return shape;
}

// The corners of a text, in the position where it stays readable when rotated or mirrored.
std::array<XYZ, 4> cornersOf(const GTextNode& text, const DBView& view) {
    double width = 0, height = 0;
    GTextNode::measure(text.getText(), text.getSize() / view.getViewScale_(), &width, &height);
    const XYZ corner = text.getCoord(), line = width * text.getBaseVec(), down = -height * text.getUpVec();
    return {corner, corner + line, corner + down, corner + line + down};
}

// Adds one node to the shape, with its points mapped by the node's transform. The node must be one
// of the three kinds that the test in shapeOf takes, because the last branch uses the curve
// without checking for null.
void add(const GShownNode& node, const ADocument& doc, Shape* shape) {
    const auto addPoint = [&](const XYZ& point) { shape->points.push_back(node.m_trf.mapPoint(point)); };
    if (const auto* solid = asKindOf<Geometry>(node.m_node)) {
        shape->volume += solid->computeVolume();
        for (int i = 0; i < solid->getNumEdges(); ++i) {
            const Edge* edge = solid->getEdge(i);
            XYZ middle;
            edge->evalxyz(0.5, middle.data());
            for (const XYZ& point : {edge->getVertex(0), edge->getVertex(1), middle})
                addPoint(point);
        }
        for (int i = 0; i < solid->getNumFaces(); ++i)
            if (const ElementId material = solid->getFace(i)->getRenderStyleId(); material.isValid())
                ++shape->materials[nameOf(doc, material)];
    } else if (const auto* text = asKindOf<GTextNode>(node.m_node)) {
        // Several text nodes of one element are joined in the order in which they were found.
        shape->text += text->getText().c_str();  // it stays readable, and may be on the other side
    } else if (const auto* curve = asKindOf<GCurve>(node.m_node); curve->isBounded()) {
        for (const double at : {0.0, 0.5, 1.0})
            addPoint(curve->getPoint(at));
    }
}

// Excludes the ticks at its ends, which look the same when mirrored, and the witness lines.
bool isDimensionLine(const Dimension& dimension, const GNode* node) {
    // The cross product of parallel vectors is zero, whereas a line of length 2 at right angles to
    // a unit direction gives 2.
    const auto* line = asKindOf<GLine>(node);
    return line && vecLength(vecCross(line->getPoint(1) - line->getPoint(0), dimension.getDimDir())) < kNear;
}

// Gets the graphics from the owner view if the element belongs to one, otherwise from its model
// geometry together with a placement. An element without graphics gives an empty shape, which
// measureLooks leaves out.
Shape shapeOf(const Element* element) {
    if (const auto* room = asKindOf<RoomElem>(element))
        return shapeOf(*room);
    Shape shape;
    const GRep* grep = nullptr;
    // Owns the GRep that `grep` points to for elements in a view, so it has to live until the
    // nodes have been read.
    Owner<GRep> inView;
    Trf placement;
    if (const DBView* view = element->getOwnerDBView()) {
        inView = view->getGRep(element);
        grep = inView.get();
    } else if (!element->getRegenHelper()->getGRepAndTrfFromElementForElemGeometryData(&grep, &placement, {})) {
        return shape;
    }
    if (!grep)
        return shape;
    const auto test = [](const GNode* node) -> int {
        return asKindOf<Geometry>(node) || asKindOf<GCurve>(node) || asKindOf<GTextNode>(node)
                   ? GNodeSearchAnswer::Take
                   : GNodeSearchAnswer::Pass;
    };
    Arr<GShownNode> nodes;
    // The filter is the same for every element, so two measurements don't differ because of view
    // type or detail level.
    parseForShownNodes(grep, GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                       test, &nodes, placement);
    for (const GShownNode& node : nodes) {
        const auto* dimension = asKindOf<Dimension>(element);
        if (!dimension || asKindOf<GTextNode>(node.m_node) || isDimensionLine(*dimension, node.m_node))
            add(node, *element->getDocument(), &shape);
        // For a text, add records the characters but no points. Without these corners, a TextNote
        // made of text alone would have an empty shape and be skipped.
        if (const auto* text = asKindOf<TextNote>(element) ? asKindOf<GTextNode>(node.m_node) : nullptr)
            for (const XYZ& corner : cornersOf(*text, *element->getOwnerDBView()))
                shape.points.push_back(corner);
    }
    shape.sort();
    return shape;
}

bool isBuildingElement(const Element* element) {
    return !element->isInAFamily() && !asKindOf<ElementType>(element) && !asKindOf<DatumPlane>(element) &&
           !asKindOf<CurveElem>(element) && !asKindOf<Sketch>(element) && !asKindOf<DBView>(element) &&
           element->getCategoryId() != OST_Truss &&  // its members are compared instead
           element->getCategoryId() != OST_IsolatedFoundationAnalytical;
}

// Collects ids in a set, so a host that is also joined counts once. The ids may include an invalid
// host or elements that aren't measured; differenceOfRedrawn filters these out.
std::set<ElementId> findNeighbours(const Element* element) {
    kvo::Set<ElementId> ids;
    if (const auto* component = asKindOf<FamilyInstance>(element))
        ids.insert(component->getHostId());
    if (const CurveDriver* driver = element->getCurveDriver())
        driver->addJoinedElemIds(&ids);
    if (const ConnectorManager* connectors = element->getConnectorManager())
        for (const Connector* connector : connectors->getConnectors(ConnectorType::MaskPhysical))
            for (const ConnectorId& other : connector->getAllRefs())
                ids.insert(other.m_elementId);
    return {ids.begin(), ids.end()};
}

// The element of this kind that is nearest to `look`, of those that are left.
Looks::const_iterator findNearest(const Looks& looks, const std::set<ElementId>& left, const Look& look) {
    // An element that kept its id and place is its own match. This saves the search, and keeps it
    // from being swapped with another one in the same place.
    const auto same = looks.find(look.id);
    if (same != looks.end() && left.contains(look.id) && same->second.kind == look.kind &&
        same->second.shape.distanceTo(look.shape) < kNear)
        return same;
    // Of equally near elements, the first in the map wins. The result is the end of `looks` if
    // none of this kind is left.
    double nearest = 1e9;
    auto best = looks.end();
    for (auto it = looks.begin(); it != looks.end(); ++it)
        if (left.contains(it->first) && it->second.kind == look.kind)
            if (const double off = it->second.shape.distanceTo(look.shape); off < nearest)
                nearest = off, best = it;
    return best;
}

}  // namespace

// The order of points with equal x doesn't matter, because farthestFrom uses x just to limit its
// search.
void Shape::sort() {
    std::sort(points.begin(), points.end(), [](const XYZ& a, const XYZ& b) { return a.x < b.x; });
}

// Mapping can change the order: half a turn about the z axis takes x = 1 and 3 to -1 and -3.
// Volume, materials and text are copied unchanged.
Shape Shape::moved(const Trf& way) const {
    Shape there = *this;
    for (XYZ& point : there.points)
        point = way.mapPoint(point);
    there.sort();
    return there;
}

// This is the centre of the bounding box, not the average: x values 0, 0, 0 and 4 give 2. Without
// points, the limits cancel out to the origin.
XYZ Shape::middle() const {
    XYZ low(1e9, 1e9, 1e9), high = -1 * low;
    for (const XYZ& p : points)
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], p[axis]);
            high[axis] = std::max(high[axis], p[axis]);
        }
    return 0.5 * (low + high);
}

// Both directions are needed: if `other` has an extra point, each point here may still have a
// partner at distance 0. Two empty shapes are 0 apart, an empty and a filled one 1e9.
double Shape::distanceTo(const Shape& other) const {
    return std::max(farthestFrom(points, other.points), farthestFrom(other.points, points));
}

Looks measureLooks(const ADocument& doc) {
    Looks looks;
    for (const ElementId id : doc.getAllElementIds()) {
        const Element* element = doc.getElement(id);
        if (!isBuildingElement(element))
            continue;
        Look look{id,
                  std::string(element->debugGetClassName()) + " " + std::to_string(element->getCategoryId().getInt()),
                  shapeOf(element)};
        if (look.shape.points.empty())
            continue;
        Arr<ElementId> params;
        element->publicListParams(&params);
        // Values that are missing or in error are left out. The bend angle is reduced to the range
        // from -pi to pi, so a full turn and 0 both read "0".
        for (const ElementId param : params)
            if (const Owner<ParameterValue> value = element->getParameterValue(param); value && !value->getErr())
                look.values[nameOfParam(doc, param)] =
                    param == STRUCTURAL_BEND_DIR_ANGLE ? say(std::remainder(value->asDouble(), 2 * std::numbers::pi))
                                                       : textOf(doc, *value);
        // The host is kept by class and name, which stay comparable when a redrawn host has
        // another id.
        if (const auto* instance = asKindOf<FamilyInstance>(element))
            look.host = nameOf(doc, instance->getHostId());
        look.neighbours = findNeighbours(element);
        looks[id] = look;
    }
    return looks;
}

// Checks presence, position, volume and parameter values in this order, and stops at the first
// mismatch. Materials, text, host and neighbours are not compared here.
std::string differenceOf(const Looks& expected, const Looks& found) {
    for (const auto& [id, look] : expected) {
        const auto other = found.find(id);
        if (other == found.end())
            return look.kind + " is gone";
        if (const double off = look.shape.distanceTo(other->second.shape); off > kNear)
            return look.kind + " is " + say(off) + " off";
        if (std::abs(look.shape.volume - other->second.shape.volume) > kNear)
            return look.kind + " has " + say(other->second.shape.volume) + " not " + say(look.shape.volume);
        // Values are compared as text, so doubles count as equal if they agree in four digits:
        // 1.23456 and 1.2349 both read "1.235". A parameter that exists just in `found` is not
        // reported.
        for (const auto& [name, value] : look.values)
            if (const auto now = other->second.values.find(name);
                now == other->second.values.end() || now->second != value)
                return look.kind + " has \"" + name + "\" " +
                       (now == other->second.values.end() ? "no more" : now->second) + " not " + value;
    }
    // Every expected id has been found by now, so different sizes mean that `found` has more.
    return expected.size() == found.size() ? "" : "something is new";
}

std::string differenceOfRedrawn(const Looks& expected, const Looks& found) {
    std::set<ElementId> left;
    for (const auto& [id, look] : found)
        left.insert(id);
    // Maps each expected id to the id of its match, to translate neighbours later.
    std::map<ElementId, ElementId> twins;
    for (const auto& [id, look] : expected) {
        const auto best = findNearest(found, left, look);
        if (best == found.end())
            return "there is no " + look.kind + " at " + say(look.shape.middle());
        // Both looks are passed under the same id, because differenceOf pairs by id.
        const std::string difference = differenceOf({{id, look}}, {{id, best->second}});
        if (!difference.empty())
            return difference + ", in the middle at " + say(best->second.shape.middle()) + " not " +
                   say(look.shape.middle());
        // A match is used up, so two expected elements in one place need two found ones.
        left.erase(best->first);
        twins[id] = best->first;
    }
    if (!left.empty())
        return "there is one more " + found.at(*left.begin()).kind;
    // Joins need a second pass, since a neighbour may come later in the map and have no twin until
    // the first pass is complete.
    for (const auto& [id, look] : expected) {
        const std::set<ElementId>& theirs = found.at(twins[id]).neighbours;
        // Neighbours without a twin, such as a host that isn't measured, are ignored.
        for (const ElementId neighbour : look.neighbours)
            if (const auto twin = twins.find(neighbour); twin != twins.end() && !theirs.contains(twin->second))
                return look.kind + " at " + say(look.shape.middle()) + " isn't joined to " +
                       expected.at(neighbour).kind;
        const auto isSeen = [&](const Looks& looks) { return [&](ElementId other) { return looks.contains(other); }; };
        // The expected joins are known to exist here, so a higher count means an additional one.
        // Both sides count measured neighbours alone: 3 against 2 is reported, but a third that
        // isn't in `found` is not.
        if (std::ranges::count_if(theirs, isSeen(found)) > std::ranges::count_if(look.neighbours, isSeen(expected)))
            return look.kind + " at " + say(look.shape.middle()) + " is joined to more";
    }
    return "";
}

// Tiny values become 0, so that rounding noise such as -1e-9 reads "0" and doesn't make two texts
// differ.
std::string say(double value) {
    char text[40];
    std::snprintf(text, sizeof text, "%.4g", std::abs(value) < 5e-5 ? 0.0 : value);
    return text;
}
std::string say(const XYZ& point) { return "(" + say(point.x) + " " + say(point.y) + " " + say(point.z) + ")"; }

std::string nameOf(const ADocument& doc, ElementId id) {
    const Element* element = doc.getElement(id);
    AString name;
    return element ? std::string(element->debugGetClassName()) + " " + element->getName(&name).c_str() : "nothing";
}

// Negative ids denote built-in parameters, which are named without looking up an element in the
// document.
std::string nameOfParam(const ADocument& doc, ElementId id) {
    if (id.getInt() < 0)
        return getBuiltInParamName(id).c_str();
    AString name;
    const Element* param = doc.getElement(id);
    return param ? param->getName(&name).c_str() : "?";
}

// The string case comes last and takes whatever is neither a double, an integer nor an id. Ids are
// written as names, so they can match across redrawn elements.
std::string textOf(const ADocument& doc, const ParameterValue& value) {
    return value.isDouble()      ? say(value.asDouble())
           : value.isInteger()   ? std::to_string(value.asInteger())
           : value.isElementId() ? nameOf(doc, value.asElementId())
                                 : std::string(value.asString().c_str());
}
