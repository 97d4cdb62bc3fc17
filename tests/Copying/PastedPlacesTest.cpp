// Pasted copies have the same relation to their surroundings as the originals: on another storey, in another wall, in
// another view.
#include "Ductory/MEPCurve.h"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Pictal/GRep.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "Zonara/RoomElem.h"
#include "app/house/PasteTool.h"
#include "tests/Instances/DoorWorld.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Instances/Kinds.h"

#include <numbers>

namespace {

// Adds the pasting helpers to whatever fixture is given as `Test` and inherits that fixture's
// constructors, so a derived struct can pass its arguments straight through, as RoundWallTest
// does. Since the base depends on the template parameter, its members have to be named through
// `this->`.
template <class Test>
struct PastingWorld : Test {
    using Test::Test;
    // The clipboards are reached without naming a document, so what one test copied could still be
    // there in the next. This body runs before the base class is destroyed, thus while `doc` still
    // exists.
    ~PastingWorld() override { clearClipboards(); }

    // Returns the copies in the order of their originals.
    Arr<FamilyInstance*> paste(const Arr<FamilyInstance*>& originals, const PasteOptions& options,
                               DBView* from = nullptr, DBView* to = nullptr) {
        Arr<ElementId> ids;
        for (const FamilyInstance* original : originals)
            ids.push_back(original->getId());
        // The copying is done outside change(), and only the pasting is a change to the document.
        // One undo() after paste() therefore takes back the paste and nothing before it.
        EXPECT_EQ(copyToClipboard(&this->doc, from, ids), Err_Success);
        Arr<ElementId> pasted;
        this->change([&] { EXPECT_EQ(pasteFromClipboard(&this->doc, to, options, &pasted), Err_Success); });
        // The copies are looked up in the clipboard's map and not taken from `pasted`, because the
        // callers index the result by the position of the original.
        return inOrder(originals);
    }
    // The map leads from copy to original, so it is searched once for each original; the outer
    // loop gives the order. Copies that are no longer in this document are left out. A wrong
    // number only records a failure and the short array is still returned, so callers should
    // assert the size before they index it. Needs the clipboard of the latest paste, whoever made
    // it.
    Arr<FamilyInstance*> inOrder(const Arr<FamilyInstance*>& originals) const {
        Arr<FamilyInstance*> copies;
        for (const FamilyInstance* original : originals)
            for (const auto& [copy, of] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
                if (of == original->getId() && this->doc.getElement(copy))
                    copies.push_back(this->doc.template getElementAs<FamilyInstance>(copy));
        EXPECT_EQ(copies.size(), originals.size());
        return copies;
    }
    static void expectAt(const FamilyInstance* instance, const XYZ& place) {
        const XYZ at = instance->getTrf().getOrigin();
        EXPECT_LT(vecDist(at, place), 1e-9) << at.x << ' ' << at.y << ' ' << at.z;
    }
};

// ---- Another storey ----------------------------------------------------------------------------------------------

// Four levels, each on top of a slab 0.3 thick.
struct StoreyTest : PastingWorld<World> {
    Level* levels[4];
    Floor* slabs[4];

    // Gives levels at 0, 3.5, 7 and 10.5, with slabs[i] drawn at the height of levels[i]. The
    // tests count on equal indices belonging together. The one layered type of 0.3 serves for the
    // slabs here and, through slabs[0]->getTypeId(), for the roof and ceiling of a later test.
    StoreyTest() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            doc.setOwnerFamilyId(ElementId());
            const ElementId layers = draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            for (int i = 0; i < 4; ++i) {
                const double z = 3.5 * i;
                levels[i] = addLevel(z);
                slabs[i] = Floor::create(
                    &doc, layers, addSketch(addSketchPlane(levels[i]), {{0, 0, z}, {9, 0, z}, {9, 9, z}, {0, 9, z}}));
                // Ties the slab to its level, from which setHeightAboveLevel() then counts: -0.1
                // on slabs[2] means 7 - 0.1 = 6.9.
                slabs[i]->setAssocLevelId_Internal(levels[i]->getId());
            }
        });
    }
    // Uses a cube of 0.2 as the family's geometry.
    ElementId makeType(ElementId category, FamHost::FamilyHosts host = FamHost::None) {
        ElementId id;
        change([&] {
            auto* family = draw(new Family(&doc));
            family->setFamilyCategoryId(category);
            if (host != FamHost::None)
                family->addDummyRefTypeId(host);
            {
                // Holds only for this block, in which the sketch and the extrusion are drawn as
                // content of the family. The block has to end before the symbol is created, which
                // belongs to the project itself.
                const FamIdSetter content(&doc, family->getId());
                ExtrusionElem::create(
                    &doc,
                    addSketch(addSketchPlane(addPlane(2, 0)), {{0, 0, 0}, {0.2, 0, 0}, {0.2, 0.2, 0}, {0, 0.2, 0}}), 0,
                    0.2);
            }
            id = draw(family->createSymbol())->getId();
        });
        return id;
    }
    // `choose` gets the creator once it is initialized and has its insertion point, but before the
    // instance is made. It sets the host or the levels there and returns the status of doing so.
    // Creating and finishing follow in the same change, so a placed instance is a single undo
    // step.
    template <class Choose>
    FamilyInstance* place(ElementId type, const XYZ& at, Choose choose) {
        FamilyInstance* instance = nullptr;
        change([&] {
            FreeInstCreator creator(&doc, nullptr, type, true);
            EXPECT_EQ(creator.initialize(), Err_Success);
            creator.setInsertionPoint(at);
            EXPECT_EQ(choose(creator), Err_Success);
            EXPECT_EQ(creator.createFamilyInstance(&instance, FreeInstCreator::Permanent), Err_Success);
            EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, instance, FreeInstCreator::Permanent, false),
                      Err_Success);
        });
        return instance;
    }
    // Runs after each test of this fixture with the document as the test left it. What a test has
    // undone at its end is not covered by the check.
    void TearDown() override { expectSamePlacesInFile(doc); }
};

