#define A_SOURCE "Wallix\\VWall"
#include "Wallix/VWall.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Kernova/KernovaFailures.h"
#include "Mullara/CGDriver.h"
#include "Mullara/GridMemberPasteHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/ColumnsInWalls.h"
#include "Wallix/CopiedWalls.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/HostPanelInfo.h"
#include "Wallix/LeavingCorners.h"
#include "Wallix/WallCurveDriver.h"
#include "Wallix/WallEndGStep.h"
#include "Wallix/WallNeighbors.h"

#include <cmath>

A_CLASS_DEF(VWall, HostObj, A_ABSTRACT)
A_FIELDS(VWall, 1, A_F_OPT(m_oDriver, 1, 0, 0), A_F(m_height), A_F(m_isFlipped), A_F(m_isStructural),
         A_F(m_structuralUsage), A_F(m_isMirrored), A_F(m_heightAboveLevel), A_F(m_oPanelInfo))
A_CLASS_DEF(HostPanelInfo, AObject, A_CREATE)
A_FIELDS(HostPanelInfo, 1, A_F(m_panelId), A_F(m_carrierId))
A_CLASS_DEF(SWall, VWall, A_CREATE)
A_FIELDS(SWall, 1)
A_CLASS_DEF(ArcWall, VWall, A_CREATE)
A_FIELDS(ArcWall, 1)

namespace {

constexpr int kEndTag = 2;                   // and 3: the ends in the outline of a wall; 0 and 1 are its sides
constexpr int Middle = 2, MiddleOfCore = 3;  // among the hidden faces along a wall

}  // namespace

VWall::VWall() : m_oDriver(new WallCurveDriver) { m_oDriver->setElement_(this); }

VWall::VWall(ADocument* doc, Owner<GCurve> curve, ElementId typeId, ElementId levelId, double height)
    : HostObj(doc, typeId), m_oDriver(new WallCurveDriver), m_height(height) {
    setCategoryId(OST_Walls);
    setAssocLevelId_Internal(levelId);
    m_oDriver->setElement_(this);
    m_oDriver->setCurve(this, std::move(curve), false, false);
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}

VWall::~VWall() = default;

// ---- Shape --------------------------------------------------------------------------------------------------------

const GCurve* VWall::getCurve() const { return m_oDriver->getCurve(); }

CurveDriver* VWall::getCurveDriverForWrite() {
    preTouch();
    return m_oDriver.get();
}

void VWall::addBodyParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::Curve, getId()));
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, getId(), end));
    parents->push_back(Atom(AtomType::Param, getId(), WALL_USER_HEIGHT_PARAM));
    parents->push_back(Atom(AtomType::DatumPlane, getBaseLevelId()));
    parents->push_back(Atom(AtomType::CompoundStructure, getTypeId()));  // the core may lie elsewhere
}

const Level* VWall::getLevel_() const {
    return getDocument() ? getDocument()->getElementAs<Level>(getBaseLevelId()) : nullptr;
}

double VWall::getBaseElevation_() const {
    return (getLevel_() ? getLevel_()->getElevation() : 0.0) + m_heightAboveLevel;
}

bool VWall::getHeightAboveLevel(double* height) const {
    if (m_heightAboveLevel == 0.0)
        return false;
    *height = m_heightAboveLevel;
    return true;
}

// Drawn holes, and what slides in the wall like a door. What only stands against it stays on its floor.
static bool risesWithWall(Element* element, ElementId wallId) {
    if (asKindOf<Opening>(element))
        return element->getCells().getUniqueCell<LevelTie>();
    auto* insert = asKindOf<InsertableInst>(element);
    Arr<Atom> moved;
    if (!insert || insert->getHostId2Cut() != wallId || insert->getSuperComponentId().isValid() ||
        insert->move(XYZ().data(), &moved))
        return false;
    return moved.contains(Atom(AtomType::HostParam, insert->getId()));
}

void VWall::setHeightAboveLevel(double height) {
    if (height == m_heightAboveLevel)
        return;
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    const XYZ way(0.0, 0.0, height - m_heightAboveLevel);
    m_heightAboveLevel = height;
    markAtomTouched(AtomType::Curve);
    ADocument* doc = getDocument();
    for (const ElementId id : doc ? ElemDepFunctions::getChildren(doc, getId()) : Arr<ElementId>())
        if (Element* element = doc->getElement(id); risesWithWall(element, getId()))
            element->move(way.data(), nullptr);
}

