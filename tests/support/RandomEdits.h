// Edits a document at random, with undo and redo in between. Undo and redo must restore the stored text of every
// element, and a refused change must leave nothing behind.
//
// A failure lists the steps that led to it. To find the cause, remove steps that don't matter.
#pragma once

#include "Ostrel/ObjectText.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Kernova/World.h"

#include <functional>
#include <random>
#include <string>
#include <vector>

struct RandomEdits {
    struct Kind {
        const char* name;
        std::function<void()> work;
    };
    explicit RandomEdits(ADocument* doc, int seed) : edited(doc), dice(static_cast<unsigned>(seed)) {}

    int roll(int sides) { return static_cast<int>(dice() % sides); }
    // The content of loaded families can't be edited.
    template <class T>
    T* any() {
        std::vector<T*> all;
        for (ElementId id : edited->getAllElementIds())
            if (T* element = edited->getElementAs<T>(id);
                element && (!element->getFamilyId().isValid() || element->getFamilyId() == edited->getOwnerFamilyId()))
                all.push_back(element);
        return all.empty() ? nullptr : all[roll(static_cast<int>(all.size()))];
    }
    static std::string textOf(const ADocument& from) {
        std::string text;
        ObjectWriter writer;
        for (ElementId id : from.getAllElementIds())
            text.append(std::to_string(id.getInt())).append(writer.write(*from.getElement(id))).append("\n");
        return text;
    }

    // Earlier changes can't be undone. `check` is called after each accepted edit.
    void run(int numSteps, const std::vector<Kind>& kinds, const std::function<void()>& check) {
        edited->getTransactions().clearHistory();
        edited->getFailures()->setHandler(answer);
        history.push_back(textOf(*edited));
        for (int step = 0; step < numSteps && !testing::Test::HasFailure(); ++step) {
            const int chance = roll(10);
            const Kind& kind = kinds[roll(static_cast<int>(kinds.size()))];
            steps.append(" ").append(chance == 0 ? "undo" : chance == 1 ? "redo" : kind.name);
            SCOPED_TRACE(steps);
            if (chance < 2)
                undoOrRedo(chance == 0);
            else if (edit(kind.work))
                check();
        }
    }
    bool edit(const std::function<void()>& work) {
        const int undoSteps = edited->getTransactions().getNumUndoSteps();
        const Err refused = World::changeIn(edited, work);
        EXPECT_TRUE(!refused || textOf(*edited) == history[now]);
        if (edited->getTransactions().getNumUndoSteps() != undoSteps) {
            history.resize(++now);
            history.push_back(textOf(*edited));
            undoOrRedo(true);
            undoOrRedo(false);
        }
        return !refused;
    }
    void undoOrRedo(bool back) {
        const bool isPossible = back ? now > 0 : now + 1 < history.size();
        EXPECT_EQ(back ? edited->getTransactions().undo() : edited->getTransactions().redo(), isPossible);
        now += !isPossible ? 0 : back ? -1 : 1;
        EXPECT_TRUE(textOf(*edited) == history[now]);
    }

    // Rolls back every change that causes a warning, like a careful user.
    std::function<FailureProcessingResult::Enum(FailuresAccessor&)> answer = [](FailuresAccessor& failures) {
        return failures.getSeverity() == FailureSeverity::None ? FailureProcessingResult::Continue
                                                               : FailureProcessingResult::RollBack;
    };
    ADocument* edited;
    std::mt19937 dice;
    std::vector<std::string> history;  // the document's text after each change
    size_t now = 0;
    std::string steps;
};
