// Creates documents from templates and loads family files. A family file is opened as a separate document, upgraded,
// passed to the family module and closed again. If the module refuses it, nothing changes.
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
        ScratchProject = 5,  // a temporary project
    };
    explicit DocTemplateSpec(int kind) : m_kind(kind) {}
    int getKind() const { return m_kind; }
    AString getStdSuffix() const { return m_kind == FamilyDocument ? AString(".zpk") : AString(".zpj"); }

private:
    int m_kind;
};

class ManageDocTemplates {
public:
    // Created on first use.
    static ManageDocTemplates* s_pManageDocTemplates();

    // Creates a new document if `file` is empty. A family document gets a family of the category set in
    // docTemplateScope; the result is invalid if that can't be created.
    ProjectRef specialOpenDocumentFile(const DocTemplateSpec& spec, const AString& templateFile, const AString& file,
                                       bool, bool, int unitSystem);
    Owner<ADocument> createContentDocumentFile(const DocTemplateSpec& spec);

    Err loadFamilyDocument(ADocument* doc, const AString& path, ElementId* familyId, LoadFamAuxData* data = nullptr,
                           ElementId = ElementId());
    // For a family document that is already open.
    Err loadFamilyIntoProject(ProjectRef& familyDoc, ProjectRef& project, ElementId, LoadFamAuxData* data,
                              const AString& name, const AString& path, bool import, ElementId* familyId);
    // Looks for a family file with this name; invalid if there is none or it can't be loaded.
    ElementId tryToLoadFamilyDocument(ADocument* doc, const AString& name);

    // Adds a folder for tryToLoadFamilyDocument to search.
    void addFamilyFolder(const AString& folder) { m_familyFolders.append(folder); }

private:
    Arr<AString> m_familyFolders;
};
