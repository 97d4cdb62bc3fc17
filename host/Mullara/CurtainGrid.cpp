/*
 * Computes where the cells and mullions of a curtain grid lie and how large they are. Each
 * GridAxis keeps the lines of one direction sorted by distance, and CurtainGrid combines two of
 * them with a frame and the reaches of the mullions. A place is named by the tags of the lines
 * where it starts, so moving a line doesn't rename it. CurtainGrid::getRoom does the main
 * calculation for getSize and getPlacement. Lines and reaches must be entered first, because they
 * decide which places have room.
 */
#include "Mullara/CurtainGrid.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>

A_RECORD_DEF(GridPlace)
A_FIELDS(GridPlace, 1, A_F(hostId), A_F(kind), A_F(lines))
A_RECORD_DEF(GridAxis)
A_FIELDS(GridAxis, 1, A_F(m_direction), A_F(m_span), A_F(m_lines))
A_RECORD_DEF(CurtainGrid)
A_FIELDS(CurtainGrid, 1, A_F(m_frame), A_F(m_axes), A_F(m_through), A_F(m_isFlipped), A_F(m_isReversed), A_F(m_reaches))

namespace {

bool areClose(const std::pair<double, double>& a, const std::pair<double, double>& b) {
    return almostEqual(a.first, b.first) && almostEqual(a.second, b.second);
}

int getTagIn(const GridPlace::Lines& lines, int direction) {
    return direction == GridDirection::Upright ? lines.first : lines.second;
}

}  // namespace

// ---- A single direction -------------------------------------------------------------------------------------------

void GridAxis::addLine(double distance, int tag) {
    // Sorts by distance, then by tag, because getRoom takes the next entry as the neighbour. With
    // lines at 2 and 4, one at 3 goes to index 1.
    const Line line(distance, tag);
    m_lines.insertAt(static_cast<int>(std::lower_bound(m_lines.begin(), m_lines.end(), line) - m_lines.begin()), line);
}

// Finds the interval from the line to its neighbour, cut off at the span. With a span of 0 to 10
// and lines at 3 and 12, the line at 3 gets 3 to 10, and the one at 12 gets nothing.
bool GridAxis::getRoom(int tag, std::pair<double, double>* room, std::pair<int, int>* ends) const {
    int next = 0;
    if (tag != getFirstTag()) {
        while (next < m_lines.size() && m_lines[next].second != tag)
            ++next;
        if (next++ == m_lines.size())
            return false;
    }
    // A line before the edge takes over the first interval. With lines at -1 and 3 and a span from
    // 0, the first tag fails, and the line at -1 gets 0 to 3. Its start is reported as the
    // border's tag, so that the border's mullion is looked up there.
    const bool startsAtEdge = next == 0 || m_lines[next - 1].first <= m_span.first + kVecTolerance;
    const bool endsAtEdge = next == m_lines.size() || m_lines[next].first >= m_span.second - kVecTolerance;
    *room = {startsAtEdge ? m_span.first : m_lines[next - 1].first, endsAtEdge ? m_span.second : m_lines[next].first};
    if (ends)
        *ends = {startsAtEdge ? getFirstTag() : tag, endsAtEdge ? getLastTag() : m_lines[next].second};
    return room->second > room->first + kVecTolerance;
}

bool GridAxis::getDistance(int tag, double* distance) const {
    if (tag == getFirstTag() || tag == getLastTag()) {
        *distance = tag == getFirstTag() ? m_span.first : m_span.second;
        return m_span.second > m_span.first;
    }
    const auto line =
        std::find_if(m_lines.begin(), m_lines.end(), [tag](const Line& one) { return one.second == tag; });
    if (line == m_lines.end())
        return false;
    *distance = line->first;
    // A line on the edge or outside it doesn't count, so it gets no mullion in addition to the
    // border's.
    return *distance > m_span.first + kVecTolerance && *distance < m_span.second - kVecTolerance;
}

bool GridAxis::isEqual(const GridAxis& other) const {
    return areClose(m_span, other.m_span) &&
           std::equal(
               m_lines.begin(), m_lines.end(), other.m_lines.begin(), other.m_lines.end(),
               [](const Line& a, const Line& b) { return a.second == b.second && almostEqual(a.first, b.first); });
}

// ---- Both directions ----------------------------------------------------------------------------------------------

CurtainGrid::CurtainGrid(const Trf& frame, const double (*spans)[2], GridDirection::Enum through, bool isFlipped,
                         bool isReversed)
    : m_frame(frame.getX(), vecCross(frame.getZ(), frame.getX()), frame.getZ(), frame.getOrigin()),
      m_axes{{GridDirection::Upright, spans[0]}, {GridDirection::Level, spans[1]}},
      m_through(through),
      m_isFlipped(isFlipped),
      m_isReversed(isReversed) {}

