// Records where the parts of a type lie relative to a line, and works out where they belong on a
// line of another length. Positions along the line are kept as a distance from its start, end or
// middle, and those across it as fixed vectors. The describing methods fill the maps and offsets,
// starting with setLineDirIdx, whose axis the outline needs. The applying methods then evaluate
// the same offsets on the new line. isEqual tells whether two descriptions agree within tolerance,
// which ignores shifted control icons apart from a warning.
#define A_SOURCE "Elem\\FamSymStretchDescriptor"
#include "Regeneration/FamSymStretchDescriptor.h"

#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Trf.h"
#include "Pictal/GFilter.h"
#include "Pictal/GLine.h"
#include "Regeneration/StretchDescriptorGNodeAdder.h"
#include "Types/ControlIcon.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

A_RECORD_DEF(StretchOffset)
A_FIELDS(StretchOffset, 1, A_F(m_offset), A_F(m_endIdx))
A_RECORD_DEF(StretchRefKey)
A_FIELDS(StretchRefKey, 1, A_F(m_tag), A_F(m_refIdx), A_F(m_refType), A_F(m_filterConditions))
A_RECORD_DEF(FamSymStretchDescriptor)
A_FIELDS(FamSymStretchDescriptor, 2, A_F(m_oFamMoveRestrictions), A_F(m_filterConditionOffsets),
         A_F(m_controlIconOffsets), A_F(m_offsetsAtEnd0), A_F(m_offsetsAtEnd1), A_F(m_offsetsAtMiddle),
         A_F(m_offsets3D), A_F(m_collapsedOutline), A_F(m_outlineOffsets), A_F(m_originOffsetAcross),
         A_F(m_originOffsetAlong), A_F(m_lineDirIdx))

FamSymStretchDescriptor::FamSymStretchDescriptor() = default;
// Defined here because the header only declares FamMoveRestrictions, and its full definition is
// needed to delete the owned object.
FamSymStretchDescriptor::~FamSymStretchDescriptor() = default;

// ---- Distances along a line ----------------------------------------------------------------------------------------

namespace {
// Start and End have the values 0 and 1, which already are the line parameters; only Middle, which
// is -1, has to be translated. Unset must not get here, as it would become the parameter -2.
double paramOf(int endIdx) { return endIdx == StretchOffset::Middle ? 0.5 : endIdx; }

// Projects the point onto the line. The result isn't limited to the segment, so it may lie beyond
// either end.
XYZ footOf(const GLine& line, const XYZ& point) {
    return line.getEnd(0) + vecDot(point - line.getEnd(0), line.getDirection()) * line.getDirection();
}
}  // namespace

StretchOffset StretchOffset::measure(const GLine& line, const XYZ& point, int endIdx) {
    // On a line of length 10, a point 7 along is nearer the end and is stored as -3 from End. On a
    // line of length 16 the same offset gives 13. A point at 5 is stored as 0 from Middle and
    // moves to 8.
    const double length = line.approxLength(), along = vecDot(point - line.getEnd(0), line.getDirection());
    // The middle is tested first and with a tolerance. Otherwise rounding would decide which end a
    // centred point sticks to.
    if (endIdx == Unset)
        endIdx = almostEqual(along / length, 0.5) ? Middle : along < 0.5 * length ? Start : End;
    StretchOffset offset;
    offset.m_offset = along - paramOf(endIdx) * length;
    offset.m_endIdx = endIdx;
    return offset;
}

// Returns a point on the line itself. Any distance across the line is lost in measuring and must
// be added by the caller, as getSymOrigin does.
XYZ StretchOffset::getPoint(const GLine& line) const {
    return line.getPoint(paramOf(m_endIdx)) + m_offset * line.getDirection();
}

// The ends must match too: the same point measured from the start and from the end counts as
// different, because it would move differently when stretched.
bool StretchOffset::isEqual(const StretchOffset& other) const {
    return m_endIdx == other.m_endIdx && almostEqual(m_offset, other.m_offset);
}

// ---- Describing a type ---------------------------------------------------------------------------------------------

Err FamSymStretchDescriptor::setLineDirIdx(const GLine& line) {
    // The outline is collapsed along a single coordinate, so the line must yield a base axis. On
    // failure m_lineDirIdx keeps its former value, which is -1 in a new descriptor.
    const int axis = vecGetBaseIndex(line.getDirection());
    if (axis < 0)
        return Err_Failure;
    m_lineDirIdx = axis;
    return Err_Success;
}

