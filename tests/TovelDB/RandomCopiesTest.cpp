// Randomly copies elements within a document, to another document and into content documents. After every step, copies
// must refer to the copies of the elements that their originals refer to, no element may lack something it requires,
// families must own the elements that refer to them, and undo and redo must restore every stored text.
//
// A failure lists the steps that led to it. If you add a new way to refer to elements, extend `draw` and `getExpected`.
#include "DependentElement.h"
#include "FamilyStandIns.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <gtest/gtest.h>

#include <random>
#include <string>

namespace {

constexpr int kNumSteps = 10;

using IdMap = kvo::Map<ElementId, ElementId>;
using IdSet = kvo::Set<ElementId>;

// One instance runs one seed. The choices draw from `random` in call order, so adding or moving a
// draw changes what the later steps of a seed do.
class RandomCopies : public testing::TestWithParam<unsigned>, protected DependentElements {
protected:
    std::mt19937 random{GetParam()};
    ADocument docs[2];
    std::string steps;

    // Uses a remainder instead of a standard distribution, whose results may differ between
    // libraries, while those of mt19937 are fixed. `sides` must be positive.
    int roll(int sides) { return static_cast<int>(random() % static_cast<unsigned>(sides)); }
    // Gives the invalid id for an empty document, so callers must cope with that.
    ElementId any(const ADocument& doc) {
        const std::vector<ElementId> ids = doc.getAllElementIds();
        return ids.empty() ? ElementId() : ids[roll(static_cast<int>(ids.size()))];
    }
    // Takes each element with a chance of one in `oneOf`; the result may be empty.
    IdSet choose(const ADocument& doc, int oneOf) {
        IdSet chosen;
        for (ElementId id : doc.getAllElementIds())
            if (roll(oneOf) == 0)
                chosen.insert(id);
        return chosen;
    }
    static DependentElement* get(const ADocument& doc, ElementId id) { return doc.getElementAs<DependentElement>(id); }
    static ADocument* getContent(const ADocument& doc, const FamilyBase* family) {
        const FamilyDocument* record = family ? family->getFamilyDocument() : nullptr;
        return record ? doc.getContentTable()->getDocument(record->getGUID()) : nullptr;
    }

    // ---- Elements
    void draw(ADocument& doc) {
        // Kind 0 is a family with its own content document, 1 a family without, and 2 to 9 an
        // element with references. Inside a content document kind 0 acts like 1, which keeps the
        // nesting one level deep.
        const int kind = roll(10);
        if (kind < 2) {
            auto* family = new FamilyStandIn(&doc);
            doc.addElement(family);
            if (kind == 0 && !doc.isContentDocument()) {
                Owner<ADocument> content(new ADocument);
                // The content is filled in a change of its own, before the table takes the
                // document over.
                change(*content, [&] { add(*content, 1); });
                family->acquireFamilyDocument(new FamilyDocument(GUIDvalue::createNew()));
                doc.getContentTable()->add(family->getFamilyDocument()->getGUID(), std::move(content));
            }
            return;
        }
        auto* element = new DependentElement(&doc);
        // Draws zero to three times, but duplicates collapse in the set. The references are drawn
        // before the element is added, so it can't name itself.
        for (int i = roll(4); i > 0; --i)
            element->m_partial.insert(any(doc));
        if (roll(3) == 0)
            element->m_total.insert(any(doc));
        // In an empty document `any` gave the invalid id, which must not count as a reference.
        for (IdSet* ids : {&element->m_partial, &element->m_total})
            ids->erase(ElementId());
        const ElementId id = doc.addElement(element);
        auto* family = doc.getElementAs<FamilyBase>(any(doc));
        // The element picked may be no family at all, and then the new one stays without an owner.
        // Families with a content document get no members here.
        if (family && !family->getFamilyDocument())
            addNewElementToFamily(&doc, family, id);
    }

