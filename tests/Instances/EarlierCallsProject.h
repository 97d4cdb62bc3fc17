// A building in which many things depend on each other, for tests with several calls in one transaction.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Sketches/CurveElem.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Trussel/Truss.h"
#include "Wallix/ProfileRoof.h"
#include "app/house/FrameFamilies.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/Kinds.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

#include <algorithm>
#include <array>

// Builds a metric building whose elements hang on each other through hosts, levels, a grid, a
// sketch and joins, and offers short edits of it. draw() has to run first: it loads the families,
// then fills the building in two changes and keeps the pointers and ids that the edits use. The
// edits open no transaction themselves, so tests call them inside change(), several in one where
// that is the point. After undo() the stored pointers are looked up again, and look() gives a
// description of the whole document for comparing two states.
struct EarlierCallsProject : KindProject {
    Floor* deck = nullptr;
    ElementId thickLayers, deckId, beamId, columnId, windowId;
    Truss* truss = nullptr;
    Instance* sign = nullptr;
    ElementId lampId;               // on the ceiling
    ElementGroup* group = nullptr;  // of another sign
    ElementId deskId, onDeskId;     // a desk on the deck, and a sign on the desk
    ElementId gridId, onGridId, groupOnGridId;
    VarSketch* profile = nullptr;    // of a pitched roof
    ElementId atSlopeId;             // a lamp under the roof
    ElementId outerId, partitionId;  // a partition between two walls
    ElementId cornerIds[2];          // walls that form a corner
    ElementId laterId;               // a phase
    ElementId otherOptionId;
    ElementId postId, copyId, newGridId;  // drawn by the calls of a test

