#include "Loading/EmptyFamily.h"

#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Loading/FamilyLoad.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Project/DocTemplateScope.h"

thread_local bool sImportIFCFlagToBeUsedForSpecificBugFixes = false;

namespace {

// Sets the category of new family documents within a scope.
class NewFamilyCategory {
public:
    explicit NewFamilyCategory(ElementId categoryId) : m_previousId(docTemplateScope()->getFamCatToUse()) {
        docTemplateScope()->setFamCatToUse(categoryId);
    }
    ~NewFamilyCategory() { docTemplateScope()->setFamCatToUse(m_previousId); }
    NewFamilyCategory(const NewFamilyCategory&) = delete;
    NewFamilyCategory& operator=(const NewFamilyCategory&) = delete;

private:
    ElementId m_previousId;
};

ProjectRef openNewFamilyDocument(const ADocument* host, ElementId categoryId, bool import) {
    const NewFamilyCategory category(categoryId);
    const bool wasImporting =
        std::exchange(sImportIFCFlagToBeUsedForSpecificBugFixes, sImportIFCFlagToBeUsedForSpecificBugFixes || import);
    ProjectRef opened = ManageDocTemplates::s_pManageDocTemplates()->specialOpenDocumentFile(
        DocTemplateSpec(DocTemplateSpec::FamilyDocument), AString(), AString(), false, true,
        getAUnits(host)->getDisplayUnitSystem_());
    sImportIFCFlagToBeUsedForSpecificBugFixes = wasImporting;
    return opened;
}

// Empty if the first thousand names are taken.
AString findFreeFamilyName(ADocument* host, const AString& wanted) {
    const FamilyMgr* manager = getFamilyMgr(host);
    AString name = wanted;
    for (int number = 2; manager && manager->getLoadedFamilyByName(host, name); ++number) {
        if (number > 1000)
            return AString();
        name = AString::format("%s:%d", wanted.c_str(), number);
    }
    return name;
}

}  // namespace

Err createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, ProjectRef* familyDoc, bool import) {
    ProjectRef opened = openNewFamilyDocument(host, categoryId, import);
    if (!opened.isValidProject())
        return Err_Failure;
    if (familyDoc)
        *familyDoc = std::move(opened);
    return Err_Success;
}

Err old_createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, const AString& wantedName,
                                              ElementId* newFamilyId, bool import) {
    const ProjectRef opened = openNewFamilyDocument(host, categoryId, import);
    const AString name = findFreeFamilyName(host, wantedName);
    if (!opened.isValidProject() || !getOwnerFamily(opened.getDocument()) || name.isEmpty())
        return Err_Failure;
    LoadFamAuxData options(nullptr, false, GUIDvalue::createNew(), false);
    return loadFamilyIntoDocument(host, opened.getDocument(), &name, nullptr, newFamilyId, &options, import);
}
