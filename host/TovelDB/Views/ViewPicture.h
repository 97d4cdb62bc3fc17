// What a view shows, drawn on its plane: the outlines of the faces that look at the eye, cuts, lines and texts. The
// farthest come first, so that each covers what is behind it; what was drawn in the view itself lies over the model.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "TovelDB/Views/PatternElem.h"

#include <vector>

class DBView;

class ViewPicture {
public:
    enum class Kind { Face, Cut, Line, Text };
    struct Pen {
        int weight = 1;      // 1 is the finest
        unsigned color = 0;  // 0x00BBGGRR
    };
    // Without a pattern faces are white and cuts grey.
    struct Fill {
        ElementId patternId;
        unsigned color = 0;
        bool isSolid = false;
        bool growsWithModel = false;  // the lines of others are as far apart on every paper
        FillPatternElement::Lines lines;
        UV origin, along{1.0, 0.0}, across{0.0, 1.0};  // how a pattern that grows with the model lies on the plane
        UV cell;  // the sides of the cells of a grid, one of which begins at the origin; (0, 0) for lines
    };
    struct Shape {
        Kind kind = Kind::Face;
        ElementId elementId;
        double distance = 0.0;  // towards the eye, of its middle
        // In feet, to the right and up. A line has one, which is open; a text the box of its letters, which begins at
        // their upper left corner and leads along the first line.
        std::vector<std::vector<UV>> outlines;
        bool isOutlined = true;  // otherwise only its edges are drawn, which are open lines
        std::vector<std::vector<UV>> edges;
        bool isSeeThrough = false;  // hides nothing that lies behind it
        bool isLayer = false;       // of a cut, whose outline comes after it
        Pen pen;
        Fill fill;
        AString text;
        double letterSize = 0.0;  // in feet
        bool isCentred = false;   // the text in its box
    };

    explicit ViewPicture(const DBView* view);

    const std::vector<Shape>& getShapes() const { return m_shapes; }
    void getBox(UV* min, UV* max) const;  // both (0, 0) when nothing is shown
    double getCutArea() const;            // of all cuts, each once; holes do not count

    // As large as the scale of the view says.
    Err writeSvg(const AString& path) const;

private:
    void addViewsOfSheet(const DBView& sheet);
    void addOnPaper(std::vector<Shape> shapes, double scale, const UV& origin);

    std::vector<Shape> m_shapes;
    double m_scale = 0.01;  // paper over model
};
