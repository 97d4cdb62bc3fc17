// Many cuts and changes of solids don't use the solid kernel. Their results must be the same as with the kernel: the
// same faces and edges at the same positions, with the same ids and histories.
#include "Formex/Cylinder.h"
#include "Samples.h"

#include <cmath>
#include <random>
#include <set>

namespace {
// Positions on a coarse grid, so that corners, edges and faces often coincide.
class Chance {
public:
    explicit Chance(unsigned seed) : m_engine(seed) {}
    int below(int count) { return int(m_engine() % unsigned(count)); }
    // Both limits can occur, in steps of 0.5: on(1, 6) draws one of the 11 values 1, 1.5 and so on
    // up to 6.
    double on(double low, double high) { return low + 0.5 * below(int(2 * (high - low)) + 1); }

private:
    std::mt19937 m_engine;
};

// The same solid created with and without the kernel.
class Twins {
public:
    // Runs the change on the first solid with false, then on the second with true, and compares
    // them. As the callable runs twice, random values must be drawn before it; a draw inside would
    // give the twins different shapes. Both runs may fail, but only with the same error, and both
    // solids must still be valid afterwards.
    template <class Change>  // the arguments are the solid and whether to force the kernel
    void change(Change&& change) {
        Err errors[2];
        for (int kernel = 0; kernel < 2; ++kernel)
            errors[kernel] = change(m_solids[kernel].get(), kernel != 0);
        EXPECT_EQ(errors[0], errors[1]);
        compare();
    }
    Twins() {
        for (int i = 0; i < 2; ++i) {
            m_solids[i].reset(new Geometry);
            m_solids[i]->setGenerator(&m_generators[i]);
        }
    }
    const Geometry& get() const { return *m_solids[0]; }

private:
    void compare() const {
        AString reason;
        for (const Owner<Geometry>& solid : m_solids)
            EXPECT_TRUE(solid->validate({}, &reason)) << reason.c_str();
        EXPECT_NEAR(m_solids[0]->computeVolume(), m_solids[1]->computeVolume(), 1e-5);
        // Lists what exists on one side only, with the midpoint of each edge and the area of each face.
        std::set<std::string> described[2];
        for (int k = 0; k < 2; ++k) {
            // The loop below relies on the order of this list: the names of the faces come first,
            // at their own index, then those of the edges.
            const std::vector<std::vector<int>> names = namesOf(*m_solids[k], m_generators[k]);
            for (std::size_t i = 0; i < names.size(); ++i) {
                XYZ at;
                if (const int faces = m_solids[k]->getNumFaces(); int(i) < faces)
                    at.x = m_solids[k]->getFace(int(i))->getArea();
                else
                    m_solids[k]->getEdge(int(i) - faces)->evalxyz(0.5, &at);
                std::string text;
                for (int key : names[i])
                    text += std::to_string(key) + " ";
                // Rounds to four decimals. The odd shift keeps simple fractions away from the
                // rounding limit: 0.03125 is 312.5 in these units, where a tiny error would give
                // 312 or 313, but 312.737 is rounded to 313 either way.
                for (int c = 0; c < 3; ++c)
                    text += std::to_string(std::lround(at[c] * 1e4 + 0.237)) + " ";
                // A set makes the order of faces and edges irrelevant. It also means that two
                // identical descriptions within a solid count as one.
                described[k].insert(text);
            }
        }
        for (int k = 0; k < 2; ++k)
            for (const std::string& text : described[k])
                EXPECT_TRUE(described[1 - k].contains(text))
                    << (k ? "only with the kernel: " : "only without it: ") << text;
    }
    // Separate generators let the ids develop independently, so that they can be compared. They
    // are declared before the solids and therefore destroyed after them, as the solids point to
    // them.
    LocalGeomGenerator m_generators[2];
    Owner<Geometry> m_solids[2];
};

// A wall, either straight or with a step in its outline, and sometimes with a vertical bore.
void raiseWall(Twins& twins, Chance& chance) {
    // Two of three walls are straight, 16 long and 1 thick. The others are 2 thick from x = 9 on.
    Owner<CurveLoop> outline =
        chance.below(3) ? rectangle(0, 0, 16, 1)
                        : makePolygon({{0, 0, 0}, {9, 0, 0}, {9, -1, 0}, {16, -1, 0}, {16, 1, 0}, {0, 1, 0}}, 11);
    OwnerArr<CurveLoop> profile = loops(std::move(outline));
    // With x up to 8 and a radius of 0.25, the bore stays inside the thin part, which ends at x =
    // 9.
    if (chance.below(4) == 0)
        profile.append(circle({chance.on(1, 8), 0.5, 0}, 0.25, 20));
    // Both twins are extruded the same way, so differences that show up later come from the cuts.
    twins.change([&](Geometry* solid, bool) { return extrudeLoops(solid, profile, {0, 0, 1}, 0, 8); });
}
void cutOpening(Twins& twins, Chance& chance, int number) {
    // The ranges reach past the wall, which is 16 long and 8 high. Openings can overlap its border
    // or miss it: x = -2 with a width of 1 ends at -1.
    const double x = chance.on(-2, 14), z = chance.on(-2, 7), width = chance.on(1, 6), height = chance.on(1, 6);
    // Three of four openings are rectangles. In the rest the slant, up to 0.75, lowers the right
    // end of the bottom edge and moves the top left corner outwards; it can still be drawn as 0.
    const double slant = chance.below(4) ? 0 : 0.25 * chance.below(4);
    const Owner<CurveLoop> loop =
        makePolygon({{x, 0, z}, {x + width, 0, z - slant}, {x + width, 0, z + height}, {x - slant, 0, z + height}}, 50);
    twins.change([&](Geometry* solid, bool forceKernel) {
        BooleanOptions options;
        options.index = number;
        options.forceKernel = forceKernel;
        return cutThrough(solid, *loop, {0, 1, 0}, options);
    });
}
// A box or wedge that either passes through the wall or ends in it.
void cutBySolid(Twins& twins, Chance& chance, int number) {
    const double x = chance.on(-2, 14), y = chance.on(-2, 1), z = chance.on(-2, 7);
    const double width = chance.on(1, 6), depth = chance.on(0.5, 6), height = chance.on(1, 12);
    LocalGeomGenerator generator;
    Geometry tool;
    tool.setGenerator(&generator);
    const bool isWedge = chance.below(3) == 0;
    ASSERT_EQ(extrudeLoops(&tool,
                           loops(isWedge ? makePolygon({{x, y, 0}, {x + width, y, 0}, {x, y + depth, 0}}, 30)
                                         : rectangle(x, y, x + width, y + depth, 30)),
                           {0, 0, 1}, z, z + height),
              0);
    // Both twins are cut with the same tool, so the first cut must leave it as it was.
    twins.change([&](Geometry* solid, bool forceKernel) {
        BooleanOptions options;
        options.index = number;
        options.forceKernel = forceKernel;
        return booleanSolidsCopySecondOperand(solid, tool, BooleanOperation::Difference, options);
    });
}
void cutByPlane(Twins& twins, Chance& chance, int number) {
    const XYZ normals[] = {{1, 0, 0}, {-1, 0, 0},   {0, 0, 1}, {0, 0, -1},
                           {1, 1, 0}, {-1, 0.5, 0}, {1, 0, 1}, {-0.3, 0.2, 1}};
    // The number passed to below() has to match the count of normals. The point lies within the
    // extents of the uncut wall, so the plane passes through these, though earlier cuts may have
    // removed what was there.
    const Plane plane(normals[chance.below(8)].unit(), {chance.on(4, 12), chance.on(0, 1), chance.on(3, 6)});
    twins.change([&](Geometry* solid, bool forceKernel) {
        BooleanOptions options;
        options.forceKernel = forceKernel;
        // The number of the step goes into the history, so that the faces of two successive plane
        // cuts can be told apart.
        const FaceHist history(FaceHistoryKind::SplitFace, 99, number);
        return trimByPlane(solid, plane, &history, nullptr, options);
    });
}

// Rectangular and L-shaped beams, whose ends are moved to a plane or a cylinder.
void sewEnds(Twins& twins, Chance& chance) {
    const OwnerArr<CurveLoop> profile = loops(
        chance.below(2) ? rectangle(0, 0, chance.on(1, 3), chance.on(1, 3))
                        : makePolygon({{0, 0, 0}, {3, 0, 0}, {3, 0.5, 0}, {0.5, 0.5, 0}, {0.5, 3, 0}, {0, 3, 0}}, 11));
    twins.change([&](Geometry* solid, bool) { return extrudeLoops(solid, profile, {0, 0, 1}, 0, 10); });
    for (int end = 0; end < 2; ++end) {
        // The beam runs from z = 0 to 10. Even at the steepest slope the ends can't cross: over a
        // profile of 3 by 3 the upper plane drops by at most 3, from 8 to 5, while the lower one
        // stays at or below 2.
        const XYZ point(0, 0, end ? chance.on(8, 14) : chance.on(-2, 2)),
            normal(0.25 * chance.below(3), 0.25 * chance.below(3), 1);
        const Plane plane(normal.unit(), point);
        const bool isRound = chance.below(3) == 0;
        // The axis is 6 away from the point, which equals the radius, so the near side of the
        // column passes through the height of the point at y = 1. The lower column lies below the
        // beam, the upper one above it.
        const Cylinder column({0, 1, point.z + (end ? 6 : -6)}, {1, 0, 0}, 6);
        twins.change([&](Geometry* solid, bool forceKernel) {
            BooleanOptions options;
            options.forceKernel = forceKernel;
            Arr<Face*> newFaces;
            // The loop index doubles as the tag of the face to move, 0 at the bottom and 1 at the
            // top. The top must still be found by its tag after the bottom has been moved.
            const Err err = SewShell(solid, isRound ? static_cast<const Surface&>(column) : plane,
                                     {solid->getFaceWithTag(end)}, &newFaces, options);
            EXPECT_EQ(newFaces.size(), 1);
            return err;
        });
    }
}
}  // namespace

