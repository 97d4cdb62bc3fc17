// A face or line on paper, with its distance to the viewer.
#pragma once

#include "Ostrel/Envelope.h"

#include <cstddef>
#include <utility>
#include <vector>

using OutlinesOnPaper = std::vector<std::vector<UV>>;

struct PaintedShape {
    const OutlinesOnPaper* outlines = nullptr;  // a line has a single open one
    bool isLine = false, isPlane = false;       // all other shapes are round and visible from all sides
    // Distance towards the viewer: at[0] + at[1] * u + at[2] * v for a point (u, v). For lines, alongLine contains the
    // distance of each point.
    double at[3] = {};
    // For the side of a cylinder, that is the plane through its axis. The surface is in front of it by `bulge`, which
    // is negative for the inside, times the height of a unit circle at across[0] + across[1] * u + across[2] * v.
    double bulge = 0.0, across[3] = {};
    // For any other round face: plus bend[0] * u * u + bend[1] * u * v + bend[2] * v * v, with u and v from `middle`.
    double bend[3] = {};
    UV middle;
    std::vector<double> alongLine{};
    double farthest = 0.0, nearest = 0.0;
    bool isOnTop = false;  // covers others in the same plane
    int solid = -1;        // shapes with the same value don't pierce each other
};

double getDistance(const PaintedShape& face, const UV& point);

// Adds the places on a line, as fractions of the way, where a round face turns away from the viewer, and where its
// distance changes as much as `slope`. Between them, its distance from anything with that slope only grows or only
// shrinks.
void addBends(const PaintedShape& face, const UV& start, const UV& way, double slope, std::vector<double>* places);
// The same for the distance between two faces. If both are round along the line, adds enough places to see where one of
// them comes out of the other.
void addBends(const PaintedShape& face, const PaintedShape& other, const UV& start, const UV& way,
              std::vector<double>* places);

// The area enclosed by the outlines. Holes run in the opposite direction.
double getArea(const OutlinesOnPaper& outlines);

// The parts of a line that are within the outlines, as fractions of its length.
std::vector<std::pair<double, double>> getStretches(const UV& start, const UV& way, const OutlinesOnPaper& outlines);

// How much closer to the viewer a shape is than another, where both cover the paper.
struct Leads {
    bool doOverlap = false;
    double lowest = 0.0, highest = 0.0;  // also 0 if it isn't behind the other anywhere, or not in front
    double sum = 0.0;                    // weighted by size

    void add(double lead, double size);
};
Leads getLeads(const PaintedShape& shape, const PaintedShape& other);
// Points around the area that both cover.
std::vector<UV> getCommonCorners(const PaintedShape& a, const PaintedShape& b);

// Divides an area into level strips that contain no corners, from the lowest to the highest.
struct Crossing {  // where a side of the area crosses a strip
    double low, high;
    double at(double place) const { return low + place * (high - low); }
};
class Strips {
public:
    explicit Strips(const OutlinesOnPaper& outlines);
    // From left to right; the first one enters the area, the second one leaves it, and so on.
    const std::vector<Crossing>& cross(double low, double high);

private:
    struct Side {
        UV low, high;
        double at(double v) const { return low.u + (high.u - low.u) * (v - low.v) / (high.v - low.v); }
    };
    std::vector<Side> m_sides;       // by their lower end
    std::vector<const Side*> m_met;  // by the current strip
    std::size_t m_next = 0;
    std::vector<Crossing> m_crossings;
};
