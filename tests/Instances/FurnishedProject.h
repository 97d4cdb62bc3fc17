// A project with walls, floors, windows and furniture. Changes are checked again after saving and reopening, after undo
// and after redo.
#pragma once

#include "Kernova/Forms/Opening.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/support/StretchedBlock.h"

#include <functional>

// Supplies walls, slabs and component families for tests, and places components in a host or on
// one of its faces. The family methods return the symbol that placeIn() and placeOn() expect.
// Those two open their own change, whereas addWall() and addSlab() do not and belong inside one.
// changeAndBack() runs a check in five states around a change, and TearDown() ends each test with
// a comparison of places in the saved file.
struct FurnishedProject : FamilyProject {
    ElementId addLayers(double thickness) {
        return draw(new BasicWallType(&doc, thickness, WallFunction::Exterior))->getId();
    }
    VWall* addWall(const XYZ& from, const XYZ& to, ElementId layers, double height = 3) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, floor->getId(), height);
    }
    // Takes two opposite corners: (0, 0, 0) and (4, 3, 0) give a slab of 4 by 3. Both need the
    // same z, because the other two corners use the z of `from`.
    Floor* addSlab(const XYZ& from, const XYZ& to, ElementId layers, const Level* level) {
        Floor* slab = Floor::create(
            &doc, layers, addSketch(addSketchPlane(level), {from, {to.x, from.y, from.z}, to, {from.x, to.y, from.z}}));
        slab->setAssocLevelId_Internal(level->getId());
        return slab;
    }
    // Doors and windows drawn in their own sample wall. Their solid fills the opening and is 0.3 deep.
    FamilySymbol* addInsertFamily(const char* name, ElementId category, const XYZ& low, const XYZ& high,
                                  const std::function<void()>& addMore = {}) {
        return addFamily(name, category, [&](Family* family) {
            // The sample wall covers x from -2 to 2 and, by the default height, z up to 3, so
            // `low` and `high` should stay within that.
            const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
            family->updateDummyRefIds({place->getId()});
            family->addDummyRefTypeId(FamHost::Wall);
            family->setHasAnyCuts(true, false);
            // The outline is drawn in the plane y = 0. Its other two corners have y 0, so `low`
            // and `high` need y 0 as well.
            Opening::create(
                &doc, place->getId(),
                addSketch(addSketchPlane(addPlane(1, 0)), {low, {high.x, 0, low.z}, high, {low.x, 0, high.z}}));
            // Reaches 0.15 to each side of the plane, the same depth as the sample wall of 0.3.
            addBlock({low.x, -0.15, low.z}, {high.x, 0.15, high.z});
            if (addMore)
                addMore();
        });
    }
    // The width is a parameter of each component or of the type. Drawn 2 wide, 1 deep and 1 high.
    FamilySymbol* addStretchedFamily(const char* name, ElementId category, bool isEachOfItsOwnWidth = true) {
        return addFamily(name, category, [&](Family* family) {
            // The parameter has to exist before the block is tied to it, and its default of 2
            // equals the width that is drawn.
            family->addUserParam(FURNITURE_WIDTH, 2.0);
            family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, isEachOfItsOwnWidth);
            drawStretched(this, FURNITURE_WIDTH, {2, 1, 1});
        });
    }
    // A table with a shared chair nested at each corner.
    static constexpr XYZ corners[] = {{0, 0, 0}, {2, 0, 0}, {0, 1, 0}, {2, 1, 0}};
    FamilySymbol* addTableWithChairs() {
        // The chair is finished first because the drawing of the table needs the id of its symbol.
        const FamilySymbol* chair = addFamily("Chair", OST_Furniture, [&](Family* family) {
            family->setShared(true);
            addBlock({0, 0, 0}, {0.4, 0.4, 0.4});
        });
        return addFamily("Table", OST_Furniture, [&](Family*) {
            addBlock({0, 0, 0.6}, {2, 1, 0.7});
            // A chair extends 0.4 from its corner in x and y. The one at (2, 1) therefore reaches
            // (2.4, 1.4), beyond the table top, while the one at (0, 0) is under it.
            for (XYZ corner : corners)
                draw(FamilyInstance::create(&doc, corner.data(), chair->getId()));
        });
    }
    // The host is dereferenced and must not be null.
    FamilyInstance* placeIn(const FamilySymbol* type, XYZ at, const Element* host) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance =
                draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host->getId(), floor->getId()));
        });
        return instance;
    }
    // Face-based components such as sockets, lamps and signs.
    FamilySymbol* addSocketFamily() {
        return addFamily("Socket", OST_ElectricalFixtures, [&](Family* family) {
            family->setWorkPlaneBased(true);
            family->setUseFamilyOrigin(true);
            // The planes x = 0 and y = 0 cross where the component is to have its origin.
            for (int axis : {0, 1})
                addPlane(axis, 0)->setDefinesOrigin(true);
            addBlock({0, 0, 0}, {0.2, 0.4, 0.1});
        });
    }
    // `face` is the geometry tag of a face, which is first turned into a pick as if the user had
    // pointed at it. When creation fails, the test records it and goes on, so the result can be
    // null.
    FamilyInstance* placeOn(const FamilySymbol* type, const HostObj* host, int face, const XYZ& at,
                            const XYZ& direction) {
        Pick pick;
        host->convertGeomRefToPick(host->getGeomRefForGeomTag(face), &pick);
        FamilyInstance* instance = nullptr;
        change([&] {
            EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, type->getId(), pick, at, direction,
                                                                      floor->getId(), &instance, false),
                      Err_Success);
        });
        return instance;
    }
    // `check` gets the document to check, and whether the change is present in it.
    template <class Work, class Check>
    void changeAndBack(Work work, Check check) {
        const auto expect = [&](const char* when, const ADocument& in, bool isChanged) {
            SCOPED_TRACE(when);
            check(in, isChanged);
        };
        expect("before", doc, false);
        // The work must amount to one transaction, because a single undo and redo follow it.
        ASSERT_EQ(change(work), Err_Success);
        expect("changed", doc, true);
        // The reopened project is another document with its own objects. A check must fetch
        // elements from the document it is given, for instance with in(), and not use pointers
        // into `doc`.
        expect("reopened", *reopen(), true);
        ASSERT_TRUE(doc.getTransactions().undo());
        expect("undone", doc, false);
        ASSERT_TRUE(doc.getTransactions().redo());
        expect("done again", doc, true);
    }
    template <class T>
    static const T* in(const ADocument& document, const T* element) {
        return document.getElementAs<T>(element->getId());
    }
    static void expectAt(const FamilyInstance* instance, const XYZ& place) {
        const XYZ at = instance->getTrf().getOrigin();
        EXPECT_LT(vecDist(at, place), 1e-9) << at.x << ' ' << at.y << ' ' << at.z;
    }
    // A derived fixture that overrides this has to call it, or its places are not compared.
    void TearDown() override { expectSamePlacesInFile(doc); }
};