TEST(FastPath, FastCutsMatchTheSolidKernel) {
    constexpr int seeds = 100;
    // Stops at the first seed that fails, whose number is in the trace. The check is also needed
    // because a failed ASSERT in a helper only leaves that helper.
    for (int seed = 0; seed < seeds && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Chance chance(seed);
        Twins twins;
        raiseWall(twins, chance);
        // A cut can remove the whole wall, and then there is nothing left for a second step.
        for (int step = 0; step < 2 && twins.get().hasFaces() && !HasFailure(); ++step) {
            const int kind = chance.below(4);
            SCOPED_TRACE(testing::Message() << "step " << step
                                            << (kind < 2    ? ", an opening"
                                                : kind == 2 ? ", a solid"
                                                            : ", a plane"));
            (kind < 2 ? cutOpening : kind == 2 ? cutBySolid : cutByPlane)(twins, chance, step);
        }
    }
}

TEST(FastPath, FastEndMovesMatchTheSolidKernel) {
    for (int seed = 0; seed < 40 && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Chance chance(seed);
        Twins twins;
        sewEnds(twins, chance);
    }
}

// Here the flag of the twins means something else: the first solid gets the operands one by one,
// the second gets them in one call. A message "only with the kernel" thus means "only when
// combined". Whether the kernel is forced is drawn once and applies to both.
TEST(FastPath, CombinedCutsMatchSingleCuts) {
    for (int seed = 0; seed < 60 && !HasFailure(); ++seed) {
        SCOPED_TRACE(testing::Message() << "seed " << seed);
        Chance chance(seed);
        Twins twins;
        raiseWall(twins, chance);
        LocalGeomGenerator generator;
        OwnerArr<Geometry> solids;
        OwnerArr<CurveLoop> outlines;
        std::vector<SecondOperand> operands;
        const BooleanOperation::Enum operation =
            chance.below(4) ? BooleanOperation::Difference : BooleanOperation::Union;
        for (int i = 0; i < 4; ++i) {
            const double x = chance.on(-2, 14), y = chance.on(-2, 1), z = chance.on(-2, 7), width = chance.on(1, 4),
                         height = chance.on(1, 6);
            SecondOperand& operand = operands.emplace_back();
            operand.index = i;
            // An outline can only take material away, so a union uses boxes alone.
            if (chance.below(2) && operation == BooleanOperation::Difference) {
                outlines.append(
                    makePolygon({{x, 0, z}, {x + width, 0, z}, {x + width, 0, z + height}, {x, 0, z + height}}, 50));
                operand.outline = outlines[outlines.size() - 1];
                operand.direction = {0, 1, 0};
            } else {
                solids.append(box({x, y, z}, {x + width, y + chance.on(1, 3), z + height}, &generator));
                operand.solid = solids[solids.size() - 1];
            }
        }
        const bool forceKernel = chance.below(2);
        twins.change([&](Geometry* solid, bool together) {
            BooleanOptions options;
            options.forceKernel = forceKernel;
            Err result = Err_Success;
            if (together)
                return booleanSolidsCopySecondOperands(solid, &operands, operation, options);
            // The single cuts run before the combined call, which gets a pointer to the list, so
            // they see the operands as they were drawn.
            for (const SecondOperand& operand : operands) {
                options.index = operand.index;
                // Earlier cuts may have used up the solid. The remaining operands are then skipped
                // as successes, and below the first error is the one that is kept.
                const Err err = !solid->hasFaces() ? Err_Success
                                : operand.solid
                                    ? booleanSolidsCopySecondOperand(solid, *operand.solid, operation, options)
                                    : cutThrough(solid, *operand.outline, operand.direction, options);
                result = result ? result : err;
            }
            return result;
        });
    }
}

