// Runs registered rules over a document and collects what they find: advice about things that make it slow or odd. The
// rules change nothing.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/InterfaceBase.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"
#include "TovelDB/Transactions/DocFailures.h"

#include <map>
#include <vector>

class ADocument;
class Element;
class ElementFilter;

class IPerformanceAdviserRule : public ReferenceableClass, public InterfaceBase {
public:
    ~IPerformanceAdviserRule() override;
    virtual void checkDocument(ADocument*) {}
    virtual void finishDocument(ADocument*) {}
    virtual void checkElement(ADocument*, Element*) {}
    virtual bool checksElements() const { return false; }
    virtual ElementFilter* getElementFilter() { return nullptr; }
    virtual AString getRuleName() const = 0;
    virtual AString getRuleDescription() const = 0;
};

class PerformanceAdviser {
public:
    static PerformanceAdviser* getPerformanceAdviser();

    // False when the id is taken; the rule then stays with the caller.
    bool addRule(const GUIDvalue& ruleId, Owner<IPerformanceAdviserRule>& rule);
    void deleteRule(const GUIDvalue& ruleId);
    const std::map<GUIDvalue, Owner<IPerformanceAdviserRule>>& getRules() const { return m_rules; }

    // Rules call this while they run.
    void postWarning(const FailureMessage& message);
    // Runs all rules and returns what they posted, in the order of their ids.
    std::vector<ShownFailure> executeRules(ADocument* doc);

private:
    std::map<GUIDvalue, Owner<IPerformanceAdviserRule>> m_rules;
    std::vector<std::vector<ShownFailure>> m_found;  // by each rule, in their order
    std::size_t m_running = 0;                       // the place of the rule that is asked
};
