// What a type cuts out of the hosts of its instances: extruded outlines and solids.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/CurveLoop.h"
#include "Formex/Solids.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenFailures.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

// ---- Openings ------------------------------------------------------------------------------------------------------

namespace {
// The views that show the face closing an opening on the viewer's side.
struct BlockingView {
    int viewType;
    // The kind of direction test that GConditionDir applies to the opening's direction. It has to
    // match the view type above, which is why the two are kept as a pair.
    int directionCondition;
};
constexpr BlockingView kThreeD{ViewType::ThreeD, FilterConditionType::ThreeDDirection};
constexpr BlockingView kSection{ViewType::Section, FilterConditionType::SectionDirection};

// The filter carries both conditions and takes ownership of the face, so the 3D view and the
// section each need a filter and a face of their own.
Owner<GFilter> makeBlockingFilter(const BlockingView& view, int sense, const XYZ& direction, Owner<GNode> face) {
    Owner<GFilter> filter(new GFilter);
    filter->addCondition(FilterConditionType::ViewType, FilterComparison::Equal, view.viewType);
    filter->addCondition(Owner<GCondition>(new GConditionDir(view.directionCondition, sense, direction)));
    filter->attachSubNode(std::move(face));
    return filter;
}
}  // namespace

void FamSymFinish::blockOpenings() {
    const int count = m_args.m_cutLoops.size();
    // The five arrays are parallel and are read below with one index, so a mismatch in length
    // abandons all openings instead of reading past the end of the shortest.
    if (m_args.m_cutDirs.size() != count || m_args.m_cutIdx.size() != count || m_args.m_cutSide0.size() != count ||
        m_args.m_cutSide1.size() != count) {
        A_WARN("Inconsistent opening info");
        return;
    }
    for (int i = 0; i < count; ++i) {
        const CurveLoop* loop = m_args.m_cutLoops[i];
        if (!loop) {
            A_WARN("Opening loop is gone");
            continue;
        }
        // The flags don't belong to the two values of `side`: m_cutSide0 asks for faces in 3D
        // views and m_cutSide1 for faces in sections. If either is set, both ends of the opening
        // get a face, and blockOpening() picks the filters.
        for (int side = 0; side < 2 && (m_args.m_cutSide0[i] || m_args.m_cutSide1[i]); ++side)
            blockOpening(i, side);
        // The outline grows by the original loop, not by the closing faces, and does so even if
        // both flags are off.
        for (int curve = 0; curve < loop->getNumCurves(); ++curve) {
            Outline box;
            if (GOutliner::computeOutline(loop->getCurve(curve), &box) != Err_Success)
                A_WARN("GOutliner computeOutline() failed");
            m_openingOutline.addOutline(box);
        }
    }
}

// Adds a face that closes the opening at the near or far side of the type.
void FamSymFinish::blockOpening(int index, int side) {
    const XYZ& direction = m_args.m_cutDirs[index];
    const Outline& box = m_args.m_modelBox;
    // Tells whether this corner is the one further along the direction. For a box from z = 0 to z
    // = 10 and direction (0, 0, 1), side 1 gives (10 > 0) == true, hence further, and side 0 gives
    // true == false, hence nearer. With (0, 0, -1) the results are swapped.
    const bool isFurther = (vecDot(box.getMax(), direction) > vecDot(box.getMin(), direction)) == (side == 1);
    const Plane plane(direction, side ? box.getMax() : box.getMin());
    // Works on a copy, because takeOpenings() still needs the loop where it was drawn. The copy is
    // moved along the normal until the start of its first curve is in the plane. If that point is
    // 3 in front of the plane, the loop moves by -3 times the normal.
    Owner<CurveLoop> loop = m_args.m_cutLoops[index]->copy();
    if (loop->getNumCurves())
        loop->transform(Trf::translation(-plane.signedDistance(loop->getCurve(0)->getEnd(0)) * plane.getNorm()));

    // The kind becomes part of the face's history, so families on either side of this version key
    // get different histories for the same face.
    const int kind = m_family.hasBeenLoadedAfter(FamilyVersionKey::OpeningFacesAsCopies) ? FaceHistoryKind::CopiedFace
                                                                                         : FaceHistoryKind::OpeningFace;
    const FaceHist history(kind, side);
    const Geometry* solid = m_grep->getGeometry();
    Owner<Geometry> blocking(new Geometry(solid ? solid->getEpsCntrl() : TessEpsCntrl()));
    blocking->setGenerator(&m_generator);
    if (!blocking->addFace(plane, *loop, &history)) {
        A_WARN("Could not create blocking face for opening");
        return;
    }
    for (int edge = 0; edge < blocking->getNumEdges(); ++edge)
        blocking->getEdge(edge)->setDisplayCode(DisplayCode::Hidden);
    const int sense = isFurther ? FilterConditionType::SameSense : FilterConditionType::OppositeSense;
    // The 3D filter gets a deep copy because the section filter below takes the original. Swapping
    // the two steps would leave nothing to copy.
    if (m_args.m_cutSide0[index])
        m_filters.acquireFilter(makeBlockingFilter(kThreeD, sense, direction, blocking->deepCopy()));
    if (m_args.m_cutSide1[index])
        m_filters.acquireFilter(makeBlockingFilter(kSection, sense, direction, std::move(blocking)));
}

