// Divides family instances, with their nested sub-instances, into parts. The helper at the end
// decides which instances qualify and creates a PartMaker that holds the method class and one
// source. On regeneration the source's solids are checked first, then copied, moved into place and
// turned into part data. Each part's key records the source, the number of the sub-instance and
// the tag of the solid, and later questions about material or faces use it to find the way back.
// Making and asking must therefore number the sub-instances alike, which is why both go through
// addInstances.
#define A_SOURCE "Elem\\PartMakerMethodForFamilyInstance"
#include "Instances/FamInstParts.h"

#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/FaceTools.h"
#include "Formex/GeomCopyData.h"
#include "Formex/GeomGenerator.h"
#include "Formex/GeomHist.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/Pick.h"
#include "Sectil/DPartData.h"
#include "Sectil/PartMaker.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DPartHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(DPartKeyForFamilyInstance, DPartKeyWithUniqueSource, A_CREATE)
A_FIELDS(DPartKeyForFamilyInstance, 2, A_F(m_geomTag), A_F(m_instIndex))
A_CLASS_DEF(PartMakerMethodForFamilyInstance, PartMakerMethod, A_CREATE)
A_FIELDS(PartMakerMethodForFamilyInstance, 2)

// ---- Keys --------------------------------------------------------------------------------------------------------

Owner<DPartKey> DPartKeyForFamilyInstance::clone_() const {
    return Owner<DPartKey>(new DPartKeyForFamilyInstance(getSourceId(), m_instIndex, m_geomTag));
}

// Orders by the base class's comparison first, then by instance number, then by geometry tag. For
// (2, 7) against (2, 9) the last line gives 0 - 1 = -1; equal pairs give 0.
int DPartKeyForFamilyInstance::specializedCompare_(const DPartKey& other, bool unused) const {
    if (const int order = DPartKeyWithUniqueSource::specializedCompare_(other, unused))
        return order;
    const auto* key = asKindOf<const DPartKeyForFamilyInstance>(&other);
    if (!key)
        return A_WARNED(-1, "Unreachable code.");
    const auto own = std::pair(m_instIndex, m_geomTag), theirs = std::pair(key->m_instIndex, key->m_geomTag);
    return (own > theirs) - (own < theirs);
}

// ---- The source --------------------------------------------------------------------------------------------------

HostOrLinkElementId PartMakerMethodForFamilyInstance::getSourceFamilyInstanceId() const {
    const auto* maker = asKindOf<const PartMaker>(getElement_());
    if (!maker) {
        A_WARN("Cell lost its element");
        return HostOrLinkElementId();
    }
    const kvo::Set<HostOrLinkElementId>& sources = maker->getSourceElementIds_();
    // The method works with exactly one source. None and several both give a default id, so
    // callers can't tell these cases apart.
    return sources.size() == 1 ? *sources.begin() : HostOrLinkElementId();
}

// Gives null if the element found is not a family instance. The id may point into a linked
// document, so the lookup goes through getElementFromCorrectDocument rather than straight to this
// one.
const FamilyInstance* PartMakerMethodForFamilyInstance::getSourceFamilyInstance() const {
    return asKindOf<FamilyInstance>(getElementFromCorrectDocument(getDocument_(), getSourceFamilyInstanceId()));
}

namespace {

// Numbers each sub-instance, at all nesting levels. The numbers stay the same as long as the component's structure
// does.
void addInstances(const FamilyInstance& instance, int index, Arr<std::pair<const FamilyInstance*, int>>* instances) {
    // The source has number 0 and its sub-instance at place 4 gets 0 * 1000 + 4 + 1 = 5; one at
    // place 2 inside that gets 5003. The added 1 keeps place 0 from repeating the source's number.
    // Places must stay below 1000, or numbers of different levels can coincide. Changing this
    // factor changes the numbers that keys hold.
    constexpr int mostSubInstances = 1000;
    instances->append({&instance, index});
    // An entry with a negative place, or whose id gives no family instance, is skipped together
    // with everything nested in it.
    for (const auto& [id, place] : instance.getSubInstTable())
        if (const auto* sub = instance.getDocument()->getElementAs<FamilyInstance>(id); sub && place >= 0)
            addInstances(*sub, index * mostSubInstances + place + 1, instances);
}

const FamilyInstance* findInstance(const FamilyInstance& source, int index) {
    Arr<std::pair<const FamilyInstance*, int>> instances;
    addInstances(source, 0, &instances);
    for (const auto& [instance, number] : instances)
        if (number == index)
            return instance;
    // A number that no longer occurs, for example after a sub-instance was removed, falls back to
    // the source itself, so the result is never null.
    return &source;
}

// Accepts closed solids that have faces, no display code and a tag of 0 or more. The tag matters
// because it becomes part of the key by which a part finds its solid again.
bool canBeDivided(const Geometry& solid) {
    if (solid.getDisplayCode() || solid.isGeometryOpen() || solid.getNumFaces() == 0)
        return false;
    if (solid.getTag() < 0)
        A_WARN_SEVERITY(5, "Invalid geometry tag.");
    return solid.getTag() >= 0;
}

// Removes styles that belong to another document.
void forgetStyles(Geometry* solid) {
    solid->setGStyleId(ElementId());
    for (int i = 0; i < solid->getNumFaces(); ++i) {
        solid->getFace(i)->setGStyleId(ElementId());
        solid->getFace(i)->setRenderStyleId(ElementId());
    }
}

}  // namespace