bool VWall::getGridFace(Trf* frame, double (*spans)[2]) const {
    const auto* line = asKindOf<GLine>(getCurve());
    if (!line || !getBodyFrame(frame))
        return false;
    for (const int end : {0, 1}) {
        spans[0][end] = line->getEndParam(end);
        spans[1][end] = end * m_height;
    }
    return true;
}

bool VWall::isHostPanel_(bool, ElementId* carrierId) const {
    if (carrierId)
        *carrierId = m_oPanelInfo ? m_oPanelInfo->getCarrierId() : ElementId();
    return m_oPanelInfo.get();
}

void VWall::setHostPanelInfo(Owner<HostPanelInfo> info) {
    preTouch();
    m_oPanelInfo = std::move(info);
    markAtomTouched(AtomType::HostPanel);
}

// From where its curve counts: the ends can be dragged along the curve.
bool VWall::getBodyFrame(Trf* frame) const {
    const auto* line = asKindOf<GLine>(getCurve());
    const auto* arc = asKindOf<GArc>(getCurve());
    if (!line && !arc)
        return false;
    XYZ origin = line ? line->getOrigin() : arc->getCenter();
    origin.z = getBaseElevation_();
    const XYZ up(0.0, 0.0, 1.0), along = line ? line->getDirection() : arc->getX();
    *frame = Trf(along, (m_isMirrored ? -1.0 : 1.0) * vecCross(up, along), up, origin);
    return true;
}

bool VWall::getTopAt(const XYZ&, double* height) const {
    *height = getBaseElevation_() + m_height;
    return true;
}

Err VWall::getZSpan(double (&span)[2], double extension) const {
    span[0] = getBaseElevation_() - extension;
    span[1] = getBaseElevation_() + m_height + extension;
    return Err_Success;
}

bool VWall::isValid_(bool, AString* message) const {
    const char* missing = !getCurve() || !getCurve()->isValid()                    ? "curve"
                          : !(m_height > 0.0) || !std::isfinite(m_height)          ? "height"
                          : !getDocument()->getElementAs<HostObjAttr>(getTypeId()) ? "type"
                                                                                   : nullptr;
    if (missing && message)
        *message = missing;
    return !missing;
}

Err VWall::setHeight(double height) {
    if (!DoubleValidation::isSize_(height))
        return Err_InvalidInput;
    if (height == m_height)
        return Err_Success;
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    m_height = height;
    markAtomTouched(AtomType::Param, WALL_USER_HEIGHT_PARAM);
    return Err_Success;
}

void VWall::setFlipped(bool flipped) {
    if (flipped == m_isFlipped)
        return;
    preTouch();
    m_isFlipped = flipped;
    markAtomTouched(AtomType::Curve);
}

void VWall::flip_(ADocument*, Arr<Atom>* atoms, bool, bool, bool) {
    if (atoms)
        atoms->push_back(Atom(AtomType::Curve, getId()));
    else
        setFlipped(!m_isFlipped);
}

void VWall::setStructurallySignificant_(bool significant) {
    if (significant == m_isStructural)
        return;
    preTouch();
    m_isStructural = significant;
    markAtomTouched(AtomType::Param, WALL_STRUCTURAL_SIGNIFICANT);
}

void VWall::setWallStructuralUsage(int usage) {
    if (usage == m_structuralUsage)
        return;
    preTouch();
    m_structuralUsage = usage;
}

Err VWall::getSimpleCompoundStructure_(double, CompoundStructure* structure, Arr<int>*, bool) const {
    const CompoundStructure* layers = getCompoundStructure_();
    if (!layers)
        return Err_Failure;
    *structure = *layers;
    return Err_Success;
}
Err VWall::getSimpleCompoundStructureAtWallBottom_(CompoundStructure* structure) const {
    return getSimpleCompoundStructure_(getBaseElevation_(), structure);
}

bool VWall::makeOtherLikeMe(HostObj* other) const {
    auto* wall = asKindOf<VWall>(other);
    if (!wall || !getCurve() || !HostObj::makeOtherLikeMe(other))
        return false;
    wall->setAssocLevelId_Internal(getBaseLevelId());
    wall->setFlipped(m_isFlipped);
    wall->setHeightAboveLevel(m_heightAboveLevel);
    if (wall->m_isMirrored != m_isMirrored)
        wall->exchangeSides();
    return wall->setHeight(m_height) == Err_Success &&
           wall->getCurveDriverForWrite()->setCurve(wall, getCurve()->copy(), true, true) == Err_Success;
}