    // A failing ASSERT returns from here at once and leaves the later members null or invalid, so
    // tests should not go on after a fatal failure.
    void draw() {
        KindFamily desks, chests, signs;
        ASSERT_EQ(desks.make(OST_Furniture, Template::Plain, 700), "");
        ASSERT_EQ(signs.make(OST_SpecialityEquipment, Template::Face), "");
        ASSERT_EQ(chests.make(OST_Furniture, Template::Plain, 1200), "");
        ASSERT_EQ(load(desks.doc, "Desk"), "");
        ASSERT_EQ(load(chests.doc, "Chest"), "");
        ASSERT_EQ(load(signs.doc, "Sign"), "");
        ADocument beams;
        change(beams, [&] {
            initStyleSettings(&beams, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&beams, AString(), OST_StructuralFraming);
            drawBeam(&beams, 140 * kMm, 260 * kMm, 260 * kMm);
            Drawing(&beams).addType("Small");
        });
        ASSERT_EQ(load(beams, "Beam"), "");
        ADocument posts;
        initStyleSettings(&posts, UnitSystem::Metric);
        ASSERT_TRUE(createFamilyOfCategory(&posts, OST_StructuralColumns, false));
        change(posts, [&] {
            drawPost(&posts, 200 * kMm);
            Drawing(&posts).addType("Small");
        });
        ASSERT_EQ(load(posts, "Post"), "");
        ADocument windows;
        change(windows, [&] {
            // Both types set the same width parameter, to 3 and to 4, so changing a window from
            // Small to Large changes its width.
            InsertFamily drawn(&windows, OST_Windows, 3, 4, 3, 0.2);
            drawn.addType("Small", {{drawn.width, ParamStorage(3.0)}});
            drawn.addType("Large", {{drawn.width, ParamStorage(4.0)}});
        });
        ASSERT_EQ(load(windows, "Window"), "");
        const TrussFamily trusses;
        trusses.draw(3);
        // Unlike load() above, which gives a text that is empty on success, this call gives a
        // value that must be false.
        ASSERT_FALSE(d.load(trusses.path));
        change(doc, [&] {
            thickLayers = d.draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Exterior))->getId();
            addPhase(&doc);
            laterId = addPhase(&doc, "Later");
            auto* layouts = d.draw(new DesignOptionSet(&doc, "Layout"));
            // Only the id of the second option is kept; "Built" just has to exist beside it.
            layouts->addOption("Built");
            otherOptionId = layouts->addOption("Other")->getId();
            drawDeck();
            sign = place("Sign", at(4000, 300, 1500), wall);
            lampId = place("Sign", at(4000, 4000, 2500), ceiling)->getId();
            // The group holds a sign of its own, 4 m along the wall from `sign`, so edits of
            // `sign` do not touch a member of the group.
            group = ElementGroup::create(&doc, {place("Sign", at(8000, 300, 1500), wall)->getId()}, "Signs");
            windowId = place("Window", at(3000, 500), wall)->getId();
            beamId = d.placeAlong(type("Small", "Beam"), at(0, -30000, 3000), at(5000, -30000, 3000))->getId();
            columnId = placePost(at(-9000, -40000))->getId();
            truss = d.addTruss(d.findType("Truss", "Truss"), type("Small", "Beam"), at(0, -20000, 3000),
                               at(8000, -20000, 3000));
        });
        deckId = deck->getId();
        ASSERT_EQ(told(), "");
        // The things in this second change build on finished ones: the desk stands on the deck,
        // which covers x from 20000 to 25000, and a sign stands on the desk, which makes a chain
        // of three.
        change(doc, [&] {
            Instance* desk = place("Desk", at(23000, 1000), deck);
            deskId = desk->getId();
            onDeskId = place("Sign", at(23100, 1100, 500), desk)->getId();
            gridId = d.draw(new Grid(&doc, at(50000, -2000), at(50000, 2000), "A"))->getId();
            // Both this post at y 0 and the grouped one at y 1500 stand on the line of the grid,
            // which runs at x 50000 from y -2000 to 2000.
            onGridId = placePost(at(50000, 0))->getId();
            groupOnGridId = ElementGroup::create(&doc, {placePost(at(50000, 1500))->getId()}, "Post")->getId();
            // The sketch plane lies at y 60000, the same y that getSlopes() gives its lines, so
            // the profile lies in its plane.
            profile = d.draw(new VarSketch(&doc, d.addSketchPlane(d.addPlane(1, 60000 * kMm))->getId()));
            for (const GLine& side : getSlopes(2000))
                profile->addCurve(side.copy());
            const auto* pitched = ProfileRoof::create(&doc, layers, profile, 0, 5000 * kMm);
            // The roof was created in this same transaction; it has to be brought up to date
            // before its box can be asked for below.
            EarlierCalls::settle(&doc);
            Outline box;
            EXPECT_TRUE(pitched->getBBox(&box));
            // With a rise of 2000 the left slope climbs from 3000 at x 0 to 5000 at x 4000, so at
            // x 2000 it is 4000 high and the point lies on it. The middle of the box supplies y,
            // so the lamp sits halfway along the roof.
            atSlopeId = place("Sign", at(2000, 0, 4000) + XYZ(0, box.getCenter().y, 0), pitched)->getId();
            addWall(at(0, 80000), at(10000, 80000));
            outerId = addWall(at(0, 84000), at(10000, 84000));
            // The partition runs from y 80000 to y 84000 at x 5000 and so ends at the middle of
            // both outer walls.
            partitionId = addWall(at(5000, 80000), at(5000, 84000));
            cornerIds[0] = addWall(at(0, 90000), at(10000, 90000));
            // Starts at the point where the first corner wall ends, (10000, 90000).
            cornerIds[1] = addWall(at(10000, 90000), at(10000, 95000));
            EXPECT_FALSE(autoJoin(&doc, false, {partitionId, cornerIds[0], cornerIds[1]}));
        });
        ASSERT_EQ(told(), "");
    }

    // Undo deletes new elements and replaces changed ones with other objects.
    void undo(int steps) {
        // The ids have to be read before the first step is undone, because the old pointers may
        // refer to deleted objects afterwards.
        const ElementId ids[] = {deckId, wall->getId(), truss->getId(), sign->getId(), group->getId()};
        while (steps-- > 0)
            EXPECT_TRUE(doc.getTransactions().undo());
        deck = doc.getElementAs<Floor>(ids[0]);
        wall = doc.getElementAs<VWall>(ids[1]);
        truss = doc.getElementAs<Truss>(ids[2]);
        sign = doc.getElementAs<Instance>(ids[3]);
        group = doc.getElementAs<ElementGroup>(ids[4]);
    }
    // Of a roof that is 8 m wide and has its ridge at this height above the eaves.
    static std::array<GLine, 2> getSlopes(double rise) {
        // For a rise of 2000 the ridge is at 5000, as the eaves are at 3000.
        const XYZ ridge = at(4000, 60000, 3000 + rise);
        return {GLine(at(0, 60000, 3000), ridge), GLine(ridge, at(8000, 60000, 3000))};
    }
    void drawDeck() {
        deck = Floor::create(&doc, layers,
                             d.addSketch(plane, {at(20000, 0), at(25000, 0), at(25000, 3000), at(20000, 3000)}));
    }
    ElementId addWall(const XYZ& from, const XYZ& to) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, ground->getId(), 3000 * kMm)->getId();
    }
    // Takes the type "Small" of the family, so each family that is placed this way needs a type of
    // that name. Without a host the component stands free.
    Instance* place(const char* family, const XYZ& point, const Element* host = nullptr) {
        return d.place(type("Small", family), point, host);
    }
    Instance* placePost(const XYZ& point) {
        Instance* post = place("Post", point);
        // Ties the post to both levels, so changes of either level concern it.
        asKindOf<FamilyInstance>(post)->setRefIds({ground->getId(), upper->getId()});
        return post;
    }
    // Errors convert to true, so EXPECT_FALSE means that the call succeeded; the other edits
    // follow the same rule.
    void move(const Element* element, const XYZ& way) {
        EXPECT_FALSE(transformElements(&doc, {element->getId()}, Trf::translation(way)));
    }
    void set(Element* element, ElementId param, const ParameterValue& value) {
        EXPECT_FALSE(element->setParameterValue(param, &value));
    }
    // Goes through the clipboard, and one shift applies to all elements, so they keep their places
    // relative to each other.
    void copy(const std::vector<const Element*>& elements, const XYZ& way) {
        Arr<ElementId> ids;
        for (const Element* element : elements)
            ids.push_back(element->getId());
        PasteOptions options;
        options.trf = Trf::translation(way);
        EXPECT_FALSE(copyToClipboard(&doc, nullptr, ids));
        EXPECT_FALSE(pasteFromClipboard(&doc, nullptr, options));
    }
    void thickenWalls() {
        auto* type = doc.getElementAs<BasicWallType>(layers);
        // This is a copy, so the new width takes effect only when the structure is handed back
        // below. The type is shared: walls from addWall(), the deck and the roof are all made with
        // `layers`.
        CompoundStructure structure = type->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width = 300 * kMm;
        EXPECT_FALSE(type->setCompoundStructure(structure));
    }
    Element* get(ElementId id) { return doc.getElement(id); }

    void raiseGround() { ground->setElevation_(300 * kMm); }
    void raiseUpper() { upper->setElevation_(3500 * kMm); }
    void raiseDeck() { deck->setHeightAboveLevel(300 * kMm); }
    // The height of 300 is that of the deck after raiseDeck(), and x 21000 leaves 2 m to the desk
    // that is already there.
    void putOnDeck() { place("Desk", at(21000, 1000, 300), deck); }
    void moveDesk() { move(get(deskId), at(0, 400)); }
    // Mirroring at x 22500 takes the desk from 23000 to 22000, still on the deck.
    void mirrorDesk() { EXPECT_FALSE(mirrorElements(&doc, {deskId}, Plane({1, 0, 0}, at(22500, 0)))); }
    void slideOnDesk() { move(get(onDeskId), at(100, 0)); }
    void slideSign() { move(sign, at(700, 0)); }
    void liftSign() { set(sign, INSTANCE_FREE_HOST_OFFSET_PARAM, DoubleParameterValue(50 * kMm)); }
    void slideLamp() { move(get(lampId), at(700, 0)); }
    void lowerLamp() { set(get(lampId), INSTANCE_FREE_HOST_OFFSET_PARAM, DoubleParameterValue(50 * kMm)); }
    void leanPost() {
        set(get(columnId), SLANTED_COLUMN_TYPE_PARAM,
            IntegerParameterValue(SlantedOrVericalColumnType::CT_EndPointDriven));
    }
    void moveWall() { move(wall, at(0, -900)); }
    void deleteWall() { EXPECT_FALSE(doc.deleteElementAndChildren(wall->getId())); }

    // Describes each element by class name and box and leaves ids out, so states reached in
    // different ways can be equal although their elements have other ids. Sorting removes the
    // influence of the order of ids. Elements without a box are skipped.
    std::vector<std::string> look() const {
        std::vector<std::string> all;
        Outline box;
        for (const ElementId id : doc.getAllElementIds())
            if (const Element* element = doc.getElement(id); element->getBBox(&box))
                all.push_back(std::string(element->debugGetClassName()) + " " + boxOf(element));
        std::sort(all.begin(), all.end());
        return all;
    }
};
