// Creates a sample instance of a type for display, together with a copy of the host that the
// type's family was drawn with. createPreviewInstance runs makePreview in a transaction: it copies
// the host, derives a separate preview type, places an element of it and regenerates until the
// result is consistent. copyDummyHostFromFamily gets the host from the family's own document, and
// createSketchPlaneOnHostFace supplies a plane if that host is an extrusion. The remaining
// functions tell which view and which geometry belong to a preview, and the DLLAccess_TarnholdImpl
// methods forward to the functions of the same name.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Placement/PreviewInstances.h"

#include "Authoring/ProfilePreviewElem.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/GeomTable.h"
#include "Formex/Geometry.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeShape.h"
#include "Wallix/HostObj.h"

namespace {

// Distance along x by which makePreview shifts both the instance's origin and the host. Both must
// use the same value, or the instance would miss its host.
constexpr double kFarAway = 10000.0;

Err regenerate(ADocument* doc) { return doc->regenerate(RegenerateOptions("createPreviewInstance")); }

// ---- The host -----------------------------------------------------------------------------------------------------

// Includes its level and the sketches that define its shape.
kvo::Set<ElementId> collectHost(Element* host) {
    // The result must be complete in itself, since copyHost switches off the copying of children
    // and required elements.
    kvo::Set<ElementId> ids{host->getId()};
    const Owner<HeightHelper> heights = HeightHelper::createHelper(host);
    // The first level of the height helper takes precedence; the associated level is the fallback
    // for hosts without a helper or without levels.
    if (heights && heights->getNumLevels() > 0)
        ids.insert(heights->getLevelId(0));
    else
        ids.insert(host->getAssocLevelId());
    const SketchHelper* sketches = host->getSketchHelper();
    if (const Sketch* sketch = sketches ? sketches->getSketch() : nullptr) {
        Arr<ElementId> curves;
        sketch->appendElemIds(&curves, false);
        ids.insert(sketch->getId());
        ids.insert(curves.begin(), curves.end());
        if (const SketchPlane* plane = sketch->getSketchPlane()) {  // which doesn't exist in the project
            ids.insert(plane->getId());
            ids.insert(plane->getRefElemId_());
        }
    }
    // A missing level or reference element has added the invalid id, which is removed here once
    // for all cases.
    ids.erase(ElementId());
    return ids;
}

Err copyHost(ADocument* source, Element* host, ADocument* doc, ElementId* copyId) {
    ElementCuttingOptions options;
    // Limits the copy to the ids from collectHost.
    options.withCopyChildren = options.withRequiredElements = false;
    ElementCutting cutting(source, collectHost(host), options);
    // Must outlive pasteInto, because `pasting` only receives its address. If type names clash,
    // the types already in the target document are used.
    const SubmissiveDuplicateTypeNamesHandler useExisting;
    CopyPasteOptions pasting;
    pasting.setDuplicateTypeNamesHandler(&useExisting);
    kvo::Map<ElementId, ElementId> copies;
    if (cutting.pasteInto(doc, ElementId(), ParentMappingForPaste(source, doc), pasting, &copies))
        return Err_Failure;
    for (const auto& [id, copy] : copies)
        if (const auto* sketch = doc->getElementAs<Sketch>(copy)) {
            Arr<ElementId> dimensions;  // they would hold the copy at the position of the original
            sketch->appendDimIds(&dimensions);
            doc->deleteElementsAndChildren(dimensions);
        }
    // A host that wasn't copied results in an invalid id together with success, so callers have to
    // check the id.
    const ElementId* copy = kvo::find(copies, host->getId());
    *copyId = copy ? *copy : ElementId();
    return Err_Success;
}

// ---- The preview --------------------------------------------------------------------------------------------------

struct Preview {
    // hostId stays invalid for families that were drawn without a host.
    ElementId typeId, elementId, hostId;
};

// Profiles can't be placed as instances, so a ProfilePreviewElem represents them; origin, host and
// level don't matter to it. Returns null if nothing could be created, and then adds nothing to the
// document.
Element* makeElement(ADocument* doc, const Family& family, const FamilySymbol& type, XYZ origin, ElementId hostId,
                     ElementId levelId, ElementId viewId) {
    Element* element = family.isProfile()
                           ? static_cast<Element*>(new ProfilePreviewElem(doc, type.getId()))
                           : FamilyInstance::create(doc, origin.data(), type.getId(), nullptr, hostId, levelId);
    // The view is assigned before the element is added to the document.
    if (element && familyPreviewShouldHaveSpecificDBView(element))
        element->setOwnerDBView(doc->getElementAs<DBView>(viewId));
    if (element)
        doc->addElement(element);
    return element;
}

Err makePreview(ADocument* doc, ElementId typeId, ElementId levelId, ElementId viewId, Preview* preview) {
    auto* chosen = doc->getElementAs<FamilySymbol>(typeId);
    // The chosen type may be a variant. The shape is made for its master, and only if the master
    // isn't active yet.
    auto* master = chosen ? doc->getElementAs<FamilySymbol>(chosen->getMasterSymbolId()) : nullptr;
    if (!master || (!master->isActive() && makeShape(doc, master)))
        return Err_Failure;
    const Family* family = chosen->getSymbolFamily();
    bool isOnFace = false;
    // A family with a corrupt document is rejected before copyDummyHostFromFamily tries to open
    // it.
    if (!family || family->isFamilyContentDocCorrupt() ||
        copyDummyHostFromFamily(doc, family, &preview->hostId, &isOnFace))
        return Err_Failure;

    // The preview gets a type of its own, derived from the chosen one and marked as a preview, so
    // the chosen type isn't altered by it.
    FamilySymbol* type = chosen->createFamilySymbol(family, master->getId(), false, false);
    type->setIsPreview(true);
    // The type has to be in the document before makeConsistent can work on it there.
    preview->typeId = doc->addSymbol(type, ElementId());
    type->makeConsistent(doc);
    type->markTouchedAfterParamChange();

    XYZ origin(0, 0, master->getDefaultElevation());
    // While a journal older than 1.763 is being played, instance and host stay at x = 0. Otherwise
    // both move to x = 10000, away from the model's own elements near the origin.
    if (!FYI::filePlayingIsOlderThan("1.763")) {
        origin.x = kFarAway;
        if (Element* host = doc->getElement(preview->hostId))
            host->move(XYZ(kFarAway, 0, 0).data(), nullptr);
    }
    // Comes after the move, so that the plane is made on the host in its final position. An
    // instance on an extrusion stands on this plane, any other directly on the host; without a
    // host the id is invalid.
    const ElementId standsOn = isOnFace ? createSketchPlaneOnHostFace(doc, preview->hostId) : preview->hostId;
    Element* element = makeElement(doc, *family, *type, origin, standsOn, levelId, viewId);
    if (!element)
        return Err_Failure;
    preview->elementId = element->getId();
    auto* instance = asKindOf<FamilyInstance>(element);
    // A profile needs none of the setup for instances, and a single regeneration is enough.
    if (!instance) {
        element->markAtomTouched(AtomType::Finish);
        return regenerate(doc);
    }
    createFamInstUserData(instance, instance->getCategoryId());
    instance->setUseOffsetPos(false);
    instance->markAtomTouched(AtomType::InstanceTransform);
    instance->makeConsistent(doc);
    if (const Err result = regenerate(doc))
        return result;
    // The first regeneration provides results that makeConsistent can now take into account. What
    // it changes in turn requires the second regeneration.
    instance->makeConsistent(doc);
    return regenerate(doc);
}

}  // namespace

