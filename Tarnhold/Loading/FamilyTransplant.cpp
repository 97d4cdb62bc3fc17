// Moves the elements of a family document into a host document and makes the incoming family a
// loaded family there. The nested content documents are copied first; then a Transplant object
// matches, takes out, renumbers and adds the elements, and finally the data that the family keeps
// about itself is computed. A separate test decides which of the moved elements belong to the
// whole project instead of the family. The steps share one map from old to new ids, and their
// order matters: matching and ownership must be settled while the family document still has its
// elements, which it gives up afterwards.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyTransplant.h"

#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Loading/FamilyCarryOver.h"
#include "Loading/FamilyMatching.h"
#include "Loading/FamilySaving.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/GStyleElem.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// ---- Elements shared by the whole document ------------------------------------------------------------------------

namespace {

// Classes are looked up by name, and a name for which no class is found is left out. The list can
// therefore be shorter than the nine names.
std::vector<const ARuntimeClass*> findProjectWideKinds() {
    std::vector<const ARuntimeClass*> kinds;
    for (const char* name :
         {"MaterialElem", "AppearanceAssetElem", "PropertySetElement", "StructuralPropertySetElement",
          "LinePatternElement", "FillPatternElement", "KeyBasedTreeEntryTable", "TilePatternType", "ParamElemExternal"})
        if (const ARuntimeClass* kind = ARuntimeClass::findClassByPersistentName(name))
            kinds.push_back(kind);
    return kinds;
}

bool isProjectWideCategory(ElementId categoryId) {
    return categoryId == OST_ElectricalLoadClassifications || categoryId == OST_ElectricalDemandFactorDefinitions ||
           categoryId == OST_ParamElemElectricalLoadClassification;
}

}  // namespace

// Gathers once what isProjectWideElement() needs for each element. The set of shared ids and the
// name are taken from the caller.
ProjectWideContext::ProjectWideContext(const ADocument* familyDoc, const kvo::Set<ElementId>& sharedFamilyIds,
                                       const AString& familyName)
    : m_kinds(findProjectWideKinds()), m_sharedFamilyIds(sharedFamilyIds), m_familyName(familyName) {
    // A category with a valid parent is a subcategory. The ids are collected in advance because a
    // style knows only the id of its category, and the test below has to find out whether that is
    // a subcategory of this document.
    for (ElementId id : familyDoc->getElementTable().getIds(CategoryElem::s_GetARunTimeClass()))
        if (familyDoc->getElementAs<CategoryElem>(id)->getParentCategoryId().isValid())
            m_subcategoryIds.insert(id);
}

// Tests run from general to specific: shared, without a family or in a listed category, then one
// of the known classes, then categories, styles and rebar shapes. The element isn't const because
// a rebar shape without a name is given the family's name here, so calling this can change the
// document.
bool isProjectWideElement(const ProjectWideContext& context, Element* element, bool* isSharedFamilyRelated) {
    const bool isShared = context.m_sharedFamilyIds.count(element->getId()) != 0;
    // Set before the first return, so the caller gets it whatever the result is.
    if (isSharedFamilyRelated)
        *isSharedFamilyRelated = isShared;
    if (isShared || !element->isInAFamily() || isProjectWideCategory(element->getCategoryId()))
        return true;
    for (const ARuntimeClass* kind : context.m_kinds)
        if (element->isKindOf(kind))
            return true;
    // A top-level category belongs to the project, a subcategory to the family. Styles follow the
    // same division through the category that they style.
    if (const auto* category = asKindOf<const CategoryElem>(element))
        return !category->getParentCategoryId().isValid();
    if (const auto* style = asKindOf<const GStyleElem>(element))
        return !context.m_subcategoryIds.count(style->getStyledCategoryId());
    auto* type = asKindOf<ElementType>(element);
    const DLLAccess_Ferrox& rebar = DLLAccess_Ferrox::getInstance();
    if (!type || !rebar.isRebarShape(type))
        return false;
    AString name;
    if (type->getName(&name).isEmpty())
        type->setName(context.m_familyName);
    return true;
}

