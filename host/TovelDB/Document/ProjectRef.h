// Refers to an open document and its location. It may own the document.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Owner.h"

class ADocument;

// The location of a document as shown to the user.
class DocumentStorage {
public:
    explicit DocumentStorage(ADocument* doc = nullptr) : m_doc(doc) {}
    ADocument* getDocument() const { return m_doc; }
    AString getDocumentPathName() const;  // empty if it was never saved
    AString getDescriptiveModelPath() const { return getDocumentPathName(); }
    AString getDocumentTitle() const;
    // The path suggested for the first save.
    void setDocumentModelLocation(const AString& path);

private:
    ADocument* m_doc;
};

class ProjectRef {
public:
    ProjectRef();
    ~ProjectRef();
    ProjectRef(ProjectRef&&) noexcept;
    ProjectRef& operator=(ProjectRef&&) noexcept;

    void referTo(ADocument* doc);
    void acceptToOwn(Owner<ADocument> doc);
    // Closes the document if it is owned.
    void destroy();

    bool isValidProject() const { return m_storage.getDocument() != nullptr; }
    ADocument* getDocument() const { return m_storage.getDocument(); }
    const void* ptr() const { return m_storage.getDocument(); }
    DocumentStorage* operator->() { return &m_storage; }
    const DocumentStorage* operator->() const { return &m_storage; }

private:
    Owner<ADocument> m_owned;
    DocumentStorage m_storage;
};
