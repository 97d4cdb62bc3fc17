// Two consecutive calls have the same result in one transaction as in two.
#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Sketches/CurveElem.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "Trussel/Truss.h"
#include "Wallix/ProfileRoof.h"
#include "app/house/FrameFamilies.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/Kinds.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

#include <algorithm>
#include <array>

namespace {

struct EarlierCallsTest : KindProject, testing::Test {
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

    void SetUp() override {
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
            InsertFamily drawn(&windows, OST_Windows, 3, 4, 3, 0.2);
            drawn.addType("Small", {{drawn.width, ParamStorage(3.0)}});
            drawn.addType("Large", {{drawn.width, ParamStorage(4.0)}});
        });
        ASSERT_EQ(load(windows, "Window"), "");
        const TrussFamily trusses;
        trusses.draw(3);
        ASSERT_FALSE(d.load(trusses.path));
        change(doc, [&] {
            thickLayers = d.draw(new BasicWallType(&doc, 300 * kMm, WallFunction::Exterior))->getId();
            addPhase(&doc);
            laterId = addPhase(&doc, "Later");
            auto* layouts = d.draw(new DesignOptionSet(&doc, "Layout"));
            layouts->addOption("Built");
            otherOptionId = layouts->addOption("Other")->getId();
            drawDeck();
            sign = place("Sign", at(4000, 300, 1500), wall);
            lampId = place("Sign", at(4000, 4000, 2500), ceiling)->getId();
            group = ElementGroup::create(&doc, {place("Sign", at(8000, 300, 1500), wall)->getId()}, "Signs");
            windowId = place("Window", at(3000, 500), wall)->getId();
            beamId = d.placeAlong(type("Small", "Beam"), at(0, -30000, 3000), at(5000, -30000, 3000))->getId();
            columnId = placePost(at(-9000, -40000))->getId();
            truss = d.addTruss(d.findType("Truss", "Truss"), type("Small", "Beam"), at(0, -20000, 3000),
                               at(8000, -20000, 3000));
        });
        deckId = deck->getId();
        ASSERT_EQ(told(), "");
        change(doc, [&] {
            Instance* desk = place("Desk", at(23000, 1000), deck);
            deskId = desk->getId();
            onDeskId = place("Sign", at(23100, 1100, 500), desk)->getId();
            gridId = d.draw(new Grid(&doc, at(50000, -2000), at(50000, 2000), "A"))->getId();
            onGridId = placePost(at(50000, 0))->getId();
            groupOnGridId = ElementGroup::create(&doc, {placePost(at(50000, 1500))->getId()}, "Post")->getId();
            profile = d.draw(new VarSketch(&doc, d.addSketchPlane(d.addPlane(1, 60000 * kMm))->getId()));
            for (const GLine& side : getSlopes(2000))
                profile->addCurve(side.copy());
            const auto* pitched = ProfileRoof::create(&doc, layers, profile, 0, 5000 * kMm);
            EarlierCalls::settle(&doc);
            Outline box;
            EXPECT_TRUE(pitched->getBBox(&box));
            atSlopeId = place("Sign", at(2000, 0, 4000) + XYZ(0, box.getCenter().y, 0), pitched)->getId();
            addWall(at(0, 80000), at(10000, 80000));
            outerId = addWall(at(0, 84000), at(10000, 84000));
            partitionId = addWall(at(5000, 80000), at(5000, 84000));
            cornerIds[0] = addWall(at(0, 90000), at(10000, 90000));
            cornerIds[1] = addWall(at(10000, 90000), at(10000, 95000));
            EXPECT_FALSE(autoJoin(&doc, false, {partitionId, cornerIds[0], cornerIds[1]}));
        });
        ASSERT_EQ(told(), "");
    }

    // Undo deletes new elements and replaces changed ones with other objects.
    void undo(int steps) {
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
    Instance* place(const char* family, const XYZ& point, const Element* host = nullptr) {
        return d.place(type("Small", family), point, host);
    }
    Instance* placePost(const XYZ& point) {
        Instance* post = place("Post", point);
        asKindOf<FamilyInstance>(post)->setRefIds({ground->getId(), upper->getId()});
        return post;
    }
    void move(const Element* element, const XYZ& way) {
        EXPECT_FALSE(transformElements(&doc, {element->getId()}, Trf::translation(way)));
    }
    void set(Element* element, ElementId param, const ParameterValue& value) {
        EXPECT_FALSE(element->setParameterValue(param, &value));
    }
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
        CompoundStructure structure = type->getCompoundStructure();
        structure.getLayersForWrite()[0].m_width = 300 * kMm;
        EXPECT_FALSE(type->setCompoundStructure(structure));
    }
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

