// Runs registered rules on a document and collects advice about anything that slows it down or looks wrong. Rules don't
// change the document.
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

    // False if the id is already in use; the caller then keeps the rule.
    bool addRule(const GUIDvalue& ruleId, Owner<IPerformanceAdviserRule>& rule);
    void deleteRule(const GUIDvalue& ruleId);
    const std::map<GUIDvalue, Owner<IPerformanceAdviserRule>>& getRules() const { return m_rules; }

    // Called by rules while they run.
    void postWarning(const FailureMessage& message);
    // Runs all rules and returns their warnings, sorted by rule id.
    std::vector<ShownFailure> executeRules(ADocument* doc);

private:
    std::map<GUIDvalue, Owner<IPerformanceAdviserRule>> m_rules;
    std::vector<std::vector<ShownFailure>> m_found;  // by position of the rule
    std::size_t m_running = 0;                       // position of the running rule
};