    // ---- Checks
    static std::string write(const ADocument& doc, bool withContent = true) {
        ObjectWriter writer;
        std::string text;
        for (ElementId id : doc.getAllElementIds())
            text += std::to_string(id.getInt()) + " " + std::string(writer.write(*doc.getElement(id))) + "\n";
        // The recursive call passes false, so content documents are written without looking for
        // content of their own.
        if (withContent)
            for (const GUIDvalue& guid : doc.getContentTable()->getGUIDs())
                text += guid.toString().c_str() + ("\n" + write(*doc.getContentTable()->getDocument(guid), false));
        return text;
    }
    // References without a counterpart are dropped. Within a document, an element that isn't copied is its own
    // counterpart.
    static IdSet getExpected(const IdSet& named, const IdMap& references, bool isSameDocument) {
        // With {3, 4} named and 3 mapped to 9, the result is {9, 4} within a document but only {9}
        // across documents.
        IdSet expected;
        for (ElementId id : named)
            if (const ElementId* counterpart = kvo::find(references, id))
                expected.insert(*counterpart);
            else if (isSameDocument)
                expected.insert(id);
        return expected;
    }
    static void checkCopies(const ADocument& from, const ADocument& to, const IdMap& references, const IdMap& known) {
        for (const auto& [id, copyId] : references) {
            const auto* original = get(from, id);
            const auto* copy = get(to, copyId);
            // Known pairs lead to elements that were there before the copy and have references of
            // their own, so they tell nothing about copying. Families are skipped too, because
            // `get` gives null for them.
            if (!original || known.count(id))
                continue;
            ASSERT_TRUE(copy);
            EXPECT_EQ(getExpected(original->m_partial, references, &from == &to), copy->m_partial) << id.getInt();
            EXPECT_EQ(getExpected(original->m_total, references, &from == &to), copy->m_total) << id.getInt();
            // A required reference may not be dropped: if its target has no counterpart, the
            // element must not be copied at all.
            EXPECT_EQ(original->m_total.size(), copy->m_total.size()) << "it cannot live so";
        }
    }
    static void checkDocument(const ADocument& doc) {
        kvo::Set<GUIDvalue> guids;
        for (ElementId id : doc.getAllElementIds()) {
            const Element* element = doc.getElement(id);
            EXPECT_EQ(&doc, element->getDocument());
            IdSet named;
            collectElementIds(*element, &named);
            for (ElementId other : named)
                EXPECT_TRUE(other.getInt() < 0 || doc.getElement(other)) << id.getInt() << " names " << other.getInt();
            // Membership is checked from both ends: here from the member to its family, and below
            // from the family to its members.
            if (const auto* family = doc.getElementAs<FamilyBase>(element->getFamilyId())) {
                EXPECT_TRUE(family->containsElementId(id)) << id.getInt();
            }
            const auto* family = asKindOf<FamilyBase>(element);
            if (!family)
                continue;
            for (ElementId member : family->getContents().getIds())
                EXPECT_EQ(id, doc.getElement(member)->getFamilyId()) << member.getInt();
            if (family->getFamilyDocument()) {
                EXPECT_TRUE(getContent(doc, family)) << id.getInt();
                EXPECT_TRUE(guids.insert(family->getFamilyDocument()->getGUID()).second)
                    << "two families, one document";
            }
        }
    }

    // ---- Steps
    void copyWithin(ADocument& doc) {
        const IdSet ids = choose(doc, 4);
        IdMap map;
        change(doc, [&] { copyElementsInPlace(&doc, nullptr, Arr<ElementId>(ids.begin(), ids.end()), &map); });
        checkCopies(doc, doc, map, {});
    }
    // `changed` is the document whose transaction covers the copy. It is `to` itself, or the owner
    // of `to` if that is a content document.
    void copyAcross(ADocument& from, ADocument& to, ADocument& changed) {
        const IdSet ids = choose(from, 4);
        IdMap known;
        IdSet counterparts;
        for (ElementId id : choose(from, 10)) {
            const ElementId there = any(to);
            // `insert` comes last, so that a target is used up only by a valid pair, and no two
            // originals share one.
            if (get(from, id) && get(to, there) && counterparts.insert(there).second)
                known.emplace(id, there);
        }
        // The copy extends `map`, while `known` keeps just the pairs that were given to it.
        IdMap map = known;
        // The source must stay as it was. If it owns the target, its content is left out of the
        // text, since that is what the copy alters.
        const std::string before = write(from, &from != &changed);
        change(changed, [&] {
            // A content document isn't covered by its owner's transaction alone, so a driven one
            // is started before anything is copied into it.
            if (&to != &changed)
                FamilyDocument::startDrivenTransactionIfNeeded(&changed, &to, "Copy");
            XDocCopyFamElems::go(&from, ids, ElementId(), &map, &to, roll(2), nullptr);
            CopyRelatedContentDocs(&to, &from, true).exec();
        });
        checkCopies(from, to, map, known);
        EXPECT_EQ(before, write(from, &from != &changed));
    }
    void step() {
        ADocument& doc = docs[roll(2)];
        ADocument* content = getContent(doc, doc.getElementAs<FamilyBase>(any(doc)));
        const std::string before = write(doc);
        const int numUndoSteps = doc.getTransactions().getNumUndoSteps();
        // Kind 2 needs a content document and otherwise ends in the last branch with 3 and 4.
        // There the comparison gives 1 for docs[0] and 0 for docs[1], which selects the other
        // document as the source.
        const int kind = roll(5);
        steps += std::to_string(kind) + " ";
        if (kind == 0)
            change(doc, [&] { doc.deleteElementsAndChildren(choose(doc, 5)); });
        else if (kind == 1)
            copyWithin(doc);
        else if (kind == 2 && content)
            copyAcross(doc, *content, doc);
        else
            copyAcross(docs[&doc == docs], doc, doc);
        for (const ADocument& each : docs)
            checkDocument(each);
        const std::string after = write(doc);
        // If the step recorded nothing, an undo would take back an earlier step instead, and the
        // comparison with `before` would be wrong.
        if (doc.getTransactions().getNumUndoSteps() == numUndoSteps)
            return;
        doc.getTransactions().undo();
        EXPECT_EQ(before, write(doc));
        doc.getTransactions().redo();
        EXPECT_EQ(after, write(doc));
    }
};

}  // namespace

TEST_P(RandomCopies, RandomCopiesOwnOnlyTheirOwnElements) {
    for (ADocument& doc : docs)
        change(doc, [&] {
            // Each of the two documents gets between 5 and 24 elements.
            for (int i = 5 + roll(20); i > 0; --i)
                draw(doc);
        });
    // Stops at the first failure, because later steps would build on a broken document.
    for (int i = 0; i < kNumSteps && !HasFailure(); ++i) {
        SCOPED_TRACE(steps);
        step();
    }
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomCopies, testing::Range(0u, 40u));
