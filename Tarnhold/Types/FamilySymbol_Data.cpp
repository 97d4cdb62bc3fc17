// Access to the results of the family's regeneration: boxes, faces, handles, cuts, lights and notes.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IntSetWrapper.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/ControlIcon.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostEnumerations.h"

#include <algorithm>

namespace {
// An inactive type keeps its last geometry, which may not match its values.
void warnIfInactive(const FamilySymbol& type, const char* operation) {
    // This only reports. getBBox(), getOrigin() and getConnectorData() go on to return the stored
    // values whatever the outcome. In-place types are exempt, active or not.
    if (!type.isActive() && !type.isInplaceFamSym())
        A_WARN_SEVERITY(5, AString::format("Inactive symbol in %s", operation));
}
}  // namespace

// ---- Box, origin, mirror ---------------------------------------------------------------------------------------

bool FamilySymbol::getBBox(XYZOut low, XYZOut high) const {
    warnIfInactive(*this, "getBBox");
    low = m_outline.getMin();
    high = m_outline.getMax();
    // The corners are copied out even when the outline is empty, so a caller has to test the
    // result before it uses them.
    return !m_outline.isEmpty();
}

// preTouch() comes before the reference is handed out, because what the caller writes through it
// can't be noticed here. The other accessors for writing keep the same order.
Outline& FamilySymbol::getOutlineForWrite() {
    preTouch();
    return m_outline;
}

void FamilySymbol::getOrigin(XYZOut origin) const {
    warnIfInactive(*this, "getOrigin");
    origin = m_origin;
}

// The index counts from ViewType::FloorPlan, so 0 is the floor plan, just as
// getViewGraphicsPlane() reads the array. It isn't checked, so the caller must pass a valid one.
void FamilySymbol::setCutPlaneHeight(int plan, double height) {
    // Compared exactly, so even a tiny change is stored, whereas setOrigin() ignores differences
    // within the tolerance of vecAlmostEqual().
    if (height == m_cutPlaneHeights[plan])
        return;
    preTouch();
    m_cutPlaneHeights[plan] = height;
}

void FamilySymbol::setOrigin(const XYZ& origin) {
    // The comparison is with the last stored origin, so a series of tiny shifts is stored as soon
    // as their sum exceeds the tolerance.
    if (vecAlmostEqual(origin, m_origin))
        return;
    preTouch();
    m_origin = origin;
}

// Y is reversed while X and Z stay, so (2, 3, 1) becomes (2, -3, 1). This is a reflection, which
// turns a right-handed system into a left-handed one.
void FamilySymbol::getMirrorTrf(Trf* trf) { *trf = Trf({1, 0, 0}, {0, -1, 0}, {0, 0, 1}, XYZ()); }

// Shifts by the negative origin of the type. The product isn't commutative once the transform
// contains a rotation, so the translation must stay on the right.
void FamilySymbol::correctTrfForProfileGRep(Trf* trf) const { *trf = *trf * Trf::translation(-m_origin); }

// ---- Reference faces -------------------------------------------------------------------------------------------

namespace {
// Perpendicular to the axis, with the size of the box.
Owner<Plane> makeRefPlane(const Outline& box, int axis, double position) {
    const XYZ axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // The other two axes follow in cyclic order, so that u, v and the normal form a right-handed
    // system. For the Y axis (1), u is Z (2) and v is X (0).
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    Owner<Plane> plane(new Plane(axes[u], axes[v], axes[axis], position * axes[axis]));
    // The plane's origin lies on the axis itself, so the model coordinates of a box corner along u
    // and v are also its parameters in the plane. For axis 2 and a box from (0, 0, 0) to (4, 2,
    // 3), the envelope is given (0, 0), (0, 2), (4, 0) and (4, 2).
    for (const XYZ& alongU : {box.getMin(), box.getMax()})
        for (const XYZ& alongV : {box.getMin(), box.getMax()})
            plane->updateEnvelopeForPnt({alongU[u], alongV[v]});
    return plane;
}
}  // namespace