// Six notches, 0.5 wide and 0.5 apart, cut into one side of a plate, so that a single edge is
// divided many times. They start at y = 2 and all reach the rim of the disc too, which is at y =
// 2.65 for the outermost corner, x = -3.
TEST(FastPath, ARowOfNotchesMatchesSingleCuts) {
    for (const bool isRound : {false, true}) {
        SCOPED_TRACE(isRound ? "in a disc" : "in a square");
        Twins twins;
        twins.change([&](Geometry* solid, bool) {
            return extrudeLoops(solid, loops(isRound ? circle({}, 4, 1) : rectangle(-4, -4, 4, 4)), {0, 0, 1}, 0, 1);
        });
        LocalGeomGenerator generator;
        OwnerArr<Geometry> notches;
        std::vector<SecondOperand> operands;
        // The shuffled order makes the index of an operand differ from its position in the list.
        // The ids have to follow the index in both ways of cutting.
        for (const int place : {3, 0, 4, 1, 5, 2}) {
            notches.append(box({place - 3.0, 2, -1}, {place - 2.5, 5, 2}, &generator));
            operands.push_back({.solid = notches[notches.size() - 1], .index = place});
        }
        twins.change([&](Geometry* solid, bool together) {
            BooleanOptions options;
            options.forceKernel = true;
            if (together)
                return booleanSolidsCopySecondOperands(solid, &operands, BooleanOperation::Difference, options);
            for (const SecondOperand& operand : operands) {
                options.index = operand.index;
                EXPECT_EQ(booleanSolidsCopySecondOperand(solid, *operand.solid, BooleanOperation::Difference, options),
                          Err_Success);
            }
            return Err_Success;
        });
    }
}