// The type has already been mirrored at this point, but the openings haven't.
void FamSymFinish::takeOpenings() {
    Trf mirror;
    if (m_type.isMirrored())
        FamilySymbol::getMirrorTrf(&mirror);
    // Cuts of an earlier regeneration are dropped first, since addCut() below is called once per
    // loop that is still there.
    m_type.clearCuts();
    // Releasing a loop leaves null in m_args, so blockOpenings() has to run before this method;
    // afterwards it would find its loops gone. Entries that are already null are skipped.
    for (int i = 0; i < m_args.m_cutLoops.size(); ++i)
        if (Owner<CurveLoop> loop = m_args.m_cutLoops.release(i)) {
            // Loop and direction go through the same transformation, the direction as a vector.
            // For a type that isn't mirrored, `mirror` keeps its initial value.
            loop->transform(mirror);
            m_type.addCut(std::move(loop), mirror.mapVector(m_args.m_cutDirs[i]), m_args.m_cutIdx[i]);
        }
}

// ---- Solid cuts ----------------------------------------------------------------------------------------------------

namespace {
// Stands in for a host index, so that all voids without a host share one entry and are united like
// the cuts of a single host.
constexpr int kUnattached = -1;
}  // namespace

bool FamSymFinish::takeComplexCuts() {
    // These five arrays describe the same cuts by position, so they are emptied together. An early
    // return then can't leave hosts of the last regeneration beside new cuts.
    m_type.m_complexCutRefIds.clear();
    m_type.m_complexCutGeoms.clear();
    m_type.m_dummyHostGeoms.clear();
    m_type.m_dummyHostCutFaceTags.clear();
    m_type.m_dummyHostInsertionFaceTags.clear();
    // Cutting voids are appended to the complex cuts before the loop over those starts, so both
    // sorts take the same path. Releasing them leaves null in m_voids.
    if (m_family.canCutWithUnattachedVoids() && A_ASSERT(m_args.m_voids.size() == m_args.m_voidCuts.size()))
        for (int i = 0; i < m_args.m_voids.size(); ++i)
            if (m_args.m_voidCuts[i])
                m_args.appendComplexCut(m_args.m_voids.release(i), kUnattached, m_args.m_voidMember[i]);
    // Each cut is copied with its member index and the type's generator, and m_args keeps the
    // original. The first union that fails ends the method, with the lists already emptied by
    // addComplexCut().
    for (int i = 0; i < m_args.m_complexCuts.size(); ++i)
        if (const Geometry* cut = m_args.m_complexCuts[i]; A_ASSERT(cut))
            if (!addComplexCut(cut->copy(GeomCopyData(&m_generator, m_args.m_complexCutMember[i])),
                               m_args.m_complexCutIdx[i]))
                return false;
    // Done after the last union, because uniting solids can create new edges between tangent
    // faces.
    for (Geometry* cut : m_type.m_complexCutGeoms)
        hideEdgesBetweenTangentFaces(cut, kTenthOfDegree);
    if (!m_family.isInPlace())
        takeDummyHosts();
    return true;
}