// Replaces the reference faces with new ones that fit the current box, so the box must be up to
// date before the call. The faces are numbered axis by axis, with low, middle and high in turn.
// Face 4 belongs to axis 4 / 3 = 1 and is the middle one, as 4 % 3 = 1; with Y from 0 to 2 it lies
// at Y = 1. getRefFace() expects the same numbers.
void FamilySymbol::createRefFaces(GeomGenerator* generator) {
    preTouch();
    invalidateNonBRepGeomIdsCache();
    m_refFaces.resize(kNumRefFaces);
    XYZ low, high;
    // The initializer of a static variable runs once, so the warning appears for the first empty
    // box and not for later ones. The faces are created in either case.
    if (!getBBox(&low, &high)) {
        [[maybe_unused]] static const bool s_isReported = (A_WARN("getBBox status not handled"), true);
    }
    const Outline box(low, high);
    for (int i = 0; i < kNumRefFaces; ++i) {
        const int axis = i / 3;
        const double positions[] = {low[axis], 0.5 * (low[axis] + high[axis]), high[axis]};
        Owner<Face> face(new Face(makeRefPlane(box, axis, positions[i % 3])));
        // The history records the position i, so a rebuilt face is described in the same way as
        // the one that it replaces.
        generator->updateForFace(face.get(), FaceHist(FaceHistoryKind::ReferenceFace, i));
        // getTempDimRefs() looks for the Reference flag and skips faces without it.
        face->setFlag(NodeFlag::ReferenceFace | NodeFlag::Reference);
        face->setDisplayCode(DisplayCode::Hidden);
        m_refFaces.set(i, std::move(face));
    }
    // The previous faces were among the roots from getGeomTableRoots_() and have just been
    // replaced. If the table kept its nodes, a lookup by id could lead to a face that no longer
    // exists.
    getGeomTableForWrite().forgetNodes();
}

// The position is three times the axis plus 0, 1 or 2 for low, middle or high. Null is returned
// for a position out of range, which includes any position before createRefFaces() has filled the
// array.
const Face* FamilySymbol::getRefFace(int position) const {
    return position >= 0 && position < m_refFaces.size() ? m_refFaces[position] : nullptr;
}

// The tag of the face in the geometry table, or -1 if there is no face at that position.
int FamilySymbol::getRefFaceId(int position) const {
    const Face* face = getRefFace(position);
    return face ? face->getTag() : -1;
}

// Reference faces and curves are not part of the displayed graphics.
void FamilySymbol::getGeomTableRoots_(std::vector<const GNode*>* roots) const {
    for (int i = 0; i < m_refFaces.size(); ++i)  // must come first, as the graphics contain copies of them
        roots->push_back(m_refFaces[i]);
    InsertableObj::getGeomTableRoots_(roots);
    for (int i = 0; i < m_nonBRepGeomPtrs.size(); ++i)
        roots->push_back(m_nonBRepGeomPtrs[i]);
}

bool FamilySymbol::isRefFaceVisible(int geomId) const {
    const GNode* node = getGeometryFromId(geomId);
    // An id without a node counts as not visible.
    return node && !node->isHidden();
}

// ---- Handles and moving ----------------------------------------------------------------------------------------

void FamilySymbol::clearHandles() {
    // Returning early keeps a type without handles untouched.
    if (m_handleMgr.isEmpty())
        return;
    preTouch();
    m_handleMgr.clear();
}

kvo::Set<GeomRef>& FamilySymbol::getFlippedGeomRefHandlesForWrite() {
    preTouch();
    return m_flippedGeomRefHandlesSet;
}

// With FamMoveRestrictions, the basis is computed from them with the help of the predicate.
// Otherwise the stored matrix is copied as it is and the predicate has no effect.
// updateForDeletion() refreshes that matrix from the restrictions.
void FamilySymbol::getMoveRestrictionsWithIds(Matrix* basis, const PickPredicate& accepts) const {
    if (m_oFamMoveRestrictions) {
        m_oFamMoveRestrictions->computeBasis(basis, &accepts);
        return;
    }
    A_WARN("getMoveRestrictionsWithIds called on a symbol without FamMoveRestrictions");
    *basis = *m_pMoveRestrictions;
}

void FamilySymbol::addMoveRestrictionsParents(kvo::Set<ElementId>* ids) const {
    if (m_oFamMoveRestrictions)
        m_oFamMoveRestrictions->addParentIds(ids);
    else
        A_WARN("addMoveRestrictionsParents called on a symbol without FamMoveRestrictions");
}

// Null if the type has no such restrictions, but the type has been touched even then.
FamMoveRestrictions* FamilySymbol::getFamMoveRestrictionsForWrite() {
    preTouch();
    return m_oFamMoveRestrictions.get();
}

