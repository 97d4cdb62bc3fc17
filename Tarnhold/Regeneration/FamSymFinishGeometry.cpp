/*
 * Turns annotation texts and layer corners into the points and planes that a type stores. Texts
 * extend two outlines by their four corners. Layer corners become reference planes in two rounds,
 * ends before inner corners, with a shared point set deciding which planes become references.
 */
#include "Regeneration/FamSymFinishGeometry.h"

#include "Annora/TextNoteData.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"

#include <tuple>

namespace {
template <class Text>
void addTexts(const OwnerArr<Text>& texts, Outline* first, Outline* second) {
    for (const Text* text : texts)
        for (int corner = 0; text && corner < 4; ++corner) {
            // Bit 0 of `corner` selects the far end, bit 1 the lower edge. For a centred text of
            // width 4 and height 1, corner 3 lies 2 along the base and 1 down.
            const bool isCentred = (text->getFlags() & TextData::Flag::AlignmentMask) == TextData::Flag::Centred;
            const double along = (corner & 1 ? 1.0 : 0.0) - (isCentred ? 0.5 : 0.0);
            const XYZ point = text->getOrig() + along * text->getLineWidth() * text->getBaseVec() -
                              (corner & 2 ? text->getHeight() : 0.0) * text->getUpVec();
            first->addPointX_(point.x, point.y);
            second->addPointX_(point.x, point.y);
        }
}
}  // namespace

void addTextNotesToOutlines(const OwnerArr<TextNoteData>& texts, const OwnerArr<TagNoteData>& labels, Outline* first,
                            Outline* second) {
    addTexts(texts, first, second);
    addTexts(labels, first, second);
}

bool PointLess::operator()(const XYZ& a, const XYZ& b) const {
    // Compares exactly, without tolerance, so points that differ by rounding count as different.
    return std::tie(a.x, a.y, a.z) < std::tie(b.x, b.y, b.z);
}

Arr<int> addVertexRefPlanes(FamSymRegenArgs* args, kvo::Set<XYZ, PointLess>* points) {
    Arr<int> outlines(args->m_refCode.size(), -1);
    int outline = 0;
    const auto add = [&](const XYZ& point, int code, bool isAnEnd) {
        const bool isNew = points->insert(point).second;
        // Ends get a plane even at a known point; inner corners there are dropped.
        if (!isNew && !isAnEnd)
            return;
        args->appendRefPlane(Plane(vecGetBasis(0), point), GeomRef(), FamilyPredefRef::WeakReference, isNew, code);
        outlines.push_back(outline);
    };
    constexpr int start = 0, end = 1, firstInner = 100;
    for (const auto& [key, corners] : args->m_layerClosures) {
        if (!corners.empty())
            add(corners[0], start, true);
        if (corners.size() > 1)
            add(corners.back(), end, true);
        ++outline;
    }
    outline = 0;
    for (const auto& [key, corners] : args->m_layerClosures) {
        // Four corners get codes 0 and 1 for the ends, then 100 and 101. Outlines with four and
        // two corners append 0, 0, 1, 1, 0, 0 to the result.
        for (int i = 1; i + 1 < corners.size(); ++i)
            add(corners[i], firstInner + i - 1, false);
        ++outline;
    }
    return outlines;
}