// Three ways of standing on a storey are pasted together from level 0 to level 2: the desk knows
// only its level, the column spans two levels, and the box is hosted by a slab. Each has to find
// its counterpart upstairs, and the originals must not move.
TEST_F(StoreyTest, ComponentsPastedUpstairsUseTheLevelsAndSlabsThere) {
    FamilyInstance* desk = nullptr;
    const ElementId deskType = makeType(OST_Furniture);
    change([&] {
        XYZ at(1, 1, 0.2);
        desk = draw(FamilyInstance::create(&doc, at.data(), deskType, nullptr, ElementId(), levels[0]->getId()));
    });
    FamilyInstance* column = place(makeType(OST_Columns, FamHost::Level), {3, 3, 0}, [&](FreeInstCreator& creator) {
        return creator.setColumnLevelData(levels[0]->getId(), levels[1]->getId(), false, 0);
    });
    FamilyInstance* box = place(makeType(OST_ElectricalFixtures), {5, 5, 0}, [&](FreeInstCreator& creator) {
        return creator.setFreeFamilyHostId(slabs[0]->getId());
    });
    // Puts the slab's height apart from its level's. A box that merely kept its distance to the
    // level would end at 7, one that really sits on the upper slab at 6.9. It also has to come
    // before `before` is filled, as the undo below takes back only the paste.
    change([&] { EXPECT_EQ(slabs[2]->setHeightAboveLevel(-0.1), Err_Success); });
    const std::vector<ElementId> before = doc.getAllElementIds();

    PasteOptions options;
    options.levelId = levels[2]->getId();
    const Arr<FamilyInstance*> copies = paste({desk, column, box}, options);
    ASSERT_EQ(copies.size(), 3);
    // The desk was 0.2 above level 0 and keeps that distance: 7 + 0.2 = 7.2.
    expectAt(copies[0], {1, 1, 7.2});
    EXPECT_EQ(copies[0]->getAssocLevelId(), levels[2]->getId());
    // Both ends move up by two storeys: the column from levels 0 and 1 now goes from level 2 to
    // level 3, with no offset at either end making up for a wrong level.
    for (int end : {0, 1}) {
        EXPECT_EQ(copies[1]->getRefId(end), levels[2 + end]->getId());
        EXPECT_NEAR(copies[1]->getRefLevelOffset(end), 0, 1e-9);
    }
    expectAt(copies[2], {5, 5, 6.9});
    EXPECT_EQ(copies[2]->getFreeFamilyHostId(), slabs[2]->getId());
    expectAt(desk, {1, 1, 0.2});
    expectAt(box, {5, 5, 0});
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(doc.getAllElementIds(), before);
    // Brings the copies back, so that TearDown() checks a document that contains them.
    ASSERT_TRUE(doc.getTransactions().redo());
}

