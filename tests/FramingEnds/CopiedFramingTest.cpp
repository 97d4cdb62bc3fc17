// Copied beams and posts are joined to whatever they meet, however they were copied.
#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"

#include <functional>

namespace {

// Adds posts, beams and a clipboard round trip to the hall. Members are remembered by id, because
// the tests look them up again after later changes, among the results of a paste or in the map
// from copies to originals.
struct CopiedFramingTest : FramedHall {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    Arr<ElementId> posts, beams;

    // Posts of 0.5, 10 apart. They shorten the beam between them by 0.25 at each end.
    void drawPosts(double y, const Level* from, const Level* to) {
        for (const double x : {0.0, 10.0})
            change([&] { posts.push_back(ColumnFamily::place(&building, post, {x, y, 0}, from, to)->getId()); });
    }
    // The line runs between the centres of the posts that drawPosts puts at x = 0 and x = 10, so a
    // joined beam is 9.5 long.
    void drawBeam(double y, double z) { beams.push_back(drawLine({0, y, z}, {10, y, z})->getId()); }
    // In the plane of the roof's level.
    ElementId drawBeamOnRoof() {
        ElementId id;
        change([&] {
            // This beam gets a sketch plane on the roof and the roof as its level, so the tests
            // that use it can check that a pasted copy follows its level rather than its former
            // height.
            id = building
                     .draw(FamilyInstance::create(&project, new GLine({0, 0, 8}, {10, 0, 8}), type->getId(),
                                                  StructuralType::Beam, building.addSketchPlane(roof)->getId(),
                                                  roof->getId()))
                     ->getId();
        });
        return id;
    }
    // Copies and pastes within a single change of the same project. The clipboards are emptied
    // afterwards so that nothing is carried over into the next paste.
    void paste(const Arr<ElementId>& ids, const PasteOptions& options) {
        change([&] {
            EXPECT_EQ(copyToClipboard(&project, nullptr, ids), Err_Success);
            EXPECT_EQ(pasteFromClipboard(&project, nullptr, options), Err_Success);
        });
        clearClipboards();
    }
};

// Runs six ways of copying, each once with the beam and once with the posts as the copied part.
// The counterpart already stands at the destination, and the copy has to join it. Wherever the
// beam comes from, it must end up as short as one that was drawn and joined in place.
TEST_F(CopiedFramingTest, CopiedMembersJoinWhatTheyMeet) {
    const Trf aside = Trf::translation({0, 20, 0});
    const Level* upper = nullptr;
    change([&] { upper = building.addLevel(16); });
    // Shared by the two lambdas below: copy fills it from originals to copies, and shift moves the
    // copies of the latest call.
    kvo::Map<ElementId, ElementId> copies;
    const auto copy = [&](const Arr<ElementId>& ids) {
        copies.clear();
        EXPECT_EQ(copyElementsInPlace(&project, nullptr, ids, &copies), Err_Success);
    };
    const auto shift = [&] {
        kvo::Set<ElementId> ids;
        for (const auto& [original, id] : copies)
            ids.insert(id);
        transformElements(&project, ids, aside);
    };
    struct Kind {
        const char* name;
        // Tells the loop where to draw the counterpart: one storey up at y = 0, or 20 aside on the
        // same storey.
        bool goesUp;
        std::function<void(const Arr<ElementId>&)> bring;
    };
    const Kind kinds[] = {
        {"moved at once", false, [&](const Arr<ElementId>& ids) { change([&] { copy(ids), shift(); }); }},
        {"moved later", false, [&](const Arr<ElementId>& ids) { change([&] { copy(ids); }), change(shift); }},
        {"pasted", false,
         [&](const Arr<ElementId>& ids) {
             paste(ids, {aside, ElementId(), false, {}});
         }},
        {"pasted upstairs", true,
         [&](const Arr<ElementId>& ids) {
             // No translation is given, so the target level alone has to raise the copies from the
             // roof at 8 to 16.
             paste(ids, {Trf(), upper->getId(), false, {}});
         }},
        {"in a group", false,
         [&](const Arr<ElementId>& ids) {
             // The originals become the first group, and place adds a second one 20 aside.
             change([&] { ElementGroup::create(&project, ids, "Frame")->place(aside); });
         }},
        {"in a row", false,
         [&](const Arr<ElementId>& ids) { change([&] { BaseArray::create(&project, ids, aside, 2); }); }},
    };
    for (const Kind& kind : kinds)
        for (const bool arePostsCopied : {false, true}) {
            SCOPED_TRACE(std::string(kind.name) + (arePostsCopied ? ", posts" : ", beam"));
            // The members of the previous round have been deleted, so their ids must not be used
            // again.
            posts.clear(), beams.clear();
            drawPosts(0, ground, roof);
            drawBeam(0, 8);
            join();
            // Taken before the counterpart is drawn. That adds its own ids to the other list.
            const Arr<ElementId> copied = arePostsCopied ? posts : beams;
            const double y = kind.goesUp ? 0 : 20;
            if (arePostsCopied)
                drawBeam(y, kind.goesUp ? 16 : 8);
            else
                drawPosts(y, kind.goesUp ? roof : ground, kind.goesUp ? upper : roof);
            // The counterpart was drawn after join(), which isn't called again, so the shortening
            // checked below has to come from this step.
            kind.bring(copied);
            int numBeams = 0;
            kvo::Set<ElementId> drawn;
            for (const ElementId id : project.getAllElementIds()) {
                const Element* element = project.getElement(id);
                const auto* member = asKindOf<const FamilyInstance>(element);
                // Collects what this round made: members that stand on their own, not those nested
                // in a family, and also the group or array holding them. Levels and loaded
                // families stay for the next round.
                if ((member && !member->isInAFamily()) || asKindOf<const ElementGroup>(element) ||
                    asKindOf<const BaseArray>(element))
                    drawn.insert(id);
                if (!member || member->getStructType() != StructuralType::Beam)
                    continue;
                ++numBeams;
                // The section has an area of 0.5 and each post takes 0.25 off the beam, so (10 - 2
                // * 0.25) * 0.5 = 4.75.
                EXPECT_NEAR(volumeOf(member), 4.75, 1e-6) << endOf(member, 0).y << ' ' << endOf(member, 0).z;
            }
            // One is the original. The other is its copy, or the beam drawn for the copied posts.
            EXPECT_EQ(numBeams, 2);
            // Deleting waits until the loop over the ids is done. It empties the hall, so beams of
            // an earlier round can't be counted or joined in the next.
            change([&] { project.deleteElementsAndChildren(drawn); });
        }
}

// Pastes a whole frame into a project with the same level heights, first without its families and
// then with a post and a beam family loaded beforehand. The beam must be shortened at both posts
// either way.
TEST_F(CopiedFramingTest, BeamsPastedIntoAnotherProjectEndAtTheirPosts) {
    drawPosts(0, ground, roof);
    drawBeam(0, 8);
    join();
    Arr<ElementId> frame = posts;
    frame.append(beams);
    for (const bool areFamiliesLoaded : {false, true}) {
        ADocument other;
        World::changeIn(&other, [&] {
            initStyleSettings(&other, UnitSystem::Metric);
            for (const double height : {0, 8})
                Drawing(&other).addLevel(height);
        });
        if (areFamiliesLoaded) {
            ColumnFamily{0.5}.load(&other);
            BeamFamily{.originAboveBottom = 0.5}.load(&other);
        }
        EXPECT_EQ(copyToClipboard(&project, nullptr, frame), Err_Success);
        World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success); });
        // Maps ids in the other project to ids in this one, so the key is looked up in other and
        // the value is compared with beams[0]. It has to be read before the clipboards are
        // cleared.
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
            if (original == beams[0]) {
                EXPECT_NEAR(volumeOf(other.getElementAs<FamilyInstance>(copy)), 4.75, 1e-6) << areFamiliesLoaded;
            }
        clearClipboards();
    }
}