// For a line along X from 0 to 10 and the origin (7, 2, 0), this stores -3 from End and the vector
// (0, 2, 0). On a line from 0 to 16, getSymOrigin returns (13, 2, 0).
void FamSymStretchDescriptor::processSymOrigin(const GLine& line, const XYZ& origin) {
    m_originOffsetAlong = StretchOffset::measure(line, origin);
    m_originOffsetAcross = origin - footOf(line, origin);
}

void FamSymStretchDescriptor::processSymOutline(const GLine& line, const Outline& outline) {
    // Without an axis the assignment below would write outside the corner's coordinates.
    if (m_lineDirIdx < 0) {
        A_WARN("Invalid m_lineDirIdx");
        return;
    }
    XYZ corners[2] = {outline.getMin(), outline.getMax()};
    // The position along the line is measured before that coordinate is set to zero. In the
    // opposite order it would be lost.
    for (int i = 0; i < 2; ++i) {
        m_outlineOffsets[i] = StretchOffset::measure(line, corners[i]);
        corners[i][m_lineDirIdx] = 0.0;
    }
    m_collapsedOutline = Outline(corners[0], corners[1]);
}

Err FamSymStretchDescriptor::processMoveRestrictions(const GLine& line, const FamMoveRestrictions* restrictions) {
    if (!restrictions) {
        m_oFamMoveRestrictions.reset();
        return Err_Success;
    }
    Matrix basis;
    restrictions->computeBasis(&basis);
    for (int row = 0; row < basis.numRows(); ++row) {
        // Each direction of the basis must be parallel or perpendicular to the line. With a line
        // along X, the direction (0.6, 0.8, 0) gives 0.6 and is refused, while 0 and 1 pass. The
        // absolute value lets a direction point either way.
        const double along = std::abs(vecDot(XYZ(basis[row]), line.getDirection()));
        if (along > kVecTolerance && !almostEqual(along, 1.0))
            return Err_Failure;
    }
    // Merging into a new object gives the descriptor restrictions of its own, independent of the
    // caller's.
    m_oFamMoveRestrictions.reset(new FamMoveRestrictions);
    m_oFamMoveRestrictions->merge(*restrictions);
    return Err_Success;
}

// These offsets serve for comparison and for checking the number of icons. getControlIcons takes
// the icons themselves from the prototype.
void FamSymStretchDescriptor::processControlIcons(const GLine& line, const OwnerArr<ControlIcon>& icons) {
    m_controlIconOffsets.clear();
    for (const ControlIcon* icon : icons)
        m_controlIconOffsets.push_back(icon->getOrigin() - line.getPoint(0.5));
}

Err FamSymStretchDescriptor::addGNodes(const GLine& line, const GNode* node, bool isRepresentation,
                                       const GNode* refNode, const kvo::Set<int>* refFaceTags) {
    // The context refers to the line and to this descriptor, so it is only valid during this call.
    StretchDescriptorGNodeAdder::Context context{line, *this, isRepresentation, refFaceTags};
    // With a reference node the end is settled beforehand. Without one it stays Unset, the value
    // for which measure picks an end itself.
    const int endIdx = refNode ? StretchDescriptorGNodeAdder::getRefGNodeEndIdx(line, *refNode) : StretchOffset::Unset;
    return StretchDescriptorGNodeAdder(&context, endIdx).exec(node);
}

// A piece can only be attached to one end.
Err FamSymStretchDescriptor::addOffsetAlong(const StretchRefKey& key, const StretchOffset& offset) {
    // The search covers all three maps, so a key can't be entered under two ends. Adding the same
    // offset again is harmless and succeeds; a different distance or end fails and leaves the
    // first entry in place.
    if (StretchOffset known; findOffsetAlong(key, &known)) {
        if (known.isEqual(offset))
            return Err_Success;
        A_WARN_SEVERITY(5, "FamSymStretchDescriptor::addOffsetAlong: duplicate tag; not adding");
        return Err_Failure;
    }
    switch (offset.m_endIdx) {
        case StretchOffset::Middle:
            m_offsetsAtMiddle[key] = offset.m_offset;
            return Err_Success;
        case StretchOffset::Start:
            m_offsetsAtEnd0[key] = offset.m_offset;
            return Err_Success;
        case StretchOffset::End:
            m_offsetsAtEnd1[key] = offset.m_offset;
            return Err_Success;
        // An offset that was never measured still has the end Unset and is refused here.
        default:
            A_WARN("Bad call to FamSymStretchDescriptor::addOffsetAlong");
            return Err_Failure;
    }
}

