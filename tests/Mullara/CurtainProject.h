// A curtain wall from (10, 5, 0) to (22, 5, 0), 6 high. Its panels are 0.1 thick.
#pragma once

#include "Mullara/CGDriver.h"
#include "Mullara/CurtaSystem.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Mullara/CurtainFamilies.h"

// Base of the curtain tests: a project with one curtain wall type and one wall of it. The helpers
// find panels and mullions through the grid and compare them by volume, which shows both their
// size and their type in a single number.
struct CurtainProject : PanelProject {
    CurtainHostAttr* curtain = nullptr;
    VWall* front = nullptr;
    // Initialized before the constructor's body runs, which needs it for the type's panels.
    FamilySymbol* glass = loadPanelFamily("Glass", OST_CurtainWallPanels, 0.1);

    CurtainProject() {
        change([&] {
            curtain = draw(new CurtainHostAttr(&doc, OST_Walls));
            EXPECT_EQ(curtain->setMemberTypeId(AUTO_PANEL_WALL, glass->getId()), Err_Success);
        });
        change([&] {
            front =
                makeNewWall(WallClass::Basic, &doc, GLine({10, 5, 0}, {22, 5, 0}), curtain->getId(), floor->getId(), 6);
        });
    }

    FamilySymbol* loadPanelFamily(const char* name, ElementId category, double thickness) {
        return CurtainFamilies::loadPanel(&doc, name, category, thickness);
    }
    FamilySymbol* loadMullionFamily(const char* name, double width, double depth) {
        return CurtainFamilies::loadMullion(&doc, name, {-0.5 * width, 0.5 * width}, depth);
    }

    const CGDriver* getGrid(const HostObj* host) const { return host->getCGDriverByTag_(0); }
    CurtainGridLine* addLine(HostObj* host, GridDirection::Enum direction, double distance) {
        CurtainGridLine* line = CurtainGridLine::create(host, direction, distance);
        EXPECT_TRUE(line) << distance;
        return line;
    }
    static FamilyInstance* getMember(const HostObj* host, GridPlace::Kind kind, GridPlace::Lines lines) {
        const CGDriver* grid = host->getCGDriverByTag_(0);
        // A host without a grid leads to the invalid id, so callers check the result before using
        // it.
        const ElementId id = grid ? grid->getMemberId({host->getId(), kind, lines}) : ElementId();
        return host->getDocument()->getElementAs<FamilyInstance>(id);
    }
    // A hidden element counts as zero, which makes getVolumes() leave it out.
    static double getVisibleVolume(const Element* element) {
        return element->getGRep()->getDisplayCode() == DisplayCode::Hidden ? 0 : volumeOfAll(element);
    }
    // The volumes of the visible panels or mullions of a host, in ascending order.
    static std::vector<double> getVolumes(const HostObj* host, bool ofMullions = false) {
        std::vector<double> volumes;
        for (const ElementId id : host->getDocument()->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            const auto* member = host->getDocument()->getElementAs<FamilyInstance>(id);
            if (member->getHostId() != host->getId() ||
                (member->getCategoryId() == OST_CurtainWallMullions) != ofMullions)
                continue;
            if (const double volume = getVisibleVolume(member))
                volumes.push_back(std::round(1e6 * volume) / 1e6);
        }
        // Sorted because the order of ids reflects creation, not position in the wall.
        std::sort(volumes.begin(), volumes.end());
        return volumes;
    }
    // The number of computed types for different sizes.
    static int countHiddenTypes(const FamilySymbol* type) {
        Arr<ElementId> ids;
        type->getSlaveIds(&ids);
        return ids.size();
    }
    // Also checks undo, redo and a saved file.
    template <class Work>
    void changeTo(const char* what, const std::vector<double>& expected, Work work, bool ofMullions = false) {
        // Performs the work as one change and compares volumes after it, in a reopened file, after
        // undo and after redo. One undo has to take back the whole work. The document is left in
        // the changed state, so calls can build on each other.
        SCOPED_TRACE(what);
        const std::vector<double> before = getVolumes(front, ofMullions);
        EXPECT_EQ(change(work), Err_Success);
        EXPECT_EQ(getVolumes(front, ofMullions), expected);
        const Owner<ADocument> opened = reopen();
        // The reopened document is a separate object, so the wall is looked up there by its id.
        EXPECT_EQ(getVolumes(opened->getElementAs<VWall>(front->getId()), ofMullions), expected) << "in the file";
        EXPECT_TRUE(doc.getTransactions().undo());
        EXPECT_EQ(getVolumes(front, ofMullions), before) << "undone";
        EXPECT_TRUE(doc.getTransactions().redo());
        EXPECT_EQ(getVolumes(front, ofMullions), expected) << "done again";
    }
    // Compares the final state with a saved file after each test, including tests that don't use
    // changeTo().
    void TearDown() override { expectSamePlacesInFile(doc); }
};
