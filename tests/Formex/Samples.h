// Loops and solids for the tests in this folder.
#pragma once

#include "Formex/CurveTools.h"
#include "Formex/GeomTableIters.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/AString.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <gtest/gtest.h>

#include <numbers>

inline constexpr double pi = std::numbers::pi;

inline Owner<CurveLoop> rectangle(double x0, double y0, double x1, double y1, int firstTag = 11) {
    // Anticlockwise seen from above if x0 < x1 and y0 < y1. The sides take their tags in this
    // order, starting at the bottom.
    return makePolygon({{x0, y0, 0}, {x1, y0, 0}, {x1, y1, 0}, {x0, y1, 0}}, firstTag);
}
// One closed arc about z, so the loop has a single curve and a single tag.
inline Owner<CurveLoop> circle(XYZ center, double radius, int tag) {
    Owner<CurveLoop> loop(new CurveLoop);
    Owner<GCurve> arc(new GArc(GArc::circle(center, {0, 0, 1}, radius)));
    arc->setTag(tag);
    loop->append(std::move(arc));
    return loop;
}
template <class... Loops>
OwnerArr<CurveLoop> loops(Loops... loop) {
    // The arguments are taken by value and moved on, so an Owner must be passed with std::move or
    // as a temporary. They keep their order.
    OwnerArr<CurveLoop> all;
    (all.append(std::move(loop)), ...);
    return all;
}
// Lets a test compare whole solids, for instance before and after a call that must not change
// them.
inline std::string textOf(const Geometry& geometry) {
    ObjectWriter writer;
    return std::string(writer.write(geometry));
}

// A box between two corners, with ids from the generator if one is given.
inline Owner<Geometry> box(XYZ min, XYZ max, GeomGenerator* generator = nullptr, int firstTag = 11) {
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    EXPECT_EQ(
        extrudeLoops(solid.get(), loops(rectangle(min.x, min.y, max.x, max.y, firstTag)), {0, 0, 1}, min.z, max.z), 0);
    return solid;
}
// Faces come before edges, each in the order of the solid, so two lists are equal only if the
// order has been kept as well.
inline std::vector<int> idsOf(const Geometry& solid) {
    std::vector<int> ids;
    for (int i = 0; i < solid.getNumFaces(); ++i)
        ids.push_back(solid.getFace(i)->getTag());
    for (int i = 0; i < solid.getNumEdges(); ++i)
        ids.push_back(solid.getEdge(i)->getTag());
    return ids;
}
// The ids and histories of all faces and edges. They are equal for solids created in the same way.
inline std::vector<std::vector<int>> namesOf(const Geometry& solid, const GeomGenerator& generator) {
    // A face gives a row of four numbers and an edge one of five: the id, followed by its history
    // from the generator.
    std::vector<std::vector<int>> names;
    for (int i = 0; i < solid.getNumFaces(); ++i) {
        FaceHist history;
        generator.getFaceHistForId(solid.getFace(i)->getTag(), &history);
        names.push_back({solid.getFace(i)->getTag(), history[0], history[1], history[2]});
    }
    for (int i = 0; i < solid.getNumEdges(); ++i) {
        EdgeHist history;
        generator.getEdgeHistForId(solid.getEdge(i)->getTag(), &history);
        names.push_back({solid.getEdge(i)->getTag(), history[0], history[1], history[2], history[3]});
    }
    return names;
}
