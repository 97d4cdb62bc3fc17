// A family file with a truss: two chords, and three posts at its quarters.
#pragma once

#include "Authoring/NewFamily.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

struct TrussFamily {
    TempFile file;
    AString path = (file.folder + "/Truss").c_str();

    void draw(double depth, double length = 8) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        ASSERT_TRUE(createFamilyOfCategory(&doc, OST_Truss, false));
        World::changeIn(&doc, [&] {
            Drawing drawing(&doc);
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
            const auto addLine = [&](const XYZ& start, const XYZ& end) {
                drawing.draw(new CurveElem(&doc, Owner<GCurve>(new GLine(start, end)), plane->getId()));
            };
            for (double height : {0.0, depth})
                addLine({0, height, 0}, {length, height, 0});
            for (int i = 1; i < 4; ++i)
                addLine({i * length / 4, 0, 0}, {i * length / 4, depth, 0});
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
