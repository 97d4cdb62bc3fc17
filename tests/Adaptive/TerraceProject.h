// A floor with a corner cut off, divided into tiles with a panel on each.
#pragma once

#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "tests/Adaptive/PanelProject.h"

#include <algorithm>

// Sets up the scene for the tests and measures it through panel volumes. The constructor works in
// two changes, because the second one asks the slab from the first for its top face and divides
// that into tiles of size 3. The floor of 9 by 6 gives six tiles, and the corner opening halves
// one of them. Tests then change the members and compare volumes, where a whole panel has 3 * 3 *
// 0.2 = 1.8.
struct TerraceProject : PanelProject {
    FamilySymbol* square = loadPanel("Square", {{0, 0, 0}, {3, 0, 0}, {3, 3, 0}, {0, 3, 0}}, 0.2);
    Floor* slab = nullptr;
    Opening* corner = nullptr;  // from (9, 3) to (6, 6)
    DividedSurface* terrace = nullptr;

    TerraceProject() {
        change([&] {
            const SketchPlane* plane = addSketchPlane(floor);
            const auto* layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
            slab = Floor::create(&doc, layers->getId(), addSketch(plane, {{0, 0, 0}, {9, 0, 0}, {9, 6, 0}, {0, 6, 0}}));
            slab->setAssocLevelId_Internal(floor->getId());
            // The long side lies on x + y = 12, and the other two stay outside the floor, so that
            // only this side cuts it.
            corner = Opening::create(&doc, slab->getId(), addSketch(plane, {{10, 2, 0}, {10, 7, 0}, {5, 7, 0}}));
            TilePatternType::createHardcodedTilePatternTypes(&doc);
        });
        change([&] {
            Arr<int> top;
            EXPECT_EQ(slab->getTopOrBottomFaces(true, &top), Err_Success);
            terrace = DividedSurface::create(&doc, GeomRef(slab->getId(), top[0]),
                                             TilePatternType::find(&doc, 1)->getId(), 3);
            ASSERT_TRUE(terrace);
            terrace->setPanelTypeId(square->getId());
        });
    }
    std::vector<double> getVolumes() {
        std::vector<double> volumes;
        for (const auto& [tile, panelId] : terrace->getPanels())
            volumes.push_back(volumeOfAll(doc.getElement(panelId)));
        std::sort(volumes.begin(), volumes.end());
        return volumes;
    }
    void expectVolumes(double ofCorner) {
        const std::vector<double> volumes = getVolumes();
        ASSERT_EQ(volumes.size(), 6u);
        EXPECT_NEAR(volumes[0], ofCorner, 1e-4);
        // The volumes are sorted, so the second and the last being 1.8 proves it for those
        // between.
        EXPECT_NEAR(volumes[1], 1.8, 1e-6);
        EXPECT_NEAR(volumes[5], 1.8, 1e-6);
    }
    FamilyInstance* getCornerPanel() {
        const DividedSurfaceCellGStep* cells = DividedSurfaceCellGStep::getCellGStep(terrace, nullptr);
        for (const auto& [tile, panelId] : terrace->getPanels())
            if (cells->isPartialBorderTile(tile, nullptr))
                return doc.getElementAs<FamilyInstance>(panelId);
        return nullptr;
    }
};