// The roof of the other project is 1 higher.
TEST_F(CopiedFramingTest, BeamsOnALevelArePastedAtTheGivenOffsetIntoAnotherProject) {
    const ElementId beam = drawBeamOnRoof();
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        for (const double height : {0, 9})
            Drawing(&other).addLevel(height);
    });
    EXPECT_EQ(copyToClipboard(&project, nullptr, {beam}), Err_Success);
    Arr<ElementId> pasted;
    World::changeIn(&other, [&] {
        // The empty level id names no target level. The offset moves the beam only in y, so the
        // rise from 8 to 9 has to come from the other project's roof.
        EXPECT_EQ(pasteFromClipboard(&other, nullptr, {Trf::translation({0, 20, 0}), ElementId(), false, {}}, &pasted),
                  Err_Success);
    });
    clearClipboards();
    // Stops here if nothing was pasted, because the next line reads the first id.
    ASSERT_FALSE(pasted.empty());
    expectEnd(other.getElementAs<FamilyInstance>(pasted[0]), 0, {0, 20, 9}, "pasted");
}

// The roof of the other project is 1 higher.
TEST_F(CopiedFramingTest, BeamsArePastedWithTheirWallsIntoAnotherProject) {
    Arr<ElementId> ids;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        for (const double x : {0.0, 10.0})
            ids.push_back(
                makeNewWall(WallClass::Basic, &project, GLine({x, -1, 8}, {x, 1, 8}), layers, roof->getId(), 3)
                    ->getId());
    });
    // The beam comes third, after the two walls, which is why ids[2] is looked up below. It lies 4
    // above the roof on which the walls are based.
    ids.push_back(drawLine({0, 0, 12}, {10, 0, 12})->getId());
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        for (const double height : {0, 9})
            Drawing(&other).addLevel(height);
    });
    EXPECT_EQ(copyToClipboard(&project, nullptr, ids), Err_Success);
    World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success); });
    for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
        if (original == ids[2])
            expectEnd(other.getElementAs<FamilyInstance>(copy), 0, {0, 0, 13}, "pasted");
    clearClipboards();
}