// The place must not be a cell, because its kind selects the map. For a continuous mullion, the
// other tag must be the first one, as getReach looks there.
void CurtainGrid::setReach(const GridPlace& mullion, const Reach& reach) {
    m_reaches[mullion.kind][mullion.lines] = reach;
}

// Continuous mullions have a single place for the whole line.
Arr<GridPlace> CurtainGrid::getPlaces(ElementId hostId, bool withoutRoom) const {
    Arr<int> starts[2];
    for (const int direction : {0, 1}) {
        starts[direction].push_back(m_axes[direction].getFirstTag());
        for (const GridAxis::Line& line : m_axes[direction].getLines())
            starts[direction].push_back(line.second);
    }
    Arr<GridPlace> places;
    const auto add = [&](GridPlace::Kind kind, int upright, int level) {
        const GridPlace place(hostId, kind, {upright, level});
        double width = 0.0, height = 0.0;
        if (withoutRoom || getSize(place, &width, &height))
            places.push_back(place);
    };
    for (const int upright : starts[0])
        for (const int level : starts[1])
            add(GridPlace::Cell, upright, level);
    // Right and Top start no cell but carry mullions. With one line in each direction and
    // continuous uprights, there are 4 cells, 3 upright mullions and 6 level ones, if places
    // without room are included.
    starts[0].push_back(GridLineTag::Right);
    starts[1].push_back(GridLineTag::Top);
    for (const int upright : starts[0])
        for (const int level : starts[1]) {
            if (level != GridLineTag::Top && (m_through != GridDirection::Upright || level == GridLineTag::Bottom))
                add(GridPlace::OnUpright, upright, level);
            if (upright != GridLineTag::Right && (m_through != GridDirection::Level || upright == GridLineTag::Left))
                add(GridPlace::OnLevel, upright, level);
        }
    return places;
}

bool CurtainGrid::hasLines(const GridPlace& place) const {
    for (const int direction : {0, 1}) {
        const GridAxis& axis = m_axes[direction];
        const int tag = getTagIn(place.lines, direction);
        const bool isOnLine = place.kind == direction;
        const bool isThere = tag == axis.getFirstTag() || (isOnLine && tag == axis.getLastTag()) ||
                             std::any_of(axis.getLines().begin(), axis.getLines().end(),
                                         [tag](const GridAxis::Line& line) { return line.second == tag; });
        // A continuous mullion is known only by the first tag of the other direction. Accepting
        // other tags would give it several names.
        const bool mustRunThrough = place.kind == m_through && !isOnLine;
        if (!isThere || (mustRunThrough && tag != axis.getFirstTag()))
            return false;
    }
    return true;
}

// The extent of the mullion on both sides of its line. On the border, it is inside the edge.
CurtainGrid::Reach CurtainGrid::getReach(int direction, GridPlace::Lines lines) const {
    if (direction == m_through)
        (direction == GridDirection::Upright ? lines.second : lines.first) = m_axes[1 - direction].getFirstTag();
    const Reach* reach = kvo::find(m_reaches[direction], lines);
    if (!reach)
        return {0.0, 0.0};
    const int tag = getTagIn(lines, direction);
    const double width = reach->second - reach->first;
    // A reach of -0.05 to 0.05 becomes 0 to 0.1 on the first edge and -0.1 to 0 on the last, so
    // the width is kept.
    return tag == m_axes[direction].getFirstTag()  ? Reach(0.0, width)
           : tag == m_axes[direction].getLastTag() ? Reach(-width, 0.0)
                                                   : *reach;
}

// First along X, then up. A mullion has no width here, because it is on its line.
bool CurtainGrid::getRoom(const GridPlace& place, std::pair<double, double> (&room)[2]) const {
    std::pair<int, int> ends[2];
    for (const int direction : {0, 1}) {
        const GridAxis& axis = m_axes[direction];
        const int tag = getTagIn(place.lines, direction);
        if (place.kind == direction) {
            if (!axis.getDistance(tag, &room[direction].first))
                return false;
            room[direction].second = room[direction].first;
        } else if (place.kind == m_through) {
            room[direction] = axis.getSpan();
        } else if (!axis.getRoom(tag, &room[direction], &ends[direction])) {
            return false;
        }
    }
    // Mullions start and end beside continuous ones. Those on the border may cover other lines, so panels and mullions
    // also end beside them.
    for (const int direction : {0, 1}) {
        if (place.kind == direction || place.kind == m_through)
            continue;
        const auto getReachAt = [&](int tag) {
            const int other = getTagIn(place.lines, 1 - direction);
            return getReach(direction, direction == GridDirection::Upright ? GridPlace::Lines(tag, other)
                                                                           : GridPlace::Lines(other, tag));
        };
        const GridAxis& axis = m_axes[direction];
        auto& [start, end] = room[direction];
        // Only mullions are shortened at inner lines; panels run up to the line itself. Between a
        // border mullion 0.1 wide at 0 and one reaching from -0.05 to 0.05 at 3, a mullion runs
        // from 0.1 to 2.95.
        if (!place.isCell()) {
            start += getReachAt(ends[direction].first).second;
            end += getReachAt(ends[direction].second).first;
        }
        // Beside a border mullion 0.1 wide, the cell of a line at 0.04 starts at 0.1. If the line
        // is at 0.08, the cell before it has no room left and is refused below.
        start = std::max(start, axis.getSpan().first + getReachAt(axis.getFirstTag()).second);
        end = std::min(end, axis.getSpan().second + getReachAt(axis.getLastTag()).first);
        if (end <= start + kVecTolerance)
            return false;
    }
    return true;
}

