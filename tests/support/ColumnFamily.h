// A family file with a square or round shaft from the lower to the upper level of its document.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Views/StyleSettings.h"
#include "app/house/FrameFamilies.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

#include <numbers>

struct ColumnFamily {
    // The side of a square shaft or the diameter of a round one.
    double width = 1.0;
    bool isRound = false;
    ElementId category = OST_StructuralColumns;

    // Loads the family into a project and returns its type.
    FamilySymbol* load(ADocument* project) const {
        // Has to live until the family is loaded from it, at the end of this function.
        const TempFile file;
        // A width of 1 gives "square1.000000". Columns that differ only in category get the same
        // name.
        const char* shape = isRound ? "/round" : "/square";  // families are identified by name
        const AString path = (file.folder + shape + std::to_string(width)).c_str();
        draw(path);
        return loadFamily(project, path);
    }
    // Call this inside a change.
    static FamilyInstance* place(Drawing* building, const FamilySymbol* type, XYZ at, const Level* from,
                                 const Level* to, double offset = 0.0) {
        // The column refers to both levels. Its second reference, number 1, is then set again to
        // carry the offset from the upper level.
        auto* column = FamilyInstance::create(building->paper, at.data(), type->getId());
        column->setRefIds({from->getId(), to->getId()});
        column->setFamilyRef(1, new FamilyLevelRef(to->getId(), offset, ElementId()));
        return building->draw(column);
    }

private:
    // The new family already has its two levels; they are its dummy references 0 and 1, lower and
    // upper. A square shaft is left to drawPost.
    void draw(const AString& path) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        const Family* family = createFamilyOfCategory(&doc, category, false);
        ASSERT_TRUE(family);
        World::changeIn(&doc, [&] {
            if (!isRound)
                return drawPost(&doc, width);
            Drawing author(&doc);
            drawRoundShaft(author, doc.getElementAs<Level>(family->getDummyRefId(0)),
                           doc.getElementAs<Level>(family->getDummyRefId(1)));
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
    void drawRoundShaft(Drawing& author, const Level* lower, const Level* upper) const {
        VarSketch* outline = author.draw(new VarSketch(author.paper, author.addSketchPlane(lower)->getId()));
        // Two half circles, from 0 to pi and from pi to 2 pi, close the outline.
        for (const double from : {0.0, std::numbers::pi})
            outline->addCurve(
                Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, width / 2, from, from + std::numbers::pi)));
        ExtrusionElem* shaft = ExtrusionElem::create(author.paper, outline, 0, upper->getElevation());
        const GeomRef end(shaft->getId(), shaft->getEndFaceId(1));
        // Locks the end face to the upper level at distance 0. Without this the shaft would keep
        // the height it was drawn with when that level moves.
        LinearConstraint::create(author.paper, {Drawing::refTo(upper), end}, {0, 0, 1}, {0, 1, 0})
            ->setSegLocked(author.evaluator, 0, true);
    }
};

// A project with two levels for these columns.
struct ColumnProject : testing::Test {
    // Declared before the drawing, which is built with its address.
    ADocument project;
    Drawing building{&project};
    FamilySymbol* type = nullptr;
    Level *base = nullptr, *top = nullptr;

    // The levels are made in a change of their own, which has ended by the time the family is
    // loaded.
    ColumnProject(const ColumnFamily& family, double baseElevation, double topElevation) {
        change([&] {
            initStyleSettings(&project, UnitSystem::Metric);
            base = building.addLevel(baseElevation);
            top = building.addLevel(topElevation);
        });
        type = family.load(&project);
    }
    // Runs the work as one change and lets the test go on if it fails, so later expectations are
    // still checked.
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(World::changeIn(&project, work), Err_Success);
    }
    // The extent of the solids that an element shows.
    static Reach reachOf(const Element* element) {
        // An element can show several solids; the result spans all of them along z.
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(element, &solids);
        Reach reach;
        for (const ElemGeometry* solid : solids)
            reach.add(solid->makeModelGeometry()->getReach({0, 0, 1}));
        return reach;
    }
    // Compares the bounding box in project heights, not relative to the levels. Returns nothing
    // because ASSERT_TRUE needs a void function.
    static void expectHeights(const FamilyInstance* column, double from, double to) {
        Outline box;
        ASSERT_TRUE(column->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, from, 1e-6);
        EXPECT_NEAR(box.getMax().z, to, 1e-6);
    }
};
