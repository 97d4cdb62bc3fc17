// The loaded families of a project: changing and undoing them together, and repairing damaged files. Plain elements
// take the place of the module's.
#include "DependentElement.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/ExtensibleStorage.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Families/FamSymDepObj.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <functional>

namespace {

const GUIDvalue kDoorDoc("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7C11");
const GUIDvalue kWindowDoc("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7C12");

class FamilyManager : public testing::Test {
protected:
    FamilyManager() {
        AppInfo::addAppInfo(&m_doc, new FamilyMgrBase(&m_doc));
        AppInfo::addAppInfo(&m_doc, new SubstitutionManager(&m_doc));
    }

    void change(const std::function<void()>& work) {
        Transaction transaction({}, &m_doc, "Change");
        work();
        EXPECT_EQ(Err_Success, transaction.commit());
    }
    FamilyBase* load(const char* name) {
        auto* family = new FamilyBase(&m_doc);
        m_doc.addElement(family);
        family->setName(name);
        getFamilyMgrBaseForWrite(&m_doc)->addLoadedFamily(family->getId());
        return family;
    }
    ElementId find(const char* name) {
        const FamilyBase* family = getFamilyMgrBase(&m_doc)->getLoadedFamilyBaseByName(&m_doc, name);
        return family ? family->getId() : ElementId();
    }
    ElementId addMember(FamilyBase* family) {
        const ElementId id = m_doc.addElement(new MaterialElem(&m_doc, "member"));
        addNewElementToFamily(&m_doc, family, id);
        return id;
    }
    // Saves the document, damages the file and opens it again.
    Owner<ADocument> reopen(const std::function<void(SqlDatabase& file)>& damage) {
        const TempFile temp;
        EXPECT_EQ(Err_Success, DocumentFile::saveAs(&m_doc, temp.path));
        {
            SqlDatabase file(temp.path, SqlDatabase::OpenExisting);
            damage(file);
        }
        DocumentFile::OpenResult opened = DocumentFile::open(temp.path);
        EXPECT_TRUE(opened.document) << opened.message;
        return std::move(opened.document);
    }

    ADocument m_doc;
};

// Like a nested instance: the types of its family depend on its type.
class DependsOnType : public FamSymDepObj {
    A_CLASS(DependsOnType)
public:
    explicit DependsOnType(ElementId typeId) : m_typeId(typeId) {}
    bool addDeletionParents(kvo::Set<ElementId>* ids) const override { return ids->insert(m_typeId).second; }
    bool updateForDeletion(Element*, const kvo::Closure1<ElementId, bool>& isDeleted,
                           const WriteAccess<FamSymDepObj>&) override {
        return isDeleted(m_typeId);
    }

private:
    DependsOnType() = default;
    ElementId m_typeId;
};
A_CLASS_DEF(DependsOnType, FamSymDepObj, A_CREATE)
A_FIELDS(DependsOnType, 0, A_F(m_typeId))

class NestedInstance : public Element {
    A_CLASS(NestedInstance)
public:
    NestedInstance(ADocument* doc, ElementId typeId) : Element(doc), m_typeId(typeId) {}
    FamilyHelper* getFamilyHelper() override {
        m_helper.m_typeId = m_typeId;
        return &m_helper;
    }

private:
    struct Helper : FamilyHelper {
        OwnerArr<FamSymDepObj> getFamSymDepObjs() const override {
            OwnerArr<FamSymDepObj> objects;
            objects.append(new DependsOnType(m_typeId));
            return objects;
        }
        ElementId m_typeId;
    };
    NestedInstance() = default;
    ElementId m_typeId;
    Helper m_helper;
};
A_CLASS_DEF(NestedInstance, Element, A_CREATE)
A_FIELDS(NestedInstance, 0, A_F(m_typeId))

void replaceText(SqlDatabase& file, ElementId id, const char* from, const char* to) {
    SqlStatement(file, "UPDATE elements SET fields = replace(unpack(fields), ?, ?) WHERE id = ?")
        .run(from, to, id.getInt());
}

}  // namespace

TEST_F(FamilyManager, LoadedFamiliesAreFoundByTheirCurrentName) {
    FamilyBase* door = nullptr;
    ElementId window;
    change([&] {
        door = load("Door");
        window = load("WINDOW")->getId();
    });
    EXPECT_EQ(door->getId(), find("door"));
    EXPECT_EQ(window, find("Window"));
    change([&] {
        door->setName("window");
        EXPECT_EQ(ElementId(), find("Door"));
        EXPECT_EQ(door->getId(), find("window"));
        EXPECT_EQ(window, find("WINDOW"));
        door->setName("Gate");
        EXPECT_EQ(door->getId(), find("gate"));
    });
    m_doc.getTransactions().undo();
    EXPECT_EQ(door->getId(), find("Door"));
    EXPECT_EQ(ElementId(), find("Gate"));
    change([&] { m_doc.deleteElementAndChildren(window); });
    EXPECT_EQ(ElementId(), find("Window"));
    EXPECT_EQ(1, getFamilyMgrBase(&m_doc)->getNumLoadedFamilies());
}

