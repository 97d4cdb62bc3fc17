// Runs the steps that store a family's results in a type, including those for its values and bounds.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeometryBender.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymFinishGeometry.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenFailures.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"

// Checks the objects it is given and then leaves all the work to a FamSymFinish that lives only
// for this call. If one of them is missing or of another class, the type stays unchanged.
void FamilySymbol::regenFinish(GeomGenerator* generator, const FamSymParExecData* data, FamSymParExecResult* result) {
    const auto* request = asKindOf<FamSymParExecDataImpl>(data);
    auto* outcome = asKindOf<FamSymParExecResultImpl>(result);
    // m_oHiData must be tested here, because the constructor of FamSymFinish dereferences it.
    if (!request || !outcome || !outcome->m_oHiData) {
        A_WARN("Expected objects of classes FamSymParExecDataImpl and FamSymParExecResultImpl.");
        return;
    }
    Family* family = getSymbolFamily();
    if (!A_ASSERT(generator && family))
        return;
    FamSymFinish(*this, *family, *generator, *request, *outcome).run();
}

// Only references are held, so all these objects must outlive the run. The steps move and swap
// data out of m_args, which means that one result can be stored only once.
FamSymFinish::FamSymFinish(FamilySymbol& type, Family& family, GeomGenerator& generator,
                           const FamSymParExecDataImpl& request, FamSymParExecResultImpl& result)
    : m_type(type),
      m_family(family),
      m_generator(generator),
      m_request(request),
      m_result(result),
      m_args(*result.m_oHiData) {}
FamSymFinish::~FamSymFinish() = default;

void FamSymFinish::run() {
    // This check comes before preTouch(), so a profile family without profiles fails with its type
    // untouched.
    if (lacksProfile())
        return;
    m_type.preTouch();
    reserveReferenceFaces();
    takeMemberHistory();
    takeParams();
    takeMoveRestrictions();
    // Must come before takeOutline(), because the voids can add to the boxes that are stored
    // there.
    showVoidsIfNothingElse();
    findEnvelopeVisibility();
    takeOutline();

    correctTags();
    alignStretchCurves();
    takeCurves();
    // The icons are still in m_args at this point. takeNotes() swaps them into the type, so the
    // two steps can't change places.
    centreIcons();
    takeNotes();
    // Reads the loops from the type, so it must follow takeNotes().
    warnOfProfiles();

    readDrawOrder();
    addSolids();
    addNestedInstances();
    addReferenceFaces();
    addCurves();
    takePretagged();
    takeOtherData();

    blockOpenings();
    // If the complex cuts can't be taken, the run ends here. The type then has its solids and
    // curves, but none of the steps below has been done for it.
    if (!takeComplexCuts())
        return;
    findOrigin();
    addOrderedMembers();
    takeHandles();
    separateLineStyle();
    // Projects the origin onto the host face, so it needs the result of findOrigin(). It comes
    // before the mirroring so that the projected origin is mirrored too.
    takeHostFace();
    // The steps above work in the unmirrored coordinates of the master; those below add to a type
    // that is already mirrored.
    if (m_type.isMirrored())
        m_type.mirror();
    addReferenceEnvelopes();
    takeOpenings();
    finishGraphics();
    reportUnbent();
    determineStretching();
    registerAddedTypes();
}

// The rollback at the end of the run removed the steps of these types, and no tracker knows them yet.
void FamSymFinish::registerAddedTypes() {
    ADocument* doc = m_type.getDocument();
    // Adding steps during regeneration needs this permission, which lasts until the end of the
    // method.
    const RegenStepRepository::AllowStepAdditionDuringRegeneration mayAdd(doc->getRegenStepRepository());
    // Ids whose type no longer exists are skipped, as are transient types, types that aren't
    // slaves, and slaves whose master needs no tracker.
    for (ElementId id : m_result.m_pAddedFamSymIds) {
        const auto* added = doc->getElementAs<FamilySymbol>(id);
        const FamilySymbol* master =
            added && !added->isTransient() && added->isASlave() ? added->getMasterSymbol() : nullptr;
        if (!master || !master->needsFamilySlaveTracker())
            continue;
        // This is the same step that FamilySymbol::getDetermRegenSteps() creates for slaves.
        doc->getRegenStepRepository()->addStep(new DoNothingStep(AtomType::SlaveType, id), doc);
        FamilySlaveTrackerElem::registerNewSlaveInRegeneration(doc, master->getId(), id, m_type.getFirstGStepAtom());
    }
}

