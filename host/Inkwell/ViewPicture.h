// The picture of a view, projected onto its plane: outlines of visible faces, cuts, lines and texts. Sorted so that
// each shape covers those behind it; annotations and details of the view come last.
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
        int weight = 1;      // 1 is the thinnest
        unsigned color = 0;  // 0x00BBGGRR
    };
    // Without a pattern, faces are white and cuts are grey.
    struct Fill {
        ElementId patternId;
        unsigned color = 0;
        bool isSolid = false;
        bool growsWithModel = false;  // otherwise, the lines have a fixed distance on paper
        FillPatternElement::Lines lines;
        UV origin, along{1.0, 0.0}, across{0.0, 1.0};  // the position of a pattern that scales with the model
        UV cell;  // the cell size of a grid that starts at the origin; (0, 0) for lines
    };
    struct Shape {
        Kind kind = Kind::Face;
        ElementId elementId;
        // In feet, to the right and up. A line has a single open outline. For a text, this is its bounding box,
        // starting at the upper left corner and following the first line.
        std::vector<std::vector<UV>> outlines;
        bool isOutlined = true;  // if false, only the open lines in `edges` are drawn
        std::vector<std::vector<UV>> edges;
        bool isPart = false;        // of a face that was divided because others are partly in front of it
        bool isSeeThrough = false;  // doesn't hide anything behind it
        bool isLayer = false;       // a layer of a cut, whose outline follows it
        Pen pen;
        Fill fill;
        AString text;
        double letterSize = 0.0;  // in feet
        bool isCentred = false;   // centres the text in its box
    };

    explicit ViewPicture(const DBView* view);

    const std::vector<Shape>& getShapes() const { return m_shapes; }
    void getBox(UV* min, UV* max) const;  // both (0, 0) if the picture is empty
    double getCutArea() const;            // counts overlapping cuts once, without holes

    // Writes the picture at the scale of the view.
    Err writeSvg(const AString& path) const;

private:
    void addViewsOfSheet(const DBView& sheet);
    void addOnPaper(std::vector<Shape> shapes, double scale, const UV& origin);

    std::vector<Shape> m_shapes;
    double m_scale = 0.01;  // size on paper relative to the model
};