Err VWall::move(const double* vector, Arr<Atom>* atoms) {
    if (!atoms) {
        joinColumnsAndWallsLater(this);
        joinWhenOffOriginal(*this);
        return getCurveDriverForWrite()->transformCurve(this, Trf::translation(vector));
    }
    atoms->push_back(Atom(AtomType::Curve, getId()));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 0));
    atoms->push_back(Atom(AtomType::CurveEnd, getId(), 1));
    return Err_Success;
}

namespace {

// Doors and windows go along in any case, and so does a counter that stands against the wall. In a mirror they must
// also be turned over: by themselves or by their group when that was selected, else here.
Err mirrorInserts(const VWall& wall, const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) {
    ADocument* doc = wall.getDocument();
    const kvo::Set<ElementId> selected(ids.begin(), ids.end());
    Arr<ElementId> inserts = wall.findInserts();
    for (const ElementId id : ElemDepFunctions::getChildren(doc, wall.getId()))
        if (!inserts.contains(id) && !doc->getElement(id)->getSuperComponentId().isValid())
            inserts.push_back(id);
    for (const ElementId id : inserts) {
        auto* insert = doc->getElementAs<InsertableInst>(id);
        const auto* type = insert ? doc->getElementAs<ElementType>(insert->getTypeId()) : nullptr;
        const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
        if (!family || family->isWorkPlaneBased() || insert->getHostId2Cut() != wall.getId() ||
            (selected.count(id) && !isHeldInPlace(*insert)) || isMovedByGroup(*insert, selected))
            continue;
        if (const Err err = insert->getMoveHelper()->mirror(plane, ids, atoms))
            return err;
    }
    return Err_Success;
}

template <class Ids>
auto isAmong(const Ids& ids) {
    return [&ids](ElementId id) { return ids.contains(id); };
}

class WallMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

    // In the cell of a curtain grid it follows that.
    bool canMovePickImpl(const Pick&) const override {
        return !static_cast<const VWall*>(getElement())->isHostPanel_();
    }

    void expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const override {
        if (pick.isElement())
            addOpeningsOfHost(*getElement(), picks);
    }

    Err mirror(const Plane* plane, const Arr<ElementId>& ids, Arr<Atom>* atoms) override {
        const auto* wall = static_cast<const VWall*>(getElement());
        Arr<const VWall*> turned{wall};
        Arr<ElementId> all = ids;
        all.push_back(wall->getId());
        if (const CGDriver* grid = wall->getCGDriverByTag_(0))
            for (const ElementId id : grid->getWallsInCells()) {
                turned.push_back(wall->getDocument()->getElementAs<VWall>(id));
                all.push_back(id);
            }
        for (const VWall* each : turned)
            if (const Err err = each ? mirrorInserts(*each, plane, all, atoms) : Err_Success)
                return err;
        if (!atoms) {
            Trf mirrored;
            mirrored.setMirrorTrf(plane->getOrigin(), plane->getNorm());
            leaveCorners(*wall, isAmong(all), mirrored);
        }
        return MoveHelper::mirror(plane, ids, atoms);
    }

    Err rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids, Arr<Atom>* atoms) override {
        if (!atoms) {
            Trf turn;
            turn.setToRotationAtPoint(axis->getOrigin(), axis->getDirection(), angle);
            leaveCorners(*static_cast<const VWall*>(getElement()), isAmong(ids), turn);
        }
        return MoveHelper::rotateWithIds(axis, angle, ids, atoms);
    }

    Err transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) override {
        if (!atoms)
            leaveCorners(*static_cast<const VWall*>(getElement()), isAmong(ids), trf);
        return MoveHelper::transformWithIds(trf, ids, atoms);
    }

    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        auto* wall = static_cast<VWall*>(getElement());
        return atoms || trf.isTranslation() ? wall->move(trf.getOrigin().data(), atoms) : wall->transformWall(trf);
    }

    bool leaveWhatStays(const Trf& trf, const MovePickPredicate& moved) override {
        return leaveWallsAtEnds(*static_cast<const VWall*>(getElement()), trf, moved);
    }
};
}  // namespace