// Whichever way it was moved there, and also where there is no slab.
TEST_F(StoreyTest, FurniturePastedUpstairsNoLongerFollowsItsOldSlab) {
    const ElementId type = makeType(OST_Furniture);
    FamilyInstance* desk = place(
        type, {5, 5, 0}, [&](FreeInstCreator& creator) { return creator.setFreeFamilyHostId(slabs[0]->getId()); });
    // Level 0 stands for "no level chosen", in which case only the translation decides where the
    // copy goes. With a level given, the tests pass a rise of 0 and leave the height to the level.
    const auto pasteTo = [&](int level, double rise) {
        PasteOptions options;
        options.trf = Trf::translation({0, 0, rise});
        if (level)
            options.levelId = levels[level]->getId();
        return paste({desk}, options)[0];
    };
    // The way without the clipboard: copied in place and then moved, both within one change. This
    // map leads from original to copy, the reverse of the clipboard's.
    const auto copyUp = [&](double rise) {
        kvo::Map<ElementId, ElementId> copies;
        change([&] {
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {desk->getId()}, &copies), Err_Success);
            EXPECT_EQ(transformElements(&doc, {copies.at(desk->getId())}, Trf::translation({0, 0, rise})), Err_Success);
        });
        return doc.getElementAs<FamilyInstance>(copies.at(desk->getId()));
    };
    // Has to happen before the rows are filled, since their initializers already do the pasting.
    // Storey 3 then has a level but nothing to stand on.
    change([&] { doc.deleteElementAndChildren(slabs[3]->getId()); });
    // The rows are evaluated from top to bottom and all copies stay in the document together. The
    // rises are whole storeys: 3.5 is one, 7 two and 10.5 three, so each way leads to the height
    // of a level, whether or not one was named.
    const struct {
        const char* how;
        FamilyInstance* copy;
        int storey;
    } rows[] = {{"to a level", pasteTo(1, 0), 1},
                {"upwards", pasteTo(0, 3.5), 1},
                {"to a level without slab", pasteTo(3, 0), 3},
                {"into the air", pasteTo(0, 10.5), 3},
                {"copied and moved", copyUp(7), 2}};
    // Called again after each change to the first slab. A copy on storey 1 or 2 must be hosted by
    // the slab of that storey, and one on storey 3 by none, which is the empty id.
    const auto expectInPlace = [&](const char* when) {
        for (const auto& [how, copy, storey] : rows) {
            ASSERT_TRUE(doc.getElement(copy->getId())) << how << when;
            EXPECT_NEAR(copy->getTrf().getOrigin().z, 3.5 * storey, 1e-9) << how << when;
            EXPECT_EQ(copy->getFreeFamilyHostId(), storey < 3 ? slabs[storey]->getId() : ElementId()) << how << when;
        }
    };
    expectInPlace("");
    // The original shows that the slab does carry its furniture along: the desk sinks to -0.1.
    // Only then does it mean something that the copies stay where they are.
    change([&] { EXPECT_EQ(slabs[0]->setHeightAboveLevel(-0.1), Err_Success); });
    EXPECT_NEAR(desk->getTrf().getOrigin().z, -0.1, 1e-9);
    expectInPlace(", first slab lowered");
    // Deletes the slab along with what depends on it. A copy that still had the old slab as its
    // host would be in danger of going too.
    change([&] { doc.deleteElementAndChildren(slabs[0]->getId()); });
    expectInPlace(", first slab deleted");
    // The opposite check: the two copies on storey 1 have to follow their new slab, to 3.5 + 0.2 =
    // 3.7. Without it, copies that had lost every host would only be noticed by their ids.
    change([&] { EXPECT_EQ(slabs[1]->setHeightAboveLevel(0.2), Err_Success); });
    EXPECT_NEAR(rows[0].copy->getTrf().getOrigin().z, 3.7, 1e-9);
    EXPECT_NEAR(rows[1].copy->getTrf().getOrigin().z, 3.7, 1e-9);
}

// Pasted beside the original, higher on the same level, and on another level.
TEST_F(StoreyTest, SlabsAndRoomsArePastedAtTheGivenOffset) {
    RoomElem* room = nullptr;
    Ceiling* ceiling = nullptr;
    const ProfileRoof* roof = nullptr;  // on its own work plane
    change([&] {
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 1}, {4, 0, 2})));
        roof = ProfileRoof::create(&doc, slabs[0]->getTypeId(), profile, 0, 4);
        ceiling = Ceiling::create(&doc, slabs[0]->getTypeId(),
                                  addSketch(addSketchPlane(levels[0]), {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}));
        ceiling->setAssocLevelId_Internal(levels[0]->getId());
        ceiling->setHeightAboveLevel(2);
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}), 3);
        const StringParameterValue number("101");
        EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &number), Err_Success);
    });
    // Compares elements by the lowest corner of their bounding boxes, which works alike for slab,
    // ceiling and roof and moves by exactly the offset of a pure translation.
    const auto lowOf = [](const Element* element) {
        Outline box;
        EXPECT_TRUE(element->getBBox(&box));
        return box.getMin();
    };
    // As in the test above, level 0 means that none is chosen. The last row names level 1 and also
    // moves by 3.5, the height of that level. The copies must rise by 3.5 and not by 7, so the two
    // are not added up. The room numbers go on from 101 because earlier copies stay in the
    // document.
    const struct {
        XYZ way;
        int level;
        const char* number;
    } rows[] = {{{20, 0, 0}, 0, "102"}, {{20, 20, 1}, 0, "103"}, {{0, 20, 3.5}, 1, "104"}};
    for (const auto& [way, level, number] : rows) {
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {slabs[0]->getId(), ceiling->getId(), roof->getId(), room->getId()}),
                  Err_Success);
        PasteOptions options;
        options.trf = Trf::translation(way);
        if (level)
            options.levelId = levels[level]->getId();
        Arr<ElementId> pasted;
        // The inner check is for the paste, the outer one for the result of change() itself, which
        // has to succeed as well.
        EXPECT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); }),
                  Err_Success);
        int numSlabs = 0;
        for (const ElementId id : pasted) {
            // The cast takes in all three kinds of slab, so the original is found by asking for
            // the more special classes and falls back to the floor. Other pasted elements that are
            // neither slab nor room are passed over.
            if (const auto* slab = doc.getElementAs<SketchedHost>(id)) {
                const Element* original = slabs[0];
                if (asKindOf<Ceiling>(slab))
                    original = ceiling;
                else if (asKindOf<ProfileRoof>(slab))
                    original = roof;
                EXPECT_LT(vecDist(lowOf(slab), lowOf(original) + way), 1e-6) << number << slab->debugGetClassName();
                ++numSlabs;
            } else if (const auto* copy = doc.getElementAs<RoomElem>(id)) {
                EXPECT_EQ(copy->getParameterValue(ROOM_NUMBER)->asString(), AString(number)) << "no two are alike";
            }
        }
        // The loop checks only what it finds; a slab, ceiling or roof that was not pasted would go
        // unnoticed without this count.
        EXPECT_EQ(numSlabs, 3);
    }
}