TEST_F(FamilyManager, DeletingAFamilyDeletesItsMembers) {
    FamilyBase* door = nullptr;
    ElementId member, released;
    change([&] {
        door = load("Door");
        member = addMember(door);
        released = addMember(door);
        door->releaseIntoHostADoc(released);
    });
    change([&] { m_doc.deleteElementAndChildren(door->getId()); });
    EXPECT_FALSE(m_doc.isElementValid(member));
    EXPECT_TRUE(m_doc.isElementValid(released));
    m_doc.getTransactions().undo();
    EXPECT_EQ(door->getId(), m_doc.getElement(member)->getFamilyId());
    EXPECT_EQ(door->getId(), find("Door"));
}

TEST_F(FamilyManager, LoadingAFamilyCanBeUndoneCompletely) {
    constexpr int kGroup = 19;
    FamilyBase* door = nullptr;
    ElementId oldMember, oldType, user;
    change([&] {
        door = load("Door");
        oldMember = addMember(door);
        oldType = m_doc.addElement(new DependentElement(&m_doc));
        auto* dependent = new DependentElement(&m_doc);
        dependent->m_partial = {oldType};
        user = m_doc.addElement(dependent);
        getSymbolIdMgrForWrite(&m_doc)->setDefaultElementTypeId(kGroup, oldType);
        door->getFamilyTypeTableForWrite()->appendOne({"Small", *door->getDefaultParams()});
        getFamilyMgrBaseForWrite(&m_doc)->setLoadedFamilyGUIDs(door->getId(), {kDoorDoc});
        m_doc.getContentTable()->add(kDoorDoc, Owner<ADocument>(new ADocument));
    });

    struct State {
        Arr<ElementId> m_members;
        int m_nextIndex;
        int m_numRows;
        int m_numFamilies;
        Arr<GUIDvalue> m_guids;
        std::vector<GUIDvalue> m_contentDocs;
        ElementId m_defaultType;
        kvo::Set<ElementId> m_named;
        bool operator==(const State&) const = default;
    };
    const auto getState = [&] {
        const FamilyMgrBase* manager = getFamilyMgrBase(&m_doc);
        return State{door->getContents().getIds(),
                     door->getContents().getNextIndex(),
                     door->getFamilyTypeTable()->size(),
                     manager->getNumLoadedFamilies(),
                     manager->getLoadedFamilyCorrespondence()[door->getId()],
                     m_doc.getContentTable()->getGUIDs(),
                     getSymbolIdMgr(&m_doc)->getDefaultElementTypeId(kGroup),
                     m_doc.getElementAs<DependentElement>(user)->m_partial};
    };
    const auto loadAnew = [&] {
        addMember(door);
        m_doc.deleteElementAndChildren(oldMember);
        door->getFamilyTypeTableForWrite()->appendOne({"Large", *door->getDefaultParams()});
        load("Window");
        getFamilyMgrBaseForWrite(&m_doc)->setLoadedFamilyGUIDs(door->getId(), {kWindowDoc, kDoorDoc});
        m_doc.getContentTable()->remove(kDoorDoc);
        m_doc.getContentTable()->add(kWindowDoc, Owner<ADocument>(new ADocument));
        const ElementId newType = m_doc.addElement(new DependentElement(&m_doc));
        getSymbolIdMgrForWrite(&m_doc)->setDefaultElementTypeId(kGroup, newType);
        auto* substitutions =
            static_cast<SubstitutionManager*>(AppInfo::getAppInfoFW(&m_doc, AppInfoType::SubstitutionManager));
        EXPECT_EQ(Err_Success, substitutions->substituteAtRuntime({oldType}, {newType}, nullptr, nullptr, 1));
    };

    const State before = getState();
    {
        Transaction refused({}, &m_doc, "Load");
        loadAnew();
    }
    EXPECT_TRUE(before == getState());
    change(loadAnew);
    const State after = getState();
    EXPECT_EQ(2, after.m_numRows);
    EXPECT_EQ(2, after.m_numFamilies);
    EXPECT_EQ(std::vector<GUIDvalue>{kWindowDoc}, after.m_contentDocs);
    EXPECT_FALSE(after.m_named.contains(oldType));
    m_doc.getTransactions().undo();
    EXPECT_TRUE(before == getState());
    EXPECT_EQ(ElementId(), find("Window"));
    m_doc.getTransactions().redo();
    EXPECT_TRUE(after == getState());
}

