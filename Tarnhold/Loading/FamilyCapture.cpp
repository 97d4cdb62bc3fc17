#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyCapture.h"

#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Family/FamilyVersionKey.h"
#include "Loading/FamilyCarryOver.h"
#include "Loading/FamilyMatching.h"
#include "Loading/FamilyMoveIn.h"
#include "Loading/FamilySaving.h"
#include "Loading/FamilyTransplant.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "Parameters/ParamValueSets.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/ExtensibleStorage.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyOwnedButExposedHelper.h"
#include "TovelDB/Families/NestedFamilyTypeReference.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"

bool isFamilyOwnedButExposed(const Element* element, kvo::Set<ElementId>* exposedIds) {
    const Owner<FamilyOwnedButExposedHelper> helper = FamilyOwnedButExposedHelper::createHelper(element);
    if (!helper || !helper->isFamilyOwnedButExposed())
        return false;
    if (exposedIds)
        helper->getExposedIds(exposedIds);
    return true;
}

bool canMergeNestedFamilyContent(const FamilyBase* owner, const FamilyBase* nested) {
    return nested->isModel() || !owner->isModel() || nested->getFamilyCategoryId() == OST_GenericAnnotation;
}

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

class Capture {
public:
    explicit Capture(FamilyMoveIn* move)
        : m_move(*move), m_host(move->m_host), m_familyId(m_host->reserveSequentialIds(1)) {}

    Family* exec() {
        const GUIDvalue version =
            m_move.m_version.isValid() ? m_move.m_version : getLatestFinishedEpisodeGUID(m_move.m_familyDoc);
        copyContentDocuments();
        matchElements();
        copySharedElements();
        makeFamily();
        copyExposedElements();
        takeOverFamilyData();
        if (updateContentDocument() != Err_Success)
            return nullptr;
        deriveFamilyData();
        m_family->setFamDocGUID(version);
        m_move.m_numElements = m_host->getNextSequentialId().getInt() - m_familyId.getInt();
        return m_family;
    }

private:
    void copyContentDocuments();
    void matchElements();
    void copySharedElements();
    void reportMissingParents(const IdSet& ids, const IdSet& toCopy) const;
    void makeFamily();
    void registerFamily();
    void copyExposedElements();
    void addNestedFamilies(IdSet* toCopy, IdSet* exposed);
    void addParameters(IdSet* toCopy);
    void addTypeReference(ElementId typeId);
    void takeOverFamilyData();
    Err updateContentDocument();
    void syncReplicas();
    void settleContentFamily();
    void deriveFamilyData();

    Family* getContentFamily() const { return getOwnerFamily(m_content); }

    FamilyMoveIn& m_move;
    ADocument* m_host;
    ElementId m_familyId;
    Family* m_family = nullptr;
    GUIDvalue m_contentGuid;
    ADocument* m_content = nullptr;
    IdMap m_small2Big;         // from ids of the content document to those of the host
    IdSet m_settled;           // elements that aren't needed in the host
    Arr<ElementId> m_matched;  // elements that the host already has
    Arr<ElementId> m_mergedFamilies;
};

void Capture::copyContentDocuments() {
    CopyRelatedContentDocs related(m_host, m_move.m_familyDoc, false);
    related.guids = &m_move.m_contentDocs;
    related.exec();
    Owner<ADocument> copy = ContentTable::copyDoc(m_move.m_familyDoc, true, false);
    CopyRelatedContentDocs::SeenFamData seen;
    CopyRelatedContentDocs::captureLoadedDoc(m_host, copy, &seen, {}, GUIDvalue(), false);
    m_contentGuid = seen.guid;
    m_move.m_contentDocs.append(seen.guid);
    m_content = ContentDocAccessorMutable(m_host, seen.guid).getContentDoc();
}

// ---- Elements shared by the whole host -----------------------------------------------------------------------------

void Capture::matchElements() {
    Arr<Element*> all;
    for (ElementId id : m_content->getAllElementIds())
        all.append(m_content->getElement(id));
    computeHostEquivalentsOfFamilyElems(m_host, all, nullptr, &m_small2Big, &m_settled, nullptr);
    std::erase_if(m_small2Big, [](const auto& pair) { return !pair.second.isValid(); });
    if (getContentFamily()->isRebarShape())
        m_small2Big.erase(getContentFamily()->getOwnerSymbolId());  // a shape with this name belongs to the old version
    for (const auto& [smallId, bigId] : m_small2Big)
        m_matched.append(smallId);
}

