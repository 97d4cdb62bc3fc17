// Members of different design options don't cut each other, nor do members that never exist at the same time. Members
// of the main model aren't cut by those of any option.
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/Phases.h"

#include <functional>

namespace {

// Draws pairs of elements that would cut each other, separates them by design option or by phase,
// and checks that the measured member is no longer affected. By names the ways to separate them:
// two different options, one option against the main model, or a first element that is demolished
// before the second is created. The constructor prepares the options, phases and families, and
// separate() applies one of these ways to a pair that is already drawn.
enum class By { Options, OneOption, Phases };

struct SeparateMembersTest : FramedHall {
    ElementId options[2], phases[3];
    // Keeps the symbol that type has at the start, because the tests overwrite type to choose what
    // drawLine() uses.
    FamilySymbol *timber = type, *concrete = nullptr, *post = nullptr;

    SeparateMembersTest() {
        concrete = BeamFamily{.width = 1.5, .material = StructuralMaterialType::Concrete}.load(&project);
        post = ColumnFamily().load(&project);
        change([&] {
            auto* set = building.draw(new DesignOptionSet(&project, "Halls"));
            for (ElementId& option : options)
                option = set->addOption("Hall")->getId();
            for (ElementId& phase : phases)
                phase = addPhase(&project);
        });
    }
    VWall* drawWall(const XYZ& from, const XYZ& to) {
        VWall* wall = nullptr;
        change([&] {
            const ElementId layers = building.draw(new BasicWallType(&project, 1, WallFunction::Exterior))->getId();
            wall = makeNewWall(WallClass::Basic, &project, GLine(from, to), layers, ground->getId(), 8);
            wall->setStructurallySignificant_(true);
        });
        return wall;
    }
    // The order of the arguments counts for By::OneOption: the first element goes into an option,
    // while the second gets an empty id and stays in the main model. The tests pass the member
    // they measure second, since it is the main model that must not be cut.
    void separate(Element* first, Element* second, By by) {
        change([&] {
            if (by == By::Phases) {
                first->setPhaseCreated_(phases[0]);
                first->setPhaseDemolished_(phases[1]);
                second->setPhaseCreated_(phases[2]);
            } else {
                first->setDesignOptionId(options[0]);
                second->setDesignOptionId(by == By::Options ? options[1] : ElementId());
            }
        });
    }
};

TEST_F(SeparateMembersTest, MembersAreNotCutByElementsThatNeverCoexist) {
    const auto beam = [&](const XYZ& from, const XYZ& to) { return drawLine(from, to); };
    const auto brace = [&](const XYZ& from, const XYZ& to) { return drawLine(from, to, StructuralType::Brace); };
    const struct {
        const char* name;
        FamilySymbol* type;
        std::function<FamilyInstance*(double)> drawMember;
        std::function<Element*(double)> drawOther;
    } rows[] = {
        {"a beam at a post", timber,
         [&](double x) {
             return beam({x, 0, 8}, {x + 10, 0, 8});
         },
         [&](double x) {
             return drawColumn(post, {x, 0, 0});
         }},
        {"a brace at a post", timber,
         [&](double x) {
             return brace({x, 0, 4}, {x + 6, 0, 8});
         },
         [&](double x) {
             return drawColumn(post, {x, 0, 0});
         }},
        {"a brace at a beam", timber,
         [&](double x) {
             return brace({x, 0, 8}, {x + 6, 0, 2});
         },
         [&](double x) {
             return beam({x - 5, 0, 8}, {x + 5, 0, 8});
         }},
        {"a joist at a girder", timber,
         [&](double x) {
             return beam({x, 0, 8}, {x + 10, 0, 8});
         },
         [&](double x) {
             return beam({x, -5, 8}, {x, 5, 8});
         }},
        {"a corner of concrete", concrete,
         [&](double x) {
             return beam({x, 0, 8}, {x + 10, 0, 8});
         },
         [&](double x) {
             return beam({x, 0, 8}, {x, 10, 8});
         }},
        {"a concrete joist at its girder", concrete,
         [&](double x) {
             return beam({x, 0, 8}, {x + 10, 0, 8});
         },
         [&](double x) {
             return beam({x, -5, 8}, {x, 5, 8});
         }},
        {"a concrete beam at a wall", concrete,
         [&](double x) {
             return beam({x, 0, 7}, {x + 10, 0, 7});
         },
         [&](double x) {
             return drawWall({x, -5, 0}, {x, 5, 0});
         }},
    };
    const auto isWhole = [](const FamilyInstance* member, double section) {
        return std::fabs(volumeOf(member) - section * vecDist(endOf(member, 0), endOf(member, 1))) < 1e-6;
    };
    double x = 0;
    for (const auto& row : rows)
        for (const By by : {By::Options, By::OneOption, By::Phases})
            for (const bool isJoinedBefore : {false, true}) {
                // The way of separating appears as its number in By: 0 for Options, 1 for
                // OneOption, 2 for Phases.
                SCOPED_TRACE(row.name + (", by " + std::to_string(int(by))) +
                             (isJoinedBefore ? ", joined before" : ""));
                type = row.type;
                // The pairs stay in the same project, so each gets its own place. They reach at
                // most from x - 5 to x + 10, far from the next pair.
                x += 100;
                FamilyInstance* member = row.drawMember(x);
                // Measured while the member is still alone and uncut. A timber beam of 10 has a
                // volume of 5 and so a section of 0.5; a post at its end would take 0.5 * 0.5 =
                // 0.25, and isWhole() would be false.
                const double section = volumeOf(member) / vecDist(endOf(member, 0), endOf(member, 1));
                Element* other = row.drawOther(x);
                // Proves that this pair does cut when nothing separates it. Otherwise the checks
                // below could pass for elements that never met.
                if (isJoinedBefore) {
                    join();
                    EXPECT_FALSE(isWhole(member, section));
                }
                separate(other, member, by);
                // Timber has to be whole as soon as the pair is separated. Concrete is exempt here
                // and is checked only after the next join().
                EXPECT_TRUE(type == concrete || isWhole(member, section)) << "at once";
                join();
                EXPECT_TRUE(isWhole(member, section)) << volumeOf(member);
            }
}

TEST_F(SeparateMembersTest, ABeamHasNoAttachmentToAPostThatNeverCoexists) {
    type = timber;
    Element* column = drawColumn(post, {0, 0, 0});
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    const auto showsAttachment = [&] {
        Arr<ElementId> params;
        beam->publicListParams(&params);
        return params.contains(STRUCTURAL_BEAM_START_ATTACHMENT_TYPE);
    };
    join();
    EXPECT_TRUE(showsAttachment());
    // There is no join() after this, so the parameter has to disappear through the change of
    // phases alone.
    separate(column, beam, By::Phases);
    EXPECT_FALSE(showsAttachment());
}

}  // namespace
