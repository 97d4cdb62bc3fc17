// Families as in a manufacturer's catalogue, which also serve as examples for docs/families.md. Each source file draws
// one family in a single change, and compares its types in a building with figures worked out by hand.
#pragma once

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/support/Millimetres.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <vector>

// A test saves a family to a file, loads that into the building and places its types there. gtest
// makes a new fixture for each test, so tests don't share a building.
struct LibraryTest : testing::Test {
    struct Size {
        const char* type;
        XYZ box;        // in millimetres
        double volume;  // in litres
    };
    TempFile files;
    ADocument building;

    // Runs the work in one transaction. A failed commit fails the test, and so do the warnings
    // shown, which are looked at even if the commit succeeds.
    template <class Work>
    static void change(ADocument* doc, Work work) {
        Transaction transaction({"Library", 0}, doc, "Change");
        work();
        AString reason;
        EXPECT_EQ(transaction.commit(&reason), Err_Success) << reason;
        for (const ShownFailure& warning : doc->getFailures()->getShown())
            ADD_FAILURE() << warning.text;
    }
    // Draws in a document of its own that ends with this call, so callers go on with the path. The
    // styles and the owner family are set up before draw, which is handed that family.
    template <class Work>
    AString save(const char* name, ElementId category, Work draw) const {
        ADocument doc;
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), category);
            draw(&doc, asKindOf<Family>(doc.getOwnerFamilyBase()));
        });
        const AString path = (files.folder + "/" + name + ".family").c_str();
        EXPECT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
        return path;
    }
    void load(const AString& path) {
        AString reason;
        EXPECT_EQ(Drawing(&building).load(path, &reason), Err_Success) << reason;
    }
    // A failed assertion leaves just this function, and the test goes on. The position of the box
    // doesn't matter, only its size.
    static void expectSize(const Instance* component, const Size& size) {
        SCOPED_TRACE(size.type);
        ASSERT_TRUE(component);
        Outline box;
        ASSERT_TRUE(component->getBBox(&box));
        EXPECT_LT(vecDist(box.getSize(), kMm * size.box), 0.01 * kMm);
        // Converts internal units to cubic millimetres, of which 1e6 make a litre. The tolerance
        // is 100 cubic millimetres.
        EXPECT_NEAR(Drawing::volumeOfAll(component) / (kMm * kMm * kMm) / 1e6, size.volume, 1e-4);
    }
    void expectSizes(const char* family, const std::vector<Size>& sizes) {
        Drawing drawing(&building);
        for (const Size& size : sizes) {
            const Instance* component = nullptr;
            // The component is measured after this change is committed.
            change(&building, [&] { component = drawing.place(drawing.findType(family, size.type), XYZ()); });
            expectSize(component, size);
        }
    }
};
