// Makes documents of a kind, and loads family files into documents. A family file is opened as a document of its own,
// brought up to date, handed to the family module, and closed again; if the module refuses it, nothing has changed.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ProjectRef.h"

class ADocument;
class LoadFamAuxData;

class DocTemplateSpec {
public:
    enum Kind : int {
        FamilyDocument = 3,  // an empty family document
        ScratchProject = 5,  // a project that is thrown away after use
    };
    explicit DocTemplateSpec(int kind) : m_kind(kind) {}
    int getKind() const { return m_kind; }
    AString getStdSuffix() const { return m_kind == FamilyDocument ? AString(".zpk") : AString(".zpj"); }

private:
    int m_kind;
};

class ManageDocTemplates {
public:
    // Made on first use.
    static ManageDocTemplates* s_pManageDocTemplates();

    // Without a file a new document. A family document gets its family when docTemplateScope names the category; the
    // reference is invalid when that cannot be made.
    ProjectRef specialOpenDocumentFile(const DocTemplateSpec& spec, const AString& templateFile, const AString& file,
                                       bool flag, bool isNew, int unitSystem);
    Owner<ADocument> createContentDocumentFile(const DocTemplateSpec& spec);

    Err loadFamilyDocument(ADocument* doc, const AString& path, ElementId* familyId, LoadFamAuxData* data = nullptr,
                           ElementId = ElementId());
    // The family document is open already.
    Err loadFamilyIntoProject(ProjectRef& familyDoc, ProjectRef& project, ElementId, LoadFamAuxData* data,
                              const AString& name, const AString& path, bool import, ElementId* familyId);
    // Looks for a family file of the name; invalid when there is none or it cannot be loaded.
    ElementId tryToLoadFamilyDocument(ADocument* doc, const AString& name);

    // The folders in which tryToLoadFamilyDocument looks.
    void addFamilyFolder(const AString& folder) { m_familyFolders.append(folder); }

private:
    Arr<AString> m_familyFolders;
};
