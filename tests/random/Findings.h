// What a document contains, measured without using the code that places it, and what it should contain according to a
// formula.
#pragma once

#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"

#include <map>
#include <string>
#include <vector>

class Element;

using Corners = std::vector<XYZ>;

struct Outlet {
    XYZ at, facing;
};

struct Findings {
    std::map<std::string, std::vector<Corners>> solids;  // by the name of what they belong to; may be empty
    std::map<std::string, std::vector<Outlet>> outlets;  // the same for connectors
    std::map<std::string, double> figures;               // volumes, areas and other values, by name

    // Adds everything in `other`, moved by `place`.
    void add(const Findings& other, const Trf& place = Trf());
    void leaveOut(const std::string& owner);
};

// A block, given by one corner and the edges that start there.
Corners makeBlock(const XYZ& corner, const XYZ& x, const XYZ& y, const XYZ& z);
Corners makeBox(const XYZ& low, const XYZ& high);
Corners moved(Corners corners, const Trf& place);

// The solids that views show of an element, without the parts that other elements show.
std::vector<Corners> findSolids(const Element* element);
std::vector<Outlet> findOutlets(const Element* element);  // of a component, or of a connector in a family

// All differences, one line each. Empty if there are none.
std::string differenceOf(const Findings& expected, const Findings& found);
