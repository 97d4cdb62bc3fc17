// Holds the state of vertical walls and reports changes to it, while the curve and its joins are
// left to the curve driver that the wall owns. A setter typically returns early if nothing
// changes, calls preTouch before it writes, and then marks an atom. addBodyParents lists the atoms
// from which the solid is built, so both sides have to agree on them. New walls come from
// makeNewWall, which checks its input before it constructs a straight or curved wall and adds it
// to the document.
#define A_SOURCE "Wallix\\VWall"
#include "Wallix/VWall.h"

#include "Kernova/Curves/CDJoinInfo.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Mullara/GridMemberPasteHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/HostPanelInfo.h"
#include "Wallix/WallCurveDriver.h"
#include "Wallix/WallNeighbors.h"

#include <cmath>

// VWall is abstract, and its two concrete classes add no fields, so everything that is stored
// about a wall is in the list of VWall.
A_CLASS_DEF(VWall, HostObj, A_ABSTRACT)
A_FIELDS(VWall, 1, A_F_OPT(m_oDriver, 1, 0, 0), A_F(m_height), A_F(m_isFlipped), A_F(m_isStructural),
         A_F(m_structuralUsage), A_F(m_isMirrored), A_F(m_heightAboveLevel), A_F(m_oPanelInfo))
A_CLASS_DEF(HostPanelInfo, AObject, A_CREATE)
A_FIELDS(HostPanelInfo, 1, A_F(m_panelId), A_F(m_carrierId))
A_CLASS_DEF(SWall, VWall, A_CREATE)
A_FIELDS(SWall, 1)
A_CLASS_DEF(ArcWall, VWall, A_CREATE)
A_FIELDS(ArcWall, 1)

VWall::VWall() : m_oDriver(new WallCurveDriver) { m_oDriver->setElement_(this); }

// Expects a height and a curve that were already checked, as makeNewWall does: the height is
// stored as it is, and the result of setCurve isn't looked at.
VWall::VWall(ADocument* doc, Owner<GCurve> curve, ElementId typeId, ElementId levelId, double height)
    : HostObj(doc, typeId), m_oDriver(new WallCurveDriver), m_height(height) {
    setCategoryId(OST_Walls);
    setAssocLevelId_Internal(levelId);
    // The driver must know its wall before it gets the curve.
    m_oDriver->setElement_(this);
    m_oDriver->setCurve(this, std::move(curve), false, false);
    getGeomStepsForWrite().addGStep(new HostBodyGStep(this));
}

// Defined here because VWall.h only declares CurveDriver, and an owned object can only be
// destroyed where its type is complete.
VWall::~VWall() = default;

// ---- Shape --------------------------------------------------------------------------------------------------------

const GCurve* VWall::getCurve() const { return m_oDriver->getCurve(); }

// The caller may change the driver in any way, so the wall is touched before the pointer is handed
// out, even if nothing is changed afterwards. The wall keeps ownership.
CurveDriver* VWall::getCurveDriverForWrite() {
    preTouch();
    return m_oDriver.get();
}

// A change that should rebuild the solid must mark one of these atoms. Flipping and raising the
// wall have none of their own and mark Curve; setHeight marks the height parameter.
void VWall::addBodyParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::Curve, getId()));
    // Two types for two ends give four atoms, so that the body follows when only an end changes.
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, getId(), end));
    parents->push_back(Atom(AtomType::Param, getId(), WALL_USER_HEIGHT_PARAM));
    parents->push_back(Atom(AtomType::DatumPlane, getBaseLevelId()));
    parents->push_back(Atom(AtomType::CompoundStructure, getTypeId()));  // the position of the core may change
}

// Null without a document, or if the id doesn't lead to a level. getBaseElevation_ then counts
// from 0.
const Level* VWall::getLevel_() const {
    return getDocument() ? getDocument()->getElementAs<Level>(getBaseLevelId()) : nullptr;
}

// With a level at 3.0 and a wall 0.5 above it, this is 3.5; without a level, it is 0.5.
double VWall::getBaseElevation_() const {
    return (getLevel_() ? getLevel_()->getElevation() : 0.0) + m_heightAboveLevel;
}

// Returns false for a wall directly on its level and leaves `height` as it was, so callers can't
// rely on a 0 there.
bool VWall::getHeightAboveLevel(double* height) const {
    if (m_heightAboveLevel == 0.0)
        return false;
    *height = m_heightAboveLevel;
    return true;
}

