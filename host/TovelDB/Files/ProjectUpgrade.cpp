/*
 * Brings a project that has been read, with its open content documents, up to date in three steps:
 * the given upgrades, the separation of family contents, and regeneration. Each document has an
 * entry with its LoadingScope and a snapshot of the names that users see. Elements missing from
 * the first snapshot after the upgrades are reported as changes; those missing from the second
 * after regeneration are reported as left out. Documents can disappear together with their family,
 * so entries with an empty pointer are removed between the steps.
 */
#include "TovelDB/Files/ProjectUpgrade.h"

#include "Ostrel/ResourceId.h"
#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/DocumentTables.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/CategoryTableInterface.h"

#include <algorithm>
#include <map>
#include <memory>
#include <vector>

namespace {

// Elements without a name for users are omitted, so their deletion isn't reported. The hint makes
// inserting fast if the ids are ascending; otherwise the result is the same.
std::map<ElementId, AString> getNames(const ADocument& doc) {
    std::map<ElementId, AString> names;
    for (ElementId id : doc.getElementTable().getIds())
        if (const AString name = getNameForUser(*doc.getElement(id)); !name.isEmpty())
            names.emplace_hint(names.end(), id, name);
    return names;
}

// The families in the document that have a content document.
std::vector<FamilyBase*> getSeparatedFamilies(const ADocument& doc) {
    std::vector<FamilyBase*> families;
    // The family that owns the document is excluded, so that it isn't taken for one nested in it.
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (auto* family = doc.getElementAs<FamilyBase>(id);
            id != doc.getOwnerFamilyId() && family->getFamilyDocument())
            families.push_back(family);
    return families;
}

class ProjectUpgrade {
public:
    ProjectUpgrade(ADocument* project, DocumentFile::OpenResult* result);
    ~ProjectUpgrade();
    ProjectUpgrade(const ProjectUpgrade&) = delete;
    void run(const DocumentUpgradeRun& upgrades);

private:
    void exec(const DocumentUpgradeRun& upgrades);
    // In old projects, families don't have separate content documents yet.
    void separateFamilies();
    // Regenerates content documents first, starting with those of nested families.
    void regenerate();

    using Names = std::map<ElementId, AString>;  // of the elements that users see
    struct Document {
        WeakPointer<ADocument> doc;  // content documents may be deleted with their family
        std::unique_ptr<ADocument::LoadingScope> loading;
        Names names;
        bool isRegenerated = false;
    };

    void open(ADocument* doc);
    void openContents();
    void regenerate(Document& document);
    void reportChanges(const UpgradeOutcome& outcome);
    AString getPlace(const Document& document) const;
    std::vector<AString> findMissingElements(const Document& document) const;
    void leaveOut(const AString& text);