TEST_F(FamilyManager, ElementsCreatedDuringOpeningJoinTheFamily) {
    auto* family = new FamilyBase(&m_doc);
    m_doc.setOwnerFamilyId(m_doc.addElement(family));
    const ADocument::LoadingScope loading(&m_doc);
    const ElementId id = m_doc.addElement(new MaterialElem(&m_doc, "made by an upgrade"));
    EXPECT_TRUE(family->containsElementId(id));
    EXPECT_EQ(family->getId(), m_doc.getElement(id)->getFamilyId());
}

TEST_F(FamilyManager, ThirdPartyDataStaysWithItsElement) {
    Element* element = nullptr;
    change([&] {
        element = load("Door");
        setEntity(element, kDoorDoc, "first");
        setEntity(element, kWindowDoc, "other");
    });
    change([&] { setEntity(element, kDoorDoc, "second"); });
    m_doc.getTransactions().undo();
    EXPECT_EQ((kvo::Set<GUIDvalue>{kDoorDoc, kWindowDoc}), getEntitySchemaGuids(element));
    EXPECT_EQ(AString("first"), getEntity(element, kDoorDoc));
    const Owner<ADocument> opened = reopen([](SqlDatabase&) {});
    EXPECT_EQ(AString("first"), getEntity(opened->getElement(element->getId()), kDoorDoc));
    change([&] { destroyESEntityCell_(element); });
    EXPECT_TRUE(getEntitySchemaGuids(element).empty());
}

TEST_F(FamilyManager, TypesDependOnNestedTypesWhileTheyExist) {
    FamilyBase* door = nullptr;
    ElementId types[2];
    change([&] {
        door = load("Door");
        for (ElementId& type : types)
            type = m_doc.addElement(new MaterialElem(&m_doc, "type"));
        for (ElementId type : {types[1], types[0]})
            addNewElementToFamily(&m_doc, door, m_doc.addElement(new NestedInstance(&m_doc, type)));
        door->computeFamSymDepObjs();
    });
    ASSERT_EQ(2, door->getNumFamSymDepObjs());
    EXPECT_EQ(kvo::Set<ElementId>{types[1]}, door->getFamSymDepObj(0)->getReferencedIds());
    change([&] { m_doc.deleteElementAndChildren(types[1]); });
    ASSERT_EQ(1, door->getNumFamSymDepObjs());
    EXPECT_EQ(kvo::Set<ElementId>{types[0]}, door->getFamSymDepObj(0)->getReferencedIds());
    m_doc.getTransactions().undo();
    EXPECT_EQ(2, door->getNumFamSymDepObjs());
}

TEST_F(FamilyManager, MemberListedInTwoFamiliesStaysInItsOwn) {
    FamilyBase* door = nullptr;
    FamilyBase* window = nullptr;
    ElementId member;
    change([&] {
        door = load("Door");
        window = load("Window");
        member = addMember(door);
        window->getContentsForWrite()->insert(member);
    });
    const Owner<ADocument> opened = reopen([](SqlDatabase&) {});
    EXPECT_TRUE(claimReport("1 family members contradicted their families"));
    EXPECT_TRUE(opened->getElementAs<FamilyBase>(door->getId())->containsElementId(member));
    EXPECT_FALSE(opened->getElementAs<FamilyBase>(window->getId())->containsElementId(member));
    EXPECT_EQ(door->getId(), opened->getElement(member)->getFamilyId());
}

TEST_F(FamilyManager, DuplicateMemberIndicesAndTypeNamesAreRepaired) {
    FamilyBase* door = nullptr;
    FamilyBase* twin = nullptr;
    ElementId first, second;
    change([&] {
        door = load("Door");
        twin = load("Door");
        first = addMember(door);
        second = addMember(door);
        for (const char* name : {"Small", "Large"})
            door->getFamilyTypeTableForWrite()->appendOne({name, *door->getDefaultParams()});
    });
    const Owner<ADocument> opened = reopen([&](SqlDatabase& file) {
        const AString index = AString::format("[%d,", second.getInt());
        replaceText(file, door->getId(), (index + "2]").c_str(), (index + "1]").c_str());
        replaceText(file, door->getId(), "\"Large\"", "\"Small\"");
    });
    EXPECT_TRUE(claimReport("1 family members shared an index"));
    EXPECT_TRUE(claimReport("family 'Door', type of family 'Door' 'Small'"));
    const auto* found = opened->getElementAs<FamilyBase>(door->getId());
    int index = 0;
    EXPECT_TRUE(found->getContents().lookupIndex(first, &index) && index == 1);
    EXPECT_TRUE(found->getContents().lookupIndex(second, &index) && index == 3);
    EXPECT_EQ(2, found->getFamilyTypeTable()->size());
    EXPECT_TRUE(found->getFamilyTypeTable()->exists("Small", &index) && index == 0);
    EXPECT_EQ(found, getFamilyMgrBase(opened.get())->getLoadedFamilyBaseByName(opened.get(), "Door"));
    EXPECT_TRUE(opened->getElementAs<FamilyBase>(twin->getId()));
}