bool FamilySymbol::canRecomputeMoveRestrictions() const { return isInplaceFamSym(); }

// Lines take their flags from the recorded pairs of tag and flags, planar faces from the plane's
// normal. Curved faces, other nodes, unknown tags and lines without a pair get the default flags.
DirFlags FamilySymbol::getMoveDirFlags(int geomTag) const {
    const GNode* node = getGeometryFromId(geomTag);
    if (asKindOf<GLine>(node)) {
        // Searched from the end, so if a tag occurs twice, the later entry wins.
        for (int i = m_gTagDirFlagsPairs.size() - 1; i >= 0; --i)
            if (m_gTagDirFlagsPairs[i].m_geomTag == geomTag)
                return m_gTagDirFlagsPairs[i].m_dirFlags;
    } else if (const Face* face = asKindOf<Face>(node)) {
        if (const Plane* plane = asKindOf<Plane>(face->getSurface()))
            return DirFlags(plane->getNorm());
    }
    return DirFlags();
}

// The icons are read from the master and not from this type's own array. Without a master there is
// no control.
bool FamilySymbol::hasControl(int commandId) const {
    const FamilySymbol* master = getMasterSymbol();
    if (!master)
        return false;
    for (const ControlIcon* icon : master->m_controlIcons)
        if (icon && icon->getCommandId() == commandId)
            return true;
    return false;
}
bool FamilySymbol::hasFlipXControl() const { return hasControl(CoreId::FlipHand); }
bool FamilySymbol::hasFlipYControl() const { return hasControl(CoreId::FlipFacing); }

// ---- Planes and loops ------------------------------------------------------------------------------------------

void FamilySymbol::getWallClosurePlane(Plane* plane) const {
    // Only the first plane is considered. If it is missing, a plane through the default point with
    // the direction (0, 1, 0) takes its place, so the output is set in both cases.
    if (!m_closurePlanes.empty() && m_closurePlanes[0])
        plane->assign(*m_closurePlanes[0]);
    else
        plane->setArbitraryPlane({0, 1, 0}, XYZ());
}

// The plane is horizontal and is set for floor and ceiling plans only. For other views the output
// is left unchanged, so the result must be checked first.
Err FamilySymbol::getViewGraphicsPlane(ViewType::Enum viewType, Plane* plane) const {
    if (viewType != ViewType::FloorPlan && viewType != ViewType::CeilingPlan)
        return Err_NotApplicable;
    // With old visibility the stored heights are ignored: a height of 4 gives a plane at Z = 4, or
    // at Z = 0 if m_visibilityIsOld is set.
    const double height = m_visibilityIsOld ? 0.0 : m_cutPlaneHeights[viewType - ViewType::FloorPlan];
    *plane = Plane({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, height});
    return Err_Success;
}

OwnerArr<CurveLoop>& FamilySymbol::getProfileLoopsFW() {
    preTouch();
    return m_arrProfileLoops;
}

// The references are asked in their order and the first one that succeeds supplies the result.
// Those after it aren't asked.
Err FamilySymbol::getBendingData(GLine* line, const GCurve** curve, Trf* trf) const {
    for (const FamilyRef* ref : m_refs)
        if (ref && ref->getBendingData(line, curve, trf) == Err_Success)
            return Err_Success;
    return Err_NotApplicable;
}

// ---- Graphics --------------------------------------------------------------------------------------------------

OwnerArr<ControlIcon>& FamilySymbol::getControlIconsForWrite() {
    preTouch();
    return m_controlIcons;
}

OwnerArr<GNode>* FamilySymbol::getGenericNonBRepGeomPtrsForWrite() {
    preTouch();
    // The caller may add or remove nodes that name elements, so the cached ids can't be kept. Get
    // the pointer again for a later change, because the cache may have been filled in the
    // meantime.
    invalidateNonBRepGeomIdsCache();
    return &m_nonBRepGeomPtrs;
}

// Creates the table on first use. The type remains its owner, so the caller must not delete it.
ArrMembHistTable* FamilySymbol::getOrCreateArrMembHistTableFW() {
    preTouch();
    if (!m_oArrMembHistTable)
        m_oArrMembHistTable = Owner<ArrMembHistTable>(new ArrMembHistTable);
    return m_oArrMembHistTable.get();
}

