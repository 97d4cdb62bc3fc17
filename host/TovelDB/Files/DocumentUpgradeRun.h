// One run of all upgrades that a stored document needs. It starts before the elements are read, so that conversions can
// hand their finds to the upgraders, and ends after the last content document is done.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Files/DocumentUpgradeHandle.h"

#include <map>
#include <memory>
#include <vector>

class ADocument;

// How far a document has been upgraded, as its file tells it.
struct DocumentUpgradeState {
    int documentNumber = 0;
    kvo::Set<GUIDvalue> done;  // independent and named upgrades

    // Of a document written now.
    static DocumentUpgradeState current();
};

class DocumentUpgradeRun {
public:
    DocumentUpgradeRun(ADocument* hostDoc, DocumentUpgradeState stored);
    ~DocumentUpgradeRun();
    DocumentUpgradeRun(const DocumentUpgradeRun&) = delete;
    DocumentUpgradeRun& operator=(const DocumentUpgradeRun&) = delete;

    bool isAnythingDue() const;
    // The host document first, then its content documents.
    void exec(const std::vector<ADocument*>& contentDocs);

    ADocument* getHostDocument() const { return m_hostDoc; }
    int getStoredDocumentNumber() const { return m_stored.documentNumber; }
    DocumentUpgrader* getOrCreateUpgrader(DocumentUpgradeKeeper::Factory factory);

    // The innermost run for the document or the host document of its content document; null when there is none.
    static DocumentUpgradeRun* find(const ADocument* doc);
    // Names of upgrades that wait for each other; empty when all can run.
    static std::vector<AString> findCycle();

private:
    void runStage(DocumentUpgrader& upgrader, int iterationOptions, const ElemRecIterTest* test, ADocument* doc);
    void runStage(const DocumentUpgradeStage2& stage, ADocument* doc);

    ADocument* m_hostDoc;
    DocumentUpgradeState m_stored;
    std::vector<const RegisterDocumentUpgrade*> m_numbered;
    std::vector<const RegisterIndependentDocumentUpgrade*> m_independent;
    std::vector<const RegisterDagDocumentUpgrade*> m_named;
    std::map<DocumentUpgradeKeeper::Factory, std::unique_ptr<DocumentUpgrader>> m_upgraders;
};
