// Families for one kind of host, such as doors, counters and hatches. They are composed at random and drawn on a sample
// host. A formula gives their solids for all sizes and for hosts of any thickness.
//
// Their directions are along, up and across the host. On slabs, "up" is the other horizontal direction.
#pragma once

#include "Findings.h"
#include "Ostrel/ElementId.h"

#include <array>

class Dice;
struct Site;

enum class HostKind { Wall, Floor, Ceiling, Roof, Worktop };

enum Size : int { Width, Height, Depth };  // along, up and across
constexpr const char* kSizeNames[] = {"Width", "Height", "Depth"};
using Sizes = std::array<double, 3>;

// A plane of the family and the distance from it. Across the host, distances are measured towards the room.
struct Edge {
    enum : int { Low, High };
    enum : int { Middle, Face, Back, Front };  // across; the front is the component's depth away from the face
    int plane;
    double distance = 0;
};
// A block between two edges in each direction.
struct Part {
    const char* name;
    Edge edges[3][2];
};

struct HostedFamily {
    enum Growth { Upwards, BothWays, Downwards };  // which edges move when the size changes

    std::string name;
    HostKind host = HostKind::Wall;
    ElementId category;
    bool hasOpening = false;
    bool isSocket = false;  // on the face of a wall
    double foot = 0;        // height of the lower edge in walls
    Growth growth[2] = {};  // along and up
    std::vector<const Part*> parts;
    std::array<Sizes, 2> types{};  // "A" and "B"
    std::array<bool, 3> isOwn{};   // whether components have their own value
    int version = 0;               // each adds a parameter

    static HostedFamily roll(Dice* dice, const std::string& name);

    std::string describe() const;
    // With another origin, another part and an additional parameter.
    HostedFamily rollVersion(Dice* dice) const;

    bool hasInitialWall() const;  // new families of doors and windows contain one
    bool standsFreely() const;    // not drawn on a sample host
    void save(Site* site) const;  // draws it and saves it as a file with its name
    std::vector<Corners> makeSolids(const Sizes& sizes, double thickness) const;
    Corners makeOpening(const Sizes& sizes, double thickness) const;

    double getPosition(int direction, const Edge& edge, const Sizes& sizes, double thickness) const;
    XYZ toPoint(double along, double up, double across) const;

private:
    Corners makePart(const Part& part, const Sizes& sizes, double thickness) const;
};
// Across the host, between its sides. Components are placed at 0.
std::pair<double, double> getSides(HostKind host, double thickness);