// Returns an invalid GUID if the document has no history or the history has no such episode.
GUIDvalue getLatestFinishedEpisodeGUID(const ADocument* doc) {
    const DocumentHistoryAccess history(doc);
    const Episode* latest = history.ptr() ? history->getEpisode(history->latestEpisodeId()) : nullptr;
    return latest ? latest->guid() : GUIDvalue();
}

// ---- Moving the elements -------------------------------------------------------------------------------------------

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

// Holds the state of one move. The object is used for a single call of exec(), because that
// empties the family document. The family must be an element of that document, as it is found
// there by its id.
class Transplant {
public:
    Transplant(ADocument* host, ADocument* familyDoc, Family* incoming, const AString& familyName)
        : m_host(host), m_familyDoc(familyDoc), m_incomingId(incoming->getId()), m_familyName(familyName) {}

    void exec(const IdSet& sharedFamilyIds) {
        matchElements();
        noteOwnership(sharedFamilyIds);
        takeOut();
        // The ids are consecutive, with the family first: for three elements and base 1000, the
        // family becomes 1000 and the others 1001 and 1002. getFamily() and touchTypes() find the
        // elements by this rule.
        m_base = m_host->reserveSequentialIds(getNumElements());
        // Each new id has to be in the map before the first element is prepared, because elements
        // can refer to others that come later in the list. An element that was matched but still
        // moves has its entry overwritten with its new id.
        for (int i = 0; i < getNumElements(); ++i)
            m_idMap[m_elements[i]->getId()] = ElementId(m_base.getInt() + i);
        for (Element* element : m_elements)
            prepare(element);
        m_host->addElements(m_elements, m_base, nullptr);
        settleOwnership();
        findRebarShape();
        touchTypes();
    }
    Family* getFamily() const { return m_host->getElementAs<Family>(m_base); }
    int getNumElements() const { return m_elements.size(); }

private:
    void matchElements();
    void noteOwnership(const IdSet& sharedFamilyIds);
    void takeOut();
    void prepare(Element* element);
    void settleOwnership();
    void assignFamilyOfMaster(ElementId slaveId);
    void touchTypes();
    void findRebarShape();

    ADocument* m_host;
    ADocument* m_familyDoc;
    ElementId m_incomingId;
    AString m_familyName;
    IdMap m_idMap;                      // initially the elements that the host already has
    // Known by their ids in the family document. They aren't moved, and they are removed from the
    // contents of the families that are.
    IdSet m_settled;                    // elements that aren't needed in the host
    IdSet m_projectWide, m_sharedOnes;  // by their ids in the family document
    Arr<Element*> m_elements;           // the family first; finally owned by the host
    ElementId m_base;
};

void Transplant::matchElements() {
    Arr<Element*> all;
    for (ElementId id : m_familyDoc->getAllElementIds())
        all.append(m_familyDoc->getElement(id));
    // Has to run before takeOut(), while the elements are still in the family document. It fills
    // both the map to existing host elements and the set of those that needn't be moved.
    computeHostEquivalentsOfFamilyElems(m_host, all, &m_familyName, &m_idMap, &m_settled,
                                        m_familyDoc->getElementAs<Family>(m_incomingId));
}

void Transplant::noteOwnership(const IdSet& sharedFamilyIds) {
    const ProjectWideContext context(m_familyDoc, sharedFamilyIds, m_familyName);
    for (ElementId id : m_familyDoc->getAllElementIds()) {
        bool isShared = false;
        // The incoming family itself is left out. It must not be treated as a project-wide element
        // in settleOwnership(), where it is handled separately.
        if (id == m_incomingId || !isProjectWideElement(context, m_familyDoc->getElement(id), &isShared))
            continue;
        m_projectWide.insert(id);
        if (isShared)
            m_sharedOnes.insert(id);
    }
}

