#include "TovelDB/Document/ADocument.h"

#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ModuleLoader.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>
#include <mutex>
#include <set>

A_CLASS_DEF(ADocument, AObject, A_KIND_ONLY)

namespace {

// Documents can be created and used on several threads, but each by only one at a time.
class OpenDocuments {
public:
    static OpenDocuments& get() {
        static auto* s_documents = new OpenDocuments;
        return *s_documents;
    }
    void add(const ADocument* doc) {
        const std::lock_guard lock(m_mutex);
        m_all.insert(doc);
    }
    void remove(const ADocument* doc) {
        const std::lock_guard lock(m_mutex);
        m_all.erase(doc);
    }
    template <class Test>
    bool hasAny(Test&& test) {
        const std::lock_guard lock(m_mutex);
        return std::any_of(m_all.begin(), m_all.end(), test);
    }

private:
    std::mutex m_mutex;
    std::set<const ADocument*> m_all;
};

// A module can't be unloaded while elements of its classes exist, including those that undo or redo could restore.
bool doesAnyDocumentHoldElements() {
    return OpenDocuments::get().hasAny([](const ADocument* doc) {
        return doc->getElementTable().size() > 0 || doc->getTransactions().getNumUndoSteps() > 0 ||
               doc->getTransactions().getNumRedoSteps() > 0;
    });
}

const bool kIsTestInstalled = (ModuleLoader::setInUseTest(doesAnyDocumentHoldElements), true);

}  // namespace

ADocument::ADocument()
    : m_elements(std::make_unique<ElementTable>(this)),
      m_dependencyIndex(std::make_unique<RegenDependencyIndex>(this)),
      m_ownRepository(std::make_unique<RegenStepRepository>(this)),
      m_repository(m_ownRepository.get()),
      m_failures(std::make_unique<DocFailures>(this)),
      m_warnings(std::make_unique<ADocWarnings>(this)),
      m_dependencies(std::make_unique<ElementDependencies>(this)),
      m_appInfos(std::make_unique<AppInfoManager>(this)),
      m_history(std::make_unique<DocumentHistory>()),
      m_fileState(std::make_unique<DocumentFileState>()),
      m_transactions(std::make_unique<DocTransactions>(this)),
      m_callbacks(std::make_unique<AfterExecutionQueue>(this)) {
    OpenDocuments::get().add(this);
    m_warnings->setChangeListener([this] { m_transactions->aboutToChangeWarnings(); });
    m_appInfos->setChangeListener([this](int infoType) { m_transactions->aboutToChangeAppInfo(infoType); });
}

// Elements may call the document while they are destroyed, so they must be destroyed first.
ADocument::~ADocument() {
    breakLinks_();
    m_callbacks->clear();
    m_transactions->clearHistory();
    m_contentTable = nullptr;
    m_elements = nullptr;
    OpenDocuments::get().remove(this);
}

// While a family is edited in a project, new elements join the family.
void ADocument::setOwnerFamilyId(ElementId familyId, ElementId groupId, bool) {
    m_transactions->aboutToChangeOwnerFamily();
    const auto isEditedInProject = [this](ElementId id) {
        const auto* family = getElementAs<FamilyBase>(id);
        return family && (family->isInPlace() || family->isAdHoc());
    };
    m_isFamilyOwned = isEditedInProject(familyId) || (m_isFamilyOwned && !isEditedInProject(m_ownerFamilyId));
    m_ownerFamilyId = familyId;
    m_editedGroupId = groupId;
}

void ADocument::setFamilyOwned(bool familyOwned) {
    m_transactions->aboutToChangeOwnerFamily();
    m_isFamilyOwned = familyOwned;
}

void ADocument::exchangeOwnerFamilyState(OwnerFamilyState& state) {
    std::swap(m_ownerFamilyId, state.familyId);
    std::swap(m_editedGroupId, state.editedGroupId);
    std::swap(m_isFamilyOwned, state.isFamilyOwned);
}

FamilyBase* ADocument::getOwnerFamilyBase() const { return getElementAs<FamilyBase>(m_ownerFamilyId); }

ContentTable* ADocument::getContentTable() const {
    ADocument* top = getMainDocument();
    while (top != top->getMainDocument())
        top = top->getMainDocument();
    if (!top->m_contentTable)
        top->m_contentTable = std::make_unique<ContentTable>(top);
    return top->m_contentTable.get();
}