// Collects the divisible solids of the source and its sub-instances, each with its instance number
// and transform. The entries point to the instances' own geometry, so a caller that wants to
// change a solid must copy it first. Finding no divisible solid is still a success, with an empty
// list.
Err PartMakerMethodForFamilyInstance::getSourceFamInstGeometries(Arr<Solid>* solids) const {
    solids->clear();
    const FamilyInstance* source = getSourceFamilyInstance();
    if (!source)
        return A_WARNED(Err_Failure, "Cell lost its source family instance.");
    const HostOrLinkElementId sourceId = getSourceFamilyInstanceId();
    // Stays as constructed for a source in this document. For a linked source, hostId() is the
    // link instance, whose transform is combined with that of each solid below.
    Trf link;
    if (sourceId.isLinked())
        link = getDocument_()->getElementAs<TvlLinkInstance>(sourceId.hostId())->getTrf();
    Arr<std::pair<const FamilyInstance*, int>> instances;
    addInstances(*source, 0, &instances);
    const GFilterTestData view(ViewType::ThreeD, nullptr, nullptr, false, 3);
    for (const auto& [instance, index] : instances) {
        Arr<const GBRep*> found;
        Arr<Trf> trfs;
        GRepAccessSetter::parseForGeometries(instance, &found, &view, &trfs);
        for (int i = 0; i < found.size(); ++i)
            if (const auto* solid = asKindOf<const Geometry>(found[i]); solid && canBeDivided(*solid))
                solids->append({solid, index, link * trfs[i]});
    }
    return Err_Success;
}

bool PartMakerMethodForFamilyInstance::canMakePartsFromElementImpl_(const HostOrLinkElementId& source) const {
    return DPartHelper::canCreateParts(getDocument_(), source);
}

kvo::Set<HostOrLinkElementId> PartMakerMethodForFamilyInstance::getSourceElementIdsForDPart_(
    const DPartKey& key) const {
    // The source is read from the key, not from the part maker; a key of another class gives an
    // empty set.
    const auto* own = asKindOf<const DPartKeyForFamilyInstance>(&key);
    return own ? kvo::Set<HostOrLinkElementId>{own->getSourceId()} : kvo::Set<HostOrLinkElementId>();
}

void PartMakerMethodForFamilyInstance::getParentsForUpdateDPartsStep_(Arr<Atom>* parents) const {
    if (const auto* maker = asKindOf<const PartMaker>(getElement_()))
        for (const HostOrLinkElementId& id : maker->getSourceElementIds_())
            if (!id.isLinked())
                for (const int type :
                     {AtomType::SettledTypeAndTransform, AtomType::Finish})  // parts come from the finished instance
                    parents->append(Atom(type, id.hostId()));
}

// ---- Making parts ------------------------------------------------------------------------------------------------

// Returns true if the source can't be divided. The part maker is then deleted, with a warning.
bool PartMakerMethodForFamilyInstance::beforeRegenAllDPartDataChecksImpl_() {
    Element* maker = getElement_();
    const FamilyInstance* source = maker ? getSourceFamilyInstance() : nullptr;
    // Here, and when the solids can't be collected, true is returned without a posted failure and
    // without deleting the maker; that happens only for missing or invalid solids below.
    if (!source)
        return A_WARNED(true, maker ? "Cell lost its family instance." : "Cell lost its element");
    Arr<Solid> solids;
    if (getSourceFamInstGeometries(&solids))
        return true;
    // An empty list counts as invalid, and so does a list with a single solid that fails
    // validation. After the first failure the remaining solids are not validated.
    bool isValid = !solids.empty();
    for (const Solid& solid : solids)
        isValid = isValid && solid.geometry->validate();
    if (isValid)
        return false;
    ADocument* doc = getDocument_();
    Owner<FailureMessage> message(new FailureMessage(DPartFailures::PartsCannotBeCreatedFromInvalidGeom));
    message->setFailingElement(maker->getId());
    message->setAdditionalElements({getSourceFamilyInstanceId().hostId()});
    message->setShouldIgnoreAtoms(true);
    doc->postFailure(std::move(message));
    // This method is still running on the maker's behalf, so the deletion is deferred instead of
    // done on the spot.
    doc->deleteElementDeferred(maker->getId());
    return true;
}