// ---- Complex cuts ----------------------------------------------------------------------------------------------

void FamilySymbol::getComplexCutInfo(int index, int* refIdx, const Geometry** geometry, const Geometry** dummyHost,
                                     const kvo::Set<int>** cutFaceTags, Arr<int>* insertionFaceTags) const {
    // An index out of range leaves the outputs unchanged, so callers should initialize them. Each
    // output pointer may be null if that value isn't wanted.
    if (index < 0 || index >= m_complexCutGeoms.size()) {
        A_WARN("FamSym::getComplexCutInfo() idx out of range");
        return;
    }
    if (refIdx)
        *refIdx = m_complexCutRefIds[index];
    if (geometry)
        *geometry = m_complexCutGeoms[index];
    if (!dummyHost && !cutFaceTags && !insertionFaceTags)
        return;
    // The arrays for the dummy host may be shorter than those of the cuts, which is why each is
    // compared with the index separately.
    const IntSetWrapper* tags = index < m_dummyHostCutFaceTags.size() ? m_dummyHostCutFaceTags[index] : nullptr;
    // The face tags decide whether there is a dummy host at all. Without them, or for an in-place
    // type, the host and the cut faces are null, even if a geometry is stored at this index.
    const bool hasHost = tags && !isInplaceFamSym();
    if (dummyHost)
        *dummyHost = hasHost && index < m_dummyHostGeoms.size() ? m_dummyHostGeoms[index] : nullptr;
    if (cutFaceTags)
        *cutFaceTags = hasHost ? &tags->m_set : nullptr;
    if (insertionFaceTags) {
        const bool hasTags = hasHost && index < m_dummyHostInsertionFaceTags.size();
        // The list has two entries in any case, in and then out, so a caller may read both. They
        // are -1 and -1 if nothing is recorded.
        const auto [in, out] = hasTags ? m_dummyHostInsertionFaceTags[index] : std::pair(-1, -1);
        *insertionFaceTags = {in, out};
    }
}

// The reference is an index into m_refs, or -1 for a void that isn't attached to any. dropRef()
// adjusts these numbers when a reference is removed.
void FamilySymbol::setComplexCutReferenceIdx(int index, int refIdx) {
    if (index < 0 || index >= m_complexCutRefIds.size()) {
        A_WARN("FamSym::setComplexCutReferenceIdx() idx out of range");
        return;
    }
    if (m_complexCutRefIds[index] == refIdx)
        return;
    preTouch();
    m_complexCutRefIds[index] = refIdx;
}

// Pass null to learn just whether there is one; the loop then stops at the first. The list
// receives pointers to geometry that the type still owns, and it is appended to, not cleared.
bool FamilySymbol::hasUnattachedCuttingVoids(Arr<const Geometry*>* voids) const {
    bool hasAny = false;
    for (int i = 0; i < m_complexCutGeoms.size(); ++i) {
        if (m_complexCutRefIds[i] != -1)
            continue;
        hasAny = true;
        if (!voids)
            break;
        voids->append(m_complexCutGeoms[i]);
    }
    return hasAny;
}

ElementId FamilySymbol::getMaterialIdForGeomTag(int geomTag) const {
    // A face without an entry is normal and yields a default id. updateGraphicsForDeletion()
    // erases entries whose material is deleted.
    const ElementId* material = kvo::find(m_geomTag2MaterialId, geomTag);
    return material ? *material : ElementId();
}

// ---- Lights, parts, columns, walls -----------------------------------------------------------------------------

void FamilySymbol::initLightSrcData(const Arr<ElementId>& paramIds, OwnerArr<GRep>* graphics,
                                    const Arr<ParamStorage>& values) {
    preTouch();
    // The three arrays belong together by index, as updateLightsForDeletion() removes the same
    // index from each. The ids and values are copied, while the graphics are taken out of the
    // caller's array.
    m_lightSrcParamIds = paramIds;
    m_lightSrcGReps.takeOver(*graphics);
    m_lightSrcValues = values;
    // Negative ids don't denote elements and are kept: 1234 is cleared from the graphics, -5 is
    // not.
    const kvo::Closure1<ElementId, bool> isElement = [](ElementId id) { return id.getInt() >= 0; };
    for (GRep* light : m_lightSrcGReps)  // they refer to elements of the family's separate document
        if (light)
            invalidateElementIds(light, GNode::s_GetARunTimeClass(), isElement);
}