Err VWall::transformWall(const Trf& trf) {
    if (vecsAreParallel(trf.getZ(), {0.0, 0.0, 1.0}) != 1)
        return Err_InvalidInput;
    joinColumnsAndWallsLater(this);
    joinWhenOffOriginal(*this);
    const Err err = getCurveDriverForWrite()->transformCurve(this, trf);
    if (err || trf.det() > 0.0)
        return err;
    setFlipped(!m_isFlipped);
    exchangeSides();
    return Err_Success;
}

void VWall::exchangeSides() {
    preTouch();
    m_isMirrored = !m_isMirrored;
    GeomStep* body = getGeomStepsForWrite().findGStepForWrite(getGeomSteps().firstBRepGStep());
    for (const int kind : {int(FaceHistoryKind::SweepSide), int(HostBodyGStep::kUncutSide)}) {
        const FaceHist left(kind, 0), right(kind, 1);
        const int leftId = body ? body->getFaceId(left) : -1, rightId = body ? body->getFaceId(right) : -1;
        if (leftId >= 0 && rightId >= 0) {
            body->replaceFaceHist(leftId, right);
            body->replaceFaceHist(rightId, left);
        }
    }
}

MoveHelper* VWall::getMoveHelper() { return makeOnce<WallMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* VWall::getMoveHelper() const { return const_cast<VWall*>(this)->getMoveHelper(); }

PasteHelper* VWall::getPasteHelper() { return makeOnce<GridMemberPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* VWall::getPasteHelper() const { return const_cast<VWall*>(this)->getPasteHelper(); }

namespace {

class WallRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
    // Inserts look for the walls beside their hosts when a host has changed. Those of the neighbours are notified of a
    // wall that has come to stand there.
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override {
        RegenHelper::postRegenUpdate(doc, regenerated);
        if (!regenerated.count(getElement()->getId()))
            return;
        const auto* wall = static_cast<const VWall*>(getElement());
        // An insert that was regenerated before its wall was cut has not seen the infills and the corner there.
        for (const ElementId id : wall->findInserts())
            if (Element* insert = regenerated.count(id) ? nullptr : doc->getElement(id))
                insert->getRegenHelper()->postRegenUpdate(doc, {wall->getId()});
        for (const VWall* neighbor : findNeighborWalls(doc, wall)) {
            if (regenerated.count(neighbor->getId()))
                continue;
            for (const ElementId id : neighbor->findInserts())
                if (Element* insert = doc->getElement(id))
                    insert->getRegenHelper()->postRegenUpdate(doc, {neighbor->getId()});
        }
    }
};

}  // namespace

RegenHelper* VWall::getRegenHelper() { return makeOnce<WallRegenHelper>(m_oRegenHelper, this); }
const RegenHelper* VWall::getRegenHelper() const { return const_cast<VWall*>(this)->getRegenHelper(); }

// ---- Faces --------------------------------------------------------------------------------------------------------

static int findSideFaceId(const VWall& wall, int side, bool withInsertHoles) {
    const GeomStep* step = wall.getGeomSteps().findGStep(wall.getGeomSteps().firstBRepGStep());
    if (side < 0 || side > 1)
        A_WARN("A wall has no side of that index");
    if (!step || side < 0 || side > 1)
        return -1;
    return step->getFaceId(withInsertHoles ? FaceHist(FaceHistoryKind::SweepSide, side)
                                           : FaceHist(HostBodyGStep::kUncutSide, side));
}

// A dimension that names no face would measure from the middle of the wall.
int VWall::getSideFaceId(int side, bool withInsertHoles) const {
    if (!getGeometry())
        EarlierCalls::settle(getDocument());
    return findSideFaceId(*this, side, withInsertHoles);
}

const Face* VWall::getSideFace_(int side) const {
    return asKindOf<Face>(getGeometryFromId(findSideFaceId(*this, side, false)));
}

int VWall::getTopOrBottomEndFaceId(bool top, bool, bool) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step ? step->getFaceId(FaceHist(FaceHistoryKind::SweepCap, top ? 1 : 0)) : -1;
}
const Face* VWall::getTopOrBottomEndFace_(bool top) const {
    return asKindOf<Face>(getGeometryFromId(getTopOrBottomEndFaceId(top)));
}

