// Walls, and a family of doors 0.9 wide and 2.1 high.
#pragma once
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/Opening.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

// A family with a wall of its own, in which it draws the opening.
struct DoorWorld : ProjectWithFamily {
    FamilySymbol* type = nullptr;
    const Level* level = nullptr;
    ElementId wallType;

    DoorWorld() {
        change([&] {
            level = addLevel(0);
            table->setFamilyCategoryId(OST_Doors);
            wallType = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            const VWall* place = addWall({-2, 0, 0}, {2, 0, 0});
            table->updateDummyRefIds({place->getId()});
            table->addDummyRefTypeId(FamHost::Wall);
            Opening::create(&doc, place->getId(),
                            addSketch(addSketchPlane(addPlane(1, 0)),
                                      {{-0.45, 0, 0}, {0.45, 0, 0}, {0.45, 0, 2.1}, {-0.45, 0, 2.1}}));
        });
        change([&] {
            load("Door");
            type = draw(table->createSymbol());
            type->setName("900 x 2100");
            level = addLevel(0);
        });
    }
    VWall* addWall(XYZ from, XYZ to) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), wallType, level->getId(), 3.0);
    }
    FamilyInstance* place(XYZ at, const VWall* wall) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, wall->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    void TearDown() override { expectSamePlacesInFile(doc); }
};
