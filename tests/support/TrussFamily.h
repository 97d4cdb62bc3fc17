// A family file with a truss. By default it has two chords, and posts at the quarter points.
#pragma once

#include "Authoring/NewFamily.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

struct TrussFamily {
    TempFile file;
    // Lies in the folder of `file`, which must be declared first and deletes the family along with
    // itself.
    AString path = (file.folder + "/Truss").c_str();

    void draw(double depth, double length = 8) const {
        // Chords at y = 0 and y = depth; with a length of 8 the posts stand at x = 2, 4 and 6.
        std::vector<GLine> lines{GLine({0, 0, 0}, {length, 0, 0}), GLine({0, depth, 0}, {length, depth, 0})};
        for (int i = 1; i < 4; ++i)
            lines.push_back(GLine({i * length / 4, 0, 0}, {i * length / 4, depth, 0}));
        draw(lines);
    }
    void draw(const std::vector<GLine>& lines) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        // A failed assertion only leaves this method: no family is saved, and the caller goes on.
        ASSERT_TRUE(createFamilyOfCategory(&doc, OST_Truss, false));
        World::changeIn(&doc, [&] {
            Drawing drawing(&doc);
            // The level plane z = 0, in which the default lines lie.
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
            // Each curve element gets its own copy, so the caller's lines stay untouched.
            for (const GLine& line : lines)
                drawing.draw(new CurveElem(&doc, line.copy(), plane->getId()));
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
