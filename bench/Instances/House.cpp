// The time for single steps in a house with doors, windows and furniture.
#include "bench/Change.h"
#include "bench/FixedWork.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Loading/FamilyLoad.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "app/house/InsertFamily.cpp"  // included here because no other benchmark uses it

#include <cstdlib>

namespace {

// Each wall has a door and a window, with three cupboards in front of it.
struct House {
    ADocument doc;
    // Must be declared after doc, because members are initialised in this order and the drawing is
    // given the document's address.
    Drawing drawing{&doc};
    DBViewPlan* plan = nullptr;
    FamilyInstance* cupboard = nullptr;
    FamilySymbol* door = nullptr;
    ElementId doorWidth;
    // The doors are loaded with a width of 3.0, so the first run, with 3.5, already changes
    // something.
    double width = 3.5, way = 0.5;

    House() {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        door = loadInsert("Door", OST_Doors, 7, 0);
        // The parameter's id is looked up by name after loading, in the family that now belongs to
        // this document. widenDoors needs it.
        door->getSymbolFamily()->getDefaultParams()->lookup(&doc, "Width", &doorWidth);
        const FamilySymbol* window = loadInsert("Window", OST_Windows, 4, 3);
        change(&doc, [&] {
            const FamilySymbol* box = drawCupboard();
            const ElementId level = drawing.addLevel(0)->getId();
            plan = drawing.draw(new DBViewPlan(&doc, ElementId(), level));
            const ElementId wallType = drawing.draw(new BasicWallType(&doc, 0.8, WallFunction::Exterior))->getId();
            for (int i = 0; i < 200; ++i) {
                // Walls are 20 long in rows of 20, spaced 25 along and 12 across: wall 45 starts
                // at x = 125, y = 24.
                const XYZ start(25.0 * (i % 20), 12.0 * (i / 20), 0);
                const ElementId wall =
                    makeNewWall(WallClass::Basic, &doc, GLine(start, start + XYZ(20, 0, 0)), wallType, level, 9)
                        ->getId();
                // The parameter named way is the distance from the wall's start and hides the
                // member of that name. The sum gets a variable of its own because create takes a
                // pointer to its coordinates.
                const auto place = [&](const FamilySymbol* type, const XYZ& way, ElementId host) {
                    XYZ at = start + way;
                    return drawing.draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host, level));
                };
                place(door, {4, 0, 0}, wall);
                place(window, {12, 0, 0}, wall);
                // Boxes 4 long at 1, 7 and 13 end at 5, 11 and 17, so they don't touch. They have
                // no host. The last one drawn stays in cupboard for moveCupboard.
                for (const double along : {1.0, 7.0, 13.0})
                    cupboard = place(box, {along, 3, 0}, ElementId());
            }
        });
    }
    // Builds the family in a document of its own, loads it into the house and returns the type
    // found there. It opens its own changes, so the constructor calls it between its changes and
    // not within one.
    FamilySymbol* loadInsert(const char* name, ElementId category, double height, double sill) {
        ADocument family;
        change(&family, [&] {
            InsertFamily insert(&family, category, 3, height, sill, 0.2);
            insert.addType(name, {{insert.width, 3.0}});
        });
        const AString familyName = name;
        ElementId id;
        LoadFamAuxData options;
        change(&doc, [&] { loadFamilyIntoDocument(&doc, &family, &familyName, nullptr, &id, &options, false); });
        // Loading gives back the family's id but not its type, so the symbols of the house are
        // searched for the first one of that family.
        for (const ElementId type : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (doc.getElementAs<FamilySymbol>(type)->getSymbolFamilyId() == id)
                return doc.getElementAs<FamilySymbol>(type);
        // The constructor uses the result without a check, so a family without a type ends the
        // program here.
        std::abort();
    }
    // Unlike loadInsert, this opens no change and has to be called within one.
    FamilySymbol* drawCupboard() {
        auto* family = drawing.draw(new Family(&doc));
        family->setFamilyCategoryId(OST_Casework);
        {
            const FamIdSetter content(&doc, family->getId());
            ExtrusionElem::create(&doc,
                                  drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                    {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}, {0, 2, 0}}),
                                  0, 3);
        }
        return drawing.draw(family->createSymbol());
    }

    // Writes the value to the type and not to single doors, so one call concerns the doors of all
    // 200 walls. A result that counts as true means failure.
    void widenDoors() {
        change(&doc, [&] {
            if (door->setParameterValue(doorWidth, ParameterValue::create(ParamStorage(width)).get()))
                std::abort();
        });
        // Switches between two widths: 6.5 - 3.5 = 3.0, then 6.5 - 3.0 = 3.5. Writing the same
        // width twice would measure a change that changes nothing.
        width = 6.5 - width;
    }
    void moveCupboard() {
        change(&doc, [&] { Drawing::move(cupboard, {0, way, 0}); });
        way = -way;
    }
    void drawPlan() { benchmark::DoNotOptimize(collectViewGraphics(plan).size()); }
};

void house(benchmark::State& state, void (House::*step)(), double limit) {
    // A new house for each benchmark, built before the step is handed over, so one step doesn't
    // start from what another has left.
    House house;
    reportStep(state, limit, [&] { (house.*step)(); });
}
BENCHMARK_CAPTURE(house, wideningItsDoors, &House::widenDoors, 50)->Iterations(1);  // recuts the walls
BENCHMARK_CAPTURE(house, movingACupboard, &House::moveCupboard, 0.06)->Iterations(1);
BENCHMARK_CAPTURE(house, drawingItsPlan, &House::drawPlan, 2)->Iterations(1);

}  // namespace