void Capture::copySharedElements() {
    const IdSet none;
    const ProjectWideContext context(m_content, none, m_move.m_familyName);
    IdSet toCopy;
    for (ElementId id : m_content->getAllElementIds())
        if (id != m_content->getOwnerFamilyId() && !m_settled.count(id) && !m_small2Big.count(id) &&
            isProjectWideElement(context, m_content->getElement(id)))
            toCopy.insert(id);
    const IdSet projectWide = toCopy;
    for (ElementId id : m_content->getAllElementIds()) {
        const Element* element = m_content->getElement(id);
        const auto* type = asKindOf<const ElementType>(element);
        if (isSharedFamRelated(m_content, element) && !(type && type->isASlave()))
            toCopy.insert(id);
    }
    reportMissingParents(projectWide, toCopy);
    XDocCopyFamElems::go(m_content, toCopy, ElementId(), &m_small2Big, m_host, false, nullptr);
    FamilyBase* hostFamily = m_host->getOwnerFamilyBase();
    for (ElementId id : toCopy)  // in a family document, everything belongs to the family
        if (const ElementId* copy = hostFamily ? kvo::find(m_small2Big, id) : nullptr;
            copy && !m_host->getElement(*copy)->isInAFamily())
            addNewElementToFamily(m_host, hostFamily, *copy);
}

void Capture::reportMissingParents(const IdSet& ids, const IdSet& toCopy) const {
    for (ElementId id : ids) {
        const Element* element = m_content->getElement(id);
        IdSet parents[2];  // total, partial
        element->addDeletionParentsToSets(nullptr, &parents[0], nullptr, &parents[1]);
        for (const bool isPartial : {false, true})
            for (ElementId parentId : parents[isPartial]) {
                if (parentId.getInt() < 0 || parentId == m_content->getOwnerFamilyId() || m_small2Big.count(parentId) ||
                    toCopy.count(parentId))
                    continue;
                const Element* parent = m_content->getElement(parentId);
                A_WARN(AString::format(
                    "Project-wide Element id=%d [%s] reports a %s parent that will not be copied or remapped: %d [%s]",
                    id.getInt(), element->debugGetClassName(), isPartial ? "partial" : "TOTAL", parentId.getInt(),
                    parent ? parent->debugGetClassName() : "<NULL>"));
            }
    }
}

// ---- The family ----------------------------------------------------------------------------------------------------

void Capture::makeFamily() {
    const Family* source = getContentFamily();
    m_family = new Family(m_host);
    m_family->setFamilyCategoryId(source->getFamilyCategoryId());
    m_family->setShared(source->isShared());
    copyClassificationParams(m_family, source);
    m_host->addElement_impl(m_family, m_familyId);
    m_family->acquireFamilyDocument(new FamilyDocument(m_contentGuid));
    registerFamily();
}

// The family manager lists the family's content document and those of nested families; each comes before the documents
// nested in it.
void Capture::registerFamily() {
    FamilyMgr* manager = getOrCreateFamilyMgr(m_host);
    manager->addLoadedFamily(m_familyId);
    Arr<GUIDvalue> guids{m_contentGuid};
    for (int i = 0; i < guids.size(); ++i) {
        const ADocument* doc = ContentDocAccessorConst(m_host, guids[i]).getContentDoc();
        if (!doc)
            continue;
        int at = i + 1;
        for (ElementId id : doc->getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
            const auto* nested = doc->getElementAs<FamilyBase>(id);
            const FamilyDocument* record =
                isOwnerFamilyBase(nested) || nested->isShared() ? nullptr : nested->getFamilyDocument();
            if (record && !guids.contains(record->getGUID()))
                guids.insertAt(at++, record->getGUID());
        }
    }
    manager->setLoadedFamilyGUIDs(m_familyId, guids);

    // Shared nested families are now families of the host, and keep their lists.
    const FamilyMgr* previous = getFamilyMgr(m_content);
    if (!previous)
        return;
    for (const auto& [smallId, nestedGuids] : previous->getLoadedFamilyCorrespondence())
        if (const ElementId* bigId = kvo::find(m_small2Big, smallId); bigId && m_host->getElementAs<Family>(*bigId)) {
            manager->addLoadedFamily(*bigId);
            manager->setLoadedFamilyGUIDs(*bigId, nestedGuids);
        }
}