void FamilySymbol::getLightSrcData(const Arr<ElementId>** paramIds, const OwnerArr<GRep>** graphics,
                                   const Arr<ParamStorage>** values) const {
    // The outputs point to the members themselves, so they are good only as long as the type
    // exists.
    if (paramIds)
        *paramIds = &m_lightSrcParamIds;
    if (graphics)
        *graphics = &m_lightSrcGReps;
    if (values)
        *values = &m_lightSrcValues;
}

const Arr<ConnectorData>& FamilySymbol::getConnectorData() const {
    warnIfInactive(*this, "getConnectorData");
    return m_arrConnectorData;
}

PartType::Enum FamilySymbol::partType() const {
    const Family* family = getSymbolFamily();
    // Without a family the result is -1, which callers have to expect.
    return family ? family->partType() : static_cast<PartType::Enum>(-1);
}

// Both outputs are reset first and then filled from the master's parameters. The pattern is read
// before the colour, so if only the colour fails, the pattern is already set and the colour is 0.
Err FamilySymbol::getCoarseScaleParams(ElementId* fillPatternId, unsigned* colour) const {
    if (fillPatternId)
        *fillPatternId = ElementId();
    if (colour)
        *colour = 0;
    const FamilySymbol* master = getMasterSymbol();
    if (!master)
        return Err_Failure;
    if (fillPatternId) {
        const Owner<ParameterValue> value = master->getParameterValue(COARSE_SCALE_FILL_PATTERN_ID_PARAM);
        if (const Err err = getErrFromParameterValue(value))
            return err;
        *fillPatternId = value->asElementId();
    }
    if (colour) {
        const Owner<ParameterValue> value = master->getParameterValue(COARSE_SCALE_FILL_PATTERN_COLOR);
        if (const Err err = getErrFromParameterValue(value))
            return err;
        *colour = static_cast<unsigned>(value->asInteger());
    }
    return Err_Success;
}

// False means that the host decides, and then the outputs aren't set. Otherwise Interior gives
// true and false, Exterior false and true, and Both gives true twice.
bool FamilySymbol::getSideClosures(bool* first, bool* second) const {
    const Owner<ParameterValue> value = getParameterValue(TYPE_WALL_CLOSURE);
    // A parameter that can't be read is treated like ByHost.
    const int closure = getErrFromParameterValue(value) ? int(WallClosure::ByHost) : value->asInteger();
    if (closure == WallClosure::ByHost)
        return false;
    if (first)
        *first = closure == WallClosure::Interior || closure == WallClosure::Both;
    if (second)
        *second = closure == WallClosure::Exterior || closure == WallClosure::Both;
    return true;
}

StructuralMaterialType::Enum FamilySymbol::structMaterial() const {
    const Family* family = getSymbolFamily();
    return family ? family->getStructMaterialType() : StructuralMaterialType::Undefined;
}

void FamilySymbol::setTagNoteDataHasParamDefValue() {
    const ADocument* doc = getDocument();
    if (!m_tagNoteData.empty())
        preTouch();
    // One label with a default value is enough. Null entries are skipped, and without labels the
    // result is false.
    m_hasParamDefValue = std::any_of(m_tagNoteData.begin(), m_tagNoteData.end(),
                                     [doc](const TagNoteData* label) { return label && label->hasParamDefValue(doc); });
}

// ---- Dimensions and directions -------------------------------------------------------------------------------------

void FamilySymbol::getTempDimRefs(Arr<GeomRef>* refs) const {
    // The array may still be empty if createRefFaces() hasn't run, hence the smaller of the two
    // counts.
    for (int i = 0; i < std::min(kNumRefFaces, m_refFaces.size()); ++i)
        if (const Face* face = m_refFaces[i]; face && !face->isHidden() && face->hasFlag(NodeFlag::Reference))
            refs->append(GeomRef(getId(), face->getTag()));
}