// ---- Values --------------------------------------------------------------------------------------------------------

bool FamSymFinish::lacksProfile() {
    // Other families always pass. A profile family passes if it has at least one loop, or if the
    // type is a slave in the category of division profiles.
    if (!m_family.isProfile() || !m_args.m_profileLoops.empty() ||
        (m_type.isASlave() && m_type.getCategoryId() == OST_DivisionProfile))
        return false;
    Owner<FailureMessage> message(new FailureMessage(FamSymRegenFailures::ProfileFamilyNoProfiles));
    message->setMessageString(m_type.getFullName());
    message->setRefsToShow(m_type.getId());
    m_type.getDocument()->postFailure(std::move(message));
    // The error is also put into the result, so the caller learns of the failure and not only the
    // user.
    m_result.m_errStatus.m_symErr = Err_Failure;
    return true;
}

// Reserves their ids, so that they are independent of the family's reference planes.
void FamSymFinish::reserveReferenceFaces() {
    // Every position is run through, whether or not the family has a plane there. The null face
    // means that only the history is registered.
    for (int position = 0; position < FamilySymbol::kNumRefFaces; ++position)
        m_generator.updateForFace(nullptr, FaceHist(FaceHistoryKind::ReferenceFace, position));
    if (!m_family.supportsRefsToStructLayerWrappingForLoadedFamily())
        return;
    // Two outlines with ten points each give 20 further histories.
    for (int outline : {0, 1})
        for (int point : {0, 1, 100, 101, 102, 103, 104, 105, 106, 107})
            m_generator.updateForFace(nullptr, FaceHist(FaceHistoryKind::LayerPlane, outline, point));
}

namespace {
// Reassigns ids that were created with the old index of a member to the new index.
template <class Hist, class Replace>
void reindex(const GeomHistTable& histories, int kind, int key, const kvo::Map<int, int>& newIndices,
             const Replace& replace) {
    // Rows of another kind, and rows whose index isn't in the map, are left alone. With the map 3
    // -> 5, a history holding 3 at position key is stored again with 5 under the same id, so
    // references to that id stay valid.
    for (int row = 0; row < histories.size(); ++row) {
        Hist history(histories.getKeys(row));
        const int* index = history.getType() == kind ? kvo::find(newIndices, history[key]) : nullptr;
        if (!index || *index == history[key])
            continue;
        history[key] = *index;
        replace(histories.getId(row), history);
    }
}
}  // namespace

void FamSymFinish::takeMemberHistory() {
    // The upgrade changes the histories in the generator. The member index stands at position 2
    // for faces and edges, but at position 1 for curves.
    if (m_request.m_bUpgradeArrMembHist) {
        const kvo::Map<int, int>& indices = m_result.m_idx2EffIdxMap;
        m_type.getOrCreateArrMembHistTableFW()->setAwaitingUpgrade(false);
        reindex<FaceHist>(m_generator.getFaceHists(), FaceHistoryKind::CopiedFace, 2, indices,
                          [&](int id, const FaceHist& history) { m_generator.replaceFaceHist(id, history); });
        reindex<EdgeHist>(m_generator.getEdgeHists(), EdgeHistoryKind::CopiedEdge, 2, indices,
                          [&](int id, const EdgeHist& history) { m_generator.replaceEdgeHist(id, history); });
        reindex<CurveHist>(m_generator.getCurveHists(), CurveHistoryKind::CopiedCurve, 1, indices,
                           [&](int id, const CurveHist& history) { m_generator.replaceCurveHist(id, history); });
    }
    // An empty result doesn't replace the table that the type already has.
    if (!m_result.m_arrMembHistTable.isEmpty())
        m_type.getOrCreateArrMembHistTableFW()->swap(m_result.m_arrMembHistTable);
}