// ---- Along a wall ------------------------------------------------------------------------------------------------

using SignTest = PastingWorld<FurnishedProject>;

// The height is measured from the roof's nearest level, at 10.
TEST_F(SignTest, APitchedRoofIsPastedOntoTheChosenLevel) {
    const ProfileRoof* roof = nullptr;
    PasteOptions options;
    Arr<ElementId> pasted;
    // The profile starts at 11, which is 1 above the level at 10. On the level at 20 it should
    // start at 21, so the roof rises by 20 - 10 = 10, although `options` holds no translation.
    change([&] {
        addLevel(10);
        options.levelId = addLevel(20)->getId();
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 11}, {4, 0, 12})));
        roof = ProfileRoof::create(&doc, addLayers(0.3), profile, 0, 4);
    });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {roof->getId()}), Err_Success);
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    // The first roof found decides the test and returns. Reaching the end of the loop means that
    // there was none, which is a failure.
    for (const ElementId id : pasted)
        if (const auto* copy = doc.getElementAs<ProfileRoof>(id)) {
            Outline box, due;
            ASSERT_TRUE(roof->getBBox(&due) && copy->getBBox(&box));
            EXPECT_NEAR(box.getMin().z, due.getMin().z + 10, 1e-6);
            return;
        }
    ADD_FAILURE() << "not pasted";
}

// Pastes once along the wall and once upwards, for a straight and a round wall. The walls are 1
// thick, so a face lies 0.5 from the centre line: at y = 30.5 on the straight wall and at radius
// 9.5 on the round one. `turn` rotates about the centre of the arc, which keeps the point at
// radius 9.5 and thus on the face.
TEST_F(SignTest, ASignPastedAlongItsWallStaysOnIt) {
    const FamilySymbol* signs = addSocketFamily();
    Trf turn;
    turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, 0.1);
    for (const bool isRound : {false, true}) {
        VWall* wall = nullptr;
        change([&] {
            const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 1);
            const GLine line(XYZ(0, 30, 0), XYZ(10, 30, 0));
            // The cast gives both branches a common type; an arc and a line have none of their own
            // that the conditional could choose.
            wall = makeNewWall(WallClass::Basic, &doc, isRound ? static_cast<const GCurve&>(arc) : line, addLayers(1),
                               floor->getId(), 3);
        });
        const XYZ at = isRound ? XYZ(9.5, 0, 1) : XYZ(3, 30.5, 1);
        const int side = wall->getSideFaceId(0, true);
        // The second sign uses the work plane of the first.
        for (int i = 0; i < 2; ++i) {
            FamilyInstance* sign = placeOn(signs, wall, side, at, isRound ? XYZ(0, 1, 0) : XYZ(1, 0, 0));
            for (const Trf& way : {isRound ? turn : Trf::translation({2, 0, 0}), Trf::translation({0, 0, 0.5})}) {
                PasteOptions options;
                options.trf = way;
                const Arr<FamilyInstance*> copies = paste({sign}, options);
                ASSERT_EQ(copies.size(), 1);
                expectAt(copies[0], way.mapPoint(at));
                EXPECT_EQ(copies[0]->getWorkPlaneRefId(), wall->getId());
            }
        }
    }
}

TEST_F(SignTest, PastingASignInMidAirShowsAWarning) {
    const FamilySymbol* signs = addSocketFamily();
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 30, 0}, {10, 30, 0}, addLayers(1), 3); });
    FamilyInstance* sign = placeOn(signs, wall, wall->getSideFaceId(0, true), {3, 30.5, 1}, {1, 0, 0});
    // The first way slides the sign along the wall, from x = 3 to 5, where the face goes on. The
    // second takes it from y = 30.5 to 38.5, far from any face of this wall.
    for (const XYZ& way : {XYZ(2, 0, 0), XYZ(0, 8, 0)}) {
        // The warnings shown are cleared each time, so the count below belongs to this paste
        // alone.
        doc.getFailures()->clearShown();
        PasteOptions options;
        options.trf = Trf::translation(way);
        paste({sign}, options);
        EXPECT_EQ(doc.getFailures()->getShown().size(), way.y > 0 ? 1 : 0);
    }
}

