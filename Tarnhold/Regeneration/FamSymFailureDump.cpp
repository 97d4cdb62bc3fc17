// If a type can't be regenerated, writes its family to a file with the values of that type, for debugging.
#define A_SOURCE "Elem\\FamSymFailure"
#include "Family/Family.h"
#include "Module/FamilySwitches.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/ResourceId.h"
#include "Regeneration/HostLayerClosures.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamParamSwapper.h"
#include "TovelDB/Project/Options.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "Types/FamilySymbol.h"

// Writes `path` only when it returns true. This is more than a query: it may create the folder and
// deletes an earlier dump, so call it only if a dump follows.
bool FamilySymbol::shouldDumpOnFailure(AString* path) const {
    const Family* family = getSymbolFamily();
    if (!DebugModes::DumpFailingFamilies || isInUserInaccessibleFamily() || !family ||
        !family->isEditableLoadedFamily())
        return false;
    const AString folder = AutoName::getFamilyDumpDirectory();
    // The name has no part for the type, so types of the same family share one file and the latest
    // dump remains.
    const AString name = FileUtil::replaceInvalidCharactersWithDash(family->getName_()) +
                         AString::loadStr({"String_Family_FamilyDumpSuffix", 6016});
    if (folder.empty() || (!FileUtil::dirExists(folder) && !FileUtil::createDirectoryIfPossible(folder)))
        return false;
    const AString file = FileUtil::unsplit(folder, name, ".zpk");
    if (FileUtil::fileExists(file))
        FileUtil::deleteFile(file);
    *path = file;
    return true;
}

// A slave already has its master's values, from the preparation of its regeneration.
Err FamilySymbol::dumpFamily(const AString& path) const {
    // The family is changed below although the method is const; the swappers that follow must
    // therefore be set up first. They are destroyed in reverse order, the values before the trial.
    auto* family = const_cast<Family*>(getSymbolFamily());
    if (!family)
        return Err_Failure;
    ADocument* doc = family->getDocument();
    const RegenStepRepositorySwapper noSteps(doc);
    const ADocUndoAndFailureSwapper trial(doc);
    const FamParamSwapper values(family, getParams());
    // Repeats the flip done before regeneration, so that the file shows the family as it was when
    // it failed.
    if (isHostLayersFlippedY() && family->supportsRefsToStructLayerWrappingForLoadedFamily())
        flipDummyHosts(family);
    reportAssertion(__LINE__, A_SOURCE);  // draws attention to the dump
    const auto save = getUIIFunInst_confirmSaveLoadedFamily(false);
    // Saves while the swapped values are still in scope; later the file would lack the values of
    // this type.
    return save(doc, family->getId(), path, ElementId(), true, getId()) ? Err_Success : Err_Failure;
}