Err createPreviewInstance(ADocument* doc, ElementId typeId, ElementId levelId, ElementId viewId,
                          ElementId* previewTypeId, ElementId* previewElementId, ElementId* previewHostId) {
    const EarlierCalls::Whole call(doc);
    Preview preview;
    const auto work = [&] { return makePreview(doc, typeId, levelId, viewId, &preview); };
    // If makePreview fails, what it has added so far is rolled back, and the three outputs keep
    // their former values.
    if (const Err result = doc->getTransactions().tryOrRollBack(work))
        return result;
    *previewTypeId = preview.typeId;
    *previewElementId = preview.elementId;
    *previewHostId = preview.hostId;
    return Err_Success;
}

bool familyPreviewShouldHaveSpecificDBView(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // If the type or family is missing, the answer is false, except for profile previews, which
    // need no family here.
    return asKindOf<const ProfilePreviewElem>(element) || (family && family->is2d());
}

void getPreviewPicksForParam(const FamilyInstance* instance, ElementId parameterId, OwnerArr<Pick>* picks) {
    const FamilySymbol* type = instance->getComputedSymbol();
    Arr<int> tags;
    if (type)
        type->getPreviewTagsForParam(parameterId, &tags);
    // Tags that can't be converted are left out, so there can be fewer picks than tags. The picks
    // are appended; what the caller already had in the list stays.
    for (int tag : tags) {
        Owner<Pick> pick(new Pick);
        if (instance->convertGeomRefToPick(GeomRef(instance->getId(), tag, true, -1), pick.get()))
            picks->append(std::move(pick));
    }
}