// A joined end is closed by the face that its join made.
const Face* VWall::getEndFace_(int end) const {
    if (end < 0 || end > 1)
        return nullptr;
    const GeomStep* body = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    const int square = body ? body->getFaceId(FaceHist(FaceHistoryKind::SweepSide, kEndTag + end)) : -1;
    if (const Face* face = asKindOf<Face>(getGeometryFromId(square)))
        return face;
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::Join))
        if (const auto* join = asKindOf<WallEndGStep>(step); join && join->getEnd() == end)
            return asKindOf<Face>(getGeometryFromId(join->getFaceId(FaceHist(FaceHistoryKind::SewnFace, 0, square))));
    return nullptr;
}

const Face* VWall::getBodyFace(const FaceHist& history) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step ? asKindOf<Face>(getGeometryFromId(step->getFaceId(history))) : nullptr;
}

int VWall::getCenterFaceId_() const {
    const Face* face = getCenterFace_();
    return face ? face->getTag() : -1;
}
const Face* VWall::getCenterFace_() const { return getBodyFace(FaceHist(HostBodyGStep::kUncutSide, Middle)); }

int VWall::getCoreCenterFaceId_() const {
    const Face* face = getBodyFace(FaceHist(HostBodyGStep::kUncutSide, MiddleOfCore));
    return face ? face->getTag() : getCenterFaceId_();
}

double VWall::getCoreOffset() const {
    const CompoundStructure* structure = getCompoundStructure_();
    double start = 0.0, end = 0.0, at = 0.0;  // from the exterior side inwards
    for (int i = 0; structure && i < structure->getLayers().size(); ++i) {
        const CompoundLayer& layer = structure->getLayers()[i];
        if (layer.m_isCore && end <= start)
            start = at;
        at += layer.m_width;
        if (layer.m_isCore)
            end = at;
    }
    const double toRight = end > start ? 0.5 * (start + end) - 0.5 * at : 0.0;
    return m_isFlipped ? -toRight : toRight;
}

// ---- Joined walls -------------------------------------------------------------------------------------------------

namespace {

void addWalls(const VWall& wall, const Arr<EndInfo>& members, Arr<VWall*>* walls) {
    for (const EndInfo& member : members)
        if (auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
            other && other != &wall && !walls->contains(other))
            walls->push_back(other);
}

}  // namespace

void VWall::getWallsAtControlJoin_(int index, Arr<VWall*>* walls, bool, bool, bool) const {
    Arr<int> controls;
    m_oDriver->getControlJoinIds(&controls);
    Arr<EndInfo> members;
    if (index >= 0 && index < controls.size())
        m_oDriver->getElemsAtControlJoin(controls[index], &members);
    addWalls(*this, members, walls);
}

void VWall::getWallsAtSideJoin_(int index, Arr<VWall*>* walls, bool, bool) const {
    if (index >= 0 && index < m_oDriver->getNumSideJoins())
        addWalls(*this, m_oDriver->getSideJoinInfo(index).getMembers(), walls);
}

// ---- Element ------------------------------------------------------------------------------------------------------

void VWall::getAllAtoms(Arr<Atom>* atoms) const {
    m_oDriver->getAllAtoms(this, atoms);
    HostObj::getAllAtoms(atoms);
}

void VWall::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    m_oDriver->getDetermRegenSteps(this, steps);
    // Whoever refers to the wall as a whole follows its curve, but not what joins and cuts make of it.
    Owner<DoNothingStep> whole(new DoNothingStep(AtomType::TypeInUse, getId()));
    Arr<Atom> parents;
    m_oDriver->getAllAtoms(this, &parents);
    whole->setParents(parents);
    steps->push_back(whole.release());
    HostObj::getDetermRegenSteps(steps);
}

void VWall::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    parents->insert(getTypeId());
    if (m_oPanelInfo)
        parents->insert({m_oPanelInfo->getPanelId_(), m_oPanelInfo->getCarrierId()});
    m_oDriver->addDeletionParents(this, args, parents, dependencies, referenced);
    HostObj::addDeletionParents(args, parents, dependencies, referenced);
}

void VWall::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                              ADocument* doc) {
    m_oDriver->updateForDeletion(this, args, isDeleted, doc);
    HostObj::updateForDeletion(args, isDeleted, doc);
}

Err VWall::listParams(Arr<ElementId>* ids) const {
    ids->push_back(WALL_USER_HEIGHT_PARAM);
    return HostObj::listParams(ids);
}

