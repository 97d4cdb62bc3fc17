// Walls, and a family of doors 0.9 wide and 2.1 high or of other inserts.
#pragma once
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/Opening.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

// An insert family with its own sample wall, in which the opening is drawn.
struct InsertWorld : ProjectWithFamily {
    // The symbol that place() puts into walls.
    FamilySymbol* type = nullptr;
    const Level* level = nullptr;
    ElementId wallType;

    // Takes the corners of the opening and the height of the level for walls.
    InsertWorld(ElementId category, const char* typeName, const XYZ& low, const XYZ& high, double levelHeight = 0.0,
                bool withHandle = false) {
        change([&] {
            // Level and wall type must be set before the sample wall, because addWall() reads
            // both.
            level = addLevel(0);
            table->setFamilyCategoryId(category);
            if (withHandle)
                nestHandle();
            wallType = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            const VWall* place = addWall({-2, 0, 0}, {2, 0, 0});
            table->updateDummyRefIds({place->getId()});
            table->addDummyRefTypeId(FamHost::Wall);
            // The sketch goes round the rectangle in the plane y = 0. The two corners in between
            // are given y = 0 here, so low and high need it as well.
            Opening::create(
                &doc, place->getId(),
                addSketch(addSketchPlane(addPlane(1, 0)), {low, {high.x, 0, low.z}, high, {low.x, 0, high.z}}));
        });
        change([&] {
            // Every category other than doors is loaded as a window.
            load(category == OST_Doors ? "Door" : "Window");
            type = draw(table->createSymbol());
            type->setName(typeName);
            // From here on addWall() builds on the project's own level, no longer on the one used
            // for drawing the family.
            level = addLevel(levelHeight);
            wallType = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();  // the family keeps its own
        });
    }
    // Has to run within a change and before the family is loaded, so that the handle becomes part
    // of it.
    void nestHandle() {
        FamilySymbol* symbol = draw(addSharedFamily("Handle")->createSymbol());
        symbol->setName("Handle");
        XYZ at(0.4, 0, 1);
        draw(FamilyInstance::create(&doc, at.data(), symbol->getId()));
    }
    // Opens no change itself, so callers wrap it in one. place() does so on its own.
    VWall* addWall(XYZ from, XYZ to) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), wallType, level->getId(), 3.0);
    }
    // The wall is required, as its id is read without a check.
    FamilyInstance* place(XYZ at, const VWall* wall) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, wall->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    // Runs after each test, so every one of them also compares the places in the saved file.
    void TearDown() override { expectSamePlacesInFile(doc); }
};

// The opening starts at the floor and takes 0.9 * 2.1 * 0.3 = 0.567 out of a wall.
struct DoorWorld : InsertWorld {
    DoorWorld() : InsertWorld(OST_Doors, "900 x 2100", {-0.45, 0, 0}, {0.45, 0, 2.1}) {}
};