// Stores the results of formulas and reporting parameters. Equal values aren't written; otherwise the type would be
// regenerated again and again.
void FamSymFinish::takeParams() {
    // The heights are taken even if there are no parameter values, so this must stay above the
    // return.
    std::copy_n(m_args.m_cutPlaneHeights, 2, m_type.m_cutPlaneHeights);
    if (!m_args.m_defaultParams)
        return;
    const ADocument* doc = m_type.getDocument();
    FamilyParams merged;
    // The comparison is made with a copy of the type's values into which the new ones are merged,
    // so parameters missing from the result don't count as a difference. If the type has width 2
    // and height 3, a result with only width 2 writes nothing, while width 4 is stored.
    merged.assign(m_type.getParams());
    merged.setOrAddParams(doc, *m_args.m_defaultParams);
    if (merged.compare(doc, m_type.getParams()))
        m_type.setParams(*m_args.m_defaultParams);
}

void FamSymFinish::takeMoveRestrictions() {
    if (m_args.m_moveRestrictions) {
        // The number must be read before computeBasis() overwrites the restrictions.
        const int numBefore = m_type.m_pMoveRestrictions->numRows();
        // The basis has to be computed before the restrictions are moved into the type in the
        // branch below.
        m_args.m_moveRestrictions->computeBasis(m_type.m_pMoveRestrictions.get());
        if (m_type.canRecomputeMoveRestrictions()) {
            m_type.m_oFamMoveRestrictions = std::move(m_args.m_moveRestrictions);
            // The instance is no longer restricted by anything its content was released from.
            if (m_type.m_pMoveRestrictions->numRows() != numBefore)
                m_type.getDocument()->getRegenStepRepository()->touchAtomsDeferred(
                    {Atom(AtomType::TypeOrigin, m_type.getId())});
        }
    }
    // The flipped handles are taken in any case, even if there are no move restrictions.
    std::swap(m_type.m_flippedGeomRefHandlesSet, m_args.m_flippedHandles);
}

// ---- Icons, notes and profiles -------------------------------------------------------------------------------------

// Keeps the icons of a slave in the middle of its line, unless they are attached to one of its ends and have moved with
// it.
void FamSymFinish::centreIcons() {
    // Only slaves of curve-based families need this, since their line can differ in length from
    // the master's.
    const FamilySymbol* master = m_type.getMasterSymbol();
    if (!m_family.isCurveBased() || !m_type.isASlave() || !master)
        return;
    const ADocument* doc = m_type.getDocument();
    ParamStorage length, masterLength;
    if (m_type.getParams().getParam(doc, FAMILY_LINE_LENGTH_PARAM, &length) != Err_Success ||
        master->getParams().getParam(doc, FAMILY_LINE_LENGTH_PARAM, &masterLength) != Err_Success) {
        A_WARN("No FAMILY_LINE_LENGTH_PARAM in line-based family symbol");
        return;
    }
    const OwnerArr<ControlIcon>& icons = *m_args.getControlIconArr();
    // Icons are compared with those of the master by index, so both lists must have the same size.
    if (master->getControlIcons().size() != icons.size()) {
        A_WARN("Different number of control icons in master and slave");
        return;
    }
    if (almostEqual(length.getDbl(), masterLength.getDbl()))
        return;
    // An icon still at the master's position hasn't moved with an end. With a master length of 10
    // and a slave length of 16 it is shifted by 0.5 * (16 - 10) = 3, for example from 5 to 8. An
    // icon that went from 10 to 16 with the end differs from the master's and stays there.
    for (int i = 0; i < icons.size(); ++i)
        if (vecAlmostEqual(icons[i]->getOrigin(), master->getControlIcons()[i]->getOrigin()))
            icons[i]->transform(Trf::translation({0.5 * (length.getDbl() - masterLength.getDbl()), 0.0, 0.0}));
}

// The swaps leave the type's previous data in m_args. Steps that need the new icons, notes or
// loops from there must run earlier, such as the void and outline steps, or read them from the
// type.
void FamSymFinish::takeNotes() {
    m_type.m_controlIcons.swap(*m_args.getControlIconArr());
    m_type.m_hasParamDefValue = -1;
    m_type.m_textNoteData.swap(*m_args.getTextNoteData());
    m_type.m_tagNoteData.swap(*m_args.getTagNoteData());
    if (!m_type.m_tagNoteData.empty())
        m_type.setTagNoteDataHasParamDefValue();
    m_type.m_arrProfileLoops.swap(m_args.m_profileLoops);
    m_type.m_labelParamTagInfo = m_args.m_labelTags;
}

