// What a view shows, drawn on its plane: the outlines of the faces that look at the eye, cuts and lines. The farthest
// come first, so that each covers what is behind it.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"

#include <vector>

class DBView;

class ViewPicture {
public:
    enum class Kind { Face, Cut, Line };
    struct Shape {
        Kind kind = Kind::Face;
        ElementId elementId;
        double distance = 0.0;                  // towards the eye, of its middle
        std::vector<std::vector<UV>> outlines;  // in feet, to the right and up; a line has one, which is open
    };

    explicit ViewPicture(const DBView* view);

    const std::vector<Shape>& getShapes() const { return m_shapes; }
    void getBox(UV* min, UV* max) const;  // both (0, 0) when nothing is shown
    double getCutArea() const;            // of all cuts; holes do not count

    Err writeSvg(const AString& path) const;

private:
    std::vector<Shape> m_shapes;
};
