// Families in projects: loading, changing, saving and substituting them, with undo and reopening.
#include "DependentElement.h"
#include "FamilyStandIns.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

class LoadedFamilies : public testing::Test, protected DependentElements {
protected:
    static void setElevation(ADocument& doc, ElementId id, double elevation) {
        doc.getElement(id)->preTouch();
        doc.getElementAs<DependentElement>(id)->m_elevation = elevation;
    }
    static ADocument* openContent(const ADocument& doc, const FamilyBase* family) {
        return ContentDocAccessorMutable(&doc, family->getFamilyDocument()->getGUID()).getContentDoc();
    }
    template <class T>
    static std::vector<T*> getAll(const ADocument& doc) {
        std::vector<T*> elements;
        for (ElementId id : doc.getElementTable().getIds(T::s_GetARunTimeClass()))
            elements.push_back(doc.getElementAs<T>(id));
        return elements;
    }
    Owner<ADocument> reopen(ADocument& doc) {
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(&doc, file.path));
        DocumentFile::OpenResult opened = DocumentFile::open(file.path);
        EXPECT_TRUE(opened.document) << opened.message.c_str();
        return std::move(opened.document);
    }
    static ElementId addParam(ADocument& doc, FamilyBase* family, const char* name, ParamDef* definition,
                              const ParamStorage& value) {
        auto* element = new ParamElemFamily(&doc, family->getId(), false);
        const ElementId id = doc.addElement(element);
        definition->setId_(id);
        definition->setName_(name);
        element->acquireParamDef(definition);
        EXPECT_EQ(Err_Success, family->addUserParam(id, value));
        return id;
    }
    static ParamStorage getValue(const ADocument& doc, const FamilyParams& params, const char* name) {
        ParamStorage value;
        EXPECT_EQ(Err_Success, params.getParam(&doc, params.lookup_(&doc, name), &value)) << name;
        return value;
    }

    TempFile file;
    FamilyModuleStandIn module;
};

}  // namespace

TEST_F(LoadedFamilies, ContentDocumentsChangeWithTheProjectAndLoadSeparately) {
    constexpr int kNumFamilies = 50;
    ADocument project;
    ElementId inProject;
    std::vector<ElementId> familyIds;
    const ElementId member(1);
    change(project, [&] {
        inProject = add(project, 0);
        for (int i = 0; i < kNumFamilies; ++i) {
            auto* family = new FamilyStandIn(&project);
            familyIds.push_back(project.addElement(family));
            Owner<ADocument> content(new ADocument);
            change(*content, [&] { ASSERT_EQ(member, add(*content, 0)); });
            const GUIDvalue guid = GUIDvalue::createNew();
            family->acquireFamilyDocument(new FamilyDocument(guid));
            project.getContentTable()->add(guid, std::move(content));
        }
    });
    auto* family = project.getElementAs<FamilyBase>(familyIds[17]);
    const auto raiseBoth = [&] {
        ADocument* content = openContent(project, family);
        FamilyDocument::startDrivenTransactionIfNeeded(&project, content, "Raise");
        setElevation(*content, member, 3);
        setElevation(project, inProject, 3);
    };
    const auto elevations = [&](const ADocument& doc) {
        return std::make_pair(elevation(doc, inProject),
                              elevation(*openContent(doc, doc.getElementAs<FamilyBase>(familyIds[17])), member));
    };
    {
        Transaction transaction({}, &project, "Dropped");
        raiseBoth();
    }
    EXPECT_EQ(std::make_pair(0.0, 0.0), elevations(project));
    change(project, raiseBoth);
    project.getTransactions().undo();
    EXPECT_EQ(std::make_pair(0.0, 0.0), elevations(project));
    project.getTransactions().redo();
    EXPECT_EQ(std::make_pair(3.0, 3.0), elevations(project));

    const Owner<ADocument> reopened = reopen(project);
    EXPECT_EQ(std::make_pair(3.0, 3.0), elevations(*reopened));
    int numRead = 0;
    for (const GUIDvalue& guid : reopened->getContentTable()->getGUIDs())
        numRead += reopened->getContentTable()->findOpenDocument(guid) != nullptr;
    EXPECT_EQ(1, numRead);
}

