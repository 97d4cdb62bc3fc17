// Elements and steps that are defined by a table in the test: the parents and the work of each step.
#pragma once

#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <functional>
#include <map>
#include <ostream>
#include <vector>

inline std::ostream& operator<<(std::ostream& out, const Atom& atom) { return out << atom.asString().c_str(); }

struct StepRow {
    Atom atom;
    std::vector<Atom> parents;
    std::function<void()> work = [] {};
    std::vector<Atom> orderOnly = {};
    bool passesOn = false;  // does nothing itself, but passes changes of its parents on
    Err result = Err_Success;
};

class RowStep : public RegenStep {
public:
    explicit RowStep(const StepRow& row) : RegenStep(row.atom), m_row(row) {}
    Err executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) override {
        if (!parents) {
            m_row.work();
            return m_row.result;
        }
        for (const Atom& parent : m_row.parents)
            parents->append(parent);
        return Err_Success;
    }
    void getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* parents) const override {
        for (const Atom& parent : m_row.orderOnly)
            parents->append(parent);
    }
    bool usePretouchAsStepDidNothingCriterion(const ControlledConstDocAccess&) const override {
        return !m_row.passesOn;
    }

private:
    const StepRow& m_row;  // tests may change the row while the step is waiting
};

class StandIn : public Element {
    A_CLASS(StandIn)
public:
    explicit StandIn(ADocument* doc) : Element(doc) {}

    int getValue() const { return m_value; }
    void setValue(int value) {
        preTouch();
        m_value = value;
        markAtomTouched(AtomType::Param, 0);
    }
    void change() { preTouch(); }

    std::vector<StepRow> rows;  // of the deterministic steps
    bool hasFinish = false;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override {
        for (const StepRow& row : rows)
            steps->append(new RowStep(row));
        if (hasFinish)
            Element::getDetermRegenSteps(steps);
    }

    std::vector<ElementId> constrained;  // elements that this one moves without being their parent
    std::function<bool(const Atom&, RegenStepRepository*)> guess;
    RegenHelper* getRegenHelper() override {
        struct Helper : RegenHelper {
            using RegenHelper::RegenHelper;
            StandIn& owner() const { return static_cast<StandIn&>(*getElement()); }
            void getConstrainedElements(Arr<ElementId>* ids) const override {
                for (ElementId id : owner().constrained)
                    ids->append(id);
            }
            bool getConstraintStepsGuessed(const Atom& atom, RegenStepRepository* repository, bool*, int) override {
                return owner().guess && owner().guess(atom, repository);
            }
        };
        if (!m_oRegenHelper)
            m_oRegenHelper = Owner<RegenHelper>(new Helper(this));
        return m_oRegenHelper.get();
    }

private:
    StandIn() = default;
    int m_value = 0;
};

// A document with an open transaction.
struct StandInWorld {
    ADocument doc;
    StandIn* add() {
        auto* element = new StandIn(&doc);
        doc.addElement(element);
        return element;
    }
    // Returns the atoms whose steps have run.
    std::vector<Atom> regenerate(const ElemRecIterTest* elements = nullptr) {
        RegenLog log(&doc);
        result = doc.regenerate(RegenerateOptions("test"), elements);
        return log.getExecuted();
    }
    // Processes everything that is waiting after elements were added.
    void settle() { doc.regenerate(RegenerateOptions("settle")); }
    Err result = Err_Success;
};