// Translates a reference to a face of this type into one to the family's face that it was copied
// from. The step that generated the face keeps the history with the original tag and element.
// Faces of any other origin fail. With a null output the method only tests whether a translation
// exists.
Err FamilySymbol::convertFaceGrefToFam(const GeomRef& ref, GeomRef* famRef) const {
    const int tag = ref.getGeomTag();
    const GeomStep* step = hasGeomSteps() ? getGeomSteps().findGStep(getGeomGeneratorIdFromId(tag)) : nullptr;
    FaceHist face;
    if (!step || !step->getFaceHistForIdAndType(tag, FaceHistoryKind::CopiedFace, &face) || !getSymbolFamily())
        return Err_Failure;
    if (!famRef)
        return Err_Success;
    // The changes are made to a copy, so the output may be the same object as the input.
    GeomRef inFamily = ref;
    inFamily.setInSymbol(false);
    // The history key holds the bitwise complement of the element id: a key of -101 stands for
    // element 100.
    inFamily.setElementId(ElementId(~face.getKey(2)));
    inFamily.setGeomTag(face.getKey(1));               // for a face of a part, a key instead (PartFaceKeys.h)
    if (inFamily.getIntermediateTags().size() == 1) {  // the type's solid created from the family's
        CurveHist solid;
        // The tag is dropped just for a solid with one of these two histories. Any other single
        // tag, and any longer list, stays in the reference.
        if (step->getCurveHistForId(inFamily.getIntermediateTags()[0], &solid) &&
            (solid.getType() == GeometryHistoryKind::CopiedGeometry ||
             solid.getType() == GeometryHistoryKind::FamilySymbolGeometry))
            inFamily.setIntermediateTags({});
    }
    *famRef = inFamily;
    return Err_Success;
}

// The common direction of all texts.
Err FamilySymbol::getCommonTextBaseVec(double (*vector)[3]) const {
    if (!vector)
        return Err_Failure;
    XYZ common(1, 0, 0);
    int count = 0;
    const auto agrees = [&](const TextData* text) {
        // The first text is accepted whatever its direction, because count is still 0. Each later
        // one must yield exactly 1 in the comparison. A null entry counts as disagreement.
        if (!text || (count && vecsAreParallel(text->getBaseVec(), common) != 1))
            return false;
        if (!count++)
            common = text->getBaseVec();
        return true;
    };
    // Both calls share the count and the common direction, so labels are compared with the first
    // text note if there is one.
    const bool agree = std::all_of(m_textNoteData.begin(), m_textNoteData.end(), agrees) &&
                       std::all_of(m_tagNoteData.begin(), m_tagNoteData.end(), agrees);
    // Filled even on failure, with (1, 0, 0) if there are no texts, or with the first direction if
    // a later text disagrees.
    for (int axis = 0; axis < 3; ++axis)
        (*vector)[axis] = common[axis];
    // std::all_of() is true for empty ranges, so the count is needed to make a type without texts
    // fail.
    return agree && count ? Err_Success : Err_Failure;
}

// ---- Moving --------------------------------------------------------------------------------------------------------

// Only the type of an in-place family can be moved, together with its owner instance.
Err FamilySymbol::move(const double*, Arr<Atom>* atoms) {
    // A type that can't move reports success, so that it doesn't stop the move of other elements.
    if (!isInplaceFamSym() || isLockedForRegen())
        return Err_Success;
    const auto* owner = getDocument()->getElementAs<FamilyInstance>(m_ownerInstanceId);
    // An owner that is locked for another reason than its group keeps the type in place.
    // Membership in a group alone does not.
    if (owner && owner->isLockedForRegen() && !owner->isLockedByGroupMembership())
        return Err_Success;
    // With a list, the change is only handed to the caller; without one, it is marked here at
    // once.
    if (atoms)
        atoms->append(Atom(AtomType::InPlaceTypeMove, getId()));
    else
        markAtomTouched(AtomType::InPlaceTypeMove);
    return Err_Success;
}

// The order of the tests matters. A missing family or a curtain panel allows it at once, and a
// vertical family forbids it before the category is looked at, so even a duct fitting is refused
// if its family is vertical.
bool FamilySymbol::allowMirrorOrRotateZforInstance() const {
    static constexpr ElementId kFittings[] = {OST_DuctFitting,    OST_DuctAccessory,   OST_DuctTerminal,
                                              OST_PipeFitting,    OST_PipeAccessory,   OST_MechanicalEquipment,
                                              OST_ConduitFitting, OST_CableTrayFitting};
    const Family* family = getSymbolFamily();
    if (!family || isSymbolCurtainWallPanel(this))
        return true;
    if (family->isVertical())
        return false;
    return family->isCrvDriven() || family->isWorkPlaneBased() || !isStandAlone() ||
           isOneOf(getCategoryId(), kFittings);
}