void Transplant::takeOut() {
    // Reserves the first place for the family, whatever its position among the ids of the
    // document.
    m_elements.append(nullptr);
    for (ElementId id : m_familyDoc->getAllElementIds()) {
        // The element leaves the document in each case. A settled one isn't released from its
        // owner, so it is destroyed at the end of this pass.
        Owner<Element> element = m_familyDoc->relinquishElement(id);
        if (id == m_incomingId)
            m_elements[0] = element.release();
        else if (!m_settled.count(id))
            m_elements.append(element.release());
    }
}

// The element still refers to its family document, because ids must be remapped before it is added to the host.
void Transplant::prepare(Element* element) {
    const ElementId oldId = element->getId();
    prepareElementForNewDocument(m_host, element, true);
    // Settled elements don't come along, so family contents must not list them. This applies to
    // nested families as well as the incoming one.
    if (auto* family = asKindOf<FamilyBase>(element))
        for (ElementId id : m_settled)
            family->getContentsForWrite()->erase(id);
    // Debug mode only: the elements other than the family itself lose their shared graphics and
    // some of their geometry steps.
    if (DebugModes::NoFamilyGReps && oldId != m_incomingId) {
        element->clearNonNonBRepGeomSteps();
        element->setSharedGRep(SharedConst<GRep>());
    }
    ElementIdRemapperStrictOptions options;
    options.setDbgString("__transplantFamily__");
    options.setSignatureId(FAILED_TO_REMAP_ID_TRANSPLANTFAMILY);
    // By now the map contains both the elements that the host already had and the new ids.
    // Document pointers are changed after this, because the remapping still needs the old
    // document.
    remapElementIdsStrict(element, Element::s_GetARunTimeClass(), m_idMap, options);
    remapDocumentPointers(element, Element::s_GetARunTimeClass(), m_familyDoc, m_host);
}

// Elements that don't belong to the family are added to the host's owner family, if there is one.
void Transplant::settleOwnership() {
    // Gives the moved elements their final owner. Project-wide ones go to the host's owner family
    // or to none, and the others without an owner go to the incoming family. Elements that already
    // name another family keep it.
    Family* family = getFamily();
    FamilyBase* hostFamily = m_host->getOwnerFamilyBase();
    if (hostFamily)
        addNewElementToFamily(m_host, hostFamily, family->getId());
    IdSet strays;
    for (const auto& [oldId, id] : m_idMap) {
        Element* element = id < m_base ? nullptr : m_host->getElement(id);  // smaller ids were in the host before
        if (!element || element == family)
            continue;
        const ElementId familyId = element->getFamilyId();
        if (m_projectWide.count(oldId)) {
            // An owner other than the incoming family is expected only for elements that are
            // related to a shared family.
            if (familyId.isValid() && familyId != family->getId() && !m_sharedOnes.count(oldId))
                A_WARN("An element that the family doesn't own belongs to another family");
            if (m_sharedOnes.count(oldId) && familyId.isValid() && familyId != family->getId())
                continue;  // a member of the shared family
            // In a family document, the host's owner family takes the element. In a project there
            // is no such family, so the element ends up without one.
            if (hostFamily)
                addNewElementToFamily(m_host, hostFamily, id);
            else
                element->setFamilyId(ElementId());
        } else if (!familyId.isValid()) {
            // A slave type must have the same family as its master. The master may come later in
            // this loop and have no family yet, so slaves are collected and handled afterwards.
            const auto* type = asKindOf<const FamilySymbol>(element);
            if (type && type->isASlave())
                strays.insert(id);
            else
                addNewElementToFamily(m_host, family, id);
        }
    }
    for (ElementId id : strays)
        assignFamilyOfMaster(id);
    // Contents and owner ids have to agree. Entries are dropped if the element is missing or was
    // given to another owner above.
    for (ElementId id : family->getContents().getIds())
        if (const Element* member = m_host->getElement(id); !member || member->getFamilyId() != family->getId())
            family->getContentsForWrite()->erase(id);
}

