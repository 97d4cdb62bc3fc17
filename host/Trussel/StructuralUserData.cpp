/*
 * Implements the additional data that framing, columns and foundations carry: the analysis
 * setting, the link to an analytical model, truss membership, end handles, cut graphics and
 * footing dimensions. Parameter requests pass up the class chain, so a class answers for the ids
 * it knows and leaves the rest to its base. The data doesn't store its instance; methods receive
 * it as an argument and convert it with DLLAccess_Tarnhold where they need its geometry or owner.
 */
#include "Trussel/StructuralUserData.h"

#include "Formex/GenericFaceFinisherBase.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Selvo/GRepCutVisitor.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "Trussel/Truss.h"

#include <algorithm>

// The derived classes have no fields of their own. Their class still matters, since
// generateCutGRep recognises columns by it.
A_CLASS_DEF(StructuralUserData, FamInstUserData, A_ABSTRACT)
A_FIELDS(StructuralUserData, 1, A_F(m_analyticalModelId), A_F(m_isAnalysed))
A_CLASS_DEF(FramingUserData, StructuralUserData, A_CREATE)
A_FIELDS(FramingUserData, 1)
A_CLASS_DEF(ColumnUserData, StructuralUserData, A_CREATE)
A_FIELDS(ColumnUserData, 1)
A_CLASS_DEF(FoundationUserData, StructuralUserData, A_CREATE)
A_FIELDS(FoundationUserData, 1)

static const ParamTableInit kInit(
    [](ParamTable* table) { table->addParam(new ParamDefYesNo(STRUCTURAL_ANALYTICAL_MODEL)); }, false);

StructuralUserData::~StructuralUserData() = default;

// The model is only reported as referenced, and the other set is left untouched.
// updateForDeletionIfNeeded clears the id when the model is deleted.
void StructuralUserData::addDeletionParents(DeletionParentsArgs*, const FamilyInstance*, kvo::Set<ElementId>*,
                                            kvo::Set<ElementId>* referenced) const {
    if (referenced && m_analyticalModelId.isValid())
        referenced->insert(m_analyticalModelId);
}

bool StructuralUserData::updateForDeletionIfNeeded(UpdateForDeletionArgs*, FamilyInstance*,
                                                   const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*,
                                                   const Access&) {
    if (m_analyticalModelId.isValid() && isDeleted(m_analyticalModelId))
        m_analyticalModelId = ElementId();
    return false;
}

// ---- Truss members ------------------------------------------------------------------------------------------------

static const MemberOwner* findTruss(const FamilyInstance* instance, bool* isHeld) {
    // An owner that isn't a Truss gives null, so members of other owners don't count as truss
    // members.
    const Element* member = DLLAccess_Tarnhold::getInstance()->asInstance(instance);
    return asKindOf<const Truss>(MemberOwner::getOwnerOf(member, isHeld));
}

bool FramingUserData::isTrussMember(const FamilyInstance* instance, bool* isHeld) const {
    return findTruss(instance, isHeld) != nullptr;
}

// Inserts the id of the truss itself, not those of its members, and keeps what the set already
// contains.
void FramingUserData::getTrussMemberIds(const FamilyInstance* instance, kvo::Set<ElementId>& ids) const {
    if (const MemberOwner* truss = findTruss(instance, nullptr))
        ids.insert(truss->getId());
}

// ---- Handles at the ends -------------------------------------------------------------------------------------------

static constexpr int kFirstHandle = PickTag::SlantedColumnSnap + 100;

bool FramingUserData::addShapeHandles(const FamilyInstance* instance, GRep* graphics) const {
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    Owner<GCurve> solid;
    if (!graphics || families->computeExtendedInsertionCurve(families->asInstance(instance), solid))
        return false;
    for (const int end : {0, 1}) {
        constexpr double kLength = 0.002;
        constexpr int kShownAtSelection = 2;
        // The tangent at end 1 points out of the member, hence the change of sign. On a curve from
        // x = 0 to x = 10 the handles run from 0 to 0.002 and from 10 to 9.998.
        const XYZ inwards = (end == 0 ? 1 : -1) * solid->getTangent(end).unit();
        Owner<GNode> handle(new GLine(solid->getEnd(end), solid->getEnd(end) + kLength * inwards));
        handle->setTag(kFirstHandle + end);
        handle->setFlag(NodeFlag::Handle);
        handle->setDisplayCode(kShownAtSelection);
        graphics->attachSubNode(std::move(handle));
    }
    return true;
}

bool FramingUserData::isShapeHandlePick(const Pick& pick, int* end) const {
    // Reverses the tags given in addShapeHandles: kFirstHandle + 1 yields end 1, while
    // kFirstHandle + 2 is no handle and yields -1. Picks with several tags or of a whole instance
    // are refused.
    const int handle = pick.numTags() == 1 && !pick.isInstance() ? pick.getTag() - kFirstHandle : -1;
    const bool isHandle = handle == 0 || handle == 1;
    if (end)
        *end = isHandle ? handle : -1;
    return isHandle;
}

// ---- Cut graphics -------------------------------------------------------------------------------------------------