Err FamSymStretchDescriptor::addOffsetAcross(const StretchRefKey& key, const XYZ& offset, bool mayDiffer) {
    // emplace doesn't overwrite, so the first offset stays in force. With `mayDiffer` a deviating
    // one is accepted without a warning but isn't stored.
    const auto [entry, isNew] = m_offsets3D.emplace(key, offset);
    if (isNew || mayDiffer || vecAlmostEqual(entry->second, offset))
        return Err_Success;
    A_WARN_SEVERITY(5, "FamSymStretchDescriptor::addOffsetAcross: duplicate tag; not adding");
    return Err_Failure;
}

// ---- Filters -------------------------------------------------------------------------------------------------------

namespace {
// Whether the condition applies to a range along the line.
bool getRangeAlong(const GLine& line, const GConditionBase& condition, XYZ* direction, double (&range)[2]) {
    // The range is only filled in if this returns true, so callers must not read it otherwise.
    return condition.getDirAndRange(direction, &range[0], &range[1]) &&
           vecsAreParallel(*direction, line.getDirection());
}
}  // namespace

// Each matching condition adds two entries, its lower and then its upper limit. They carry no key,
// so their order is all that links them to their condition.
void FamSymStretchDescriptor::addFilterConditionOffsets(const GLine& line, const GFilter& filter) {
    for (int i = 0; i < filter.getNumConditions(); ++i) {
        XYZ direction;
        double range[2];
        if (getRangeAlong(line, *filter.getCondition(i), &direction, range))
            for (double limit : range)
                m_filterConditionOffsets.push_back(StretchOffset::measure(line, limit * direction));
    }
}

int FamSymStretchDescriptor::getFilterConditionFlags(const GFilter& filter) {
    int flags = 0;
    for (int i = 0; i < filter.getNumConditions(); ++i) {
        const int kind = filter.getCondition(i)->getTypeCode();
        // The bits are combined over all conditions: 1 for the opposite sense, 2 for the same
        // sense, 3 if both occur. Other kinds of condition add nothing.
        flags |= kind == FilterConditionType::OppositeSense ? 1 : kind == FilterConditionType::SameSense ? 2 : 0;
    }
    return flags;
}

// `next` is the position in the stored offsets and carries over from one filter to the next, so
// the caller sets it once before the first filter. The test for a matching condition is the same
// one used when storing, which keeps the two in step.
Err FamSymStretchDescriptor::updateFilterConditions(const GLine& line, GFilter* filter, int* next) const {
    for (int i = 0; i < filter->getNumConditions(); ++i) {
        XYZ direction;
        double range[2];
        if (!getRangeAlong(line, *filter->getCondition(i), &direction, range))
            continue;
        for (double& limit : range) {
            // Running out of offsets means that the filters don't match those described.
            // Conditions handled earlier in this filter have already been changed by then.
            if (*next >= m_filterConditionOffsets.size())
                return A_WARNED(Err_Failure, "Can't update filter conditions");
            // Turns the point on the new line back into a distance along the condition's
            // direction. With a line along X from 2 to 10, the limit 9 was stored as -1 from End;
            // on a line from 2 to 14 it becomes 13.
            limit = vecDot(m_filterConditionOffsets[(*next)++].getPoint(line), direction);
        }
        filter->getCondition(i)->setRange(range[0], range[1]);
    }
    return Err_Success;
}

// ---- Applying the descriptor to another line -----------------------------------------------------------------------

bool FamSymStretchDescriptor::findOffsetAlong(const StretchRefKey& key, StretchOffset* offset) const {
    // The order of the three maps doesn't affect the result, as addOffsetAlong enters a key in
    // only one of them.
    const std::pair<int, const kvo::Map<StretchRefKey, double>*> ends[] = {{StretchOffset::Start, &m_offsetsAtEnd0},
                                                                           {StretchOffset::End, &m_offsetsAtEnd1},
                                                                           {StretchOffset::Middle, &m_offsetsAtMiddle}};
    for (const auto& [endIdx, offsets] : ends)
        if (const double* known = kvo::find(*offsets, key)) {
            offset->m_offset = *known;
            offset->m_endIdx = endIdx;
            return true;
        }
    return false;
}