// Profiles with these usages may have only one loop.
void FamSymFinish::warnOfProfiles() {
    // Each row has room for two usages. The first two rows repeat their single usage, and only the
    // last one covers two different ones.
    constexpr struct {
        int warning, usages[2];
    } rows[] = {{PostedWarningType::ProfileLoops6, {ProfileFamilyUsage::OneLoop6, ProfileFamilyUsage::OneLoop6}},
                {PostedWarningType::ProfileLoops7, {ProfileFamilyUsage::OneLoop7, ProfileFamilyUsage::OneLoop7}},
                {PostedWarningType::ProfileLoops11, {ProfileFamilyUsage::OneLoop11, ProfileFamilyUsage::OneLoop12}}};
    for (const auto& [warning, usages] : rows) {
        const bool takesOne = m_family.getProfileUsage() == usages[0] || m_family.getProfileUsage() == usages[1];
        // The warning is updated for every row, even if its condition is false, so that one posted
        // earlier needn't remain. A profile without loops also counts as wrong, because the number
        // must be exactly 1.
        BasicWarning(warning, m_type.getId())
            .updateWarning(m_type.getDocument(), takesOne && m_type.m_arrProfileLoops.size() != 1);
    }
}

// ---- Visible content -----------------------------------------------------------------------------------------------

namespace {
// Both callers only ask whether this is zero.
int countPlanarContent(FamSymRegenArgsHiData& args) {
    int count = args.getTextNoteData()->size() + args.getTagNoteData()->size();
    for (const OwnerArr<GCurve>& curves : args.m_curves)
        count += curves.size();
    return count + args.m_planarNodes.size() + args.m_markerNodes.size() + args.m_filledRegions.size() +
           args.m_pretagNodes.size();
}
}  // namespace

// A family that consists only of voids would otherwise have nothing to select.
void FamSymFinish::showVoidsIfNothingElse() {
    const auto isSeen = [](bool nothingVisible) { return !nothingVisible; };
    // The entries of m_nothingVisible are negated flags, so a single false entry is enough to show
    // that something can be seen.
    const bool hasSomething = countPlanarContent(m_args) || !m_args.getControlIconArr()->empty() ||
                              !m_args.m_geoms.empty() ||
                              std::any_of(m_args.m_nothingVisible.begin(), m_args.m_nothingVisible.end(), isSeen);
    m_type.m_bHasNothingVisible = !hasSomething;
    m_args.m_memberIdx = -1;
    // Runs only if nothing else was found. Each void is copied as a solid, and the original stays
    // in the list of voids.
    for (int i = m_args.m_voids.size() - 1; !hasSomething && i >= 0; --i) {
        const Geometry* solid = m_args.m_voids[i];
        // A family that can cut with unattached voids gets no visible copies, but its voids still
        // count towards both boxes.
        if (!m_family.canCutWithUnattachedVoids())
            m_args.appendSolid(Owner<Geometry>(new Geometry(*solid)), nullptr, nullptr, FamElemVisibility(),
                               ElementId());
        solid->addToBBox(&m_args.m_outline);
        solid->addToBBox(&m_args.m_modelBox);
    }
}

// Reference planes are visible wherever any content of the family is.
void FamSymFinish::findEnvelopeVisibility() {
    // Every early return in this method leaves m_envelopeVisibility as it was, without a limit
    // derived from the content.
    if (countPlanarContent(m_args) || !m_family.isModel())
        return;
    FamElemVisibility levels(0u);
    // Collects the union of the detail levels over all four lists and stops once every level is
    // covered. If one member is visible at coarse and another at fine, the planes are visible at
    // both.
    for (const Arr<FamElemVisibility>* list :
         {&m_args.m_geomVis, &m_args.m_modelVis, &m_args.m_planarVis, &m_args.m_pretagVis})
        for (int i = list->size() - 1; i >= 0 && !levels.hasAllDetailLevels(); --i) {
            // A single undefined visibility ends the search, because the union could no longer
            // describe the content.
            if ((*list)[i].isUndefined())
                return;
            levels.unionWith((*list)[i]);
        }
    if (levels.hasAnyDetailLevel())
        m_envelopeVisibility.assignDetailLevel(levels);
}

// ---- Bounds --------------------------------------------------------------------------------------------------------

