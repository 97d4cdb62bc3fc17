// A family with its own document, which a project loads from a file.
#pragma once
#include "Family/Family.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Kernova/World.h"
#include "tests/support/BareFamily.h"
#include "tests/support/LoadFamily.h"

// Keeps the author's document and a project side by side and carries a family from one to the
// other through a file in a temporary folder. A test fills familyDoc first, then calls load, which
// saves it, loads it into project and activates the types, and may then resize a type with
// setLength. The types that load returns are elements of project, so their pointers are of no use
// after the fixture is gone.
struct LoadedFamily : testing::Test {
    ADocument familyDoc, project;
    Drawing author{&familyDoc};
    Family* family = nullptr;  // in its own document
    TempFile file;

    LoadedFamily() {
        initStyleSettings(&familyDoc, UnitSystem::Metric);
        change(&project, [&] { initStyleSettings(&project, UnitSystem::Metric); });
    }
    template <class Work>
    static Err change(ADocument* doc, Work work) {
        return World::changeIn(doc, work);
    }
    void startBareFamily() {
        change(&familyDoc, [&] {
            // The scope operator is needed, as the method of the same name hides the free
            // function.
            family = ::startBareFamily(&familyDoc);
            family->setIsModel(true);
        });
    }
    // Returns all types by name, activated as if they were about to be placed.
    std::map<std::string, FamilySymbol*> load() {
        const AString path = (file.folder + "/Family.zpk").c_str();
        EXPECT_EQ(DocumentFile::saveAs(&familyDoc, path), Err_Success);
        loadFamily(&project, path);
        std::map<std::string, FamilySymbol*> types;
        const Err result = change(&project, [&] {
            for (ElementId id : project.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
                auto* type = project.getElementAs<FamilySymbol>(id);
                type->activateForAPI();
                AString name;
                // The name is the key, so of two types with equal names only the later one would
                // be returned.
                types[type->getName(&name).c_str()] = type;
            }
        });
        EXPECT_EQ(result, Err_Success);
        return types;
    }
    Err setLength(FamilySymbol* type, const AString& param, double length) {
        // Looked up by name, because an id from familyDoc belongs to another document.
        const ElementId id = type->getParams().lookup_(&project, param);
        const DoubleParameterValue value(length);
        // Setting the value must succeed, whereas an error from the change as a whole goes back to
        // the caller, who may expect it.
        return change(&project, [&] { EXPECT_EQ(type->setParameterValue(id, &value), Err_Success); });
    }
};