OwnerArr<DPartData> PartMakerMethodForFamilyInstance::regenerateAllDPartData_(GeomGenerator& generator, bool& unused) {
    unused = false;
    Arr<Solid> solids;
    OwnerArr<DPartData> parts;
    if (getSourceFamInstGeometries(&solids))
        return parts;
    int index = 0;
    for (const Solid& solid : solids) {
        // The copy is made with the part maker's generator and a separate index for each solid.
        // getFaceOriginByTag_ later relies on the generator's face histories to get from a part's
        // face to the source's.
        Owner<Geometry> copy = solid.geometry->copy(GeomCopyData(&generator, index++));
        copy->transform(solid.trf);
        // The style ids of a linked source mean nothing in this document, so they are cleared on
        // the copy.
        if (getSourceFamilyInstanceId().isLinked())
            forgetStyles(copy.get());
        splitFacesWithMultipleOuterLoops(copy.get());
        // The tag comes from the source's solid, not from the copy, because getMaterialOfDPart_
        // looks it up in the source instance. All parts made from one solid start from this same
        // key.
        const DPartKeyForFamilyInstance key(getSourceFamilyInstanceId(), solid.instIndex, solid.geometry->getTag());
        OwnerArr<DPartData> ofSolid = DPartData::createFromGeomComponents(key, std::move(copy));
        // One solid without parts gives up the whole result: the parts collected so far are
        // dropped and an empty array is returned.
        if (ofSolid.empty()) {
            A_WARN("Failed to create DPartData from geom components. ");
            return OwnerArr<DPartData>();
        }
        for (int i = 0; i < ofSolid.size(); ++i)
            parts.append(ofSolid.release(i));
    }
    return parts;
}

// ---- Questions about a part --------------------------------------------------------------------------------------

HostOrLinkElementId PartMakerMethodForFamilyInstance::getMaterialOfDPart_(const DPartKey& key) const {
    const FamilyInstance* source = getSourceFamilyInstance();
    const auto* own = asKindOf<const DPartKeyForFamilyInstance>(&key);
    // The tag is looked up in the sub-instance that the key names, since a nested instance can
    // have materials of its own. A missing source, a key of another class or the tag -1 gives an
    // invalid id.
    const ElementId material =
        source && own && own->getGeomTag() != -1
            ? findInstance(*source, own->getInstIndex())->getMaterialIdForGeomTag(own->getGeomTag())
            : ElementId();
    const HostOrLinkElementId sourceId = getSourceFamilyInstanceId();
    // A material of a linked source lives in the linked document, so its id is returned together
    // with that of the link instance. An invalid id is returned plain, without the link.
    return sourceId.isLinked() && material.isValid() ? HostOrLinkElementId(sourceId.hostId(), ForeignElemRef(material))
                                                     : HostOrLinkElementId(material);
}

Arr<Atom> PartMakerMethodForFamilyInstance::getMaterialChangedAtomsOfDPart_(const DPartKey&) const {
    return {Atom(AtomType::Finish, ElementId())};
}

ElementId PartMakerMethodForFamilyInstance::getDPartBaseLevelIdFromSourceImpl_(const DPart*) const {
    const FamilyInstance* source = getSourceFamilyInstance();
    if (!source)
        return A_WARNED(ElementId(), "No source family instance.");
    if (getSourceFamilyInstanceId().isLinked())  // its level is in the linked document, too
        return ElementId();
    // The associated level comes first; the reference level parameter is asked only if there is
    // none, and an error in reading it gives an invalid id.
    if (source->getAssocLevelId().isValid())
        return source->getAssocLevelId();
    const Owner<ParameterValue> level = source->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
    return getErrFromParameterValue(level) ? ElementId() : level->asElementId();
}

