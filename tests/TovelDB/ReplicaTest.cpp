// The content document of a family holds a copy of a shared project element, which is updated with the original.
#include "Ostrel/ADDTable.h"
#include "Ostrel/ForeignElemRef.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace {

// One class plays both parts: the original in the project and its copy in the content document
// differ only in the document they are built for.
class SharedType : public Element {
    A_CLASS(SharedType)
public:
    explicit SharedType(ADocument* doc, double height = 3) : Element(doc), m_height(height) {}
    double getHeight() const { return m_height; }
    // preTouch comes before the assignment so that undo can bring back the old height. The mark
    // afterwards lets the steps that depend on this atom run.
    void setHeight(double height) {
        preTouch();
        m_height = height;
        markAtomTouched(AtomType::Param);
    }
    // The helper is a plain member with no link to its element, so the link is set on each call,
    // before anyone can use it.
    FamilyHelper* getFamilyHelper() override {
        m_helper.m_type = this;
        return &m_helper;
    }

private:
    struct Helper : FamilyHelper {
        // Runs on the copy's helper, while source and id name the original. Going through
        // setHeight records the change in the copy's own document. The id must belong to a
        // SharedType, because the result is dereferenced at once.
        void syncToOriginalElem(const ADocument* source, ElementId id, const kvo::Map<ElementId, ForeignElemRef>&,
                                ADocument*, kvo::Map<ElementId, ForeignElemRef>*, kvo::Set<ElementId>*) override {
            m_type->setHeight(source->getElementAs<SharedType>(id)->getHeight());
        }
        SharedType* m_type = nullptr;
    };
    SharedType() = default;
    double m_height = 0;
    Helper m_helper;
};
A_CLASS_DEF(SharedType, Element, A_CREATE)
A_FIELDS(SharedType, 0, A_F(m_height))

class SharedTypeAtoms : public ReplicaElemDepAdder {
public:
    using ReplicaElemDepAdder::ReplicaElemDepAdder;
    // Names the same kind of atom that setHeight marks. With another one, a new height would not
    // reach the step that updates the copies.
    void addAtomsImpl(const ControlledConstDocAccess&, ElementId id, Arr<Atom>* atoms) const override {
        atoms->append(Atom(AtomType::Param, id));
    }
};
const SharedTypeAtoms kSharedTypeAtoms(SharedType::s_GetARunTimeClass());

void change(ADocument& doc, const std::function<void()>& work) {
    Transaction transaction({}, &doc, AString("Change"));
    work();
    EXPECT_EQ(Err_Success, transaction.commit());
}

}  // namespace

TEST(Replicas, ReplicasFollowOriginalsAndSkipUnchangedOnes) {
    ADocument project;
    Owner<ADocument> made(new ADocument);
    auto* copy = new SharedType(made.get());
    change(*made, [&] { made->addElement(copy); });
    auto* original = new SharedType(&project);
    auto* other = new SharedType(&project);
    auto* family = new FamilyBase(&project);
    const GUIDvalue guid("0B7C1C53-5A52-4F7E-9A55-6E5D3B0C7C02");
    change(project, [&] {
        project.addElement(original);
        project.addElement(other);
        family->acquireFamilyDocument(new FamilyDocument(guid));
        // The pair leads from the original's id in the project to the copy's id in the content
        // document; other is left out on purpose.
        family->getFamilyDocumentFW()->addBig2SmallPairs(&project, {{original->getId(), ForeignElemRef(copy->getId())}},
                                                         false);
        project.addElement(family);
        // The guid is the one given to the FamilyDocument, which ties the two together. From here
        // on made is empty, and the copy is reached only through the raw pointer.
        project.getContentTable()->add(guid, std::move(made));
    });

    const Atom replicas(AtomType::FamilyReplica, family->getId());
    // The log has to exist before the change starts, because the steps run while the transaction
    // commits.
    const auto countRuns = [&](const std::function<void()>& work) {
        const RegenLog log(&project);
        change(project, work);
        const std::vector<Atom> executed = log.getExecuted();
        return std::count(executed.begin(), executed.end(), replicas);
    };
    EXPECT_EQ(1, countRuns([&] { original->setHeight(5); }));
    EXPECT_EQ(5, copy->getHeight());
    EXPECT_EQ(0, countRuns([&] { other->setHeight(7); }));
    // The first undo takes back the 7 of other, the second the 5 of original. The copy must return
    // to 3 along with it, without a change of its own.
    project.getTransactions().undo();
    project.getTransactions().undo();
    EXPECT_EQ(3, original->getHeight());
    EXPECT_EQ(3, copy->getHeight());
}
