// A project with panels that are placed by their corners.
#pragma once

#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Views/StyleSettings.h"
#include "app/house/PanelFamilies.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/support/DrawnFamily.h"

// Provides the project in which panel tests load a family, place it and reach its corners.
// loadPanel draws a family and yields its type, place turns a type into an instance, and corner
// finds a point of that instance by number, which moveCorner shifts in a change of its own. The
// loading and placing steps are checked with EXPECT, so a test goes on with whatever came back,
// even a null. TearDown then looks for unclaimed reports and hands the project to
// expectSamePlacesInFile.
inline const std::vector<XYZ> kSquare = {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}};

struct PanelProject : FamilyProject {
    using Utils = AdaptiveComponentInstanceUtils;

    FamilySymbol* loadPanel(const char* name, const std::vector<XYZ>& corners, double thickness = 0.1) {
        return loadDrawnFamily(&doc, name, OST_GenericModel,
                               [&](ADocument* drawn) { drawPanel(drawn, corners, thickness); });
    }
    // A panel with a shared nested block from (1, 1.5) to (2, 2.5).
    static FamilySymbol* loadPanelWithBlock(const std::vector<XYZ>& corners, double thickness, ADocument* project) {
        // Both files have to exist until the project has loaded the panel, so their holders live
        // to the end of the method.
        const TempFile blockFile, panelFile;
        const AString blockPath = (blockFile.folder + "/Block").c_str(), path = (panelFile.folder + "/Tray").c_str();
        ADocument block, panel;
        for (ADocument* drawn : {&block, &panel}) {
            initStyleSettings(drawn, UnitSystem::Metric);
            EXPECT_TRUE(createFamilyOfCategory(drawn, OST_GenericModel, false));
        }
        EXPECT_EQ(World::changeIn(&block,
                                  [&] {
                                      // A shared nested family brings a type of its own into the
                                      // project, which is why the search at the end has to tell
                                      // new types apart.
                                      block.getOwnerFamilyBase()->setShared(true);
                                      Drawing drawing(&block);
                                      const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
                                      ExtrusionElem::create(
                                          &block,
                                          drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
                                  }),
                  Err_Success);
        // The panel reads the block back from this file, so the block has to be finished and saved
        // first. The same goes for the panel and the project below.
        EXPECT_EQ(DocumentFile::saveAs(&block, blockPath), Err_Success);
        EXPECT_EQ(World::changeIn(&panel, [&] { drawPanel(&panel, corners, thickness); }), Err_Success);
        const FamilySymbol* blockType = loadFamily(&panel, blockPath);
        EXPECT_EQ(World::changeIn(&panel,
                                  [&] {
                                      XYZ at(1, 1.5, 0);
                                      panel.addElement(FamilyInstance::create(&panel, at.data(), blockType->getId()));
                                  }),
                  Err_Success);
        EXPECT_EQ(DocumentFile::saveAs(&panel, path), Err_Success);
        // Taken before loading, so that types which were there already are left out. The first new
        // type that is adaptive is returned, which passes over the block; if there is none, the
        // result is null.
        const std::vector<ElementId> known = project->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass());
        loadFamily(project, path);
        for (ElementId id : project->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = project->getElementAs<FamilySymbol>(id);
                std::find(known.begin(), known.end(), id) == known.end() && Utils::isAdaptiveFamilySymbol(type))
                return type;
        return nullptr;
    }
    FamilyInstance* place(const FamilySymbol* type) {
        // Stays null if creation fails. The inner check reports a refused creation, the outer one
        // a failed change.
        FamilyInstance* instance = nullptr;
        EXPECT_EQ(
            change([&] { EXPECT_EQ(Utils::createAdaptiveComponentInstance(&doc, type, &instance), Err_Success); }),
            Err_Success);
        return instance;
    }
    // By placement number, from 1.
    PointElement* corner(const FamilyInstance* panel, int number) {
        Arr<ElementId> ids;
        EXPECT_EQ(Utils::getInstancePlacementPointElementRefIds(panel, &ids), Err_Success);
        // A number beyond the last corner gives null. The panel's own document is searched, not
        // the project's.
        return number <= ids.size() ? panel->getDocument()->getElementAs<PointElement>(ids[number - 1]) : nullptr;
    }
    Err moveCorner(const FamilyInstance* panel, int number, const XYZ& to) {
        return change([&] { corner(panel, number)->setPosition(to); });
    }
    static void expectHeights(const FamilyInstance* panel, double from, double to) {
        Outline box;
        // ASSERT leaves this helper, not the test that called it, so the test goes on after a
        // panel without a box.
        ASSERT_TRUE(panel->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, from, 1e-6);
        EXPECT_NEAR(box.getMax().z, to, 1e-6);
    }
    int countHiddenTypes() const {
        int count = 0;
        // Adds 1 for a slave, the hidden kind of type that is computed for the shape of placed
        // panels, and 0 for other types.
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            count += doc.getElementAs<FamilySymbol>(id)->isASlave();
        return count;
    }
    void TearDown() override {
        // A report that a test expects has to be claimed before this point, as reloadWith in the
        // reload tests does, or the test fails here.
        for (const Report& report : ReportSinks::getUnclaimed())  // old files cause reports of their own
            ADD_FAILURE() << "Unclaimed report: " << report.text.c_str() << " (" << report.file.c_str() << ")";
        expectSamePlacesInFile(doc);
    }
};
