// Upgrades families: whether they are parametric, how they are mirrored and placed, and their parameters.
#define A_SOURCE "Elem\\Family"
#include "Annora/TextNoteAttributes.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/ImportInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Parameters/MakeFamilyNonParametricCB.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Wallix/HostObj.h"

#include <algorithm>

// ---- Parameters ----------------------------------------------------------------------------------------------------

namespace {

// Moves a value of the type to the family parameter with the same name.
void moveToFamilyParam(FamilySymbol& type, ElementId id, const FamilyParams& ofFamily) {
    // Matches by name, not by id: the definition behind id supplies the name, and the family's
    // parameters supply the id that the name has there. The value is then added under that id and
    // the old entry is deleted.
    ADocument* doc = type.getDocument();
    const ParamDef* definition = getParamDef(doc, id);
    ElementId familyId;
    if (!definition) {
        A_WARN("Missing ParamDef in FamilySymbol");
        return;
    }
    // Equal ids mean that the value is already stored under the family's parameter. Going on would
    // add it under its own id and then delete it.
    if (!ofFamily.lookup(doc, definition->getName(), &familyId) || familyId == id)
        return;
    ParamStorage value;
    bool isInstance = false;
    // The instance flag is read together with the value, because it has to be set again on the new
    // entry, which addParam is not told about.
    if (type.getParams().getParam(doc, id, &value, &isInstance) != Err_Success) {
        A_WARN("Error getting parameter from FamilySymbol");
        return;
    }
    // The new parameter comes first: if it can't be added, the value is kept. Until the old one is removed, both have
    // the same name.
    FamilyParams* params = type.getParamsForWrite();
    if (params->addParam(doc, familyId, value, enIgnoreDuplicateNamesWarning::Ignore) != Err_Success) {
        A_WARN("Error adding parameter to FamilySymbol");
        return;
    }
    params->setInstanceParam(familyId, isInstance);
    // A failure here leaves both entries in the type, with the value under the family's id as
    // well.
    if (params->deleteParam(id) != Err_Success)
        A_WARN("Error deleting parameter from FamilySymbol");
}

// Before doors and windows had a parameter for their operation, they used one that was visible to users. It can't be
// distinguished from a user parameter with the same name, so texts that can't be converted are kept.
void transferIfcOperationParam(Element& element) {
    if (element.getCategoryId() != OST_Doors && element.getCategoryId() != OST_Windows)
        return;
    // A missing value and one that isn't a string both read as empty text, so the comparisons
    // below need no separate null test.
    const auto textOf = [&](ElementId id) {
        const Owner<ParameterValue> value = element.getParameterValue(id);
        return value && value->isString() ? value->asString() : AString();
    };
    const auto isOld = [&](ElementId id) {
        // Negative ids, such as those of built-in parameters, are ruled out before the definition
        // is looked up.
        const ParamDef* definition = id.getInt() >= 0 ? getParamDef(element.getDocument(), id) : nullptr;
        return definition && definition->getName() == "Operation";
    };
    Arr<ElementId> ids;
    element.publicListParams(&ids);
    const auto old = std::find_if(ids.begin(), ids.end(), isOld);
    if (old == ids.end())
        return;
    // Both texts are read before anything is written, so the second test below still sees the
    // state before the copy. Old "Sliding" and an empty new value: the text is copied and the old
    // parameter removed. "Sliding" in both: just removed. "Sliding" and "Folding": both are kept,
    // since neither can be preferred.
    const AString text = textOf(*old), today = textOf(DOOR_OPERATION_TYPE);
    if (!text.isEmpty() && today.isEmpty()) {
        const StringParameterValue value(text);
        element.setParameterValue(DOOR_OPERATION_TYPE, &value);
    }
    if (text.isEmpty() || today.isEmpty() || text == today)
        element.removeParamAString(*old);
}

}  // namespace

static const Upgrade kFixParams("FixParamsInFamilySymbols", 521, [](FamilySymbol& type) {
    if (const Family* family = type.getSymbolFamily())
        for (ElementId id : type.getParams().listFamParams(true, true))
            moveToFamilyParam(type, id, *family->getDefaultParams());
});

static const Upgrade kFixParamSets("FixIncosistentFamilyParamSets", 601, [](ADocument& doc) {
    // In a project, the types would not be updated with the family's document.
    if (auto* family = asKindOf<Family>(doc.getOwnerFamilyBase()); family && !doc.isContentDocument())
        family->updateFamilyParams(true, false, nullptr, nullptr, nullptr);
});

static const Upgrade kFreeTexts("RemoveParetrizationOfTextElementAttributes", 1099,
                                [](TextNoteAttributes& attributes) { PEP::clearBindings(&attributes); });

// The conversion takes an Element, so that types and families can share it. They need an upgrade
// each because the callback's argument decides the class; the second number of the version tells
// the two apart.
static const Upgrade kTypeOperations("UpgradeRemoveOldIFCParams", {1519, 1},
                                     [](FamilySymbol& type) { transferIfcOperationParam(type); });
