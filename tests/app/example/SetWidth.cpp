#include "Ostrel/ModuleLoader.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/Transaction.h"

#include <cstdio>
#include <cstdlib>

// SetWidth MODULE FAMILY WIDTH: gives the current type of a family file another width.
int main(int, char** arguments) {
    ModuleLoader module;
    if (module.load(arguments[1]))
        return 1;
    const DocumentFile::OpenResult opened = DocumentFile::open(arguments[2]);
    ADocument* doc = opened.document.get();
    if (!doc || !doc->getOwnerFamilyBase())
        return 1;  // opened.message says why

    Transaction change({"Example", 0}, doc, "Width");
    FamilyBase* family = doc->getOwnerFamilyBase();
    ElementId id;
    if (!family->getDefaultParams()->lookup(doc, "Width", &id))
        return 1;  // a transaction that is not committed is rolled back
    StdMessage reason;
    if (family->setValue(id, ParamStorage(std::atof(arguments[3])), &reason)) {
        std::fprintf(stderr, "%s\n", reason.getText().c_str());
        return 1;
    }
    return change.commit() || DocumentFile::save(doc) ? 1 : 0;
}
