// A family file of reinforcing bars: a leg as long as its parameter says, and a hook of 1 at its end. It can be drawn
// anew, for the next version.
#pragma once

#include "Authoring/NewFamily.h"
#include "Kernova/Sketches/CurveElem.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

struct BarFamily {
    TempFile file;
    AString path = (file.folder + "/Hook").c_str();

    void draw(double length, bool hasHook) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        ASSERT_TRUE(createFamilyOfCategory(&doc, OST_RebarShape, false));
        const auto drawLines = [&] {
            Drawing drawing(&doc);
            drawing.addParameter("Leg", length);
            const ElementId plane = drawing.addSketchPlane(drawing.addLevel(0))->getId();
            const auto addLine = [&](const XYZ& from, const XYZ& to) {
                CurveElem::create(&doc, Owner<GCurve>(new GLine(from, to)), plane, CurveElem::Type::Model);
            };
            if (hasHook)
                addLine({length, 1, 0}, {length, 0, 0});
            addLine({0, 0, 0}, {length, 0, 0});
        };
        ASSERT_EQ(World::changeIn(&doc, drawLines), Err_Success);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