    ADocument* m_project;
    DocumentFile::OpenResult* m_result;
    std::vector<Document> m_documents;                  // the project comes first
    std::map<const ADocument*, AString> m_familyNames;  // by content document
};

ProjectUpgrade::ProjectUpgrade(ADocument* project, DocumentFile::OpenResult* result)
    : m_project(project), m_result(result) {
    open(project);
    openContents();
}

// Also runs if an upgrade throws. The notes are cleared while the LoadingScopes in m_documents are
// still open.
ProjectUpgrade::~ProjectUpgrade() {
    for (const Document& document : m_documents)
        if (document.doc)
            document.doc->getFileState()->upgradeNotes.clear();
}

void ProjectUpgrade::open(ADocument* doc) {
    // Braces are evaluated from left to right, so the names are read within the LoadingScope.
    // push_back can move the entries, so no reference to one may be held across this call.
    m_documents.push_back({doc, std::make_unique<ADocument::LoadingScope>(doc), getNames(*doc)});
}

// Called again after the separation. Documents already in the list keep their entry and thus their
// snapshot of names.
void ProjectUpgrade::openContents() {
    std::erase_if(m_documents, [](const Document& document) { return !document.doc; });
    for (const GUIDvalue& guid : m_project->getContentTable()->getGUIDs()) {
        ADocument* doc = m_project->getContentTable()->findOpenDocument(guid);
        const auto isThis = [doc](const Document& document) { return document.doc == doc; };
        if (doc && std::none_of(m_documents.begin(), m_documents.end(), isThis))
            open(doc);
    }
    // Content documents don't store the name of their family; take it from the document that contains the family.
    for (const Document& document : m_documents)
        for (const FamilyBase* family : getSeparatedFamilies(*document.doc))
            m_familyNames[m_project->getContentTable()->findOpenDocument(family->getFamilyDocument()->getGUID())] =
                family->getName();
}

// Describes the location of elements that aren't in the project itself.
AString ProjectUpgrade::getPlace(const Document& document) const {
    const AString* family = kvo::find(m_familyNames, document.doc.get());
    return family ? " in the family " + *family : AString();
}

void ProjectUpgrade::leaveOut(const AString& text) { m_result->leftOut.push_back(text); }

void ProjectUpgrade::run(const DocumentUpgradeRun& upgrades) {
    // The order matters: exec takes the second snapshot before families move, and regeneration
    // comes last to include the content documents that the separation has created.
    exec(upgrades);
    separateFamilies();
    regenerate();
}

// ---- Upgrades ------------------------------------------------------------------------------------------------------

void ProjectUpgrade::exec(const DocumentUpgradeRun& upgrades) {
    std::vector<WeakPointer<ADocument>> docs;
    for (const Document& document : m_documents)
        docs.push_back(document.doc);
    const UpgradeOutcome outcome = upgrades.exec(docs);
    m_result->leftOut.insert(m_result->leftOut.end(), outcome.failed.begin(), outcome.failed.end());
    // The pointers are weak and checked each time, because deleting elements of one document may
    // delete a family and with it a document later in this list.
    for (const WeakPointer<ADocument>& doc : docs)
        if (doc)
            doc->deleteElementsAndChildren(doc->takeIdsToDelete());
    std::erase_if(m_documents, [](const Document& document) { return !document.doc; });
    // Must come before the new snapshot, since it compares with the names from before the
    // upgrades.
    reportChanges(outcome);
    // Nothing may be lost after this point. Family contents are excluded, because they move to content documents.
    for (Document& document : m_documents) {
        document.names = getNames(*document.doc);
        std::erase_if(document.names, [&](const auto& entry) {
            return document.doc->getElement(entry.first)->isInUserInaccessibleFamily();
        });
    }
    // Repairs run after the snapshot, so a named element that they delete is reported as left out.
    for (const Document& document : m_documents)
        RegisterLoadRepair::callAll(document.doc.get());
}

std::vector<AString> ProjectUpgrade::findMissingElements(const Document& document) const {
    std::vector<AString> gone;
    for (const auto& [id, name] : document.names)
        if (!document.doc->getElement(id))
            gone.push_back(name + getPlace(document));
    return gone;
}

void ProjectUpgrade::reportChanges(const UpgradeOutcome& outcome) {
    m_result->changes.push_back(AString::loadStr("String_TovelDB_OlderRelease"));
    for (const Document& document : m_documents) {
        std::map<AString, int> numChanged;  // by category
        const CategoryTableInterface categories(document.doc.get());
        // Counts elements that still exist and had a name before the upgrades. If 5 ids were
        // changed, but one named element is now deleted and another one never had a name, the
        // count is 3; the deleted one is listed below.
        if (const auto changed = outcome.changed.find(document.doc.get()); changed != outcome.changed.end())
            for (ElementId id : changed->second)
                if (const Element* element = document.doc->getElement(id); element && document.names.count(id))
                    ++numChanged[categories.getCategoryName(element->getCategoryId())];
        for (const auto& [category, count] : numChanged)
            m_result->changes.push_back(category + getPlace(document) + AString::format(": %d changed", count));
        for (const AString& name : findMissingElements(document))
            m_result->changes.push_back("Deleted: " + name);
        for (const AString& remark : getUpgradeNotes<UpgradeRemarks>(document.doc.get()).texts)
            m_result->changes.push_back(remark);
    }
}

// ---- Separation ----------------------------------------------------------------------------------------------------

void ProjectUpgrade::separateFamilies() {
    // Without the module, contents stay in the project and the upgrade goes on.
    DLLAccess_SeparateAllLoadedFamilies* separation = DLLAccess_SeparateAllLoadedFamilies::getInstance();
    if (!separation)
        return;
    try {
        m_project->getTransactions().tryOrRollBack([&] {
            separation->fixMemberRefs(m_project);
            // If sorting fails, its error is returned and the separation isn't tried.
            const Err result = separation->sortFamiliesByDependency(m_project);
            return result ? result : separation->separateAllLoadedFamilies(m_project, false);
        });
        separation->updateFamilyMgrAfterSeparation(m_project);
    } catch (const std::exception& error) {
        leaveOut(AString::formatRes("String_TovelDB_ContentsRemain", DocumentTables::describe(error)));
    }
    // Adds the new content documents with their names, so losses during regeneration are noticed
    // there, too.
    openContents();
}

// ---- Regeneration --------------------------------------------------------------------------------------------------

void ProjectUpgrade::regenerate() {
    // The project is in front, because the constructor opens it first.
    regenerate(m_documents.front());
    std::erase_if(m_documents, [](const Document& document) { return !document.doc; });
    for (const Document& document : m_documents)
        for (const AString& name : findMissingElements(document))
            leaveOut(AString::formatRes("String_TovelDB_DeletedByUpgrade", name));
}

// Regenerates content documents first, because the family types depend on them.
void ProjectUpgrade::regenerate(Document& document) {
    // Set before the loop, so that a document shared by several families is regenerated once and a
    // cycle would end.
    document.isRegenerated = true;
    for (FamilyBase* family : getSeparatedFamilies(*document.doc)) {
        const ADocument* content =
            m_project->getContentTable()->findOpenDocument(family->getFamilyDocument()->getGUID());
        // m_documents must not change during this recursion, as each level holds a reference to an
        // entry.
        for (Document& inner : m_documents) {
            if (!content || !(inner.doc == content))
                continue;
            if (!inner.isRegenerated)
                regenerate(inner);
            // Outside the condition above: if two families use the same content document, the
            // second must be touched as well, though the content was already regenerated for the
            // first.
            if (!content->getFileState()->unsavedElements.isEmpty())
                family->markAtomTouched(AtomType::FamilyDocument);
        }
    }
    document.doc->getRegenDependencyIndex().rebuild();
    if (!document.doc->getTransactions().finishLoading(true))
        leaveOut(AString::formatRes("String_TovelDB_NotRecalculated", getPlace(document)));
    // Applies even if the recalculation failed.
    document.doc->getFileState()->mustWriteAll = true;
}

}  // namespace

// The temporary object is destroyed at the end of this statement, so the notes are cleared and the
// LoadingScopes closed before the caller continues.
void upgradeProject(ADocument* project, const DocumentUpgradeRun& upgrades, DocumentFile::OpenResult* result) {
    ProjectUpgrade(project, result).run(upgrades);
}