Owner<ParameterValue> VWall::getParameterValueImpl(ElementId paramId) const {
    if (paramId == WALL_USER_HEIGHT_PARAM)
        return Owner<ParameterValue>(new DoubleParameterValue(m_height));
    if (paramId == INSTANCE_LENGTH_PARAM && getCurve())
        return Owner<ParameterValue>(new DoubleParameterValue(getCurve()->approxLength()));
    return HostObj::getParameterValueImpl(paramId);
}

Err VWall::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (paramId != WALL_USER_HEIGHT_PARAM)
        return HostObj::setParameterValueImpl(paramId, value);
    return value && value->isDouble() ? setHeight(value->asDouble()) : Err_InvalidInput;
}

// ---- Solid --------------------------------------------------------------------------------------------------------

namespace {

const XYZ kUp(0.0, 0.0, 1.0);
constexpr int kFirstHiddenTag = 100;  // of the curves that curved hidden sides are named after; the outline has 0 to 3

void appendCurve(CurveLoop* loop, Owner<GCurve> curve, int tag) {
    curve->setTag(tag);
    loop->append(std::move(curve));
}
void appendLine(CurveLoop* loop, const XYZ& start, const XYZ& end, int tag) {
    appendCurve(loop, Owner<GCurve>(new GLine(start, end)), tag);
}

Face* addRectangle(Geometry* geometry, const XYZ& origin, const XYZ& x, const XYZ& y, const FaceHist& history) {
    CurveLoop loop;
    appendLine(&loop, origin, origin + x, 0);
    appendLine(&loop, origin + x, origin + x + y, 1);
    appendLine(&loop, origin + x + y, origin + y, 2);
    appendLine(&loop, origin + y, origin, 3);
    return geometry->addFace(Plane(x.unit(), y.unit(), vecCross(x, y).unit(), origin), loop, &history);
}

// The four ends of a wall that a grid divides. It has no layers that would say how deep they are.
void addHiddenEnds(Geometry* geometry, const GCurve& curve, double height) {
    constexpr double kDepth = 0.5;
    const XYZ start = curve.getEnd(0), along = curve.getEnd(1) - start, up = height * kUp;
    const XYZ across = kDepth * vecCross(kUp, along).unit(), right = start - 0.5 * across;
    for (Face* face : {addRectangle(geometry, right + across, -across, up, {FaceHistoryKind::SweepSide, kEndTag}),
                       addRectangle(geometry, right + along, across, up, {FaceHistoryKind::SweepSide, kEndTag + 1}),
                       addRectangle(geometry, right, across, along, {FaceHistoryKind::SweepCap, 0}),
                       addRectangle(geometry, right + up, along, across, {FaceHistoryKind::SweepCap, 1})})
        if (face)
            face->setDisplayCode(DisplayCode::Hidden);
}

// Along the wall from end to end and from bottom to top, whatever is cut out of it.
bool addHiddenSide(Geometry* geometry, int side, const GCurve& curve, double height) {
    const FaceHist history(HostBodyGStep::kUncutSide, side);
    Face* face = nullptr;
    if (asKindOf<GLine>(&curve)) {
        face = addRectangle(geometry, curve.getEnd(0), curve.getEnd(1) - curve.getEnd(0), height * kUp, history);
    } else {
        CurveLoop loop;
        appendCurve(&loop, curve.copy(), kFirstHiddenTag + side);
        const int numFaces = geometry->getNumFaces();
        if (extrudeShellFromCurveLoop(geometry, loop, kUp, height) == Err_Success &&
            geometry->getNumFaces() == numFaces + 1) {
            face = geometry->getFace(numFaces);
            geometry->getGenerator()->updateForFace(face, history);
        }
    }
    if (face)
        face->setDisplayCode(DisplayCode::Hidden);
    return face != nullptr;
}

}  // namespace

Owner<GCurve> VWall::makeSideCurve(int side) const {
    Owner<GCurve> curve = makeCurveBeside(side == 0 ? -0.5 * getWidth() : 0.5 * getWidth());
    if (curve && side == 0)
        curve->flip();
    return curve;
}

// Null when the driving curve is no line or arc on the ground, or turns too sharply.
Owner<GCurve> VWall::makeCurveBeside(double distance) const {
    const GCurve* curve = getCurve();
    const auto* arc = asKindOf<GArc>(curve);
    if (!curve || !curve->isValid() || (arc ? !vecsAreParallel(arc->getNorm(), kUp) : !asKindOf<GLine>(curve)))
        return nullptr;
    Owner<GCurve> result = curve->offset(distance, kUp);
    if (result)
        result->move({0.0, 0.0, getBaseElevation_() - result->getEnd(0).z});
    return result;
}