void Capture::copyExposedElements() {
    IdSet toCopy, exposed;
    for (ElementId id : m_content->getAllElementIds())
        if (const Element* element = m_content->getElement(id);
            element->getFamilyId() == m_content->getOwnerFamilyId() && isFamilyOwnedButExposed(element, &exposed))
            toCopy.insert(id);
    addNestedFamilies(&toCopy, &exposed);
    addParameters(&toCopy);
    XDocCopyFamElems::go(m_content, toCopy, m_familyId, &m_small2Big, m_host, false, &exposed);
    for (ElementId id : m_mergedFamilies)
        m_small2Big.erase(id);
}

// Exposed elements of a nested family belong to the loaded family in the host.
void Capture::addNestedFamilies(IdSet* toCopy, IdSet* exposed) {
    for (ElementId id : m_content->getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* nested = m_content->getElementAs<FamilyBase>(id);
        if (nested->isShared() || isOwnerFamilyBase(nested) || !canMergeNestedFamilyContent(getContentFamily(), nested))
            continue;
        for (const auto& [memberId, index] : nested->getContents())
            if (const Element* member = m_content->getElement(memberId);
                member && isFamilyOwnedButExposed(member, exposed))
                toCopy->insert(memberId);
        m_small2Big[id] = m_familyId;
        m_mergedFamilies.append(id);
    }
}

// Copies parameters, and creates a reference in the host for each type that a family type parameter can have.
void Capture::addParameters(IdSet* toCopy) {
    const Family* source = getContentFamily();
    IdSet categories, types;
    for (int i = 0; i < source->getDefaultParams()->getNumNamedParams(); ++i) {
        const ElementId id = source->getDefaultParams()->getNamedParam(i);
        const auto* familyType = asKindOf<const ParamDefFamType>(getParamDef(m_content, id));
        if (familyType && categories.insert(familyType->getCategoryId()).second)
            ParamDefFamType::addPossibleValues(m_content, source, familyType->getCategoryId(), &types, false);
        if (id.getInt() >= 0 && !m_small2Big.count(id))
            toCopy->insert(id);
    }
    for (ElementId id : types)
        if (!m_small2Big.count(id))  // shared types exist in the host
            addTypeReference(id);
}

void Capture::addTypeReference(ElementId typeId) {
    const auto* type = m_content->getElementAs<ElementType>(typeId);
    if (!type) {
        A_WARN("Small FamilySymbol not there");
        return;
    }
    AString name;
    auto* reference = new NestedFamilyTypeReference(m_host);
    reference->setCatId(type->getCategoryId());
    reference->setFamName(type->getFamilyName());
    reference->setSymName(type->getName(&name));
    reference->setForeignElemRef(ForeignElemRef(typeId));
    reference->setFamilyId(m_familyId);
    m_small2Big[typeId] = m_host->addElement(reference);
    addNewElementToFamily(m_host, m_family, reference->getId());
}

// ---- Data of the whole family --------------------------------------------------------------------------------------

void Capture::takeOverFamilyData() {
    const Family* source = getContentFamily();
    const FamilyTypeTable& types = *source->getFamilyTypeTable();
    xCopyParamValueElems(m_content, *source->getDefaultParams(), m_host, &m_small2Big);
    for (int row = 0; row < types.size(); ++row)
        xCopyParamValueElems(m_content, types[row].m_params, m_host, &m_small2Big);

    // Copies to a family outside the document first, because its ids can be remapped there without side effects.
    const Owner<Family> translated(new Family(m_host));
    translated->copyDataFromOwnerFam(source);
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__copyDataFromOwnerFam__");
    options.setSignatureId(FAILED_TO_REMAP_ID_COPYDATAFROMOWNERFAM);
    remapElementIdsStrict(translated.get(), Element::s_GetARunTimeClass(), m_small2Big, options);
    m_family->preTouch();
    m_family->copyDataFromOwnerFam(translated.get());
    if (types.getIndex() >= 0)
        m_family->getFamilyTypeTableForWrite()->setIndex(types.getIndex());
    m_family->getFamilyDocumentFW()->setSmall2BigMap(m_host, m_small2Big);
}