bool CurtainGrid::getSize(const GridPlace& place, double* width, double* height) const {
    std::pair<double, double> room[2];
    if (!getRoom(place, room))
        return false;
    // The width of a mullion is its length along the line, and its height is 0.
    const double sizes[] = {room[0].second - room[0].first, room[1].second - room[1].first};
    *width = place.kind == GridPlace::OnUpright ? sizes[1] : sizes[0];
    *height = place.isCell() ? sizes[1] : 0.0;
    return true;
}

bool CurtainGrid::getPlacement(const GridPlace& place, Trf* placement) const {
    std::pair<double, double> room[2];
    if (!getRoom(place, room))
        return false;
    XYZ at(room[0].first, 0.0, room[1].first);
    *placement = m_frame;
    if (place.isCell()) {
        // The origin is in the middle of the lower edge, so the half turn for reversed hosts
        // leaves the panel on its cell.
        at.x = 0.5 * (room[0].first + room[0].second);
        if (m_isReversed)
            *placement = Trf(-m_frame.getX(), -m_frame.getY(), m_frame.getZ(), XYZ());
    } else {
        const Reach* reach = kvo::find(m_reaches[place.kind], place.lines);
        // Moves a border mullion inside the edge. With a stored reach of -0.05 to 0.05, the shift
        // is 0.05 on the first edge, -0.05 on the last and 0 between them.
        const double shift = reach ? getReach(place.kind, place.lines).first - reach->first : 0.0;
        if (place.kind == GridPlace::OnUpright) {
            at.x += shift;
        } else {
            // Level mullions start at their right end and run against X. Their length thus follows
            // their own Z axis, as with upright ones, and their X axis points up, along the shift.
            at = XYZ(room[0].second, 0.0, at.z + shift);
            *placement = Trf(m_frame.getZ(), m_frame.getY(), -m_frame.getX(), XYZ());
        }
    }
    placement->setOrigin(m_frame.mapPoint(at));
    return true;
}

int CurtainGrid::getLineNear(const GridPlace& cell, const XYZ& point) const {
    const XYZ inFrame = m_frame.invert().mapPoint(point);
    const double at[] = {inFrame.x, inFrame.z};
    double least = 1e30;
    int nearest = GridLineTag::Left;
    for (const int direction : {0, 1}) {
        std::pair<double, double> room;
        std::pair<int, int> ends;
        if (!m_axes[direction].getRoom(getTagIn(cell.lines, direction), &room, &ends))
            continue;
        // In a cell 3 wide and 2 high, a point at 1.5 along X and 0.25 up is nearest to the lower
        // line. In a tie the earlier candidate stays, so upright lines come before level ones.
        // Reaches are ignored.
        for (const auto& [distance, tag] : {std::pair(room.first, ends.first), {room.second, ends.second}})
            if (std::abs(at[direction] - distance) < least) {
                least = std::abs(at[direction] - distance);
                nearest = tag;
            }
    }
    return nearest;
}

bool CurtainGrid::isEqual(const CurtainGrid& other) const {
    const auto areReachesEqual = [](const auto& a, const auto& b) {
        return a.first == b.first && areClose(a.second, b.second);
    };
    // A stored reach of zero differs from a missing one here, although getReach returns the same
    // for both.
    for (const int direction : {0, 1})
        if (!m_axes[direction].isEqual(other.m_axes[direction]) ||
            !std::equal(m_reaches[direction].begin(), m_reaches[direction].end(), other.m_reaches[direction].begin(),
                        other.m_reaches[direction].end(), areReachesEqual))
            return false;
    return m_frame.isEqual(other.m_frame) && m_through == other.m_through && m_isFlipped == other.m_isFlipped &&
           m_isReversed == other.m_isReversed;
}
