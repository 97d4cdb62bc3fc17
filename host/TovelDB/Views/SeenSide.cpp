/*
 * Reduces the outlines of a cylindrical face to the half that the viewer sees. Each outline is cut
 * at the plane through the axis that separates the visible half from the hidden one. The open
 * pieces this leaves are then joined to closed outlines along the two lines where that plane meets
 * the surface. For a whole tube, the half circles at both ends become a single outline.
 */
#include "TovelDB/Views/SeenSide.h"

#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

using Chain = std::vector<XYZ>;

constexpr double kLeast = 1e-4;  // narrower strips in front of the axis are invisible

// The visible pieces of the outlines. Each open piece ends on the two lines where the surface turns away from the
// viewer; completely visible outlines stay closed.
struct Pieces {
    std::vector<Chain> open, closed;
    XYZ front;  // perpendicular to the axis; points in front of the axis are visible
    XYZ center;

    // Signed distance in front of the plane through the axis.
    double getLead(const XYZ& point) const { return vecDot(point - center, front); }
    bool isSeen(const XYZ& point) const { return getLead(point) > -kLeast; }
    XYZ cross(const XYZ& from, const XYZ& to) const {
        const double before = getLead(from), after = getLead(to);
        // From 3 in front to 1 behind, the crossing is at 3 / (3 + 1), three quarters of the way.
        // Equal distances would divide by zero.
        return before == after ? from : from + before / (before - after) * (to - from);
    }

    void add(const Chain& outline) {
        const auto isHidden = [&](const XYZ& point) { return !isSeen(point); };
        const auto hidden = std::find_if(outline.begin(), outline.end(), isHidden);
        if (hidden == outline.end()) {
            closed.push_back(outline);
            return;
        }
        // Starting at a hidden point ensures that a piece is opened before points are added to it,
        // that the start of the list splits no piece, and that the last step closes the final one.
        // If points 0 and 3 of four are seen, the walk from 1 gives one piece: crossing, 3, 0,
        // crossing. A wholly hidden outline gives none.
        const std::size_t count = outline.size(), first = std::distance(outline.begin(), hidden);
        for (std::size_t i = 0; i < count; ++i) {
            const XYZ &from = outline[(first + i) % count], &to = outline[(first + i + 1) % count];
            if (isSeen(to) && !isSeen(from))
                open.push_back({cross(from, to)});
            if (isSeen(to))
                open.back().push_back(to);
            else if (isSeen(from))
                end(cross(from, to));
        }
    }

private:
    void end(const XYZ& point) {
        Chain& chain = open.back();
        chain.push_back(point);
        if (std::none_of(chain.begin(), chain.end(), [&](const XYZ& at) { return getLead(at) > kLeast; }))
            open.pop_back();  // it only touches the line
    }
};

// Each piece has two ends. Along each line, the face is between the first and second end, the third and fourth, and so
// on.
std::vector<int> findPartners(const std::vector<Chain>& pieces, const XYZ& center, const XYZ& side, const XYZ& axis) {
    std::vector<std::pair<double, int>> ends[2];
    for (int i = 0; i < int(2 * pieces.size()); ++i) {
        // Ends are numbered by piece: 2 * n is the front of piece n and 2 * n + 1 its back.
        const XYZ& point = i % 2 ? pieces[i / 2].back() : pieces[i / 2].front();
        // The sign of the distance sideways selects one of the two lines.
        ends[vecDot(point - center, side) > 0.0].push_back({vecDot(point, axis), i});
    }
    std::vector<int> partners(2 * pieces.size(), -1);
    for (auto& line : ends) {
        std::sort(line.begin(), line.end());
        // Ends at heights 0, 2, 5 and 9 are paired as 0 with 2 and 5 with 9. With an odd number,
        // the last one keeps -1.
        for (std::size_t i = 0; i + 1 < line.size(); i += 2) {
            partners[line[i].second] = line[i + 1].second;
            partners[line[i + 1].second] = line[i].second;
        }
    }
    return partners;
}

}  // namespace

std::vector<std::vector<XYZ>> getSeenSide(const Face& face, const Cylinder& surface,
                                          const std::vector<std::vector<XYZ>>& outlines, const XYZ& towardsEye) {
    const XYZ axis = surface.getAxis();
    XYZ front = towardsEye - vecDot(towardsEye, axis) * axis;
    // When looking along the axis, nothing remains of the direction across it, and no part is
    // returned.
    if (outlines.empty() || outlines[0].empty() || vecUnit(&front) != Err_Success)
        return {};
    const XYZ point = outlines[0][0], outwards = point - surface.getCenter();
    // Negative if the face's normal points to the axis, as inside a hole. The viewer then sees the
    // half beyond the axis, so the front is reversed.
    const double facing = vecDot(face.getNormal(point), outwards - vecDot(outwards, axis) * axis);
    Pieces pieces;
    pieces.center = surface.getCenter();
    pieces.front = facing < 0.0 ? -front : front;
    for (const Chain& outline : outlines)
        pieces.add(outline);

    std::vector<Chain> seen = std::move(pieces.closed);
    // The unreversed front serves here too: its sign only swaps the two lines, not the pairs on
    // them.
    const std::vector<int> partners = findPartners(pieces.open, pieces.center, vecCross(axis, front), axis);
    std::vector<bool> isUsed(pieces.open.size());
    for (std::size_t first = 0; first < pieces.open.size(); ++first) {
        Chain joined;
        // Enters a piece at one end, leaves at the other (end ^ 1) and goes on at that one's
        // partner. With partners 1 and 2, and 3 and 0, the walk takes piece 0, then piece 1, and
        // stops on returning to 0.
        for (int end = int(2 * first); end >= 0 && !isUsed[end / 2]; end = partners[end ^ 1]) {
            const Chain& piece = pieces.open[end / 2];
            isUsed[end / 2] = true;
            // Entered at its back, a piece is added in reverse so that the outline stays
            // continuous.
            if (end % 2)
                joined.insert(joined.end(), piece.rbegin(), piece.rend());
            else
                joined.insert(joined.end(), piece.begin(), piece.end());
        }
        if (!joined.empty())
            seen.push_back(std::move(joined));
    }
    return seen;
}