// True for drawn openings and for inserts that slide in the wall, such as doors. Elements that are only placed against
// it stay on their floor.
static bool risesWithWall(Element* element, ElementId wallId) {
    // An opening only rises if it has a cell that ties it to levels.
    if (asKindOf<Opening>(element))
        return element->getCells().getUniqueCell<LevelTie>();
    auto* insert = asKindOf<InsertableInst>(element);
    // A move by a zero vector with a list of atoms serves as a question: an insert that slides in
    // its host names its HostParam atom. An error counts as no. Inserts that cut another host, or
    // are part of a larger component, are ruled out before that.
    Arr<Atom> moved;
    if (!insert || insert->getHostId2Cut() != wallId || insert->getSuperComponentId().isValid() ||
        insert->move(XYZ().data(), &moved))
        return false;
    return moved.contains(Atom(AtomType::HostParam, insert->getId()));
}

void VWall::setHeightAboveLevel(double height) {
    if (height == m_heightAboveLevel)
        return;
    // Opened before the first change and kept until the inserts have been raised, so that all of
    // it counts as one call.
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    // Must be taken before the old value is overwritten. From 0.5 to 2.0, the inserts rise by 1.5.
    const double rise = height - m_heightAboveLevel;
    m_heightAboveLevel = height;
    markAtomTouched(AtomType::Curve);
    raiseInserts(rise, {});
}

// Only moves the inserts, not the wall. Without a document there are no children to go through.
void VWall::raiseInserts(double rise, const kvo::Set<ElementId>& except) {
    const XYZ way(0.0, 0.0, rise);
    ADocument* doc = getDocument();
    for (const ElementId id : doc ? ElemDepFunctions::getChildren(doc, getId()) : Arr<ElementId>())
        if (Element* element = doc->getElement(id); !except.count(id) && risesWithWall(element, getId()))
            element->move(way.data(), nullptr);
}

// The spans are measured in the frame of getBodyFrame, whose origin is where the line's parameter
// is 0. A line from parameter -1 to 4 in a wall of height 3 gives {-1, 4} and {0, 3}.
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

// A given `carrierId` is written in either case: it becomes invalid if the wall isn't in a cell.
bool VWall::isHostPanel_(bool, ElementId* carrierId) const {
    if (carrierId)
        *carrierId = m_oPanelInfo ? m_oPanelInfo->getCarrierId() : ElementId();
    return m_oPanelInfo.get();
}

// Takes ownership. Null turns the wall back into one that isn't a panel.
void VWall::setHostPanelInfo(Owner<HostPanelInfo> info) {
    preTouch();
    m_oPanelInfo = std::move(info);
    markAtomTouched(AtomType::HostPanel);
}

// The frame is at the origin of the curve's parameter, because the ends can be dragged.
bool VWall::getBodyFrame(Trf* frame) const {
    const auto* line = asKindOf<GLine>(getCurve());
    const auto* arc = asKindOf<GArc>(getCurve());
    if (!line && !arc)
        return false;
    // The curve's own z is replaced by the base elevation, so raising the wall doesn't require a
    // new curve. For an arc, the origin is its centre and not a point on the wall.
    XYZ origin = line ? line->getOrigin() : arc->getCenter();
    origin.z = getBaseElevation_();
    // The second axis points to the left of the curve: along (1, 0, 0), it is (0, 1, 0). In a
    // mirrored wall it is (0, -1, 0), which makes the frame left-handed.
    const XYZ up(0.0, 0.0, 1.0), along = line ? line->getDirection() : arc->getX();
    *frame = Trf(along, (m_isMirrored ? -1.0 : 1.0) * vecCross(up, along), up, origin);
    return true;
}

bool VWall::getTopAt(const XYZ&, double* height) const {
    *height = getBaseElevation_() + m_height;
    return true;
}

// A base at 3.0, a height of 2.5 and an extension of 0.1 give 2.9 to 5.6.
Err VWall::getZSpan(double (&span)[2], double extension) const {
    span[0] = getBaseElevation_() - extension;
    span[1] = getBaseElevation_() + m_height + extension;
    return Err_Success;
}

