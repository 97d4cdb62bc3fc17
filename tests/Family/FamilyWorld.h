// A family document, and a project with the same kind of family.
#pragma once

#include "Family/Family.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"

#include <functional>

struct FamilyWorld {
    ADocument doc;
    // Must be declared after doc: members are initialized in this order, and add already uses the
    // document.
    Family* family = add(new Family(&doc));

    // The family was added by its initializer before this body runs. Clearing the steps comes
    // last, so the setup leaves none for a test's first commit.
    FamilyWorld() {
        initStyleSettings(&doc, UnitSystem::Metric);
        family->setName("Door");
        doc.clearRegenSteps();
    }

    template <class T>
    T* add(T* element) {
        doc.addElement(element);
        return element;
    }
    void makeFamilyDocument() {
        doc.setOwnerFamilyId(family->getId());
        doc.setFamilyOwned(true);
    }
    // Returns the result of the commit, where 0 is success.
    Err change(const std::function<void()>& work) {
        Transaction transaction({}, &doc, AString("test"));
        work();
        return transaction.commit();
    }
    bool undo() { return doc.getTransactions().undo(); }
    bool redo() { return doc.getTransactions().redo(); }
    int numUndoSteps() const { return doc.getTransactions().getNumUndoSteps(); }
};
