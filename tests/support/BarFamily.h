// A family file of reinforcing bars: a leg whose length is a parameter, with a hook of length 1 at its end. It can be
// drawn again as a new version.
#pragma once

#include "Authoring/NewFamily.h"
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
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
            if (hasHook)
                drawing.addLine(plane, {length, 1, 0}, {length, 0, 0});
            drawing.addLine(plane, {0, 0, 0}, {length, 0, 0});
        };
        ASSERT_EQ(World::changeIn(&doc, drawLines), Err_Success);
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