bool FamSymStretchDescriptor::getOffset(const StretchRefKey& key, bool* isAlong, StretchOffset* along) const {
    *isAlong = !m_offsets3D.contains(key);
    // For a piece with an offset across the line this returns true and leaves `along` untouched,
    // so callers must look at `isAlong` first. That offset itself isn't returned here.
    return !*isAlong || findOffsetAlong(key, along);
}

XYZ FamSymStretchDescriptor::getSymOrigin(const GLine& line) const {
    return m_originOffsetAlong.getPoint(line) + m_originOffsetAcross;
}

// Puts back the coordinate that processSymOutline set to zero, so the outline must have been
// processed first. The other two coordinates are the same for every line.
Outline FamSymStretchDescriptor::getCollapsedOutline(const GLine& line) const {
    XYZ corners[2] = {m_collapsedOutline.getMin(), m_collapsedOutline.getMax()};
    for (int i = 0; i < 2; ++i)
        corners[i][m_lineDirIdx] = m_outlineOffsets[i].getPoint(line)[m_lineDirIdx];
    return Outline(corners[0], corners[1]);
}

// Hands out a copy, so the caller can change or keep it without affecting the descriptor.
Owner<FamMoveRestrictions> FamSymStretchDescriptor::getMoveRestrictions() const {
    return m_oFamMoveRestrictions ? copyObject(m_oFamMoveRestrictions) : nullptr;
}

Err FamSymStretchDescriptor::getControlIcons(const FamilySymbol& prototype, const GLine& prototypeLine,
                                             const GLine& line, OwnerArr<ControlIcon>* icons) const {
    const OwnerArr<ControlIcon>& sources = prototype.getControlIcons();
    // The prototype must have as many icons as the described type. Their positions aren't
    // compared.
    if (sources.size() != m_controlIconOffsets.size())
        return A_WARNED(Err_Failure, "control icons out of sync");
    // Every icon moves by the shift of the middle. If the middle goes from 5 to 8, all icons move
    // by 3 and keep their distances from one another.
    const Trf toMiddle = Trf::translation(line.getPoint(0.5) - prototypeLine.getPoint(0.5));
    icons->clear();
    for (const ControlIcon* source : sources) {
        Owner<ControlIcon> icon = copyObject(source);
        icon->transform(toMiddle);
        icons->append(std::move(icon));
    }
    return Err_Success;
}

// ---- Comparing and dumping -----------------------------------------------------------------------------------------

namespace {
bool areEqual(double a, double b) { return almostEqual(a, b); }
bool areEqual(const XYZ& a, const XYZ& b) { return vecAlmostEqual(a, b); }
template <class Value>
bool areEqual(const kvo::Map<StretchRefKey, Value>& a, const kvo::Map<StretchRefKey, Value>& b) {
    // Giving both ends of both maps makes maps of different size unequal. Keys must match exactly,
    // while values are compared with the tolerance of the overload for their type.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const auto& one, const auto& other) {
        return one.first == other.first && areEqual(one.second, other.second);
    });
}
// If either pointer is null, they are equal only if both are.
bool areEqual(const FamMoveRestrictions* a, const FamMoveRestrictions* b) { return a && b ? *a == *b : a == b; }
}  // namespace

