// One upgrade of documents written by older versions. For each document the upgrade runs documentUpgrade, then, when
// that asks for it and the registration names a class of elements, singleElementUpgrade for each of them, and last
// documentUpgradeEnd. One object serves a host document and all its content documents.
#pragma once

class ADocument;
class ClassUpgradeContext;
class Element;

class DocumentUpgradeContext {
public:
    explicit DocumentUpgradeContext(ADocument* doc);
    DocumentUpgradeContext(ADocument* doc, int documentVersion) : m_doc(doc), m_documentVersion(documentVersion) {}

    ADocument* getDocument() const { return m_doc; }
    // The document number that the document was stored with.
    int getDocumentVersion() const { return m_documentVersion; }

private:
    ADocument* m_doc;
    int m_documentVersion;
};

class DocumentUpgrader {
public:
    enum DocumentUpgradeControl : int {
        Done = 0,           // no element is visited; the end operation runs
        VisitElements = 1,  // visit the elements, then the end operation
        SkipElements = 2,   // neither
        StopVisiting = 3,   // from an element: no further one; from the document: as 2
    };

    virtual ~DocumentUpgrader() = default;
    virtual DocumentUpgradeControl documentUpgrade(const DocumentUpgradeContext&) { return VisitElements; }
    virtual DocumentUpgradeControl singleElementUpgrade(const DocumentUpgradeContext&, Element*) { return Done; }
    virtual DocumentUpgradeControl documentUpgradeEnd(const DocumentUpgradeContext&) { return Done; }
    virtual DocumentUpgradeControl doubleElementUpgrade(const DocumentUpgradeContext&, Element*, Element*) {
        return Done;
    }
    virtual DocumentUpgradeControl singleElementUpgradeEnd(const DocumentUpgradeContext&, Element*) { return Done; }
};

// Names a run of upgrades by its host document.
class DocUpgradeKey {
public:
    explicit DocUpgradeKey(const ADocument* hostDoc) : m_hostDoc(hostDoc) {}
    const ADocument* getHostDocument() const { return m_hostDoc; }

private:
    const ADocument* m_hostDoc;
};

// Makes the upgrader of one class, and finds the one that serves the run going on. Keepers with the same factory
// function share it.
class DocumentUpgradeKeeper {
public:
    using Factory = DocumentUpgrader* (*)();
    template <class Upgrader>
    static DocumentUpgrader* makeUpgrader() { return new Upgrader; }

    explicit DocumentUpgradeKeeper(Factory factory) : m_factory(factory) {}

    // Null outside the opening and upgrading of the key's host document.
    DocumentUpgrader* getOrCreateMethodsForCurrentUpgrade(const DocUpgradeKey& key);
    Factory getFactory() const { return m_factory; }

private:
    Factory m_factory;
};

// The upgrader that serves the run going on, for code that hands it something while elements are still being read.
// Throws InternalException outside a run.
DocumentUpgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const DocUpgradeKey& key);
DocumentUpgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const ClassUpgradeContext& context);
template <class Upgrader>
Upgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const DocUpgradeKey& key) {
    return dynamic_cast<Upgrader&>(getDocumentUpgrader(keeper, key));
}
template <class Upgrader>
Upgrader& getDocumentUpgrader(DocumentUpgradeKeeper& keeper, const ClassUpgradeContext& context) {
    return dynamic_cast<Upgrader&>(getDocumentUpgrader(keeper, context));
}