namespace {
// Along axes where the box is empty, uses the extent of the other box or, if that is empty too, the point.
void completeBox(Outline* box, const Outline& other, const XYZ& point) {
    // Each axis is handled on its own, and min > max marks it as empty. If y is empty and the
    // other box spans 1 to 2 there, y becomes 1 to 2. If that is empty too and the point has y =
    // 7, the box gets zero thickness at 7.
    XYZ min = box->getMin(), max = box->getMax();
    for (int axis = 0; axis < 3; ++axis)
        if (min[axis] > max[axis]) {
            const bool otherIsEmpty = other.getMin()[axis] > other.getMax()[axis];
            min[axis] = otherIsEmpty ? point[axis] : other.getMin()[axis];
            max[axis] = otherIsEmpty ? point[axis] : other.getMax()[axis];
        }
    *box = Outline(min, max);
}
}  // namespace

void FamSymFinish::takeOutline() {
    // Hidden content determines the bounds only if the visible content has none.
    if (m_args.m_outline.isEmpty()) {
        m_args.m_outline = m_args.m_hiddenBox;
        m_args.m_modelBox.addOutline(m_args.m_hiddenBox);
    }
    // An annotation can consist of nothing but text, so its notes are measured if there is still
    // no outline.
    if (m_args.m_outline.isEmpty() && m_type.getCategoryId() == OST_GenericAnnotation)
        addTextNotesToOutlines(*m_args.getTextNoteData(), *m_args.getTagNoteData(), &m_args.m_outline,
                               &m_args.m_modelBox);
    if (const GeometryBender* bender = m_args.m_bender.get()) {
        // Empty axes must be filled before the corners are taken, as they would otherwise have no
        // usable coordinates.
        completeBox(&m_args.m_extents, Outline(), m_args.m_origin);
        // The eight bent corners extend the outline already there and don't replace it. A corner
        // that can't be bent is reported, and the loop goes on.
        for (int corner = 0; corner < 8; ++corner) {
            XYZ point = m_args.m_extents.getCorner(corner);
            if (bender->mapPoint(point, &point) != Err_Success)
                A_WARN("Can't bend outline corner");
            m_args.m_outline.addPoint(point);
        }
        // Starts from the unbent origin. findOrigin() uses this point directly for bent types.
        m_bentOrigin = m_args.m_origin;
        if (bender->mapPoint(m_args.m_origin, &m_bentOrigin) != Err_Success)
            A_WARN("Can't bend symbol origin");
    }
    m_type.m_outline = m_args.m_outline;
    // Only the type's copy is completed with the origin; the outline in m_args keeps its empty
    // axes.
    completeBox(&m_type.m_outline, Outline(), m_args.m_origin);
    // For families loaded after this version, an empty axis takes the extent of the planar box
    // first and the origin only if that is empty too.
    completeBox(&m_args.m_modelBox,
                m_family.hasBeenLoadedAfter(FamilyVersionKey::BoxFromReferences) ? m_args.m_planarBox : Outline(),
                m_args.m_origin);
}

// Free-standing types have their origin where the family has it, all others at the centre of their bounding box. Types
// along a line are centred on it.
void FamSymFinish::findOrigin() {
    XYZ& origin = m_type.m_origin;
    // A bent type takes the bent origin as it is, without centring and without the flags for
    // single axes.
    if (m_args.m_bender) {
        origin = m_bentOrigin;
    } else {
        // Curtain wall panels are centred even if they stand alone. So are work-plane-based
        // families that aren't curve-based, provided that they were first loaded after the given
        // version.
        const bool isCentred = !m_type.isStandAlone() || isSymbolCurtainWallPanel(&m_type) ||
                               (m_family.isWorkPlaneBased() && !m_family.isCurveBased() &&
                                m_family.hasBeenInitiallyLoadedAfter(FamilyVersionKey::WorkPlaneOrigin));
        const Outline& box = m_type.m_outline;
        origin = XYZ();
        // Only x and y are centred, while z is the bottom of the box. A box from (0, 0, 0) to (4,
        // 2, 3) gives (2, 1, 0). If there is an opening outline that starts at z = 1, the result
        // is (2, 1, 1).
        if (isCentred)
            origin = {box.getCenter().x, box.getCenter().y,
                      m_openingOutline.isEmpty() ? box.getMin().z : m_openingOutline.getMin().z};
        // Axes for which the family defines an origin override the result one by one. If only x is
        // flagged and defined as 0, (2, 1, 0) becomes (0, 1, 0).
        for (int axis = 0; axis < 3; ++axis)
            if (m_args.m_originFlags[axis])
                origin[axis] = m_args.m_origin[axis];
    }
    // This can reset the origin to zero, so it must come before the rotation centre is copied from
    // it. The copy is the default that findRotationCentre() replaces for section heads.
    moveProfileToOrigin();
    m_type.m_rotCenter = origin;
    findRotationCentre();
}