static const Upgrade kFamilyOperations("UpgradeRemoveOldIFCParams", {1519, 2},
                                       [](FamilyBase& family) { transferIfcOperationParam(family); });

static const Upgrade kDeleteOddParams("DeleteParamElemFamilyOfNonUserAllowableType", 2488, [](ParamElemFamily& param) {
    const ParamDef* definition = param.getParamDef();
    // Without a definition the type can't be judged, so the element is kept.
    if (!definition)
        return;
    const ParamTypeSpec type = paramDefToParamType(definition);
    // Kept only if the type is valid and allowed for user parameters. An invalid type is tested
    // for explicitly and leads to deletion.
    if (!(type == invalidParamTypeSpec) && isParamTypeForUserParams(type))
        return;
    // The deletion has to be the deferred one: the journal entry below still reads the id and the
    // name from the element.
    param.getDocument()->deleteElementDeferred(param.getId());
    FYI::fyiComment(AString::format("DeleteParamElemFamilyOfNonUserAllowableType - deleting ParamElemFamily %d, %s",
                                    param.getId().getInt(), definition->getName().c_str()));
});

// ---- Parametric families -------------------------------------------------------------------------------------------

namespace {

bool isFamilyTemplateDocument(ADocument* doc) {
    const std::string path = DocumentStorage(doc).getDescriptiveModelPath().str();
    // The length is tested first because size() - 4 is unsigned: for a path of 3 characters it
    // would wrap around to a huge position and substr would throw. The comparison ignores case, so
    // ".ZPT" matches too.
    return path.size() >= 4 && AString(path.substr(path.size() - 4)).compareNoCase(".zpt") == 0;
}

// Families hosted by walls or placed between two levels must follow their hosts.
bool followsItsHosts(const Family& family) {
    const ADocument* doc = family.getDocument();
    const int numRefs = family.getNumDummyRefs();
    // A reference to an element that no longer exists counts as no match, which makes the family
    // one that doesn't follow its hosts.
    const auto refersTo = [&](int index, const ARuntimeClass* itsClass) {
        const Element* element = doc->getElement(family.getDummyRefId(index));
        return element && element->isKindOf(itsClass);
    };
    // The count is compared before the indices are used. One reference must be a host object, or
    // two must both be levels; a level with a wall, no references or three of them give false.
    return (numRefs == 1 && refersTo(0, HostObj::s_GetARunTimeClass())) ||
           (numRefs == 2 && refersTo(0, Level::s_GetARunTimeClass()) && refersTo(1, Level::s_GetARunTimeClass()));
}

bool hasEqualityOutsideSketches(const Family& family) {
    for (const auto& [id, index] : family.getContents()) {
        const auto* dimension = family.getDocument()->getElementAs<Dimension>(id);
        // Ids of contents that aren't dimensions give null here and are skipped along with the
        // dimensions of sketches.
        if (!dimension || dimension->getSketchAnyId().isValid())
            continue;
        ElementEvaluator evaluator(dimension);
        for (const DimSegInfo& segment : dimension->getDimInfo(evaluator))
            if (segment.isAmongEquals())
                return true;
    }
    return false;
}

}  // namespace

// Handles the family that owns the document and the families loaded into it differently. The owner
// can lose its parametric state; the others are never converted here, and those that are
// parametric are marked to stay so. In a project owner is null, so the loop covers every family.
static const Upgrade kFreeFromParams("MakeFamiliesNonParametricIfPossible", 616, [](ADocument& doc) {
    auto* owner = asKindOf<Family>(doc.getOwnerFamilyBase());
    if (owner && owner->getIsParametric_()) {
        // A template that follows its hosts is not marked but goes on to the next test, so it can
        // still become non-parametric. If canMakeFamilyNonParametric refuses, the owner is left as
        // it was.
        if (followsItsHosts(*owner) && !isFamilyTemplateDocument(&doc)) {
            owner->setShouldStayParametric(true);
        } else if (canMakeFamilyNonParametric(owner)) {
            // The flag is changed before the contents, which are then brought in line with it. If
            // that fails, the flag stays false and there is just a warning.
            owner->setIsParametric(false);
            if (owner->updateFamilyContentsForChangedParametricity() != Err_Success)
                A_WARN("Failed to make family non-parametric");
        }
    }
    for (Family* family : getAll<Family>(doc))
        if (family != owner && family->getIsParametric_())
            family->setShouldStayParametric(true);
});

// The counterpart of kFreeFromParams: an owner family that is non-parametric, perhaps because of
// that upgrade, becomes parametric again if it has an equality constraint outside its sketches. As
// there, the flag is set before the contents are updated.
static const Upgrade kKeepEqual("UpgradeFamWithEQDimToParametric", 800, [](ADocument& doc) {
    auto* owner = asKindOf<Family>(doc.getOwnerFamilyBase());
    if (!owner || owner->getIsParametric_() || !hasEqualityOutsideSketches(*owner))
        return;
    owner->setIsParametric(true);
    owner->updateFamilyContentsForChangedParametricity();
});