bool FamSymStretchDescriptor::isEqual(const FamSymStretchDescriptor& other) const {
    const auto isSame = [](const StretchOffset& a, const StretchOffset& b) { return a.isEqual(b); };
    const Arr<StretchOffset>&conditions = m_filterConditionOffsets, &otherConditions = other.m_filterConditionOffsets;
    // All of this must agree, but for the control icons only their number counts.
    if (m_lineDirIdx != other.m_lineDirIdx || !m_originOffsetAlong.isEqual(other.m_originOffsetAlong) ||
        !areEqual(m_originOffsetAcross, other.m_originOffsetAcross) ||
        !std::equal(m_outlineOffsets, m_outlineOffsets + 2, other.m_outlineOffsets, isSame) ||
        !areEqual(m_collapsedOutline.getMin(), other.m_collapsedOutline.getMin()) ||
        !areEqual(m_collapsedOutline.getMax(), other.m_collapsedOutline.getMax()) ||
        !areEqual(m_oFamMoveRestrictions.get(), other.m_oFamMoveRestrictions.get()) ||
        m_controlIconOffsets.size() != other.m_controlIconOffsets.size() ||
        !std::equal(conditions.begin(), conditions.end(), otherConditions.begin(), otherConditions.end(), isSame) ||
        !areEqual(m_offsetsAtEnd0, other.m_offsetsAtEnd0) || !areEqual(m_offsetsAtEnd1, other.m_offsetsAtEnd1) ||
        !areEqual(m_offsetsAtMiddle, other.m_offsetsAtMiddle) || !areEqual(m_offsets3D, other.m_offsets3D))
        return false;
    // Icons at other positions don't make the descriptors different; the first deviation is
    // reported and the search stops. The sizes were compared above, so the index is valid for both
    // arrays.
    for (int i = 0; i < m_controlIconOffsets.size(); ++i)
        if (!areEqual(m_controlIconOffsets[i], other.m_controlIconOffsets[i])) {
            A_WARN_SEVERITY(5, "Different m_controlIconOffsets in otherwise equal stretch descriptors");
            break;
        }
    return true;
}

void FamSymStretchDescriptor::dump(const FamilySymbol& type, ADumpContext& out) const {
    // The three maps along the line share this format. Each key is printed in the order of its
    // heading, followed by its distance.
    const auto dumpOffsets = [&](const char* name, const kvo::Map<StretchRefKey, double>& offsets) {
        out.printf(" %s [m_tag, m_refIdx, m_refType, m_filterConditions]\n", name);
        for (const auto& [key, offset] : offsets)
            out.printf("  [%d, %d, %d, %d]: %.9g\n", key.m_tag, key.m_refIdx, key.m_refType, key.m_filterConditions,
                       offset);
    };
    const XYZ &across = m_originOffsetAcross, &min = m_collapsedOutline.getMin(), &max = m_collapsedOutline.getMax();
    out.printf("==== FamSymStretchDescriptor for FamilySymbol %d\n", type.getId().getInt());
    out.printf(
        " m_lineDirIdx = %d, m_originEndIdx = %d, m_originOffsetAlong = %.9g, m_originOffsetAcross = "
        "(%.9g, %.9g, %.9g)\n",
        m_lineDirIdx, m_originOffsetAlong.m_endIdx, m_originOffsetAlong.m_offset, across.x, across.y, across.z);
    out.printf(" m_outlineEndIdx = (%d, %d); m_outlineOffset = (%.9g, %.9g)\n", m_outlineOffsets[0].m_endIdx,
               m_outlineOffsets[1].m_endIdx, m_outlineOffsets[0].m_offset, m_outlineOffsets[1].m_offset);
    out.printf(" m_collapsedOutline = (%.9g, %.9g, %.9g), (%.9g, %.9g, %.9g)\n", min.x, min.y, min.z, max.x, max.y,
               max.z);
    dumpOffsets("m_offsetsAtMiddle", m_offsetsAtMiddle);
    dumpOffsets("m_offsetsAtEnd0", m_offsetsAtEnd0);
    dumpOffsets("m_offsetsAtEnd1", m_offsetsAtEnd1);
    out.printf(" m_offsets3D [m_tag, m_refIdx, m_refType, m_filterConditions]\n");
    for (const auto& [key, offset] : m_offsets3D)
        out.printf("  [%d, %d, %d, %d]: (%.9g, %.9g, %.9g)\n", key.m_tag, key.m_refIdx, key.m_refType,
                   key.m_filterConditions, offset.x, offset.y, offset.z);
    if (m_oFamMoveRestrictions)
        m_oFamMoveRestrictions->dump(out);
    if (!m_controlIconOffsets.empty())
        out.printf(" m_controlIconOffsets\n");
    for (const XYZ& offset : m_controlIconOffsets)
        out.printf("  (%.9g, %.9g, %.9g)\n", offset.x, offset.y, offset.z);
    if (!m_filterConditionOffsets.empty())
        out.printf(" m_filterConditionOffsets\n");
    // The number in brackets is the end as in StretchOffset: -1 for the middle, 0 for the start
    // and 1 for the end. Lines come in pairs, one for each limit of a condition.
    for (const StretchOffset& offset : m_filterConditionOffsets)
        out.printf("  [%d] %.9g\n", offset.m_endIdx, offset.m_offset);
    out.printf("==== end FamSymStretchDescriptor\n");
    out.Flush();
}
