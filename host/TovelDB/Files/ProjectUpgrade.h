// Brings a document of an older release up to date when it has just been read, together with the own documents of its
// families, and tells the user what that changed and what it could not do.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Files/DocumentFile.h"

#include <map>
#include <memory>
#include <vector>

class DocumentUpgradeRun;
struct UpgradeOutcome;

// Its operations are called in their order.
class ProjectUpgrade {
public:
    // The families' documents have been read.
    ProjectUpgrade(ADocument* project, DocumentFile::OpenResult* result);
    ~ProjectUpgrade();
    ProjectUpgrade(const ProjectUpgrade&) = delete;

    void exec(const DocumentUpgradeRun& upgrades);
    // Old projects hold the contents of their families themselves.
    void separateFamilies();
    // Families' documents first, those of nested families before the others.
    void regenerate();

private:
    using Names = std::map<ElementId, AString>;  // of the elements that users know
    struct Document {
        WeakPointer<ADocument> doc;  // that of a family goes with it
        std::unique_ptr<ADocument::LoadingScope> loading;
        Names names;
        bool isRegenerated = false;
    };

    void open(ADocument* doc);
    void openContents();
    void repair();
    void regenerate(Document& document);
    void tellChanges(const UpgradeOutcome& outcome);
    AString getPlace(const Document& document) const;
    std::vector<AString> findGone(const Document& document) const;
    void leaveOut(const AString& text);

    ADocument* m_project;
    DocumentFile::OpenResult* m_result;
    std::vector<Document> m_documents;                  // the project first
    std::map<const ADocument*, AString> m_familyNames;  // by the families' own documents
};
