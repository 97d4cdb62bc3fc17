// The sub-instances of a component with nested shared families.
#define A_SOURCE "Elem\\FamInst"
#include "Family/Family.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"
#include "Wallix/CleanPairGStep.h"

namespace {

// In damaged files, components may contain each other.
void addWithSubInstances(const FamilyInstance& instance, kvo::Set<ElementId>* seen, Arr<ElementId>* ids,
                         Arr<const FamilyInstance*>* instances) {
    // The id is recorded before the parts are visited, which ends the recursion when a component
    // contains itself and keeps a part that is reached twice from being listed twice.
    if (!seen->insert(instance.getId()).second)
        return;
    if (ids)
        ids->append(instance.getId());
    if (instances)
        instances->append(&instance);
    // Each component comes before its parts in both lists. An id that no longer leads to a family
    // instance is reported and skipped, and the remaining parts are still visited.
    for (const auto& [id, index] : instance.getSubInstTable())
        if (const auto* part = instance.getDocument()->getElementAs<FamilyInstance>(id))
            addWithSubInstances(*part, seen, ids, instances);
        else
            A_WARN("Sub-inst gone");
}

}  // namespace

// The instance itself comes first. Either list may be null, and results are appended to what a
// list already holds; duplicates are only avoided within one call.
void FamilyInstance::addAllInstances(Arr<ElementId>* ids, Arr<const FamilyInstance*>* instances) const {
    kvo::Set<ElementId> seen;
    addWithSubInstances(*this, &seen, ids, instances);
}

// Content of an in-place family needs its own types.
void FamilyInstance::getAllMasterIds(kvo::Set<ElementId>* ids) const {
    // This return comes before the base class is asked, so an invisible instance with an owner
    // adds no ids at all.
    if (m_ownerElemId.isValid() && isInvisible())
        return;
    if (m_oFamInstUserData)
        m_oFamInstUserData->add2AllMasterIds(this, ids);
    InsertableInst::getAllMasterIds(ids);
    const Family* family = getFamInstFamily();
    if (!family) {
        A_WARN("No Family");
        return;
    }
    // Content is only followed for an in-place family, and not inside the document that belongs to
    // that same family. The ids added above remain in either case.
    if (!family->isInPlace() || getDocument()->getOwnerFamilyId() == family->getId())
        return;
    const ADocument* doc = family->getDocument();
    // Members add their own masters through the same virtual call, so nested content is covered
    // too. Members that are gone are skipped silently.
    for (const auto& [id, index] : family->getContents())
        if (const Element* member = doc->getElement(id))
            member->getAllMasterIds(ids);
}

// ---- Views -------------------------------------------------------------------------------------------------------

void FamilyInstance::addParentsToTweak(const DBView* view, Arr<ElementId>* parents) const {
    // The instance lists itself as well, and tweakGRepsInView only does its work if it finds this
    // id among the tweaked ones.
    parents->append(getId());
    getWallIdsCutByColumn(this, parents);
    getCutWallCoarseFillPatternIds(this, parents);
    InsertableInst::addParentsToTweak(view, parents);
}

Err FamilyInstance::tweakGRepsInView(const DBView* view, const Arr<ElementId>& tweaked) const {
    if (tweaked.contains(getId()))
        CleanPairGStep::cleanViewSpecific(this, view, kvo::Set<ElementId>(tweaked.begin(), tweaked.end()));
    return Err_Success;
}

// ---- Selecting ---------------------------------------------------------------------------------------------------

namespace {

// Picks the line that represents a beam. Its type has three reference faces per direction.
Pick getRefFacePick(const FamilyInstance& instance, const FamilySymbol& type, int direction) {
    // Takes the middle one of the three faces: direction 0 gives index 1 and direction 1 gives
    // index 4, from 3 to 5. If the type has no such face, the id is -1 and the pick stays empty.
    const int face = type.getRefFaceId(3 * direction + 1);
    if (face == -1)
        return Pick();
    Pick pick(instance.getId());
    pick.setInstance();
    pick.pushTag(face);
    pick.setLinear();
    return pick;
}

}  // namespace

Pick FamilyInstance::getWholeElementPick_() const {
    const FamilySymbol* type = getComputedSymbol();
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (!family) {
        A_WARN("No family");
        return Pick();
    }
    // The use is read from the master type, but the face from the computed type. Beams and braces
    // return here even with an empty pick, so they never reach the curve driver below.
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    if (use == StructuralType::Beam || use == StructuralType::Brace)
        return getRefFacePick(*this, *type, 1);
    Owner<Pick> end;
    // Success alone isn't enough, as the driver may leave `end` empty; then the base class
    // decides.
    if (family->isCurveBased() && m_pCurveDriver &&
        m_pCurveDriver->getAppropriateEndPick(this, -1, &end) == Err_Success && end)
        return *end;
    return InsertableInst::getWholeElementPick_();
}

// Framing is listed by its structural usage, and railing supports with the railings.
void FamilyInstance::getSelectionFilterPath_(Arr<AString>* path) const {
    const ADocument* doc = getDocument();
    InsertableInst::getSelectionFilterPath_(path);
    // The base class has already added its part of the path, so whatever follows is appended below
    // it.
    if (getCategoryId() != OST_StructuralFraming) {
        if (FamilyUtil::isRailingSupport(this))
            FamilyUtil::getStairsRailingSelectionFilterPath(doc, OST_StairsRailing, getCategoryId(), path);
        return;
    }
    const Owner<ParameterValue> usage = getParameterValue(INSTANCE_STRUCT_USAGE_PARAM);
    // An unreadable usage is reported but doesn't end the method: the text for Other is looked up
    // instead.
    const bool isKnown = usage && usage->isInteger();
    if (!isKnown)
        A_WARN("Unexpected error getting structural usage parameter");
    const auto* definition = asKindOf<ParamDefCombo>(getParamDef(doc, INSTANCE_STRUCT_USAGE_PARAM));
    AString text;
    if (!definition)
        A_WARN("Missing structural usage ParamDef");
    else if (!definition->getChoiceText(doc, isKnown ? usage->asInteger() : int(StructuralInstanceUsage::Other), &text))
        A_WARN("Error getting structural usage parameter choice text");
    // Framing gets an entry in any case. If the definition is missing or gives no text, the
    // general message for other elements stands in.
    path->append(text.isEmpty() ? StdMessage(ResourceId("IDS_OTHER", 10918)).getText() : text);
}
