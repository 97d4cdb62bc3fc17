// A project with a level and a wall type, 0.5 thick, in which families are drawn in place.
#pragma once

#include "Authoring/InPlaceEditing.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/EditModeMgr.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

// Turns the family document of World into a metric project, then offers helpers that draw walls,
// boxes and in-place families in it. The constructor adds the level and the wall type that addWall
// and addBox rely on. drawInPlace begins a family and runs the caller's drawing code in one
// change, then hands over to finish, which looks up the resulting instance. open starts editing an
// existing instance, and boxOf measures what was drawn.
struct Building : World {
    const Level* floor = nullptr;
    ElementId wallType;

    Building() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            // The owner family id is cleared before the family itself is deleted, so the document
            // does not name a deleted element as its owner.
            doc.setOwnerFamilyId(ElementId());
            doc.deleteElementAndChildren(family->getId());
            floor = addLevel(0);
            wallType = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        });
    }
    VWall* addWall(const XYZ& start, const XYZ& end) {
        return makeNewWall(WallClass::Basic, &doc, GLine(start, end), wallType, floor->getId(), 10);
    }
    ExtrusionElem* addBox(const XYZ& from, const XYZ& to) {
        // From {0, 0, 1} to {2, 3, 4} the corners are (0, 0), (2, 0), (2, 3) and (0, 3) at z = 1,
        // extruded from 1 to 4.
        VarSketch* outline = addSketch(addSketchPlane(floor),
                                       {from, {to.x, from.y, from.z}, {to.x, to.y, from.z}, {from.x, to.y, from.z}});
        return ExtrusionElem::create(&doc, outline, from.z, to.z);
    }

    static DLLAccess_Tarnhold* module() { return DLLAccess_Tarnhold::getInstance(); }
    template <class Work>
    FamilyInstance* drawInPlace(ElementId category, const AString& name, Work work) {
        // The family is begun and drawn within one change; finish runs only after that change has
        // ended.
        EXPECT_EQ(change([&] {
                      EXPECT_EQ(module()->beginNewInPlaceFamily(&doc, category, name), Err_Success);
                      work();
                  }),
                  Err_Success);
        return finish(doc);
    }
    // On the left side of a wall along X, 1 deep.
    FamilyInstance* drawShelf(const VWall* wall, ElementId* board) {
        return drawInPlace(OST_Furniture, "Shelf", [&] {
            const GeomRef side(wall->getId(), wall->getSideFaceId(0, false));
            auto* plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(side), ElementId()));
            // The rectangle lies at y = 0.25, half the wall thickness, which fits a wall centred
            // on y = 0. The extrusion ends at the dot product of the sketch normal with +Y: a
            // normal of +Y gives 1 and one of -Y gives -1, so the board grows towards +Y either
            // way.
            VarSketch* outline = addSketch(plane, {{2, 0.25, 4}, {5, 0.25, 4}, {5, 0.25, 4.5}, {2, 0.25, 4.5}});
            *board = ExtrusionElem::create(&doc, outline, 0, vecDot(outline->getNorm(), {0, 1, 0}))->getId();
        });
    }
    static FamilyInstance* finish(ADocument& doc) {
        ElementId id;
        EXPECT_EQ(module()->finishInPlaceFamily(&doc, &id), Err_Success);
        return doc.getElementAs<FamilyInstance>(id);
    }
    static void open(ADocument& doc, ElementId instance) {
        EXPECT_EQ(changeIn(&doc,
                           [&] {
                               EXPECT_EQ(beginEditingFamilyInPlace(&doc, doc.getElementAs<FamilyInstance>(instance)),
                                         Err_Success);
                           }),
                  Err_Success);
    }
    // A null element yields a default-constructed box, so a test that needs the element has to
    // check for it first.
    static Outline boxOf(const Element* element) {
        Outline box;
        if (element)
            element->getBBox(&box);
        return box;
    }
};