TEST_F(EarlierCallsTest, OneTransactionGivesTheSameResultAsTwo) {
    const auto raiseGround = [&] { ground->setElevation_(300 * kMm); };
    const auto raiseUpper = [&] { upper->setElevation_(3500 * kMm); };
    const auto raiseDeck = [&] { deck->setHeightAboveLevel(300 * kMm); };
    const auto putOnDeck = [&] { place("Desk", at(21000, 1000, 300), deck); };
    const auto slideSign = [&] { move(sign, at(700, 0)); };
    const auto slideLamp = [&] { move(doc.getElement(lampId), at(700, 0)); };
    const auto lowerLamp = [&] {
        set(doc.getElement(lampId), INSTANCE_FREE_HOST_OFFSET_PARAM, DoubleParameterValue(50 * kMm));
    };
    const auto liftSign = [&] { set(sign, INSTANCE_FREE_HOST_OFFSET_PARAM, DoubleParameterValue(50 * kMm)); };
    const auto leanPost = [&] {
        set(doc.getElement(columnId), SLANTED_COLUMN_TYPE_PARAM,
            IntegerParameterValue(SlantedOrVericalColumnType::CT_EndPointDriven));
    };
    const auto slideOnDesk = [&] { move(doc.getElement(onDeskId), at(100, 0)); };
    const auto moveDesk = [&] { move(doc.getElement(deskId), at(0, 400)); };
    const auto mirrorDesk = [&] { EXPECT_FALSE(mirrorElements(&doc, {deskId}, Plane({1, 0, 0}, at(22500, 0)))); };
    const auto deleteWall = [&] { EXPECT_FALSE(doc.deleteElementAndChildren(wall->getId())); };
    ElementId postId, copyId, newGridId;
    const struct {
        const char* name;
        std::function<void()> first, second;
    } rows[] = {
        {"a beam is drawn between posts and joined, and a post moved",
         [&] {
             postId = placePost(at(0, -40000))->getId();
             const Arr<ElementId> frame{
                 postId, placePost(at(5000, -40000))->getId(),
                 d.placeAlong(type("Small", "Beam"), at(0, -40000, 3000), at(5000, -40000, 3000))->getId()};
             EXPECT_FALSE(autoJoin(&doc, false, frame));
         },
         [&] { move(doc.getElement(postId), at(-700, 0)); }},
        {"a beam gets shorter, and a post is drawn at its other end",
         [&] {
             Element* beam = doc.getElement(beamId);
             EXPECT_FALSE(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, at(4000, -30000, 3000)));
         },
         [&] { placePost(at(0, -30000)); }},
        {"a wall is turned, and another drawn at the end of its partition",
         [&] {
             const XYZ middle = at(5000, 84000);
             EXPECT_FALSE(rotateElements(&doc, {outerId}, GLine(middle, middle + XYZ(0, 0, 1)), M_PI / 2));
         },
         [&] { addWall(at(0, 84000), at(10000, 84000)); }},
        {"a corner of two walls is moved with one of them, and this is demolished",
         [&] { move(doc.getElement(cornerIds[1]), at(500, 0)); },
         [&] { set(doc.getElement(cornerIds[1]), PHASE_DEMOLISHED, ElementIdParameterValue(laterId)); }},
        {"a post is moved to the end of a beam, and then into a design option",
         [&] { move(doc.getElement(columnId), at(9000, 10000)); },
         [&] { doc.getElement(columnId)->setDesignOptionId(otherOptionId); }},
        {"posts and a beam are joined, and one of the posts is deleted where another one was drawn",
         [&] {
             postId = placePost(at(0, -30000))->getId();
             EXPECT_FALSE(autoJoin(&doc, false, {postId, beamId}));
             placePost(at(5000, -30000));
         },
         [&] { EXPECT_FALSE(doc.deleteElementAndChildren(postId)); }},
        {"a sign is placed, and its wall deleted",
         [&] { place("Sign", at(2000, 83900, 1500), doc.getElement(outerId)); },
         [&] { EXPECT_FALSE(doc.deleteElementAndChildren(outerId)); }},
        {"a sign is placed, and moved off its wall",
         [&] { copyId = place("Sign", at(2000, 300, 1500), wall)->getId(); },
         [&] { move(doc.getElement(copyId), at(0, -700)); }},
        {"a level is raised, and a desk moved off its floor", raiseGround,
         [&] { move(doc.getElement(deskId), at(0, 9000)); }},
        {"a level is raised, and a desk moved into a wall", raiseGround,
         [&] { move(doc.getElement(deskId), at(-18000, -900)); }},
        {"a floor is raised, and gets a desk", raiseDeck, putOnDeck},
        {"a floor is drawn and raised, and gets a desk", [&] { drawDeck(), raiseDeck(); }, putOnDeck},
        {"a level is raised, and its floor gets a desk", raiseGround, putOnDeck},
        {"a beam is drawn, and its level raised",
         [&] { d.placeAlong(type("Small", "Beam"), at(0, -5000, 3000), at(5000, -5000, 3000)); }, raiseUpper},
        {"a level is raised, and a sign slides along its wall", raiseGround, slideSign},
        {"a level is raised, and a sign moved by nothing", raiseGround, [&] { move(sign, XYZ()); }},
        {"a wall gets thicker, and a sign slides along it", [&] { thickenWalls(); }, slideSign},
        {"a wall gets thicker, and the group of its sign slides along it", [&] { thickenWalls(); },
         [&] { move(group, at(700, 0)); }},
        {"a lamp is moved on its ceiling, and lowered", slideLamp, lowerLamp},
        {"a lamp is lowered, and moved on its ceiling", lowerLamp, slideLamp},
        {"a wall is moved, and then its sign", [&] { move(wall, at(0, -900)); }, slideSign},
        {"a sign slides along its wall, and the wall is moved", slideSign, [&] { move(wall, at(0, -900)); }},
        {"a sign slides along its wall, and the wall gets thicker", slideSign, [&] { thickenWalls(); }},
        {"a sign slides along its wall, and the wall gets a thicker type", slideSign,
         [&] { EXPECT_FALSE(Drawing::changeType(wall, thickLayers)); }},
        {"a sign slides along its wall, and is set off from it", slideSign, liftSign},
        {"a sign is set off from its wall, and slides along it", liftSign, slideSign},
        {"a level is raised, and its beam gets another one", raiseUpper,
         [&] {
             set(doc.getElement(beamId), INSTANCE_REFERENCE_LEVEL_PARAM, ElementIdParameterValue(ground->getId()));
         }},
        {"a window gets another type, and is put under its lintel",
         [&] {
             const ElementId large = type("Large", "Window")->getId();
             EXPECT_FALSE(Drawing::changeType(doc.getElement(windowId), large));
         },
         [&] { set(doc.getElement(windowId), INSTANCE_HEAD_HEIGHT_PARAM, DoubleParameterValue(7.5)); }},
        {"windows are moved and placed, and a sign is where one was",
         [&] {
             move(doc.getElement(windowId), at(2500, 0));
             place("Window", at(8000, 500), wall);
         },
         [&] { place("Sign", at(3000, 300, 1500), wall); }},
        {"a level is raised, and its post leans", raiseUpper, leanPost},
        {"a post gets another height, and leans",
         [&] { set(doc.getElement(columnId), FAMILY_TOP_LEVEL_OFFSET_PARAM, DoubleParameterValue(1)); }, leanPost},
        {"a sign slides along its wall, and the wall is raised", slideSign,
         [&] { wall->setHeightAboveLevel(200 * kMm); }},
        {"a sign slides on a desk, and the desk gets higher", slideOnDesk,
         [&] {
             const DoubleParameterValue high(900 * kMm);
             EXPECT_FALSE(
                 doc.getElement(deskId)->setParameterValue(d.findParameter(type("Small", "Desk"), "Height"), &high));
         }},
        {"a sign slides on a desk, and the floor below is raised", slideOnDesk, raiseDeck},
        {"a floor is raised, and a sign slides on the desk there", raiseDeck, slideOnDesk},
        {"a desk is copied in place, and the copy moved",
         [&] {
             kvo::Map<ElementId, ElementId> copies;
             EXPECT_FALSE(copyElementsInPlace(&doc, nullptr, {deskId, onDeskId}, &copies));
             copyId = copies.at(deskId);
         },
         [&] { move(doc.getElement(copyId), at(-1500, 0)); }},
        {"a desk is moved, and mirrored with its sign", moveDesk, mirrorDesk},
        {"a desk is mirrored with its sign, and moved", mirrorDesk, moveDesk},
        {"a grid line is moved, and then the post on it", [&] { move(doc.getElement(gridId), at(500, 0)); },
         [&] { move(doc.getElement(onGridId), at(300, 0)); }},
        {"a desk gets a type of another family, and its sign slides",
         [&] {
             const ElementId chest = type("Small", "Chest")->getId();
             EXPECT_FALSE(Drawing::changeType(doc.getElement(deskId), chest));
         },
         slideOnDesk},
        {"a grid line is drawn through a post, and moved",
         [&] { newGridId = d.draw(new Grid(&doc, at(-9000, -42000), at(-9000, -38000), "B"))->getId(); },
         [&] { move(doc.getElement(newGridId), at(500, 0)); }},
        {"a post is drawn on a grid line, and this is moved", [&] { placePost(at(50000, 1000)); },
         [&] { move(doc.getElement(gridId), at(500, 0)); }},
        {"a post is grouped, and its grid line moved before a wall gets thicker",
         [&] { ElementGroup::create(&doc, {onGridId}, "Posts"); },
         [&] {
             move(doc.getElement(gridId), at(500, 0));
             thickenWalls();
         }},
        {"a post is ungrouped, and its grid line moved",
         [&] { EXPECT_FALSE(DLLAccess_Gathra::getInstance().dissolve(&doc, groupOnGridId)); },
         [&] { move(doc.getElement(gridId), at(500, 0)); }},
        {"a wall is moved, and deleted", [&] { move(wall, at(0, -900)); }, deleteWall},
        {"a wall is deleted, and the level of its sign raised", deleteWall, raiseGround},
        {"a wall is moved, and then with its sign", [&] { move(wall, at(0, -900)); },
         [&] {
             EXPECT_FALSE(transformElements(&doc, {wall->getId(), sign->getId()}, Trf::translation(at(700, 0))));
         }},
        {"a wall is raised, and its sign slides", [&] { wall->setHeightAboveLevel(200 * kMm); }, slideSign},
        {"a wall is moved, and gets a sign", [&] { move(wall, at(0, -900)); },
         [&] { place("Sign", at(6000, -600, 1500), wall); }},
        {"a wall is made longer, and gets a sign there",
         [&] { EXPECT_FALSE(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, at(15000, 500))); },
         [&] { place("Sign", at(13500, 300, 1500), wall); }},
        {"a wall is made higher, and gets a sign there", [&] { wall->setHeight(4000 * kMm); },
         [&] { place("Sign", at(6000, 300, 3300), wall); }},
        {"a level is raised, and its beam gets another end", raiseUpper,
         [&] {
             Element* beam = doc.getElement(beamId);
             EXPECT_FALSE(beam->getCurveDriverForWrite()->setLineEnd(beam, 1, at(6000, -30000, 3500)));
         }},
        {"a desk gets a sign, and its level is raised",
         [&] { place("Sign", at(2100, -8800, 500), place("Desk", at(2000, -9000))); }, raiseGround},
        {"a level is raised, and a wall copied with its sign", raiseGround,
         [&] {
             copy({wall, sign}, at(0, -3000));
         }},
        {"a wall is moved, and its sign copied", [&] { move(wall, at(0, -900)); }, [&] { copy({sign}, at(3000, 0)); }},
        {"a roof gets steeper, and the lamp under it slides",
         [&] {
             const auto slopes = getSlopes(3000);
             for (const int side : {0, 1})
                 EXPECT_FALSE(profile->getCurveElem(side)->setCurve(slopes[side].copy()));
         },
         [&] { move(doc.getElement(atSlopeId), at(0, 700)); }},
        {"a wall is moved, and its sign dragged", [&] { move(wall, at(0, -900)); },
         [&] { EXPECT_FALSE(dragPick(&doc, sign->getWholeElementPick(), at(700, 0))); }},
        {"a level is raised, and its beam cut off", raiseUpper,
         [&] {
             Element* beam = doc.getElement(beamId);
             EXPECT_FALSE(beam->getCurveDriverForWrite()->setCurveEndParam(beam, 1, 10.0));
         }},
        {"a wall is copied beside another one, and that moved",
         [&] {
             const GLine line(at(3000, 500), at(3000, 4000));
             const VWall* beside = makeNewWall(WallClass::Basic, &doc, line, layers, ground->getId(), 3000 * kMm);
             EXPECT_FALSE(autoJoin(&doc, false, {wall->getId(), beside->getId()}));
             copy({beside}, at(2000, 0));
         },
         [&] { move(wall, at(0, -900)); }},
        {"a beam is copied between other posts, and one of these moved",
         [&] {
             const Arr<ElementId> frame{
                 placePost(at(0, -40000))->getId(), placePost(at(5000, -40000))->getId(),
                 d.placeAlong(type("Small", "Beam"), at(0, -40000, 3000), at(5000, -40000, 3000))->getId()};
             EXPECT_FALSE(autoJoin(&doc, false, frame));
             postId = placePost(at(0, -45000))->getId();
             copy({doc.getElement(frame[2])}, at(0, -5000));
         },
         [&] { move(doc.getElement(postId), at(-700, 0)); }},
        {"a partition is mirrored, and moved",
         [&] {
             EXPECT_FALSE(mirrorElements(&doc, {partitionId}, Plane({0, 1, 0}, at(5000, 82000))));
         },
         [&] { move(doc.getElement(partitionId), at(-500, 300)); }},
        {"a partition is copied, and a wall that it meets moved",
         [&] { copy({doc.getElement(partitionId)}, at(2000, 0)); }, [&] { move(doc.getElement(outerId), at(0, 500)); }},
        {"a wall is moved, and a partition that ends on it dragged at its other end",
         [&] { move(doc.getElement(outerId), at(0, 500)); },
         [&] {
             Element* partition = doc.getElement(partitionId);
             EXPECT_FALSE(partition->getCurveDriverForWrite()->setLineEnd(partition, 0, at(6000, 80000)));
         }},
        {"the corner of two walls is dragged along one of them, and this wall moved",
         [&] {
             for (const int i : {0, 1}) {
                 Element* side = doc.getElement(cornerIds[i]);
                 EXPECT_FALSE(side->getCurveDriverForWrite()->setLineEnd(side, 1 - i, at(10300, 90000)));
             }
         },
         [&] { move(doc.getElement(cornerIds[0]), at(0, 150)); }},
        {"a level is raised, and its truss gets new ends", raiseUpper,
         [&] { EXPECT_FALSE(truss->setEnds(at(0, -20000, 3500), at(9000, -20000, 3500))); }},
        {"a truss is turned, so that a beam ends at it, and the beam moved",
         [&] {
             const XYZ middle = at(7000, -27000);
             EXPECT_FALSE(rotateElements(&doc, {truss->getId()}, GLine(middle, middle + XYZ(0, 0, 1)), M_PI / 2));
         },
         [&] { move(doc.getElement(beamId), at(1000, 0)); }},
    };
    for (const auto& [name, first, second] : rows) {
        SCOPED_TRACE(name);
        change(doc, first);
        std::string said = told();
        change(doc, second);
        said += told();
        const std::vector<std::string> inTwo = look();
        undo(2);
        change(doc, [&] { first(), second(); });
        EXPECT_EQ(told(), said);
        EXPECT_EQ(look(), inTwo);
        undo(1);
    }
}