PartMakerMethod::FaceOrigin::Enum PartMakerMethodForFamilyInstance::getFaceOriginByTag_(
    const DPartKey& key, int faceTag, Pick* pick, int* sourceFace, int* second, int* third, AString* description,
    const ControlledConstDocAccess*) const {
    // Every exit goes through this lambda, so the description, if asked for, always matches the
    // returned origin.
    const auto answer = [description](FaceOrigin::Enum origin, const AString& text) {
        if (description)
            *description = text;
        return origin;
    };
    // The outputs are reset before the first exit, so a caller that gets Unknown finds -1 and an
    // empty pick. The second and third numbers stay -1 even on success.
    for (int* number : {sourceFace, second, third})
        if (number)
            *number = -1;
    if (pick)
        pick->clear();
    const auto* maker = asKindOf<const PartMaker>(getElement_());
    if (!maker) {
        A_WARN("No PartMaker found");
        return answer(FaceOrigin::Unknown, "Not found - logical error");
    }
    const GeomGenerator* generator = maker->getUpdateDPartsGenerator();
    if (!generator) {
        A_WARN("No generator");
        return answer(FaceOrigin::Unknown, "PartMaker missing GeomGenerator");
    }
    // The face left after a split leads to the face that was copied from the source.
    FaceHist history;
    // Say face 31 was split from face 20, which was copied from source face 7. The history of 31
    // is a SplitFace with 20 at [1], so 20 is looked up next; it is a CopiedFace with 7 at [1],
    // and 7 is the answer.
    if (!generator->getFaceHistForId(faceTag, &history) ||
        (history.getType() == FaceHistoryKind::SplitFace && !generator->getFaceHistForId(history[1], &history)))
        return answer(FaceOrigin::Unknown, "Unexpected history.");
    // Only one split is followed. If the second lookup leads to a split again, the origin is
    // reported as unknown.
    if (history.getType() == FaceHistoryKind::SplitFace)
        return answer(FaceOrigin::Unknown, "Not found - logical error");
    if (history.getType() != FaceHistoryKind::CopiedFace) {
        A_WARN_SEVERITY(5, "Invalid face history type.");
        return answer(FaceOrigin::Unknown, "Unexpected history.");
    }
    const int tag = history[1];
    const kvo::Set<HostOrLinkElementId> sources = getSourceElementIdsForDPart_(key);
    if (sources.size() != 1) {
        A_WARN_SEVERITY(5, "Should have single source family instance.");
        return answer(FaceOrigin::Unknown, "Not found - logical error");
    }
    const HostOrLinkElementId sourceId = *sources.begin();
    const auto* source = asKindOf<FamilyInstance>(getElementFromCorrectDocument(getDocument_(), sourceId));
    if (!source) {
        A_WARN_SEVERITY(5, "Cannot get source family instance.");
        return answer(FaceOrigin::Unknown, "Not found - logical error");
    }
    if (sourceFace)
        *sourceFace = tag;
    if (pick) {
        const auto* own = asKindOf<const DPartKeyForFamilyInstance>(&key);
        const FamilyInstance* instance = own ? findInstance(*source, own->getInstIndex()) : source;
        // The pick must name the sub-instance that the face belongs to, not the source, because
        // the face tag is pushed onto that instance's pick. For a linked source the outer pick
        // names the link instance and carries this one as its foreign part.
        Pick face(instance->getId());
        face.setInstance(!instanceHasOwnGeometry(instance));
        face.pushTag(tag);
        *pick = sourceId.isLinked() ? Pick(sourceId.hostId()) : face;
        if (sourceId.isLinked())
            pick->setForeignPart(face);
    }
    return answer(FaceOrigin::SourceFace, AString::format("Host face[%d]", tag));
}

// ---- The helper of instances -------------------------------------------------------------------------------------

namespace {

DebugModes::DebugMode s_divideAll("EnableCreatePartsForFamilyInstance", 5,
                                  "Expose part creation for family instances.");

class FamilyInstanceDPartHelper : public DPartHelper {
public:
    using DPartHelper::DPartHelper;

    // Nested instances are refused because the solids of sub-instances are already collected with
    // the outermost one. The debug mode lifts the category rules only; untagged geometry and
    // nested instances are refused even then.
    bool canCreateParts_() const override {
        const auto* instance = asKindOf<const FamilyInstance>(getElement());
        if (!instance || !isFamilyInstanceGeometryTagged(instance) || instance->getSuperInstanceId().isValid())
            return false;
        if (s_divideAll)
            return true;
        const ElementId category = instance->getCategoryId();
        // In these four categories only in-place families can be divided; any other family is
        // refused with a warning.
        for (ElementId host : {OST_Walls, OST_Floors, OST_Roofs, OST_Ceilings})
            if (category == host) {
                const FamilyBase* family = instance->getFamInstFamilyBase();
                const bool isInPlaceFamily = family && family->isInPlace();
                if (!isInPlaceFamily)
                    A_WARN("Should be an in-place family instance.");
                return isInPlaceFamily;
            }
        for (ElementId divided :
             {OST_Columns, OST_GenericModel, OST_StructuralColumns, OST_StructuralFraming, OST_StructuralFoundation})
            if (category == divided)
                return true;
        return false;
    }

    void createPartMaker_(ADocument* doc, const HostOrLinkElementId& source) const override {
        // The maker is added to the document before it receives its source. It must get exactly
        // one, as getSourceFamilyInstanceId() gives no id otherwise.
        auto* maker = new PartMaker(doc, new PartMakerMethodForFamilyInstance);
        doc->addElement(maker);
        maker->addToSourceElements_(source);
    }
};

const HelperImpl::HelperFactory<FamilyInstanceDPartHelper, DPartHelper::FactorySlot> kFactory(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