bool VWall::isValid_(bool, AString* message) const {
    // Only the first problem is reported. The negated comparison also catches NaN, for which
    // `m_height <= 0.0` would be false, and isfinite catches infinity. The type is looked up last
    // and needs a document.
    const char* missing = !getCurve() || !getCurve()->isValid()                    ? "curve"
                          : !(m_height > 0.0) || !std::isfinite(m_height)          ? "height"
                          : !getDocument()->getElementAs<HostObjAttr>(getTypeId()) ? "type"
                                                                                   : nullptr;
    if (missing && message)
        *message = missing;
    return !missing;
}

// The value is checked before anything is touched, so a refused height leaves no trace. Setting
// the present height is a success without regeneration.
Err VWall::setHeight(double height) {
    if (!DoubleValidation::isSize_(height))
        return Err_InvalidInput;
    if (height == m_height)
        return Err_Success;
    // Has to exist before m_height changes, and lasts until the function returns.
    const auto call = EarlierCalls::Whole::forNewHeight(getDocument(), getId());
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

// With `atoms`, the wall stays as it is and only the atom that setFlipped would mark is listed.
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

// On failure, `structure` keeps its previous content.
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

// The changes are made one after the other and aren't rolled back: if the height or the curve is
// refused at the end, the other wall already has the new level, sides and offset.
bool VWall::makeOtherLikeMe(HostObj* other) const {
    auto* wall = asKindOf<VWall>(other);
    // Opened before `wall` is tested, hence the null document for other kinds of hosts.
    const EarlierCalls::Whole call(wall ? wall->getDocument() : nullptr);
    if (!wall || !getCurve() || !HostObj::makeOtherLikeMe(other))
        return false;
    wall->setAssocLevelId_Internal(getBaseLevelId());
    wall->setFlipped(m_isFlipped);
    // Goes through the setter so that the inserts of the other wall rise with it.
    wall->setHeightAboveLevel(m_heightAboveLevel);
    if (wall->m_isMirrored != m_isMirrored)
        wall->exchangeSides();
    // The curve is only set if the height was accepted. It is copied because the driver takes
    // ownership of what it gets.
    return wall->setHeight(m_height) == Err_Success &&
           wall->getCurveDriverForWrite()->setCurve(wall, getCurve()->copy(), true, true) == Err_Success;
}

PasteHelper* VWall::getPasteHelper() { return makeOnce<GridMemberPasteHelper>(m_oPasteHelper, this); }
// The helper is created on first use, so the const version goes through the other one and both
// return the same object.
const PasteHelper* VWall::getPasteHelper() const { return const_cast<VWall*>(this)->getPasteHelper(); }

namespace {

// Passes the regeneration of a wall on to inserts that weren't part of it: first those in the wall
// itself, then those in walls next to it.
class WallRegenHelper : public RegenHelper {
public:
    using RegenHelper::RegenHelper;
    // When a host has changed, its inserts search for adjacent walls again. The inserts of neighbours must be notified
    // as well if a wall now touches them.
    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) override {
        RegenHelper::postRegenUpdate(doc, regenerated);
        // The helper can be called for a regeneration that didn't include this wall. Its inserts
        // then have nothing new to find.
        if (!regenerated.count(getElement()->getId()))
            return;
        // The cast holds because only VWall::getRegenHelper creates this helper, with itself as
        // the element.
        const auto* wall = static_cast<const VWall*>(getElement());
        // If an insert was regenerated before its wall was cut, it hasn't taken the infills and corners there into
        // account.
        for (const ElementId id : wall->findInserts())
            if (Element* insert = regenerated.count(id) ? nullptr : doc->getElement(id))
                insert->getRegenHelper()->postRegenUpdate(doc, {wall->getId()});
        // A neighbour that was regenerated too is left to its own helper. For the others, the
        // neighbour's id is passed as if it had been regenerated, because an insert reacts to a
        // change of its own host.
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

// ---- Joined walls -------------------------------------------------------------------------------------------------

namespace {

// Appends to what is already in the list. Ends of other elements, the wall itself and walls
// already listed are skipped, so a wall that meets this one twice appears once.
void addWalls(const VWall& wall, const Arr<EndInfo>& members, Arr<VWall*>* walls) {
    for (const EndInfo& member : members)
        if (auto* other = wall.getDocument()->getElementAs<VWall>(member.getElementId());
            other && other != &wall && !walls->contains(other))
            walls->push_back(other);
}

}  // namespace

// `index` counts the existing joins and isn't the id of a control: if only control 1 is joined,
// index 0 leads to it and index 1 to nothing. An index out of range leaves the list unchanged.
void VWall::getWallsAtControlJoin_(int index, Arr<VWall*>* walls, bool, bool, bool) const {
    Arr<int> controls;
    m_oDriver->getControlJoinIds(&controls);
    Arr<EndInfo> members;
    if (index >= 0 && index < controls.size())
        m_oDriver->getElemsAtControlJoin(controls[index], &members);
    addWalls(*this, members, walls);
}

// Side joins are numbered without gaps, so the index is used directly.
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
    // Elements that refer to the whole wall depend on its curve, but not on the results of joins and cuts.
    Owner<DoNothingStep> whole(new DoNothingStep(AtomType::TypeInUse, getId()));
    // The step has the driver's atoms as parents, and no atom of the solid. Adding one would make
    // elements that refer to the whole wall wait for its joins and cuts.
    Arr<Atom> parents;
    m_oDriver->getAllAtoms(this, &parents);
    whole->setParents(parents);
    // The list takes over the step, so the Owner has to let go of it.
    steps->push_back(whole.release());
    HostObj::getDetermRegenSteps(steps);
}

void VWall::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                               kvo::Set<ElementId>* referenced) const {
    parents->insert(getTypeId());
    // A wall in a cell depends on both the panel that it replaces and the carrier of the grid.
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

// The length is derived from the curve and can only be read here; setParameterValueImpl doesn't
// handle it. Without a curve, the base class answers.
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
    // A missing value or one of another type is refused here; the range is left to setHeight.
    return value && value->isDouble() ? setHeight(value->asDouble()) : Err_InvalidInput;
}

// ---- Straight and curved walls ------------------------------------------------------------------------------------

SWall::SWall(ADocument* doc, const GLine& line, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, line.copy(), typeId, levelId, height) {}

ArcWall::ArcWall(ADocument* doc, const GArc& arc, ElementId typeId, ElementId levelId, double height)
    : VWall(doc, arc.copy(), typeId, levelId, height) {}
// Null if the present curve isn't an arc.
const GArc* ArcWall::getCircle() const { return asKindOf<GArc>(getCurve()); }

// On success the wall is already in the document. The unnamed flags have no effect.
VWall* makeNewWall(WallClass::Enum wallClass, ADocument* doc, const GCurve& curve, ElementId typeId, ElementId levelId,
                   double height, bool, bool, bool, bool, ElementId requestedId) {
    const auto* drawn = asKindOf<GLine>(&curve);
    const auto* arc = asKindOf<GArc>(&curve);
    Owner<GLine> line;
    if (drawn) {  // make the line horizontal, because the wall is on its level
        // The end takes the height of the start: (0, 0, 1) to (4, 3, 2) becomes (0, 0, 1) to (4,
        // 3, 1), with length 5. A vertical line shrinks to a point, which is why the length is
        // tested on the new line and not on the drawn one.
        const XYZ start = drawn->getEnd(0), end = drawn->getEnd(1);
        line = Owner<GLine>(new GLine(start, {end.x, end.y, start.z}));
    }
    // The order matters: the last test uses the type without checking for null, as an earlier one
    // has made sure that it exists. Closed arcs are refused, and so are arcs with a curtain grid
    // type.
    if (wallClass != WallClass::Basic || (!line && !arc) || (line ? line->isTooShort() : curve.isTooShort()) ||
        (arc && arc->isClosed()) || !doc->getElementAs<HostObjAttr>(typeId) || !doc->getElementAs<Level>(levelId) ||
        !DoubleValidation::isSize_(height) || (arc && doc->getElementAs<HostObjAttr>(typeId)->hasCurtainGrid()))
        return nullptr;
    // Comes after the tests, so that a refused call changes nothing, and before the wall is added,
    // so that earlier moves can't be joined to it.
    EarlierCalls::settleMoves(doc);  // walls that were moved are only joined to those that were there
    VWall* wall = line ? static_cast<VWall*>(new SWall(doc, *line, typeId, levelId, height))
                       : new ArcWall(doc, *arc, typeId, levelId, height);
    doc->addElement_impl(wall, requestedId);
    return wall;
}
