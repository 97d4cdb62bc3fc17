// Nodes that consist of little more than their data.
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GBitmap.h"
#include "Pictal/GControl.h"
#include "Pictal/GCurveDisplayOffset.h"
#include "Pictal/GGTag.h"
#include "Pictal/GImposter.h"
#include "Pictal/GPoint.h"
#include "Pictal/GPolyLine.h"
#include "Pictal/GPolyMesh.h"
#include "Pictal/GRichText.h"

#include <algorithm>
#include <string_view>

A_CLASS_DEF(GTextNode, GNode, A_ABSTRACT)
A_FIELDS(GTextNode, 1, A_F(m_text), A_F(m_size), A_F(m_viewScale), A_F(m_coord), A_F(m_baseVec), A_F(m_upVec),
         A_F(m_alignment), A_F(m_fixedScreenSize), A_F(m_isKeptReadable), A_F(m_isCentred))
A_CLASS_DEF(GText, GTextNode, A_CREATE)
A_FIELDS(GText, 1)
A_CLASS_DEF(GRichText, GTextNode, A_CREATE)
A_FIELDS(GRichText, 1)
A_CLASS_DEF(GPoint, GNode, A_CREATE)
A_FIELDS(GPoint, 1, A_F(m_coord), A_F(m_color))
A_CLASS_DEF(GPolyLine, GNode, A_CREATE)
A_FIELDS(GPolyLine, 1, A_F(m_points))
A_CLASS_DEF(GPolyMesh, GNode, A_CREATE)
A_FIELDS(GPolyMesh, 1, A_F(m_points), A_F(m_triangles))
A_CLASS_DEF(GImposter, GNode, A_CREATE)
A_FIELDS(GImposter, 1, A_F(m_contentId), A_F(m_trf), A_F(m_box))
A_CLASS_DEF(GBitmap, GNode, A_CREATE)
A_FIELDS(GBitmap, 1, A_F(m_type), A_F(m_coord))
A_CLASS_DEF(GControl, GNode, A_ABSTRACT)
A_FIELDS(GControl, 1, A_F(m_point), A_F(m_direction), A_F(m_size))
A_CLASS_DEF(GFlipControl, GControl, A_CREATE)
A_FIELDS(GFlipControl, 1)
A_CLASS_DEF(GBiFlipControl, GControl, A_CREATE)
A_FIELDS(GBiFlipControl, 1)
A_CLASS_DEF(GCurveDisplayOffset, GNode, A_CREATE)
A_FIELDS(GCurveDisplayOffset, 1, A_F(m_oCurve), A_F(m_offset))
A_CLASS_DEF(GGTag, GGroup, A_CREATE)
A_FIELDS(GGTag, 1, A_F(m_flag))

namespace {
// The scale of an angle-preserving transform; 0 for any other.
double scaleOf(const Trf& trf) {
    // Callers treat 0 as a refusal and return before they change anything, so a node stays intact
    // if it can't follow the transform.
    double scale = 0;
    trf.isConformal(&scale);
    return scale;
}
void addPoints(const Arr<XYZ>& points, Outline* box) {
    for (const XYZ& point : points)
        box->addPoint(point);
}
}  // namespace

// ---- Texts --------------------------------------------------------------------------------------------------------

Err GTextNode::transform(const Trf& trf) {
    const double scale = scaleOf(trf);
    if (!scale)
        return Err_InvalidInput;
    m_coord = trf.mapPoint(m_coord);
    // Mapping stretches the vectors by the scale, and the division restores their length: with a
    // scale of 2, (1, 0, 0) is mapped to (2, 0, 0) and stored as (1, 0, 0) again. m_size isn't
    // touched, since it is a size on paper.
    m_baseVec = trf.mapVector(m_baseVec) / scale;
    m_upVec = trf.mapVector(m_upVec) / scale;
    return Err_Success;
}

// Only the position counts; the extent of the letters isn't included.
void GTextNode::addToBBox(Outline* box) const { box->addPoint(m_coord); }

// Relative to the letter size, based on the wider of the common fonts. 0 for continuation bytes.
static double getLetterWidth(char letter) {
    // In UTF-8 these bytes have the form 10xxxxxx. Skipping them counts a character of several
    // bytes once, by its first byte, which is in neither list below and so gets 0.77.
    if ((letter & 0xC0) == 0x80)
        return 0.0;
    const auto isOneOfThese = [letter](std::string_view letters) { return letters.find(letter) != letters.npos; };
    return isOneOfThese(" !'(),-./:;I[]fijlrt|") ? 0.45 : isOneOfThese("%@MWmw") ? 1.2 : 0.77;
}

