// Speed targets for panels placed by points: a change takes the same time however many panels there are, and the time
// for filling a face is proportional to the number of tiles.
#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Drawing.h"
#include "Kernova/Sketches/TilePatternType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Volumo/DividedSurface.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "app/house/PanelFamilies.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/TempFile.h"

#include <cstdlib>

namespace {

// Times two operations on panels: moving one corner point among many panels, and filling a divided
// floor face with them. The common base draws a four-point panel family in a document of its own,
// saves it to a temporary file and loads it into the project, so that the derived types find a
// document and a type ready when their own constructors run. Edits go through change, which aborts
// if the commit is refused. Both benchmarks build a large and a small model first and leave the
// comparison of their times to reportRatio.
struct Panels {
    using Utils = AdaptiveComponentInstanceUtils;
    ADocument doc;
    Drawing drawing{&doc};
    const FamilySymbol* type = nullptr;

    Panels() {
        const TempFile file;
        const AString path = (file.folder + "/Panel").c_str();
        {
            ADocument family;
            initStyleSettings(&family, UnitSystem::Metric);
            createFamilyOfCategory(&family, OST_GenericModel, false);
            change(&family, [&] { drawPanel(&family, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, 0.1); });
            if (DocumentFile::saveAs(&family, path))
                std::abort();
        }
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        ElementId id;
        if (ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, path, &id))
            std::abort();
        // The last symbol found is kept. This is enough because the loaded family is the one
        // family that this project receives.
        for (ElementId typeId : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            type = doc.getElementAs<FamilySymbol>(typeId);
    }
};

struct ManyPanels : Panels {
    PointElement* corner = nullptr;

    explicit ManyPanels(int count) {
        change(&doc, [&] {
            for (int i = 0; i < count; ++i) {
                FamilyInstance* panel = nullptr;
                Arr<ElementId> points;
                // The second call runs only if the first returned zero, because it needs the panel
                // that the first one creates.
                if (Utils::createAdaptiveComponentInstance_noRegen(&doc, type, &panel) ||
                    Utils::getInstancePlacementPointElementRefIds(panel, &points))
                    std::abort();
                // The points of one panel get the same vector, so its shape is kept. Panels stand
                // in rows of 100 at a distance of 2: number 250 gets (2 * 50, 2 * 2, 0) = (100, 4,
                // 0).
                for (ElementId id : points)
                    Drawing::move(doc.getElement(id), XYZ(2.0 * (i % 100), 2.0 * (i / 100), 0));
                // Overwritten in each round, so in the end this is the third point of the last
                // panel. It stays null if count is 0, and moveCorner must not be called then.
                corner = doc.getElementAs<PointElement>(points[2]);
            }
        });
    }
    void moveCorner() {
        // Alternates between 1 and 2 after the first call, which goes from 0 to 1. Setting a fixed
        // height would change nothing from the second call on.
        const double height = corner->getPosition().z == 1 ? 2 : 1;
        change(&doc, [&] { corner->setPosition({corner->getPosition().x, corner->getPosition().y, height}); });
    }
};

void MoveOneCorner(benchmark::State& state) {
    ManyPanels many(10000), few(100);
    reportRatio(
        state, 1.2, [&] { many.moveCorner(); }, [&] { few.moveCorner(); }, 10);
}
BENCHMARK(MoveOneCorner)->Iterations(1);

struct Terrace : Panels {
    DividedSurface* surface = nullptr;
    const int rows;

    explicit Terrace(int rowsOfTen) : rows(rowsOfTen) {
        Floor* floor = nullptr;
        change(&doc, [&] {
            const auto* layers = drawing.draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
            const double depth = rows;
            floor = Floor::create(&doc, layers->getId(),
                                  drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                                                    {{0, 0, 0}, {10, 0, 0}, {10, depth, 0}, {0, depth, 0}}));
            TilePatternType::createHardcodedTilePatternTypes(&doc);
        });
        // A second change, so that the floor has been committed before its top faces are asked
        // for.
        change(&doc, [&] {
            Arr<int> top;
            floor->getTopOrBottomFaces(true, &top);
            surface = DividedSurface::create(&doc, GeomRef(floor->getId(), top[0]),
                                             TilePatternType::find(&doc, 1)->getId(), 1);
        });
    }
    void fill() {
        change(&doc, [&] { surface->setPanelTypeId(type->getId()); });
        // The face measures 10 by rows and must get one panel per unit square, so 100 rows give
        // 1000 panels.
        if (static_cast<int>(surface->getPanels().size()) != 10 * rows)
            std::abort();
        // Takes the type off again, so that the next call has to fill the face anew.
        change(&doc, [&] { surface->setPanelTypeId(ElementId()); });
    }
};

void FillTiles(benchmark::State& state) {
    Terrace large(100);
    // Ten terraces of 10 * 10 tiles have as many tiles as the large one with 10 * 100.
    const Ten<Terrace> small(10);
    reportRatio(
        state, kLimitAgainstTen, [&] { large.fill(); }, [&] { small.each(&Terrace::fill); }, 1);
}
BENCHMARK(FillTiles)->Iterations(1);

}  // namespace