TEST_F(LoadedFamilies, DamagedFamilyDoesNotAffectOthers) {
    ADocument project;
    ElementId ids[2];
    change(project, [&] {
        for (ElementId& id : ids) {
            auto* family = new FamilyStandIn(&project);
            id = project.addElement(family);
            family->acquireFamilyDocument(new FamilyDocument(GUIDvalue::createNew()));
            Owner<ADocument> content(new ADocument);
            change(*content, [&] { content->setOwnerFamilyId(content->addElement(new FamilyStandIn(content.get()))); });
            project.getContentTable()->add(family->getFamilyDocument()->getGUID(), std::move(content));
        }
        // A copied family gets its own content document.
        kvo::Map<ElementId, ElementId> copies;
        copyElementsInPlace(&project, nullptr, {ids[0]}, &copies);
        project.deleteElementAndChildren(std::exchange(ids[0], copies.at(ids[0])));
    });
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&project, file.path));
    const auto storedLength = [&](int document) {
        SqlDatabase db(file.path, SqlDatabase::OpenExisting);
        SqlStatement row(db, "SELECT length(unpack(fields)) FROM elements WHERE document = ?");
        return row.start(document).next() ? static_cast<int>(row.getInt(0)) : -1;
    };
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec("UPDATE elements SET fields = substr(unpack(fields), 1, length(unpack(fields)) / 2) WHERE document = 2");
    const int damagedLength = storedLength(2);

    DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    EXPECT_FALSE(opened.document->getElementAs<FamilyBase>(ids[0])->isFamilyContentDocCorrupt());
    EXPECT_TRUE(opened.document->getElementAs<FamilyBase>(ids[1])->isFamilyContentDocCorrupt());
    EXPECT_TRUE(claimReport("A family's own document can't be read: Element 1 (FamilyStandIn)"));
    EXPECT_EQ(Err_Success, DocumentFile::saveAs(opened.document.get(), file.path));
    EXPECT_EQ(damagedLength, storedLength(2));
}

TEST_F(LoadedFamilies, LoadedFamilyReusesMaterialsOfTheSameName) {
    ADocument familyDoc;
    change(familyDoc, [&] {
        auto* family = new FamilyStandIn(&familyDoc);
        familyDoc.setOwnerFamilyId(familyDoc.addElement(family));
        addParam(familyDoc, family, "Finish", new ParamDefMaterialBrowse,
                 ParamStorage(familyDoc.addElement(new MaterialElem(&familyDoc, "Oak"))));
    });
    const std::string familyFile = file.folder + "/Table.zpk";
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&familyDoc, familyFile.c_str()));

    for (const bool hasOak : {true, false}) {
        ADocument project;
        change(project, [&] {
            for (int i = 0; i < 9; ++i)
                add(project, i);
            project.addElement(new MaterialElem(&project, hasOak ? "Oak" : "Pine"));
        });
        const ElementId ownId = getAll<MaterialElem>(project)[0]->getId();
        const size_t numBefore = project.getAllElementIds().size();
        ElementId familyId;
        ASSERT_EQ(Err_Success, ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(
                                   &project, familyFile.c_str(), &familyId));
        const auto check = [&](const ADocument& doc) {
            const auto* family = doc.getElementAs<FamilyBase>(familyId);
            ASSERT_NE(nullptr, family);
            const ElementId materialId = getValue(doc, *family->getDefaultParams(), "Finish").getElemId();
            EXPECT_EQ(hasOak, materialId == ownId);
            EXPECT_EQ(hasOak ? 1u : 2u, getAll<MaterialElem>(doc).size());
            ASSERT_NE(nullptr, doc.getElementAs<MaterialElem>(materialId));
            EXPECT_EQ("Oak", doc.getElementAs<MaterialElem>(materialId)->getName());
        };
        check(project);
        project.getTransactions().undo();
        EXPECT_EQ(numBefore, project.getAllElementIds().size());
        EXPECT_TRUE(project.getContentTable()->getGUIDs().empty());
        project.getTransactions().redo();
        check(*reopen(project));
    }
}