// The restored plane comes after the one that is pasted with the sign and deleted again.
TEST_F(SignTest, ASignCanBeCutAndPastedAfterItsWallWasRestored) {
    const FamilySymbol* signs = addSocketFamily();
    ElementId wallId;
    // The wall is kept by its id, since it is deleted and restored below. `wall` is used only for
    // placing the sign, before the deletion.
    change([&] { wallId = addWall({0, 30, 0}, {10, 30, 0}, addLayers(1), 3)->getId(); });
    const auto* wall = doc.getElementAs<VWall>(wallId);
    const ElementId signId = placeOn(signs, wall, wall->getSideFaceId(0, true), {3, 30.5, 1}, {1, 0, 0})->getId();
    change([&] { doc.deleteElementAndChildren(wallId); });
    ASSERT_TRUE(doc.getTransactions().undo());
    // Cutting is copying followed by deleting. The paste then uses default options and puts the
    // sign back where it was, now that its original is gone.
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {signId}), Err_Success);
    change([&] { doc.deleteElementAndChildren(signId); });
    Arr<ElementId> pasted;
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, {}, &pasted), Err_Success); });
    ASSERT_EQ(pasted.size(), 1);
    EXPECT_EQ(doc.getElementAs<FamilyInstance>(pasted[0])->getWorkPlaneRefId(), wallId);
}

// A fixture is abstract until it has a TestBody(). The empty one lets a test create a second
// project as a local variable. The test framework does not run that object, so its SetUp() and
// TearDown() are not called.
struct OtherProject : FurnishedProject {
    void TestBody() override {}
};

TEST_F(SignTest, ASignPastedIntoAnotherProjectKeepsItsStorey) {
    FamilyInstance* sign = nullptr;
    const FamilySymbol* signs = addSocketFamily();
    change([&] {
        addLevel(10);
        sign = asKindOf<FamilyInstance>(Drawing::place(signs, {3, 5, 12}, addSketchPlane(addPlane(1, 5))));
    });
    ASSERT_TRUE(sign) << reason;
    // Storeys are compared by elevation because an id from one document says nothing in another.
    // The -1 for "no level" equals none of the elevations expected here.
    const auto heightOfStorey = [](const ADocument& in, const FamilyInstance* of) {
        const auto* level = in.getElementAs<Level>(of->getScheduleOnlyLevelId());
        return level ? level->getElevation() : -1;
    };
    EXPECT_EQ(heightOfStorey(doc, sign), 10);
    OtherProject other;
    other.change([&] { other.addLevel(10); });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {sign->getId()}), Err_Success);
    Arr<ElementId> pasted;
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, {}, &pasted), Err_Success); });
    ASSERT_FALSE(pasted.empty());
    EXPECT_EQ(heightOfStorey(other.doc, other.doc.getElementAs<FamilyInstance>(pasted[0])), 10);
}