// The call that is rolled back was the first to bring the document up to date.
TEST_F(EarlierCallsTest, RollingBackACallKeepsTheEffectOfEarlierOnes) {
    const auto changeDesk = [&] {
        EXPECT_FALSE(Drawing::changeType(doc.getElement(deskId), type("Small", "Chest")->getId()));
        placePost(at(50000, 1000));
    };
    const auto moveGrid = [&] { move(doc.getElement(gridId), at(500, 0)); };
    change(doc, changeDesk);
    change(doc, moveGrid);
    const std::vector<std::string> expected = look();
    undo(2);
    change(doc, [&] {
        changeDesk();
        Transaction inner({}, &doc, "Rolled back");
        move(doc.getElement(lampId), at(700, 0));
    });
    change(doc, moveGrid);
    EXPECT_EQ(look(), expected);
}

// Rolling back also makes the document record the sign once more.
TEST_F(EarlierCallsTest, ASignThatLeavesItsWallAfterARollbackIsReported) {
    change(doc, [&] {
        const ElementId signId = place("Sign", at(2000, 300, 1500), wall)->getId();
        {
            Transaction inner({}, &doc, "Rolled back");
            EarlierCalls::settle(&doc);
        }
        move(doc.getElement(signId), at(0, -700));
    });
    EXPECT_EQ(told(), " [The element lies outside the face of its host.]");
}