TEST_F(LoadedFamilies, RefusedFamilyLeavesNothingBehind) {
    ADocument familyDoc;
    change(familyDoc, [&] { familyDoc.setOwnerFamilyId(familyDoc.addElement(new FamilyStandIn(&familyDoc))); });
    const std::string familyFile = file.folder + "/Table.zpk";
    ASSERT_EQ(Err_Success, DocumentFile::saveAs(&familyDoc, familyFile.c_str()));
    for (const bool isLoading : {false, true}) {
        ADocument project;
        change(project, [&] { add(project, 1); });
        const auto scope = isLoading ? std::make_unique<ADocument::LoadingScope>(&project) : nullptr;
        for (const bool refuses : {true, false}) {
            module.refuses = refuses;
            ElementId id;
            EXPECT_EQ(
                refuses ? Err_Failure : Err_Success,
                ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, familyFile.c_str(), &id));
            EXPECT_EQ(refuses ? 1u : 2u, project.getAllElementIds().size());
            EXPECT_EQ(refuses ? 0u : 1u, project.getContentTable()->getGUIDs().size());
            EXPECT_EQ(refuses, !id.isValid());
        }
    }
}

TEST_F(LoadedFamilies, FamilySavedOutAndReloadedIsUnchanged) {
    // A table whose contents are in the project. The lamp on it has a slave type and a content document.
    ADocument project;
    FamilyStandIn* table = nullptr;
    FamilyStandIn* lamp = nullptr;
    ElementId lampInsert;
    const ElementId inLamp(1);
    change(project, [&] {
        add(project, 0);
        Owner<ADocument> lampDoc(new ADocument);
        change(*lampDoc, [&] { ASSERT_EQ(inLamp, add(*lampDoc, 1)); });
        const GUIDvalue guid = GUIDvalue::createNew();
        project.getContentTable()->add(guid, std::move(lampDoc));
        lamp = new FamilyStandIn(&project);
        project.addElement(lamp);
        lamp->acquireFamilyDocument(new FamilyDocument(guid));
        auto* lampType = new TypeStandIn(&project, lamp->getId(), "Bright");
        project.addElement(lampType);
        auto* lampSlave = new TypeStandIn(&project, lamp->getId(), "Bright", {}, lampType->getId());
        project.addElement(lampSlave);

        table = new FamilyStandIn(&project);
        project.addElement(table);
        const ElementId width =
            addParam(project, table, "Width", new ParamDefValue(ElementId(), UnitType::Length), 6.0);
        const ElementId depth =
            addParam(project, table, "Depth", new ParamDefValue(ElementId(), UnitType::Length), 0.0);
        Owner<Expression> formula;
        ASSERT_TRUE(parseExpression(FamilyFormulaParseHelper(&project, *table->getDefaultParams()), getAUnits(&project),
                                    "Width / 3", FormulaUnits::length(), &formula));
        EXPECT_EQ(Err_Success, table->setExpression(depth, formula.get()));
        const ElementId gone = add(project, 0);
        lampInsert = project.addElement(new InsertStandIn(&project, lampType->getId(), lampSlave->getId()));
        for (ElementId id : {width, depth, lamp->getId(), gone, lampInsert})
            addNewElementToFamily(&project, table, id);
        project.deleteElementAndChildren(gone);  // its member index isn't reused
        FamilyParams params = *table->getDefaultParams();
        for (const double value : {3.0, 9.0}) {
            params.setParam(width, value);
            params.setParam(depth, value / 3);
            project.addElement(new TypeStandIn(&project, table->getId(), value < 6 ? "Small" : "Large", params));
        }
    });
    int lampIndex = 0;
    ASSERT_TRUE(table->getContents().lookupIndex(lampInsert, &lampIndex));

    Owner<ADocument> saved;
    bool hasProblems = true;
    change(project, [&] {
        ProjectRef scratch;
        ASSERT_EQ(Err_Success, LoadedFamilySaver(&project, table->getId()).exec(scratch, true, &saved, &hasProblems));
    });
    EXPECT_FALSE(hasProblems);
    EXPECT_TRUE(table->getFamilyTypeTable()->isEmpty());  // only changed temporarily for saving
    const std::string files[] = {file.folder + "/Desk.zpk", file.folder + "/Bench.zpk"};
    for (const std::string& path : files)
        ASSERT_EQ(Err_Success, DocumentFile::saveAs(saved.get(), path.c_str()));

    ADocument target;
    for (const std::string& path : files) {
        ElementId id;
        change(target, [&] {
            ASSERT_EQ(Err_Success,
                      ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&target, path.c_str(), &id));
        });
    }
    const auto findNested = [&](const ADocument& contentDoc) {
        for (FamilyBase* family : getAll<FamilyBase>(contentDoc))
            if (family->getFamilyDocument())
                return family;
        return static_cast<FamilyBase*>(nullptr);
    };
    const auto check = [&](const ADocument& doc) {
        const std::vector<FamilyStandIn*> families = getAll<FamilyStandIn>(doc);
        ASSERT_EQ(2u, families.size());
        EXPECT_EQ("Desk", families[0]->getName());
        EXPECT_EQ("Bench", families[1]->getName());
        EXPECT_EQ(4u, doc.getContentTable()->getGUIDs().size());  // two tables and their lamps, nothing shared
        for (const FamilyStandIn* family : families) {
            const FamilyTypeTable& types = *family->getFamilyTypeTable();
            ASSERT_EQ(2, types.size());
            for (int row : {0, 1}) {
                EXPECT_EQ(row ? "Large" : "Small", types[row].m_name);
                EXPECT_EQ(row ? 9.0 : 3.0, getValue(doc, types[row].m_params, "Width").getDbl());
                EXPECT_EQ(row ? 3.0 : 1.0, getValue(doc, types[row].m_params, "Depth").getDbl());
            }
            const FamilyParams& defaults = *family->getDefaultParams();
            EXPECT_TRUE(defaults.isParamDeterminedByFormula(&doc, defaults.lookup_(&doc, "Depth")));

            const ADocument& contentDoc = *openContent(doc, family);
            const FamilyBase& owner = *contentDoc.getOwnerFamilyBase();
            EXPECT_EQ(table->getContents().getIndices(), owner.getContents().getIndices());
            ASSERT_EQ(1u, getAll<InsertStandIn>(contentDoc).size());
            const InsertStandIn& insert = *getAll<InsertStandIn>(contentDoc)[0];
            int index = 0;
            EXPECT_TRUE(owner.getContents().lookupIndex(insert.getId(), &index));
            EXPECT_EQ(lampIndex, index);
            ASSERT_EQ(1u, getAll<TypeStandIn>(contentDoc).size());  // slave types aren't copied
            EXPECT_EQ(getAll<TypeStandIn>(contentDoc)[0]->getId(), insert.getTypeId());
            EXPECT_FALSE(insert.getSlaveId().isValid());
        }
    };
    check(target);

    // Each family and each of its lamps is independent.
    const auto lampElevations = [&](const ADocument& doc) {
        std::vector<double> elevations;
        for (const FamilyStandIn* family : getAll<FamilyStandIn>(doc))
            elevations.push_back(elevation(*openContent(doc, findNested(*openContent(doc, family))), inLamp));
        return elevations;
    };
    change(target, [&] {
        ADocument* lampDoc = openContent(target, findNested(*openContent(target, getAll<FamilyStandIn>(target)[0])));
        FamilyDocument::startDrivenTransactionIfNeeded(&target, lampDoc, "Raise");
        setElevation(*lampDoc, inLamp, 5);
    });
    EXPECT_EQ((std::vector<double>{5, 1}), lampElevations(target));
    target.getTransactions().undo();
    EXPECT_EQ((std::vector<double>{1, 1}), lampElevations(target));
    target.getTransactions().redo();
    const Owner<ADocument> reopened = reopen(target);
    check(*reopened);
    EXPECT_EQ((std::vector<double>{5, 1}), lampElevations(*reopened));
    target.getTransactions().undo();
    target.getTransactions().undo();
    EXPECT_EQ(2u, target.getContentTable()->getGUIDs().size());  // only the first one exists
}