// In the other project, the upper storey is 1 higher above the lower one.
TEST_F(SignTest, ElementsPastedIntoAnotherProjectStayOnTheirStorey) {
    KindFamily ledge;
    const TempFile file;
    ASSERT_EQ(ledge.make(OST_GenericModel, Template::Line), "");
    ASSERT_EQ(DocumentFile::saveAs(&ledge.doc, file.path.c_str()), Err_Success);
    ASSERT_EQ(load(file.path.c_str()), Err_Success);
    const FamilySymbol* signs = addSocketFamily();
    // The order matters: the expected rises go by index, and house[2] is used as a host below. 0
    // and 1 are the wall and pipe of the lower storey, 2 and 3 those of the upper one, 4 is the
    // roof, 5 and 6 are the free ledges, 7 is the sign and 8 the ledge on the wall.
    Arr<ElementId> house;
    change([&] {
        const ElementId layers = addLayers(0.3);
        const auto addStorey = [&](const Level* level) {
            const double z = level->getElevation();
            house.push_back(
                makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {9, 0, 0}), layers, level->getId(), 3)->getId());
            house.push_back(
                draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 1, z + 1}, {9, 1, z + 1}))->getId());
        };
        addStorey(floor);
        const Level* upper = addLevel(10);
        addStorey(upper);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(0, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 13}, {0, 4, 14})));
        house.push_back(ProfileRoof::create(&doc, layers, profile, 0, 9)->getId());
        for (const double height : {10, 12})
            house.push_back(placeAlong(findType("document", "Small"), {0, 2, height}, {9, 2, height})->getId());
        // Makes a work plane that refers to the upper level but stands upright. The origin is
        // first lifted to z = 10, the point about which the quarter turn is made, so it stays
        // there. The sign at {3, 0, 11} lies in this plane, 1 above the level.
        Trf upright;
        upright.setToRotationAtPoint({0, 0, 10}, {1, 0, 0}, std::numbers::pi / 2);
        upright = upright * Trf::translation({0, 0, 10});
        house.push_back(Drawing::place(signs, {3, 0, 11},
                                       draw(new SketchPlane(&doc, newOnDatumPlaneRef(upper), ElementId(), &upright)))
                            ->getId());
        house.push_back(
            placeAlong(findType("document", "Small"), {2, 0.15, 11}, {5, 0.15, 11}, doc.getElement(house[2]))->getId());
    });
    OtherProject other;
    PasteOptions onChosenLevel;
    other.change([&] {
        // The upper storey is at 11 instead of 10. The levels at 40 and 51 repeat that distance of
        // 11 for the paste onto a chosen level.
        other.addLevel(11);
        onChosenLevel.levelId = other.addLevel(40)->getId();
        other.addLevel(51);
    });
    // Takes `house` by reference, so it pastes whatever the array holds at the time of the call;
    // `rises` must have an entry for each element. The boxes are measured first, because with
    // `areGone` the originals are deleted between copying and pasting. Pasted elements whose
    // original is not in `house` are skipped. The undo at the end restores the originals for the
    // next call; the paste belongs to the other document and is not touched by it.
    const auto expectRises = [&](const PasteOptions& options, const std::vector<double>& rises, bool areGone = false) {
        std::vector<Outline> before(house.size());
        for (int i = 0; i < house.size(); ++i)
            ASSERT_TRUE(doc.getElement(house[i])->getBBox(&before[i]));
        EXPECT_EQ(copyToClipboard(&doc, nullptr, house), Err_Success);
        if (areGone)
            change([&] { doc.deleteElementsAndChildren(house); });
        other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr, options), Err_Success); });
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap()) {
            const auto number = std::ranges::find(house, original) - house.begin();
            Outline now;
            if (number == house.size())
                continue;
            ASSERT_TRUE(other.doc.getElement(copy)->getBBox(&now));
            EXPECT_NEAR(now.getMin().z - before[number].getMin().z, rises[number], 1e-6) << number;
        }
        if (areGone)
            doc.getTransactions().undo();
    };
    // Mirrors in the upright plane y = 20, which leaves heights alone, so the same rises are due
    // as without it.
    PasteOptions mirrored;
    mirrored.trf.setMirrorTrf({0, 20, 0}, {0, 1, 0});
    for (const PasteOptions& options : {PasteOptions(), mirrored})
        expectRises(options, {0, 0, 1, 1, 1, 1, 1, 1, 1});
    // Must be picked before the array is shortened to the first six. On the chosen level, the
    // lower storey goes from 0 to 40 and the upper one from 10 to 51, hence rises of 40 and 41.
    const Arr<ElementId> upstairs{house[3], house[5], house[6], house[7], house[8]};
    house.resize(6);
    expectRises(onChosenLevel, {40, 40, 41, 41, 41, 41});
    // Each one now has to find its storey without the walls and pipes around it, first with its
    // original still in the project and then without.
    for (const ElementId id : upstairs) {  // alone
        house = {id};
        expectRises({}, {1});
        expectRises({}, {1}, true);
    }
}

// In the other project, the upper storey is 1 higher.
TEST_F(SignTest, FittingsArePastedIntoTheShellOfAnotherProject) {
    KindFamily lamp;
    const TempFile file;
    ASSERT_EQ(lamp.make(OST_LightingFixtures, Template::Ceiling), "");
    ASSERT_EQ(DocumentFile::saveAs(&lamp.doc, file.path.c_str()), Err_Success);
    ASSERT_EQ(load(file.path.c_str()), Err_Success);
    const FamilySymbol *windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}),
                       *signs = addSocketFamily();
    const VWall* wall = nullptr;
    Ceiling* ceiling = nullptr;
    // Leaves its results in `wall` and `ceiling`, and the second call overwrites them. The
    // fittings are therefore placed between the two calls, while both still point into the first
    // project.
    const auto drawShell = [&](FurnishedProject& in, double z) {
        in.change([&] {
            const Level* level = in.addLevel(z);
            const ElementId layers = in.addLayers(0.3);
            wall = makeNewWall(WallClass::Basic, &in.doc, GLine({0, 0, z}, {9, 0, z}), layers, level->getId(), 3);
            ceiling = Ceiling::create(
                &in.doc, layers, in.addSketch(in.addSketchPlane(level), {{0, 0, z}, {9, 0, z}, {9, 9, z}, {0, 9, z}}));
            ceiling->setHeightAboveLevel(2);
        });
    };
    drawShell(*this, 10);
    Arr<ElementId> fittings;
    change([&] {
        // All three touch the shell at z = 10: the sign is on the wall's face, half of 0.3 from
        // its centre line, and the lamp is at 12, the height of the ceiling 2 above its level.
        fittings = {Drawing::place(windows, {3, 0, 11}, wall)->getId(),
                    Drawing::place(signs, {6, 0.15, 11}, wall)->getId(),
                    Drawing::place(findType("document", "Small"), {3, 3, 12}, ceiling)->getId()};
    });
    OtherProject other;
    drawShell(other, 11);
    EXPECT_EQ(copyToClipboard(&doc, nullptr, fittings), Err_Success);
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr), Err_Success); });
    for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (fittings.contains(original)) {
            const auto* pasted = other.doc.getElementAs<FamilyInstance>(copy);
            ASSERT_TRUE(pasted);
            // The other shell is the same but drawn at 11, so each fitting is due 1 higher with x
            // and y unchanged.
            expectAt(pasted, doc.getElementAs<FamilyInstance>(original)->getTrf().getOrigin() + XYZ(0, 0, 1));
        }
}