// Sets only the owner id of the slave. It isn't added to the contents of the family, unlike the
// elements that go through addNewElementToFamily().
void Transplant::assignFamilyOfMaster(ElementId slaveId) {
    auto* slave = m_host->getElementAs<FamilySymbol>(slaveId);
    if (const FamilySymbol* master = slave->getMasterSymbol())
        slave->setFamilyId(master->getFamilyId());
    else
        A_WARN("Where is the master symbol");
}

// Families from older versions have no reference to their shape.
void Transplant::findRebarShape() {
    const auto isShape = [](const Element* element) { return DLLAccess_Ferrox::getInstance().isRebarShape(element); };
    // The search takes place only for rebar shape families; otherwise the end is returned and
    // nothing is set. The list still has valid pointers, because the host took over the same
    // objects.
    const auto shape =
        getFamily()->isRebarShape() ? std::find_if(m_elements.begin(), m_elements.end(), isShape) : m_elements.end();
    if (shape != m_elements.end())
        getFamily()->setOwnerSymbolId((*shape)->getId());
}

// Visits only the moved elements, through their consecutive ids. Marking them as touched makes the
// host process the types again, since what they computed came from another document.
void Transplant::touchTypes() {
    const DLLAccess_Ferrox& rebar = DLLAccess_Ferrox::getInstance();
    for (int i = 0; i < getNumElements(); ++i) {
        const ElementId id(m_base.getInt() + i);
        if (auto* type = m_host->getElementAs<FamilySymbol>(id)) {
            if (type->isActive())
                type->clearHandles();
            m_host->markAtomTouched(type->getFirstGStepAtom());
        }
        if (rebar.isRebarShape(m_host->getElement(id)))
            m_host->markAtomTouched(AtomType::Finish, id);
    }
}

}  // namespace

// numElements is optional and includes the family itself, but not the elements that the host
// already had. After the call, incoming and familyDoc shouldn't be used for their former contents,
// because the elements now belong to the host.
Family* transplantFamily(ADocument* host, const GUIDvalue& version, Family* incoming, ADocument* familyDoc,
                         const kvo::Set<ElementId>& sharedFamilyIds, int* numElements, const AString& familyName) {
    // Read before the move. Without a valid version from the caller, the latest episode of the
    // family document identifies the version that was loaded.
    const GUIDvalue episode = version.isValid() ? version : getLatestFinishedEpisodeGUID(familyDoc);
    CopyRelatedContentDocs(host, familyDoc, false).exec();  // nested families need their content documents
    Transplant transplant(host, familyDoc, incoming, familyName);
    transplant.exec(sharedFamilyIds);
    if (numElements)
        *numElements = transplant.getNumElements();

    // Looked up in the host by its new id. All computations below work on this element, and they
    // need the contents to be in the host with their ids remapped and their owners settled.
    Family* family = transplant.getFamily();
    getOrCreateFamilyMgr(host)->addLoadedFamily(family->getId());
    remapTrivialParamIds(family, family);
    family->computeFamSymDepObjs();
    family->computeAndSetDefaultStretchLine(family);
    family->computeAndSetDefaultColumnHeight(family);
    family->computeAndSetHasAnyDummyRefs(family);
    family->computeAndSetDefaultHostThicknessAndHeightAboveLevel(family);
    family->computeAndSetFamilyReferenceIdxMgr(family);
    ConnectorElem::computeAndSetFamilyData(family, family);
    computeAndSetDBViewInfoForPreview(family, family);
    generateAndAddAdaptiveLoadedFamBaseCellToNewFam(family, family, nullptr);
    // Records the loaded version, which is either the one from the caller or the episode
    // determined at the start. It can be invalid if the document had no history.
    family->setFamDocGUID(episode);
    return family;
}