static const Upgrade kFindLabels("UpgradeHasLabeledDimensions", 2234, [](Family& family) {
    if (!family.trackingLabeledDimensions())
        return;
    // The flag is recomputed for every family that tracks labeled dimensions. The handles are set,
    // and the contents touched, only for those that should have handles.
    family.setHasLabeledDimensions(family.computeHasLabeledDimensions());
    if (!family.shouldHaveGeomRefHandles())
        return;
    family.setFamGeomRefHandles();
    family.markAtomTouched(AtomType::FamilyContents);
});

static const Upgrade kLabelLocks("SyncLockStatusToParameter", 2380, [](Dimension& dimension) {
    if (!allowDirectManipulationOfFamilyParamsForElement(&dimension))
        return;
    ElementEvaluator evaluator(&dimension);
    // Touches the lock atom of each segment that has a parameter, using the segment's index. Of
    // three segments with only the middle one labeled, just index 1 is touched. The lock itself
    // isn't set here.
    for (int i = 0; i < dimension.getNumSegs(evaluator); ++i)
        if (dimension.getDimInfo(evaluator)[i].getParamId().isValid())
            dimension.markAtomTouched(AtomType::LabelledSegmentLock, i);
});

// ---- Mirroring and placement ---------------------------------------------------------------------------------------

// Families that contain imported images keep their old mirroring if any of their types is mirrored.
static const Upgrade kMirrorProperly("UpgradeForceProperMirroring", 1109, [](ADocument& doc) {
    // Collected in a first pass over the types, so that the second pass over the families needs
    // just a lookup for each.
    kvo::Set<ElementId> withMirroredTypes;
    for (const FamilySymbol* type : getAll<FamilySymbol>(doc))
        if (type->isMirrored())
            withMirroredTypes.insert(type->getSymbolFamilyId());
    const auto isImport = [&](const auto& member) { return doc.getElementAs<ImportInstance>(member.first) != nullptr; };
    for (FamilyBase* family : getAll<FamilyBase>(doc)) {
        const auto& contents = family->getContents();
        // The owner family is left as it is. Of the others, a family without mirrored types is set
        // without looking at its contents, and one with mirrored types only if it contains no
        // import.
        if (family->getId() != doc.getOwnerFamilyId() &&
            (!withMirroredTypes.count(family->getId()) || std::none_of(contents.begin(), contents.end(), isImport)))
            family->setForceProperMirroring(true);
    }
});

static const Upgrade kFreeFramingFromFaces("FixStructFamWronglyFaceBased", 1550, [](Family& family) {
    // All three must hold: framing that isn't driven by a curve, or isn't based on a work plane,
    // is left alone.
    if (family.getFamilyCategoryId() != OST_StructuralFraming || !family.isCrvDriven() || !family.isWorkPlaneBased())
        return;
    FYI::fyiComment(AString::format("FixStructFamWronglyFaceBased: %d", family.getId().getInt()));
    family.setWorkPlaneBased(false);
    // The counts guard the access to index 0. The type of the reference is reset only if it still
    // says work plane and the reference itself is valid; other references keep theirs.
    if (family.getNumDummyRefTypeIds() > 0 && family.getDummyRefTypeId(0) == FamHost::WorkPlane &&
        family.getNumDummyRefs() > 0 && family.getDummyRefId(0).isValid())
        family.updateDummyRefTypeId(FamHost::None);
    // A family that owns its document is not touched, only one that is loaded into another
    // document.
    if (family.getDocument()->getOwnerFamilyId() != family.getId())
        family.markAtomTouched(AtomType::FamilyParamsChanged);
});

static const Upgrade kFindDefaultLevel("ResetInvalidDefLevelIdInFamilies", 1586, [](ADocument& doc) {
    const SymbolIdMgr* defaults = getSymbolIdMgr(&doc);
    // Nothing is done in a project, without a SymbolIdMgr, if no default level is set, or if the
    // default still leads to a level. What remains is a family document whose default id is set
    // but leads to no level.
    if (!doc.getOwnerFamilyId().isValid() || !defaults || !defaults->hasDefaultElementType(ElementTypeGroup::Level) ||
        doc.getElementAs<Level>(defaults->getDefaultElementTypeId(ElementTypeGroup::Level)))
        return;
    const std::vector<ElementId> levels = doc.getElementTable().getIds(Level::s_GetARunTimeClass());
    // Takes the first level in the element table. Without levels the default becomes an invalid
    // id; the test also keeps front() from being called on an empty vector.
    getSymbolIdMgrForWrite(&doc)->setDefaultElementTypeId(ElementTypeGroup::Level,
                                                          levels.empty() ? ElementId() : levels.front());
});
