// Assemblies are the same if a single transform maps all members of one onto those of the other.
#include "Formex/TrfRange.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Assemblies/AssemblyComponentDescriptor.h"
#include "TovelDB/Assemblies/AssemblyMatching.h"

#include <gtest/gtest.h>

// A member with a type and a position.
class Piece : public AssemblyComponentDescriptor {
    A_CLASS(Piece)
public:
    Piece(int type, const XYZ& place) : m_type(type), m_place(place) {}

protected:
    // Narrows range to the transforms that also carry this piece onto other: the shift between
    // their places, followed by any turn about the vertical axis there. For {3, 0, 0} and {5, 8,
    // 0} the shift is (2, 8, 0). False means that the types differ or that no transform is left
    // for all pieces compared so far.
    bool compareAndShrinkTrfRange_(const AssemblyComponentDescriptor& other, TrfRange& range, bool, bool, bool*,
                                   Owner<AssemblyMemberDifference>* difference) const override {
        const auto& piece = static_cast<const Piece&>(other);
        if (m_type != piece.m_type) {
            // The caller may pass no difference. A range that becomes empty leaves it untouched,
            // so a mismatch of places is not reported.
            if (difference)
                difference->reset(new AssemblyMemberDifferentType(ElementId(m_type), ElementId(piece.m_type)));
            return false;
        }
        TrfRange moves;
        moves.setEmpty();
        moves.addWithFreeTurn(Trf::translation(piece.m_place - m_place), m_place, {0, 0, 1});
        range.intersect(moves);
        return !range.isEmpty();
    }
    AssemblyComponentDescriptorType::Enum getType_() const override {
        return AssemblyComponentDescriptorType::FamilyInstance;
    }
    bool isLessForCompatibilityOrdering_(const AssemblyComponentDescriptor& other,
                                         Owner<AssemblyMemberDifference>*) const override {
        // Places are left out of the order, since they differ between arrangements that do match.
        return m_type < static_cast<const Piece&>(other).m_type;
    }

private:
    int m_type;
    XYZ m_place;
};
A_CLASS_DEF(Piece, AssemblyComponentDescriptor, A_KIND_ONLY)

namespace {

struct Row {
    int type;
    XYZ place;
};
OwnerArr<AssemblyComponentDescriptor> make(const std::vector<Row>& rows) {
    OwnerArr<AssemblyComponentDescriptor> pieces;
    for (const Row& row : rows)
        pieces.append(new Piece(row.type, row.place));
    return pieces;
}

TEST(AssemblyMatching, AssemblyMatchingFindsTheCommonTransform) {
    const auto table = make({{1, {0, 0, 0}}, {2, {3, 0, 0}}, {1, {0, 1, 0}}, {1, {0, 4, 0}}});
    // The same arrangement, rotated by 90 degrees, moved, and in a different order.
    TrfRange moves;
    EXPECT_TRUE(
        matchAssemblyMembers(table, make({{1, {5, 5, 0}}, {1, {1, 5, 0}}, {1, {4, 5, 0}}, {2, {5, 8, 0}}}), &moves));
    Trf move;
    // The quarter turn maps (x, y) to (-y, x), and the new origin then adds (5, 5). So the piece
    // of type 2 goes from (3, 0) over (0, 3) to (5, 8).
    move.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, std::acos(0.0));
    move.setOrigin({5, 5, 0});
    EXPECT_TRUE(moves.contains(move));
    // A mere shift would put the piece of type 2 at (8, 5), where the second arrangement has
    // nothing.
    EXPECT_FALSE(moves.contains(Trf::translation({5, 5, 0})));
}

TEST(AssemblyMatching, AssemblyMatchingReportsTheDifference) {
    const auto table = make({{1, {0, 0, 0}}, {2, {3, 0, 0}}});
    Owner<AssemblyMemberDifference> difference;
    TrfRange moves;
    EXPECT_FALSE(matchAssemblyMembers(table, make({{1, {0, 0, 0}}, {2, {4, 0, 0}}}), &moves, &difference));
    // The types agree and just the distance differs, 3 against 4, so there is no pair of members
    // to blame.
    EXPECT_FALSE(difference);
    // The failed match may have narrowed the range, so the next one starts with a new one.
    moves = TrfRange();
    EXPECT_FALSE(matchAssemblyMembers(table, make({{1, {0, 0, 0}}, {1, {3, 0, 0}}}), &moves, &difference));
    const auto* type = dynamic_cast<AssemblyMemberDifferentType*>(difference.get());
    ASSERT_TRUE(type);
    EXPECT_EQ(type->m_first, ElementId(2));
    EXPECT_EQ(type->m_second, ElementId(1));
    EXPECT_FALSE(matchAssemblyMembers(table, make({{1, {0, 0, 0}}}), &moves));
}

}  // namespace