void FamSymFinish::moveProfileToOrigin() {
    XYZ& origin = m_type.m_origin;
    if (!m_family.shouldUseFamilyOrigin() || m_type.m_arrProfileLoops.empty() || origin.isZero())
        return;
    // With an origin of (2, 1, 0), a loop point at (3, 1, 0) moves to (1, 0, 0), so the loops are
    // now relative to the origin.
    for (CurveLoop* loop : m_type.m_arrProfileLoops)
        if (loop)
            loop->transform(Trf::translation(-origin));
    // For families loaded earlier, the origin itself becomes zero once the loops have been moved.
    // Newer ones keep it.
    if (!m_family.hasBeenLoadedAfter(FamilyVersionKey::KeepProfileOrigin))
        origin = XYZ();
}

// Section heads rotate about the midpoint between their left and right planes.
void FamSymFinish::findRotationCentre() {
    if (m_type.getCategoryId() != OST_SectionHeads)
        return;
    const Plane* planes[FamilySymbol::kNumRefFaces] = {};
    bool hasAny = false;
    // m_refPlanes and m_refFaceIdx run in parallel. If two planes have the same position, the
    // later one is used, and null planes are ignored.
    for (int i = 0; i < m_args.m_refPlanes.size(); ++i)
        for (int position : {FamilyPredefRef::Left, FamilyPredefRef::Right, FamilyPredefRef::CenterFrontBack})
            if (m_args.m_refFaceIdx[i] == position && m_args.m_refPlanes[i]) {
                planes[position] = m_args.m_refPlanes[i];
                hasAny = true;
            }
    const Plane* left = planes[FamilyPredefRef::Left];
    const Plane* right = planes[FamilyPredefRef::Right];
    const Plane* middle = planes[FamilyPredefRef::CenterFrontBack];
    // All three planes are needed. Otherwise the rotation centre stays at the origin, and a note
    // is written only if at least one of them was found.
    m_type.m_hasRotCenter = left && right && middle;
    // With the left plane at x = -2, the right one at x = 4 and the middle one at y = 1, the
    // centre is (1, 1, 0).
    if (m_type.m_hasRotCenter)
        m_type.m_rotCenter = {0.5 * (left->getOrigin().x + right->getOrigin().x), middle->getOrigin().y, 0.0};
    else if (hasAny)
        FYI::fyiComment(
            AString::format("FamSym id = %d: Not enough ref planes in section head.", m_type.getId().getInt()));
}

// Types of face-based families have their origin on the face.
void FamSymFinish::takeHostFace() {
    XYZ& origin = m_type.m_origin;
    // Moves the origin along the normal onto the plane. For the plane z = 5 with an upward normal
    // and an origin at z = 3, the distance is -2, so z becomes 3 + 2 = 5. Without a host face the
    // origin stays where it is.
    if (const Plane* plane = m_args.m_hostFacePlane.get())
        origin -= plane->signedDistance(origin) * plane->getNorm();
    m_type.setFaceBasedHostNormal(static_cast<FaceBasedHostNormal::Enum>(m_args.m_hostFaceOrientation));
    m_type.setCantBeStretched(m_args.m_cantBeStretched);
}

// Reports members that can't be bent: they are missing from the bent type.
void FamSymFinish::reportUnbent() {
    ADocument* doc = m_type.getDocument();
    // The set merges equal failures. Three unbent members of which two share a failure give two
    // messages, not three.
    kvo::Set<FailureDefinitionId> failures;
    // Members with a default failure id are left out of the report.
    for (const auto& [member, failure] : m_args.m_unbent)
        if (failure != FailureDefinitionId())
            failures.insert(failure);
    AString name;
    // The name is composed only if there is something to report.
    if (!failures.empty())
        makeSymbolName(doc, ElemRecAccess(&m_type), true, &name);
    // Each message refers to the type and carries its name, not the names of the members.
    for (const FailureDefinitionId& failure : failures) {
        Owner<FailureMessage> message(new FailureMessage(failure, {m_type.getId()}));
        message->setMessageString(name);
        doc->postFailure(std::move(message));
    }
}
