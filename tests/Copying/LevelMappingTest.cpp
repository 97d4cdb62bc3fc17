// Elements copied from several storeys keep their order and are assigned to the nearest levels.
#include "Copying/LevelMapping.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

namespace {

// Levels drawn in doc are mapped to those of a second document, target, at 0, 4, 8 and 12. map
// draws the source levels, calls mapLevelsOfCut and gives back its error together with the
// elevations found. The last test asks for the nearest level directly.
struct LevelMappingTest : World {
    ADocument target;
    Drawing there{&target};

    LevelMappingTest() {
        initStyleSettings(&target, UnitSystem::Metric);
        changeIn(&target, [&] {
            for (const double elevation : {0.0, 4.0, 8.0, 12.0})
                there.addLevel(elevation);
        });
    }
    // Returns the mapped levels; the level at 4 stays.
    Err map(const std::vector<double>& from, unsigned mode, std::vector<double>* to) {
        LevelCutLevelInfoSet levels;
        change([&] {
            for (const double elevation : from)
                levels.insert(LevelCutLevelInfo(addLevel(elevation), true));
        });
        bool areKept = false;
        Err err = Err_Success;
        changeIn(&target, [&] { err = mapLevelsOfCut(&doc, &target, mode, 0.0, 4.0, &levels, &areKept); });
        // A level without a partner is left out, so the result can be shorter than the input.
        for (const LevelCutLevelInfo& level : levels)
            if (const auto* found = target.getElementAs<Level>(level.m_mappedLevelId))
                to->push_back(found->getElevation());
        return err;
    }
};

TEST_F(LevelMappingTest, EachLevelIsMappedToADifferentOne) {
    const struct {
        std::vector<double> from;
        std::vector<double> to;
        Err err;
    } cases[] = {
        {{0, 4, 8}, {0, 4, 8}, Err_Success},   {{4, 9}, {4, 8}, Err_Success},
        {{4, 9, 10}, {4, 8, 12}, Err_Success}, {{3}, {4}, Err_Success},
        {{4, 13, 20}, {4, 12}, Err_Cancelled}, {{1, 3, 4}, {0, 4}, Err_Cancelled},
    };
    // In {4, 9, 10}, 9 takes the 8, so 10 must go on to 12. In {1, 3, 4}, two levels lie below 4
    // but only 0 is there for them, so one is left over and the mapping is cancelled.
    for (const auto& each : cases) {
        std::vector<double> to;
        EXPECT_EQ(map(each.from, 0, &to), each.err);
        EXPECT_EQ(to, each.to);
    }
}

TEST_F(LevelMappingTest, MissingLevelsAreCreatedIfAllowed) {
    std::vector<double> to;
    EXPECT_EQ(map({4, 13, 20}, LevelMappingMode::CreateMissing, &to), Err_Success);
    // 13 still takes the existing 12; only 20, for which nothing is left above, gets a new level.
    EXPECT_EQ(to, (std::vector<double>{4, 12, 20}));
}

TEST_F(LevelMappingTest, ElevationsAreAssignedToTheNearestLevel) {
    // At 6, halfway between 4 and 8, the upper level wins and the offset is 6 - 8 = -2. The offset
    // of 5e-10 must not be rounded away, as it is far above the tolerance.
    const struct { double asked, chosen; } cases[] = {{4 + 5e-10, 4}, {5.9, 4}, {6, 8}, {15, 12}, {-3, 0}};
    for (const auto& [asked, chosen] : cases) {
        ElementId id;
        double offset = 0.0;
        ASSERT_EQ(findBestMatchingLevel(&target, asked, &id, &offset), Err_Success);
        EXPECT_EQ(target.getElementAs<Level>(id)->getElevation(), chosen) << asked;
        EXPECT_NEAR(offset, asked - chosen, 1e-12);
    }
    ADocument empty;
    EXPECT_EQ(findBestMatchingLevel(&empty, 0.0, nullptr, nullptr), Err_NotFound);
}

}  // namespace