void GTextNode::measure(const AString& text, double size, double* lineWidth, double* height) {
    constexpr double lineHeight = 1.5;  // relative to the letter size
    // For "Wi", a line break and "ab" at size 2, the lines are 1.2 + 0.45 = 1.65 and 0.77 + 0.77 =
    // 1.54 wide. The results are a width of 1.65 * 2 = 3.3 and a height of (1 + 1.5) * 2 = 5. An
    // empty text has no width but the height of one line.
    double width = 0.0, longest = 0.0;
    int lines = 1;
    for (const char* at = text.c_str(); *at; ++at) {
        lines += *at == '\n';
        width = *at == '\n' ? 0.0 : width + getLetterWidth(*at);
        // Updated at each character, because the last line needn't end with a line break.
        longest = std::max(longest, width);
    }
    *lineWidth = longest * size;
    *height = (1.0 + (lines - 1) * lineHeight) * size;
}

// ---- Points -------------------------------------------------------------------------------------------------------

Err GPoint::transform(const Trf& trf) {
    if (!scaleOf(trf))
        return Err_InvalidInput;
    m_coord = trf.mapPoint(m_coord);
    return Err_Success;
}
void GPoint::addToBBox(Outline* box) const { box->addPoint(m_coord); }

Err GPolyLine::transform(const Trf& trf) {
    if (!scaleOf(trf))
        return Err_InvalidInput;
    for (XYZ& point : m_points)
        point = trf.mapPoint(point);
    return Err_Success;
}
void GPolyLine::addToBBox(Outline* box) const { addPoints(m_points, box); }

Err GPolyMesh::transform(const Trf& trf) {
    bool isMirrored = false;
    if (!trf.isConformal(nullptr, &isMirrored))
        return Err_InvalidInput;
    for (XYZ& point : m_points)
        point = trf.mapPoint(point);
    // Mirroring turns the sense of rotation of a triangle round, and swapping two corners restores
    // it: (0, 1, 2) becomes (0, 2, 1). The bound leaves an incomplete group at the end alone.
    for (int i = 0; isMirrored && i + 2 < m_triangles.size(); i += 3)
        std::swap(m_triangles[i + 1], m_triangles[i + 2]);
    return Err_Success;
}
void GPolyMesh::addToBBox(Outline* box) const { addPoints(m_points, box); }

// ---- Images and controls ------------------------------------------------------------------------------------------

Err GImposter::transform(const Trf& trf) {
    if (!scaleOf(trf))
        return Err_InvalidInput;
    // The new transform stands on the left, so it acts after the stored one. m_box isn't changed;
    // it stays in the coordinates from before m_trf.
    m_trf = trf * m_trf;
    return Err_Success;
}
void GImposter::addToBBox(Outline* box) const {
    // Works on a copy, because transforming m_box itself would apply m_trf again on the next call.
    Outline own = m_box;
    own.transform(m_trf);
    box->addOutline(own);
}

Err GBitmap::transform(const Trf& trf) {
    if (!scaleOf(trf))
        return Err_InvalidInput;
    m_coord = trf.mapPoint(m_coord);
    return Err_Success;
}

void GBitmap::addToBBox(Outline* box) const { box->addPoint(m_coord); }

GControl::GControl(const XYZ& point, const XYZ& direction, ElementId styleId, int command, double size)
    : m_point(point), m_direction(direction), m_size(size) {
    setGStyleId(styleId);
    // The command isn't a field of the control; it is stored in the graphics info of the node.
    getGInfoForWrite().setControlCommand(command);
}

Err GControl::transform(const Trf& trf) {
    const double scale = scaleOf(trf);
    if (!scale)
        return Err_InvalidInput;
    m_point = trf.mapPoint(m_point);
    // The direction keeps its length, as the vectors of texts do, and m_size stays the same at any
    // scale.
    m_direction = trf.mapVector(m_direction) / scale;
    return Err_Success;
}

// ---- Offset curves ------------------------------------------------------------------------------------------------

GCurveDisplayOffset::GCurveDisplayOffset(const GCurveDisplayOffset& other) : GNode(other), m_offset(other.m_offset) {
    // Each node needs a curve of its own, because transform() changes the curve in place and would
    // otherwise move that of the other node too.
    if (other.m_oCurve)
        m_oCurve = other.m_oCurve->copy();
}

Err GCurveDisplayOffset::transform(const Trf& trf) {
    if (!scaleOf(trf))
        return Err_InvalidInput;
    if (m_oCurve)
        m_oCurve->transform(trf);
    // Not divided by the scale, unlike the direction of a control, because the offset is a
    // distance that has to grow with the curve: a scale of 2 turns (0, 3, 0) into (0, 6, 0).
    m_offset = trf.mapVector(m_offset);
    return Err_Success;
}