TEST_F(EarlierCallsTest, MovesThatAreRefusedLeaveEverythingInPlace) {
    const kvo::Set<ElementId> deskAndWall{deskId, outerId}, withWindow{wall->getId()};
    const XYZ x(1, 0, 0), far(40000, 0, 0);
    const struct {
        const char* name;
        std::function<Err()> call;
    } rows[] = {
        {"moved too far", [&] { return transformElements(&doc, deskAndWall, Trf::translation(far)); }},
        {"turned too far", [&] { return rotateElements(&doc, deskAndWall, GLine(far, far + XYZ(0, 0, 1)), 2); }},
        {"mirrored too far", [&] { return mirrorElements(&doc, withWindow, Plane(x, far)); }},
    };
    const auto moveLamp = [&] { move(doc.getElement(lampId), at(700, 0)); };
    change(doc, moveLamp);
    const std::vector<std::string> expected = look();
    for (const auto& [name, call] : rows) {
        SCOPED_TRACE(name);
        undo(1);
        change(doc, [&] {
            EXPECT_TRUE(call());
            moveLamp();
        });
        EXPECT_EQ(look(), expected);
    }
}

TEST_F(EarlierCallsTest, AWallIsCutOnceForAllChangesOfItsWindows) {
    RegenLog log(&doc);
    change(doc, [&] {
        for (const double x : {5000, 6500, 8000}) {
            Instance* window = place("Window", at(x, 500), wall);
            move(window, at(200, 0));
            set(window, INSTANCE_SILL_HEIGHT_PARAM, DoubleParameterValue(2));
        }
        kvo::Map<ElementId, ElementId> copies;
        EXPECT_FALSE(copyElementsInPlace(&doc, nullptr, {windowId}, &copies));
        move(doc.getElement(copies[windowId]), at(-1200, 0));
        EXPECT_FALSE(doc.deleteElementAndChildren(windowId));
    });
    const auto& steps = log.getExecuted();
    EXPECT_EQ(std::count(steps.begin(), steps.end(), Atom(AtomType::Finish, wall->getId())), 1);
}