// ---- On its side -------------------------------------------------------------------------------------------------

using TiltTest = PastingWorld<FurnishedProject>;

TEST_F(TiltTest, AChairStaysUprightWhenPastedWithATilt) {
    FamilyInstance* chair = place(addFamily("Chair", OST_Furniture,
                                            [&](Family*) {
                                                addBlock({0, 0, 0}, {1, 1, 2});
                                            }),
                                  {1, 0, 0}, {0, 1, 0});
    FamilyInstance* pump = place(addFamily("Pump", OST_MechanicalEquipment,
                                           [&](Family*) {
                                               addBlock({0, 0, 0}, {1, 1, 2});
                                           }),
                                 {1, 0, 0});
    PasteOptions options;
    // A quarter turn about the y axis that takes x to z and z to -x. Both origins go from {1, 0,
    // 0} to {0, 0, 1}. The pump's axes turn along with it, while the chair only changes its place:
    // its x axis still points along y and its z axis up.
    options.trf.setToRotationAtPoint({0, 0, 0}, {0, 1, 0}, -M_PI / 2);
    const Arr<FamilyInstance*> copies = paste({chair, pump}, options);
    ASSERT_EQ(copies.size(), 2);
    EXPECT_TRUE(copies[0]->getTrf().isEqual(Trf({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 1})));
    EXPECT_TRUE(copies[1]->getTrf().isEqual(Trf({0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1})));
}

// ---- Another view ------------------------------------------------------------------------------------------------

TEST_F(StoreyTest, ArrowsHaveTheSamePaperSizeInEveryPlan) {
    ElementId type;
    DBViewPlan* plans[2];
    FamilyInstance* arrow = nullptr;
    change([&] {
        auto* family = draw(new Family(&doc));
        family->setFamilyCategoryId(OST_GenericAnnotation);
        family->setIs2d(true);
        {
            const FamIdSetter content(&doc, family->getId());
            draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId()));
            const SketchPlane* plane = addSketchPlane(addPlane(2, 0));
            CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {0, 0.1, 0})), plane->getId(),
                              CurveElem::Type::Symbolic);
        }
        type = draw(family->createSymbol())->getId();
        for (int i : {0, 1}) {
            plans[i] = draw(new DBViewPlan(&doc, ElementId(), levels[0]->getId()));
            // The second plan has twice the scale of the first, so an arrow of equal size on paper
            // is half as long in the model: 0.01 / 0.02 = 0.5.
            plans[i]->setViewFrameInfo(i ? 0.02 : 0.01, nullptr, nullptr, nullptr, nullptr);
        }
    });
    change([&] {
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, plans[0], type, {1, 2, 0}, &arrow), Err_Success);
    });
    PasteOptions options;
    options.trf = Trf::translation({3, 0, 0});
    const Arr<FamilyInstance*> copies = paste({arrow}, options, plans[0], plans[1]);
    ASSERT_EQ(copies.size(), 1);
    EXPECT_EQ(copies[0]->getOwnerDBViewId(), plans[1]->getId());
    EXPECT_EQ(arrow->getOwnerDBViewId(), plans[0]->getId());
    expectAt(copies[0], arrow->getTrf().getOrigin() + XYZ(3, 0, 0));
    // Measures the arrow as the given view draws it, along y, the direction of its line. Gives 0
    // if the view draws nothing or the graphics have no box.
    const auto getLength = [](const DBView* view, const FamilyInstance* shown) {
        Outline box;
        const Owner<GRep> graphics = view->getGRep(shown);
        return graphics && graphics->getBBox(&box) ? box.getSize().y : 0.0;
    };
    const double length = getLength(plans[0], arrow);
    // Two arrows that are not drawn at all would both measure 0 and pass the comparison below.
    EXPECT_GT(length, 0);
    EXPECT_NEAR(getLength(plans[1], copies[0]), 0.5 * length, 1e-9);
}

// ---- Another wall ------------------------------------------------------------------------------------------------

struct OtherWallTest : PastingWorld<DoorWorld> {};

