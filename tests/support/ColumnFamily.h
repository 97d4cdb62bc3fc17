// A family file with a square shaft that reaches from the lower level of its document to the upper one.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

struct ColumnFamily {
    double width = 1.0;

    // Loads it into a project and answers its type.
    FamilySymbol* load(ADocument* project) const {
        const TempFile file;
        const AString path = (file.folder + "/column" + std::to_string(width)).c_str();  // families go by their names
        draw(path);
        return loadFamily(project, path);
    }

private:
    void draw(const AString& path) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        const Family* family = createFamilyOfCategory(&doc, OST_StructuralColumns, false);
        ASSERT_TRUE(family);
        World::changeIn(&doc, [&] {
            Drawing author(&doc);
            const auto* lower = doc.getElementAs<Level>(family->getDummyRefId(0));
            const auto* upper = doc.getElementAs<Level>(family->getDummyRefId(1));
            const double height = upper->getElevation(), half = width / 2;
            VarSketch* side = author.addSketch(author.addSketchPlane(author.addPlane(1, 0)),
                                               {{-half, 0, 0}, {half, 0, 0}, {half, 0, height}, {-half, 0, height}});
            author.addDimension(lower, side->getCurveElem(0), {0, 0, 1}, side, true);
            author.addDimension(upper, side->getCurveElem(2), {0, 0, 1}, side, true);
            ExtrusionElem::create(&doc, side, -half, half);
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