// All cuts of a host are united into one solid.
bool FamSymFinish::addComplexCut(Owner<Geometry> cut, int refIdx) {
    // m_complexCutRefIds and m_complexCutGeoms are parallel. Cuts with the indices 7, 7 and 3 give
    // the ids {7, 3} and two solids, the first being the union of both cuts for 7.
    const Arr<int>& known = m_type.m_complexCutRefIds;
    const int place = static_cast<int>(std::find(known.begin(), known.end(), refIdx) - known.begin());
    if (place == known.size()) {
        m_type.m_complexCutRefIds.push_back(refIdx);
        m_type.m_complexCutGeoms.append(std::move(cut));
        return true;
    }
    Geometry* united = m_type.m_complexCutGeoms[place];
    // The union is built in place: `united` stays in the type's list and the new cut is used up. A
    // result that fails validation is reported but kept, and still counts as success.
    if (booleanSolidsAbsorbSecondOperand(united, std::move(cut), BooleanOperation::Union) == Err_Success) {
        if (!united->validate_())
            A_WARN("Invalid cut geom");
        return true;
    }
    // Unattached voids also post a message to the user, naming the family and the type. For other
    // cuts the error status set below is the sole report from here.
    if (refIdx == kUnattached) {
        Owner<FailureMessage> message(new FailureMessage(FamSymRegenFailures::BadUnattachedVoids));
        message->setMessageString(m_family.getName());
        message->setFailingElement(m_type.getId());
        m_type.getDocument()->postFailure(std::move(message));
        m_result.m_errStatus.m_bDidPostError = true;
    }
    // One failed union discards the cuts of every host, so the type doesn't keep a partial set.
    m_type.m_complexCutRefIds.clear();
    m_type.m_complexCutGeoms.clear();
    m_result.m_errStatus.m_symErr = Err_Failure;
    return false;
}

// The family's sample hosts determine which faces of a real host the solids go through.
void FamSymFinish::takeDummyHosts() {
    // The three lists get one entry per united cut, in the order of m_complexCutRefIds. A cut
    // without a sample host keeps a null host, null tags and the pair {-1, -1}.
    const int count = m_type.m_complexCutGeoms.size(), numHosts = m_args.m_dummyHosts.size();
    m_type.m_dummyHostGeoms.resize(count);
    m_type.m_dummyHostCutFaceTags.resize(count);
    m_type.m_dummyHostInsertionFaceTags = Arr<std::pair<int, int>>(count, {-1, -1});
    if (!A_ASSERT(m_args.m_dummyHostIdx.size() == numHosts && m_args.m_dummyCutTags.size() == numHosts &&
                  m_args.m_dummyInsertTags.size() == numHosts))
        return;
    for (int i = 0; i < numHosts; ++i) {
        const Arr<int>& refs = m_type.m_complexCutRefIds;
        // Translates the host's index into the position of its cut, which is what the type's lists
        // are addressed by.
        const int place =
            static_cast<int>(std::find(refs.begin(), refs.end(), m_args.m_dummyHostIdx[i]) - refs.begin());
        if (place < refs.size())  // otherwise, all voids in this host are switched off
            addDummyHost(i, place);
    }
}

void FamSymFinish::addDummyHost(int index, int place) {
    // Several samples can belong to one cut. The first supplies the solid and both kinds of tags;
    // later ones add their cut faces to it, provided that their insertion faces agree.
    Owner<IntSetWrapper> cutFaces = m_args.m_dummyCutTags.release(index);
    Geometry* host = m_type.m_dummyHostGeoms[place];
    if (!host) {
        m_type.m_dummyHostGeoms.set(place, m_args.m_dummyHosts.release(index));
        host = m_type.m_dummyHostGeoms[place];
        const ADocument* doc = m_type.getDocument();
        // Negative ids are left alone without asking the document. Other ids are cleared from the
        // host's graphics if their element no longer exists.
        const kvo::Closure1<ElementId, bool> isGone = [doc](ElementId id) {
            return id.getInt() >= 0 && !doc->isElementValid(id);
        };
        if (host)
            invalidateElementIds(host, GNode::s_GetARunTimeClass(), isGone);
        m_type.m_dummyHostCutFaceTags.set(place, std::move(cutFaces));
        m_type.m_dummyHostInsertionFaceTags[place] = m_args.m_dummyInsertTags[index];
    } else if (m_type.m_dummyHostInsertionFaceTags[place] != m_args.m_dummyInsertTags[index]) {
        A_WARN("Inconsistent insertion face tags");
        return;
    } else if (IntSetWrapper* known = m_type.m_dummyHostCutFaceTags[place]; known && cutFaces) {
        // Forms the union of both sets: {4, 9} and {9, 12} become {4, 9, 12}.
        known->m_set.merge(cutFaces->m_set);
    } else {
        A_WARN("NULL Face Tags sets.");
    }
    if (host)
        hideEdgesBetweenTangentFaces(host, kTenthOfDegree);
}