// The roof of the other project is 1 higher.
TEST_F(CopiedFramingTest, ABracePastedAloneReachesTheRoofOfAnotherProject) {
    // The foot is at the ground's height and the top at the roof's. Nothing else is copied, so the
    // levels alone can tell where the ends belong.
    const FamilyInstance* brace = drawLine({0, 0, 0}, {4, 0, 8}, StructuralType::Brace);
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        for (const double height : {0, 9})
            Drawing(&other).addLevel(height);
    });
    EXPECT_EQ(copyToClipboard(&project, nullptr, {brace->getId()}), Err_Success);
    Arr<ElementId> pasted;
    World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr, {}, &pasted), Err_Success); });
    clearClipboards();
    ASSERT_FALSE(pasted.empty());
    for (const int end : {0, 1})
        expectEnd(other.getElementAs<FamilyInstance>(pasted[0]), end, {4.0 * end, 0, 9.0 * end}, "pasted");
}

TEST_F(CopiedFramingTest, GroupedBeamsOnALevelArePastedToTheSelectedLevel) {
    const ElementId beam = drawBeamOnRoof();
    const ElementGroup* group = nullptr;
    PasteOptions options;
    options.trf = Trf::translation({0, 20, 0});
    change([&] {
        group = ElementGroup::create(&project, {beam}, "Frame");
        // The offset has no vertical part, so the rise from 8 to 16 has to come from this level,
        // although it is the group that is pasted and not the beam itself.
        options.levelId = building.addLevel(16)->getId();
    });
    paste({group->getId()}, options);
    for (const ElementId id : project.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
        if (id != beam)
            expectEnd(project.getElementAs<FamilyInstance>(id), 0, {0, 20, 16}, "pasted");
}

TEST_F(CopiedFramingTest, PastedBeamsKeepTheirDistanceFromThePostTops) {
    drawPosts(0, ground, roof);
    // The beam lies at 5 and the posts end at 8, which leaves a distance of 3.
    drawBeam(0, 5);
    join();
    PasteOptions upstairs;
    const IntegerParameterValue byDistance(FamInstStructuralAttachment::AttachmentType::Distance);
    change([&] {
        // Both ends are set to keep a distance. This loop's type hides the beam type of the same
        // name in the fixture.
        for (const ElementId type : {STRUCTURAL_BEAM_START_ATTACHMENT_TYPE, STRUCTURAL_BEAM_END_ATTACHMENT_TYPE})
            EXPECT_EQ(project.getElement(beams[0])->setParameterValue(type, &byDistance), Err_Success);
        upstairs.levelId = building.addLevel(16)->getId();
    });
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&project, nullptr, {posts[0], posts[1], beams[0]}), Err_Success);
    change([&] { EXPECT_EQ(pasteFromClipboard(&project, nullptr, upstairs, &pasted), Err_Success); });
    clearClipboards();
    for (const ElementId id : pasted)
        if (const auto* beam = project.getElementAs<FamilyInstance>(id);
            beam && beam->getStructType() == StructuralType::Beam)
            expectEnd(beam, 0, {0, 0, 13}, "upstairs");
}

// Each bay contains its right post; its left post belongs to the previous bay.
TEST_F(CopiedFramingTest, MovingABeamOffItsPostsAffectsEveryBay) {
    // The leftmost post stays outside the array, because no earlier bay could supply it.
    drawColumn(post, {0, 0, 0});
    const FamilyInstance *right = drawColumn(post, {10, 0, 0}), *beam = drawLine({0, 0, 8}, {10, 0, 8});
    join();
    const BaseArray* row = nullptr;
    change([&] {
        // The beam is listed first, so getMember(bay)[0] below is the beam of that bay.
        row = BaseArray::create(&project, {beam->getId(), right->getId()}, Trf::translation({10, 0, 0}), 3);
    });
    move(beam, {0, 5, 0});
    for (const int bay : {0, 1, 2})
        for (const int end : {0, 1})
            expectEnd(project.getElementAs<FamilyInstance>(row->getMember(bay)[0]), end, {10.0 * (bay + end), 5, 8},
                      "moved aside");
}

}  // namespace