Err copyDummyHostFromFamily(ADocument* doc, const Family* family, ElementId* hostId, bool* onWorkPlaneExtrusion) {
    if (!doc || !family)
        return A_WARNED(Err_Failure, "NULL inputs to function copyDummyHostFromFamily()");
    *hostId = ElementId();
    *onWorkPlaneExtrusion = false;
    // Keeps the family's document available. `source`, `drawn` and `host` point into that
    // document, so the accessor must live until copyHost is done.
    Owner<ContentDocAccessorTransient> accessor;
    // A family without a document of its own is looked up in `doc` itself.
    ADocument* source = doc;
    const Family* drawn = family;
    if (const FamilyDocument* record = family->getFamilyDocument()) {
        accessor = record->getSmallDocAccessor(doc);
        source = accessor ? accessor->getContentDoc() : nullptr;
        drawn = source ? getOwnerFamily(source) : nullptr;
        if (!drawn)
            return A_WARNED(Err_Failure, source ? "Where is the Family?" : "Where is the Small ADoc?");
    }
    // The family must have exactly one dummy reference; with none or several there is no host to
    // copy.
    Element* host = drawn->getNumDummyRefs() == 1 ? source->getElement(drawn->getDummyRefId(0)) : nullptr;
    const bool isOnFace = drawn->isWorkPlaneBased() && asKindOf<ExtrusionElem>(host);
    // An extrusion only counts as a host for work plane-based families. Finding no suitable host
    // is a success with an invalid id, since many families need none.
    if (!isOnFace && !asKindOf<HostObj>(host))
        return Err_Success;
    if (copyHost(source, host, doc, hostId))
        return Err_Failure;
    *onWorkPlaneExtrusion = isOnFace;
    return Err_Success;
}

ElementId createSketchPlaneOnHostFace(ADocument* doc, ElementId hostId) {
    const Element* host = doc->getElement(hostId);
    const Geometry* solid = host ? host->getGeometry() : nullptr;
    // Only faces made by the first step that yields a solid are considered, which excludes those
    // added by later steps.
    const int body = solid ? host->getGeomSteps().firstBRepGStep() : -1;
    for (int i = 0; solid && i < solid->getNumFaces(); ++i) {
        const Face* face = solid->getFace(i);
        const GeomTable& table = host->getGeomTable();
        // The tag's range is checked before it is used to look up the generator in the table.
        if (!face->hasFlag(NodeFlag::Reference) || face->getTag() < 0 || face->getTag() > table.getMaxId() ||
            table.getGeomGeneratorId(face->getTag()) != body)
            continue;
        // The first suitable face is taken, in the order of the geometry.
        return doc->addElement(new SketchPlane(doc, newGeomOnPlaneRef(GeomRef(hostId, face->getTag())), ElementId()));
    }
    // Also reached if the host is missing or has no geometry. makePreview then goes on with the
    // invalid id.
    A_WARN("Invalid host");
    return ElementId();
}

// ---- Called by the host ---------------------------------------------------------------------------------------------

Err DLLAccess_TarnholdImpl::createPreviewInstance(ADocument* doc, ElementId typeId, ElementId levelId, ElementId viewId,
                                                  ElementId* previewTypeId, ElementId* previewElementId,
                                                  ElementId* previewHostId) {
    // The `::` is essential: without it the name would refer to this method, which would call
    // itself.
    return ::createPreviewInstance(doc, typeId, levelId, viewId, previewTypeId, previewElementId, previewHostId);
}

void DLLAccess_TarnholdImpl::getPreviewPicksForParam(const Element* element, ElementId parameterId,
                                                     OwnerArr<Pick>* picks) {
    // Other elements, such as profile previews, leave the picks unchanged.
    if (const auto* instance = asKindOf<const FamilyInstance>(element))
        ::getPreviewPicksForParam(instance, parameterId, picks);
}

bool DLLAccess_TarnholdImpl::familyPreviewShouldHaveSpecificDBView(const Element* element) {
    return ::familyPreviewShouldHaveSpecificDBView(element);
}