// Members that extend more than a foot on both sides of the section are cut normally.
static bool reachesThrough(const Instance& member, const DBView& section) {
    XYZ origin, eye;
    section.getProjectionPlane(&origin, nullptr, nullptr, &eye);
    Outline box;
    if (!member.getGRepFromSymbol() || !member.getGRepFromSymbol()->getBBox(&box))
        return true;
    // Both start at the plane itself, so a member on one side of it leaves the other value at 0
    // and fails the test. Distances from -3 to 2 reach through, those from -3 to 0.5 don't. All
    // eight corners are mapped because the placement may rotate the box.
    double farthest = 0.0, nearest = 0.0;
    for (int corner = 0; corner < 8; ++corner) {
        const double distance = vecDot(member.getTrf().mapPoint(box.getCorner(corner)) - origin, eye);
        farthest = std::min(farthest, distance);
        nearest = std::max(nearest, distance);
    }
    return farthest < -1.0 && nearest > 1.0;
}

GGroup* StructuralUserData::generateCutGRep(const FamilyInstance* instance, const DBView* view,
                                            const GenericCutterBase* cutter, bool*) const {
    const auto* section = asKindOf<DBViewSection>(view);
    const Instance* member = DLLAccess_Tarnhold::getInstance()->asInstance(instance);
    // Null means that no special graphics are made. That applies outside true sections, where the
    // cutter keeps or removes everything, and to members that reach through, except columns, which
    // are cut here regardless of their extent.
    if (!cutter || !section || section->getSectionViewType_() != DBViewSection::SectionOrElevation::Section ||
        !member->getGRep() || cutter->isAllKept(*member->getGRep()) || cutter->isAllRemoved(*member->getGRep()) ||
        (!asKindOf<ColumnUserData>(this) && reachesThrough(*member, *section)))
        return nullptr;
    DummyFaceFinisher asItIs;
    const Owner<GRep> cut = GRepCutVisitor::cutGRep(member, *cutter, asItIs, member->getGRep(), view);
    if (!cut)
        return nullptr;
    Owner<GGroup> group(new GGroup);
    // Detaching shortens the list, so the first node is taken until none is left. The caller then
    // owns the group with all the nodes.
    while (cut->numSubNodes() > 0)
        group->attachSubNode(cut->detachSubNode(0));
    return group.release();
}

Err StructuralUserData::listParams(const FamilyInstance*, Arr<ElementId>* ids) const {
    ids->push_back(STRUCTURAL_ANALYTICAL_MODEL);
    return Err_Success;
}

Owner<ParameterValue> StructuralUserData::getParameterValue(const FamilyInstance* instance, ElementId paramId) const {
    return paramId == STRUCTURAL_ANALYTICAL_MODEL ? Owner<ParameterValue>(new IntegerParameterValue(m_isAnalysed))
                                                  : FamInstUserData::getParameterValue(instance, paramId);
}

Err StructuralUserData::setParameterValue(FamilyInstance* instance, ElementId paramId, const ParameterValue* value,
                                          const Access& access) {
    if (paramId != STRUCTURAL_ANALYTICAL_MODEL)
        return FamInstUserData::setParameterValue(instance, paramId, value, access);
    if (!value || !value->isInteger())
        return Err_InvalidInput;
    // Any non-zero integer means yes: with the setting on, 5 changes nothing and 0 switches it
    // off. An unchanged value returns before the element is touched, and past this point the two
    // differ, so inverting the field is enough.
    if (m_isAnalysed == (value->asInteger() != 0))
        return Err_Success;
    access.preTouchElement();
    m_isAnalysed = !m_isAnalysed;
    access.getElement()->markAtomTouched(AtomType::Param, STRUCTURAL_ANALYTICAL_MODEL);
    return Err_Success;
}

// Heights are relative to the project's origin, which is also the survey origin.
Owner<ParameterValue> FoundationUserData::getParameterValue(const FamilyInstance* instance, ElementId paramId) const {
    const bool isSize = isOneOf(paramId, {CONTINUOUS_FOOTING_LENGTH, CONTINUOUS_FOOTING_WIDTH});
    const bool isHeight = isOneOf(paramId, {STRUCTURAL_ELEVATION_AT_TOP_SURVEY, STRUCTURAL_ELEVATION_AT_BOTTOM_SURVEY});
    if (!isSize && !isHeight)
        return StructuralUserData::getParameterValue(instance, paramId);
    const Instance* footing = DLLAccess_Tarnhold::getInstance()->asInstance(instance);
    // Sizes come from the symbol's box, which the rotation of the footing doesn't affect; heights
    // need the box of the placed instance.
    const GRep* shape = isSize ? footing->getGRepFromSymbol() : nullptr;
    Outline box;
    if (isSize ? !shape || !shape->getBBox(&box) : !footing->getBBox(&box))
        return Owner<ParameterValue>(new SpecialParameterValue(Err_NoValue));
    const XYZ size = box.getMax() - box.getMin();
    // Length is the larger horizontal side whatever its axis: a box of 4 by 6 has length 6 and
    // width 4.
    const double value = paramId == CONTINUOUS_FOOTING_LENGTH            ? std::max(size.x, size.y)
                         : paramId == CONTINUOUS_FOOTING_WIDTH           ? std::min(size.x, size.y)
                         : paramId == STRUCTURAL_ELEVATION_AT_TOP_SURVEY ? box.getMax().z
                                                                         : box.getMin().z;
    return Owner<ParameterValue>(new DoubleParameterValue(value));
}