TEST_F(EarlierCallsTest, ChangesOfAWindowDoNotUpdateTheOthersInItsWall) {
    const ElementId large = type("Large", "Window")->getId();
    const VWall* longWall = nullptr;
    std::vector<ElementId> windows;
    const auto placeWindows = [&](int number) {
        while (number-- > 0)
            windows.push_back(place("Window", at(1500 * windows.size() + 1000, 90000), longWall)->getId());
    };
    change(doc, [&] { longWall = doc.getElementAs<VWall>(addWall(at(0, 90000), at(40000, 90000))); });
    int numAsked[3];  // with more and more other windows
    for (int& number : numAsked) {
        change(doc, [&] { placeWindows(10); });
        const RegenLog log(&doc);
        change(doc, [&] {
            placeWindows(1);
            EXPECT_FALSE(Drawing::changeType(doc.getElement(windows.back()), large));
            for (int i = 0; i < 3; ++i, windows.pop_back())
                EXPECT_FALSE(doc.deleteElementAndChildren(windows.back()));
        });
        number = log.getNumAsked();
    }
    constexpr int kStepsOfWindow = 10;  // at least
    EXPECT_LT(numAsked[2] - numAsked[1], (10 - 2) * kStepsOfWindow);
}

TEST_F(EarlierCallsTest, WallsThatWaitForTheirHolesDoNotDelayFurtherCalls) {
    std::vector<const Instance*> windows;
    change(doc, [&] {
        for (int y = 90000; y < 120000; y += 3000)
            windows.push_back(place("Window", at(2000, y), doc.getElement(addWall(at(0, y), at(5000, y)))));
    });
    std::vector<int> numAsked;
    change(doc, [&] {
        for (const Instance* window : windows) {
            const RegenLog log(&doc);
            move(window, at(500, 0));
            numAsked.push_back(log.getNumAsked());
        }
    });
    EXPECT_EQ(numAsked.back(), numAsked[2]);
}

