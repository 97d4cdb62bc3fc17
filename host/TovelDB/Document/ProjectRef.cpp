#include "TovelDB/Document/ProjectRef.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentFileState.h"

#include <utility>

AString DocumentStorage::getDocumentPathName() const { return m_doc ? m_doc->getFileState()->path : AString(); }

AString DocumentStorage::getDocumentTitle() const { return m_doc ? m_doc->getTitle() : AString(); }

void DocumentStorage::setDocumentModelLocation(const AString& path) {
    if (m_doc)
        m_doc->getFileState()->path = path;
}

ProjectRef::ProjectRef() = default;
ProjectRef::~ProjectRef() = default;
ProjectRef::ProjectRef(ProjectRef&& other) noexcept
    : m_owned(std::move(other.m_owned)), m_storage(std::exchange(other.m_storage, DocumentStorage())) {}

ProjectRef& ProjectRef::operator=(ProjectRef&& other) noexcept {
    if (this != &other) {
        m_owned = std::move(other.m_owned);
        m_storage = std::exchange(other.m_storage, DocumentStorage());
    }
    return *this;
}

void ProjectRef::referTo(ADocument* doc) {
    destroy();
    m_storage = DocumentStorage(doc);
}

void ProjectRef::acceptToOwn(Owner<ADocument> doc) {
    m_storage = DocumentStorage(doc.get());
    m_owned = std::move(doc);
}

void ProjectRef::destroy() {
    m_storage = DocumentStorage();
    m_owned = nullptr;
}