Err Capture::updateContentDocument() {
    FamilyDocument::startDrivenTransactionIfNeeded(m_host, m_content, "FamilyLoad__UpdateReplicasInSmallDoc");
    syncReplicas();
    m_content->regenerate(RegenerateOptions("`anonymous-namespace'::captureFamilyADoc"));  // the commit checks failures
    settleContentFamily();
    return m_family->getFamilyDocumentFW()->commitDrivenTransaction(m_host, m_move.m_familyName);
}

// For elements in both documents, the host's version is used.
void Capture::syncReplicas() {
    FamilyDocument* record = m_family->getFamilyDocumentFW();
    for (ElementId smallId : m_matched) {
        const ElementId bigId = m_small2Big.at(smallId);
        Arr<Atom> atoms;
        ReplicaElemDepAdder::addAtoms(m_host, bigId, &atoms);
        if (atoms.empty())
            continue;
        Element* replica = m_content->getElement(smallId);
        FamilyHelper* helper = replica ? replica->getFamilyHelper() : nullptr;
        if (!helper) {
            A_WARN(replica ? "No FamilyHelper" : "Elem not found");
            continue;
        }
        kvo::Map<ElementId, ForeignElemRef> pairs;
        IdSet coreIds;
        helper->syncToOriginalElem(m_host, bigId, record->getBig2SmallMap(), m_content, &pairs, &coreIds);
        if (!pairs.empty())
            record->addBig2SmallPairs(m_host, pairs, false);
        if (!coreIds.empty())
            record->addCoreIds(coreIds);
    }
}

// From now on, the host stores the version, the shared flag and the data of other programs.
void Capture::settleContentFamily() {
    Family* source = getContentFamily();
    source->setAppVersionAtLoadFam(FamilyVersionKey::Current);
    source->setAppVersionAtInitialLoadFam(m_move.m_initialVersion);
    source->setFamDocGUID(GUIDvalue());
    source->setShared(false);
    copyExtensibleStorage(source, m_family);
    removeExtensibleStorageFromContentDoc(m_content);
    source->computeFamSymDepObjs();
    choosePreviewView(m_content, ElementId(), {}, source->is2d());
}

void Capture::deriveFamilyData() {
    const Family* source = getContentFamily();
    remapTrivialParamIds(source, m_family);
    if (const ElementId* shape = source->isRebarShape() ? kvo::find(m_small2Big, source->getOwnerSymbolId()) : nullptr)
        m_family->setOwnerSymbolId(*shape);
    m_family->redoFamDrivenDims(nullptr);
    m_family->computeAndSetDefaultStretchLine(source);
    m_family->computeAndSetDefaultColumnHeight(source);
    m_family->computeAndSetHasAnyDummyRefs(source);
    m_family->computeAndSetDefaultHostThicknessAndHeightAboveLevel(source);
    m_family->computeAndSetFamilyReferenceIdxMgr(source);
    ConnectorElem::computeAndSetFamilyData(source, m_family, &m_small2Big);
    computeAndSetDBViewInfoForPreview(source, m_family);
    copyParamValueSets(m_family, source, m_small2Big);
    copySizeTables(source, m_family);
    generateAndAddAdaptiveLoadedFamBaseCellToNewFam(source, m_family, coreElemsON() ? nullptr : &m_small2Big);
    copyFamilyParamsOrder(source, m_family, m_small2Big);
}

}  // namespace

Family* captureFamilyADoc(FamilyMoveIn* move) { return Capture(move).exec(); }

void removeExtensibleStorageFromContentDoc(ADocument* content) {
    if (FamilyBase* family = content->getOwnerFamilyBase())
        destroyESEntityCell_(family);
    for (ElementId id : content->getAllElementIds())
        if (Element* element = content->getElement(id); isSharedFamRelated(content, element))
            destroyESEntityCell_(element);
}