Err VWall::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const {
    const Owner<GCurve> left = makeSideCurve(0), right = makeSideCurve(1);
    const bool isDivided = shouldHaveCGDriver();
    if (!left || !right || (getWidth() <= 0.0 && !isDivided) || !getDocument()->getElementAs<Level>(getBaseLevelId()))
        return Err_Failure;

    // Sides and ends are named by the tags of the outline: 0 and 1 the sides, 2 and 3 the ends.
    OwnerArr<CurveLoop> outline;
    outline.append(new CurveLoop);
    appendCurve(outline[0], right->copy(), 1);
    appendLine(outline[0], right->getEnd(1), left->getEnd(0), 3);
    appendCurve(outline[0], left->copy(), 0);
    appendLine(outline[0], left->getEnd(1), right->getEnd(0), 2);

    Owner<Geometry> body(isDivided ? nullptr : new Geometry), sides(new Geometry);
    sides->setGenerator(generator);
    if (body) {
        body->setGenerator(generator);
        if (const Err err = extrudeLoops(body.get(), outline, kUp, 0.0, getHeight()))
            return err;
    }
    if (!addHiddenSide(sides.get(), 0, *left, getHeight()) || !addHiddenSide(sides.get(), 1, *right, getHeight()))
        return Err_Failure;
    const Owner<GCurve> middle = makeCurveBeside(0.0);
    if (!middle || !addHiddenSide(sides.get(), Middle, *middle, getHeight()))
        return Err_Failure;
    if (isDivided)
        addHiddenEnds(sides.get(), *middle, getHeight());
    if (const double offset = getCoreOffset(); std::fabs(offset) > kVecTolerance)
        if (const Owner<GCurve> core = makeCurveBeside(offset))
            addHiddenSide(sides.get(), MiddleOfCore, *core, getHeight());
    *solid = std::move(body);
    *hidden = std::move(sides);
    return Err_Success;
}

// On the ground onto the curve, at the height where it was. The exterior is the outside.
Err VWall::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal, const Arr<XYZ>*) const {
    const GCurve* curve = getCurve();
    XYZ onCurve;
    double param = 0.0;
    if (!curve || curve->closestPoint({position.x, position.y, curve->getEnd(0).z}, &onCurve, &param))
        return Err_Failure;
    if (point)
        point = XYZ(onCurve.x, onCurve.y, position.z);
    if (normal) {
        const XYZ toLeft = vecCross(kUp, curve->getTangent(param, false));
        normal = m_isFlipped ? -toLeft : toLeft;
    }
    return Err_Success;
}

// ---- Straight and curved walls ------------------------------------------------------------------------------------

SWall::SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, line.copy(), typeId, levelId, height) {}

ArcWall::ArcWall(ADocument* doc, const GArc& arc, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, arc.copy(), typeId, levelId, height) {}
const GArc* ArcWall::getCircle() const { return asKindOf<GArc>(getCurve()); }

VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool, bool, bool, bool, ElementId requestedId) {
    const auto* drawn = asKindOf<GLine>(&curve);
    const auto* arc = asKindOf<GArc>(&curve);
    Owner<GLine> line;
    if (drawn) {  // it stands on its level
        const XYZ start = drawn->getEnd(0), end = drawn->getEnd(1);
        line = Owner<GLine>(new GLine(start, {end.x, end.y, start.z}));
    }
    if (wallClass != WallClass::Basic || (!line && !arc) || (line ? line->isTooShort() : curve.isTooShort()) ||
        (arc && arc->isClosed()) || !doc->getElementAs<HostObjAttr>(typeId) || !doc->getElementAs<Level>(levelId) ||
        !DoubleValidation::isSize_(height) || (arc && doc->getElementAs<HostObjAttr>(typeId)->hasCurtainGrid()))
        return nullptr;
    VWall* wall = line ? static_cast<VWall*>(new SWall(doc, *line, typeId, levelId, height))
                       : new ArcWall(doc, *arc, typeId, levelId, height);
    doc->addElement_impl(wall, requestedId);
    joinColumnsAndWallsLater(wall);
    return wall;
}