TEST_F(LoadedFamilies, HolderGetsACopyOfTheReplacementFamily) {
    ADocument project;
    FamilyStandIn *lamp = nullptr, *newLamp = nullptr, *holder = nullptr;
    ElementId lampType, insertInProject, lampInHolder, insertInHolder;
    change(project, [&] {
        for (FamilyStandIn** family : {&lamp, &newLamp, &holder}) {
            *family = new FamilyStandIn(&project);
            project.addElement(*family);
        }
        lamp->setName("Lamp");
        newLamp->setName("New lamp");
        addNewElementToFamily(&project, newLamp, add(project, 7));
        lampType = project.addElement(new TypeStandIn(&project, lamp->getId(), "Bright"));
        insertInProject = project.addElement(new InsertStandIn(&project, lampType));

        Owner<ADocument> holderDoc(new ADocument);
        kvo::Map<ElementId, ElementId> copies;
        change(*holderDoc, [&] {
            add(*holderDoc, 0);
            XDocCopyFamElems::go(&project, {lamp->getId(), lampType}, ElementId(), &copies, holderDoc.get(), false,
                                 nullptr);
            insertInHolder = holderDoc->addElement(new InsertStandIn(holderDoc.get(), copies[lampType]));
        });
        lampInHolder = copies[lamp->getId()];
        holder->acquireFamilyDocument(new FamilyDocument(GUIDvalue::createNew()));
        holder->getFamilyDocumentFW()->setBig2SmallMap(&project, ForeignElemRefMapUtil::fromIdMap(copies));
        project.getContentTable()->add(holder->getFamilyDocument()->getGUID(), std::move(holderDoc));
        AppInfo::addAppInfo(&project, new SubstitutionManager(&project));
    });
    const auto check = [&](const ADocument& doc, const FamilyBase* current, const FamilyBase* other) {
        const auto* record = doc.getElementAs<FamilyBase>(holder->getId())->getFamilyDocument();
        EXPECT_EQ(0u, record->getBig2SmallMap().count(other->getId()));
        ASSERT_EQ(1u, record->getBig2SmallMap().count(current->getId()));
        const ADocument& holderDoc = *openContent(doc, doc.getElementAs<FamilyBase>(holder->getId()));
        const std::vector<FamilyBase*> families = getAll<FamilyBase>(holderDoc);
        ASSERT_EQ(1u, families.size());
        EXPECT_EQ(current->getName(), families[0]->getName());
        EXPECT_EQ(record->getBig2SmallMap().at(current->getId()).id(), families[0]->getId());
        EXPECT_EQ(current->getContents().size(), families[0]->getContents().size());
        for (const ADocument* place : {&doc, &holderDoc}) {
            const auto* insert = place->getElementAs<InsertStandIn>(place == &doc ? insertInProject : insertInHolder);
            ASSERT_NE(nullptr, insert);
            const auto* type = place->getElementAs<TypeStandIn>(insert->getTypeId());
            ASSERT_NE(nullptr, type);
            EXPECT_EQ(place == &doc ? current->getId() : families[0]->getId(), type->getSymbolFamilyId());
        }
    };
    check(project, lamp, newLamp);
    change(project, [&] {
        auto* manager =
            static_cast<SubstitutionManager*>(AppInfo::getAppInfoFW(&project, AppInfoType::SubstitutionManager));
        EXPECT_EQ(Err_Success, manager->substituteAtRuntime({lamp->getId()}, {newLamp->getId()}, nullptr, nullptr, 1));
    });
    check(project, newLamp, lamp);
    project.getTransactions().undo();
    check(project, lamp, newLamp);
    project.getTransactions().redo();
    check(*reopen(project), newLamp, lamp);
}
