// The appearance of an element, measured without using the code that places it: the ends and midpoints of all its edges
// and lines in the model, the volume of its solids, their materials, and its parameter values.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class ADocument;
class Element;
class ParameterValue;

struct Shape {
    std::vector<XYZ> points;  // sorted by x
    double volume = 0;
    std::map<std::string, int> materials;  // with the number of faces
    std::string text;

    void sort();
    Shape moved(const Trf& way) const;
    XYZ middle() const;
    // How far the point that has moved most is from all points of `other`.
    double distanceTo(const Shape& other) const;
};

struct Look {
    ElementId id;
    std::string kind;  // class and category
    Shape shape;
    std::map<std::string, std::string> values{};
    std::string host{};
    std::set<ElementId> neighbours{};  // its host, and what it is joined or connected to
};
using Looks = std::map<ElementId, Look>;

// For elements of the building. Leaves out the parts they consist of, such as sketches, and the elements they are
// measured from.
Looks measureLooks(const ADocument& doc);
std::string differenceOf(const Looks& expected, const Looks& found);  // the first difference, or an empty text
// The same for elements that were drawn once more and may have other ids: each is compared with the nearest one of its
// kind.
std::string differenceOfRedrawn(const Looks& expected, const Looks& found);

std::string say(double value);
std::string say(const XYZ& point);
std::string nameOf(const ADocument& doc, ElementId id);
std::string nameOfParam(const ADocument& doc, ElementId id);
std::string textOf(const ADocument& doc, const ParameterValue& value);
