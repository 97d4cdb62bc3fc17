// Computes missing data of types and components: whether they can be stretched, which elements they require, and which
// solid of the type each face comes from.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Regeneration/FamSymStretchDescriptor.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"

// ---- Elements required by in-place types ---------------------------------------------------------------------------

namespace {

// Searches the family's own references and those of its owner type.
int findReference(const Family& family, ElementId id) {
    // Null if the family has no owner type; then only the family's own references are compared.
    const auto* owner = family.getDocument()->getElementAs<FamilySymbol>(family.getOwnerSymbolId());
    // The validity test keeps an invalid id from matching a reference that is itself unset.
    for (int i = 0; id.isValid() && i < family.getNumDummyRefs(); ++i) {
        // The reference of the owner type at the same index is an equal match, since both describe
        // the same slot.
        const FamilyRef* ofOwner = owner ? owner->getFamilyRef(i) : nullptr;
        if (family.getDummyRefId(i) == id || (ofOwner && ofOwner->getRefId() == id))
            return i;
    }
    return -1;
}

// The stored ids are those of the family's content. Replaces them with the elements that the type refers to instead.
void convertNeededElements(FamilySymbol& type) {
    // Types in documents that belong to a family keep their stored ids.
    if (type.getDocument()->getOwnerFamilyId().isValid())
        return;
    const Family* family = type.getSymbolFamily();
    if (!family) {
        A_WARN("No family");
        return;
    }
    // The first set holds the ids as the family names them, the second the elements that replace
    // them.
    kvo::Set<ElementId> named, needed;
    if (family->isInPlace())
        FamilySymbol::extractSetOfInPlaceTotalParentIds(family, &named);
    // Also the way out for families that aren't in-place, for which the set was never filled. The
    // stored set then remains as it is.
    if (named.empty())
        return;
    for (ElementId id : named) {
        // The index links the two sides. If an id matches reference 1 of the family, the element
        // at reference 1 of the type is taken in its place.
        const int index = findReference(*family, id);
        const FamilyRef* reference = index < 0 ? nullptr : type.getFamilyRef(index);
        // Ids without a matching or valid reference are dropped without a warning.
        if (reference && reference->getRefId().isValid())
            needed.insert(reference->getRefId());
    }
    // Replaces the stored set as a whole, even if no id could be converted.
    type.initSetOfInPlaceTotalParentIds(needed);
}

}  // namespace

static const Upgrade kNeededElements("UpgradeSetOfInPlaceTotalParentIds", 379, convertNeededElements);
// The same conversion under a second number. It reads the ids from the family and not from the set
// stored in the type, so it doesn't convert its own results again.
static const Upgrade kNeededElementsAgain("UpgradeSetOfInPlaceTotalParentIds", 583, convertNeededElements);

// ---- Stretching ----------------------------------------------------------------------------------------------------

static const Upgrade kStretching("ComputeFamSymStretchDescriptor", 1996, [](FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    GLine line;
    // The stretch line is requested last, so it is filled whenever the code goes on past this
    // block.
    if (!family || !family->famMayBeStretchable() || type.getSymStretchLine(&line) != Err_Success) {
        type.setMayBeStretchable(false);
        return;
    }
    // Clears earlier results before the type is examined again, so that a failure can't leave an
    // old prototype in use.
    type.setConfirmedStretchable(false);
    type.setStretchPrototypeId(ElementId());
    Owner<FamSymStretchDescriptor> descriptor;
    // Here only the success of the generation matters. The descriptor itself is just used for the
    // debug output, and only when it has been generated.
    const bool mayBeStretchable = type.generateStretchDescriptor(line, descriptor) == Err_Success;
    type.setMayBeStretchable(mayBeStretchable);
    if (mayBeStretchable && DebugModes::FamSymStretchingVerbose)
        descriptor->dump(type, dbgOut());
});

// ---- Copied solids -------------------------------------------------------------------------------------------------

namespace {

int takeSolids(const GNode* node) {
    return asKindOf<const Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
}

// Returns the position of the first solid that has the face, or -1. The cast relies on the list
// having been collected with takeSolids, which accepts nothing but Geometry nodes.
int findSolidWithFace(const Arr<const GNode*>& solids, int faceTag) {
    for (int i = 0; i < solids.size(); ++i)
        if (static_cast<const Geometry*>(solids[i])->getFaceWithTag(faceTag))
            return i;
    return -1;
}

}  // namespace

// Faces of copied solids used to store the original face, but not its solid.
static const Upgrade kCopiedFaces("UpgradeVersion0CopyGeomToInstGStepThirdKey", 626, [](FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const CopyGeomToInstGStep* copy = CopyGeomToInstGStep::getCopyStep(&instance);
    // Steps with a version above 0 are not converted. Without the geometry of the type there would
    // be no solids to search.
    if (!type || !type->getGRep() || !copy || copy->getVersion() > 0)
        return;
    Arr<const GNode*> solids;
    parseForGNodes(type->getGRep(), &takeSolids, &solids);
    // Maps the id of a face in the component to the position of its solid in the type. Collecting
    // first means that the component is touched only if there is something to store.
    kvo::Map<int, int> solidsByFace;
    const GeomHistTable& faces = copy->getFaceHists();
    for (int row = 0; row < faces.size(); ++row) {
        const int* keys = faces.getKeys(row);
        // Key 0 is the kind of history, key 1 the tag of the original face and key 2 its solid,
        // where -1 means that it was not recorded.
        if (keys[0] != FaceHistoryKind::CopiedFace || keys[2] != -1)
            continue;
        // For the keys (CopiedFace, 7, -1), the solids are searched for face 7. If the second one
        // has it, 1 is noted. If none has it, the key stays -1.
        if (const int solid = findSolidWithFace(solids, keys[1]); solid >= 0)
            solidsByFace[faces.getId(row)] = solid;
    }
    if (solidsByFace.empty())
        return;
    // The component must be touched before its steps are changed.
    instance.preTouch();
    // Fetches the same step again by its id, this time for writing, as the copy found above is
    // const.
    auto* step = static_cast<CopyGeomToInstGStep*>(instance.getGeomStepsForWrite().findGStepForWrite(copy->getId()));
    for (const auto& [faceId, solid] : solidsByFace)
        step->putVersion0ThirdKey(solid, faceId);
});