// The walls run in opposite directions. Pasted 5 further in y, the door stays at x = 3, which is
// 12 - 3 = 9 from the start of the new wall. Its transform must remain a pure translation, not
// turned round with the wall.
TEST_F(OtherWallTest, PastedDoorsKeepTheirSideInTheNewWall) {
    VWall *old = nullptr, *found = nullptr;
    change([&] {
        old = addWall({0, 0, 0}, {10, 0, 0});
        found = addWall({12, 5, 0}, {0, 5, 0});
    });
    FamilyInstance* door = place({3, 0, 0}, old);
    PasteOptions options;
    options.trf = Trf::translation({0, 5, 0});
    const Arr<FamilyInstance*> copies = paste({door}, options);
    ASSERT_EQ(copies.size(), 1);
    EXPECT_EQ(copies[0]->getHostId(), found->getId());
    EXPECT_NEAR(copies[0]->getHostParam(), 9, 1e-9);
    EXPECT_TRUE(copies[0]->getTrf().isEqual(Trf::translation({3, 5, 0})));
    // The new wall has 12 * 0.9 = 10.8 without a door and loses 0.567 to it. After the undo it
    // must be whole again.
    EXPECT_NEAR(found->getGeometry()->computeVolume(), 12 * 0.9 - 0.567, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(found->getGeometry()->computeVolume(), 12 * 0.9, 1e-9);
    ASSERT_TRUE(doc.getTransactions().redo());
}

// The bounding box of a slanting wall extends far into the room.
TEST_F(OtherWallTest, ADoorIsNotPastedIntoADistantWall) {
    // At x = 4 the upper wall is at y = 2, while the door comes to y = 1. That point is still
    // inside the wall's bounding box, where y goes from 1 to 3, so a search by boxes alone would
    // accept this wall.
    VWall* wall = nullptr;
    Level* upper = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {8, 2, 0});
        upper = addLevel(4);
        makeNewWall(WallClass::Basic, &doc, GLine({0, 1, 4}, {8, 3, 4}), wallType, upper->getId(), 3.0);
    });
    const FamilyInstance* door = place({4, 1, 0}, wall);
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {door->getId()}), Err_Success);
    PasteOptions options;
    options.levelId = upper->getId();
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success); });
    // The paste itself succeeds; only the original door is left as an instance in the document.
    EXPECT_EQ(doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(), 1u);
}

struct RoundWallTest : PastingWorld<InsertWorld> {
    RoundWallTest() : PastingWorld(OST_Windows, "1000 x 1200", XYZ(-0.5, 0, 0), XYZ(0.5, 0, 1.2)) {}
};

TEST_F(RoundWallTest, PastedWindowsKeepTheirSpacingAndSillHeights) {
    VWall *straight = nullptr, *round = nullptr;
    DBView* plan = nullptr;
    change([&] {
        straight = addWall({0, 0, 0}, {10, 0, 0});
        // The arc has its centre at {0, 30, 0} and radius 10. The clicked point {0, 20, 0} lies at
        // an angle of -pi/2, about -1.57, well within its range from -2.5 to -0.5.
        const GArc arc({0, 30, 0}, {1, 0, 0}, {0, 1, 0}, 10, -2.5, -0.5);
        round = makeNewWall(WallClass::Basic, &doc, arc, wallType, level->getId(), 3.0);
        plan = draw(new DBViewPlan(&doc, ElementId(), level->getId()));
    });
    const Arr<FamilyInstance*> windows{place({3, 0, 1}, straight), place({6, 0, 1.5}, straight)};
    ASSERT_EQ(copyToClipboard(&doc, plan, {windows[0]->getId(), windows[1]->getId()}), Err_Success);
    const std::vector<ElementId> before = doc.getAllElementIds();
    // A click on the level offers no wall for the windows, so nothing may be created. The
    // clipboard has to survive this, as the next click pastes from it.
    EXPECT_TRUE(PasteTool(&doc, plan).click({0, 20, 0}, doc.getElement(level->getId())).empty());
    EXPECT_EQ(doc.getAllElementIds(), before);
    EXPECT_EQ(PasteTool(&doc, plan).click({0, 20, 0}, round).size(), 2);
    const Arr<FamilyInstance*> copies = inOrder(windows);
    ASSERT_EQ(copies.size(), 2);
    for (int i : {0, 1}) {
        EXPECT_EQ(copies[i]->getHostId(), round->getId());
        // The click is at z = 0, yet the windows keep their own sill heights of 1 and 1.5.
        EXPECT_NEAR(copies[i]->getTrf().getOrigin().z, i ? 1.5 : 1.0, 1e-9);
    }
    // On the round wall the host parameter is an angle. The windows are 3 apart, which along
    // radius 10 makes 3 / 10 = 0.3. The sign is left open, as it depends on the direction of the
    // wall.
    EXPECT_NEAR(std::fabs(copies[1]->getHostParam() - copies[0]->getHostParam()), 0.3, 1e-9);
    EXPECT_NEAR(straight->getGeometry()->computeVolume(), 9 - 2 * 0.36, 1e-9) << "only the originals open it";
}

}  // namespace