TEST_F(EarlierCallsTest, IndependentChangesAreRegeneratedTogether) {
    RegenLog log(&doc);
    change(doc, [&] {
        move(wall, at(0, -900));
        for (int i = 0; i < 5; ++i)
            move(place("Desk", at(2000 * i, -9000)), at(0, -1000));
        upper->setElevation_(3500 * kMm);
        ground->setElevation_(300 * kMm);
    });
    const auto& steps = log.getExecuted();
    EXPECT_LE(std::count(steps.begin(), steps.end(), Atom(AtomType::Finish, wall->getId())), 2);
}

TEST_F(EarlierCallsTest, WallsOfAStoreyGetNewHeightsTogether) {
    const XYZ corners[] = {at(0, 30000), at(5000, 30000), at(5000, 35000), at(0, 35000)};
    std::vector<VWall*> walls;
    change(doc, [&] {
        for (int i = 0; i < 4; ++i)
            walls.push_back(makeNewWall(WallClass::Basic, &doc, GLine(corners[i], corners[(i + 1) % 4]),
                                        wall->getTypeId(), ground->getId(), 3000 * kMm));
        autoJoin(&doc, true, {});
    });
    RegenLog log(&doc);
    change(doc, [&] {
        upper->setElevation_(3500 * kMm);
        for (VWall* each : walls)
            EXPECT_FALSE(each->setHeight(3500 * kMm));
    });
    EXPECT_EQ(std::ranges::count(log.getExecuted(), Atom(AtomType::Finish, walls[0]->getId())), 1);
}

}  // namespace
