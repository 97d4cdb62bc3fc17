#include "TovelDB/Project/PerformanceAdviser.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElementFilter.h"

#include <utility>

IPerformanceAdviserRule::~IPerformanceAdviserRule() = default;

PerformanceAdviser* PerformanceAdviser::getPerformanceAdviser() {
    static auto* adviser = new PerformanceAdviser;
    return adviser;
}

bool PerformanceAdviser::addRule(const GUIDvalue& ruleId, Owner<IPerformanceAdviserRule>& rule) {
    if (!rule || m_rules.count(ruleId))
        return false;
    m_rules[ruleId] = std::move(rule);
    return true;
}

void PerformanceAdviser::deleteRule(const GUIDvalue& ruleId) { m_rules.erase(ruleId); }

void PerformanceAdviser::postWarning(const FailureMessage& message) {
    m_found.push_back({message.getFailureDefinitionId(), message.getSeverity(), message.getDescriptionText(),
                       message.getAllElements()});
}

std::vector<ShownFailure> PerformanceAdviser::executeRules(ADocument* doc) {
    m_found.clear();
    for (const auto& [id, rule] : m_rules) {
        rule->checkDocument(doc);
        const ElementFilter* filter = rule->getElementFilter();
        if (rule->checksElements())
            for (ElementId elementId : doc->getAllElementIds()) {
                Element* element = doc->getElement(elementId);
                if (element && (!filter || filter->passesFilter_(ElementRecord(doc, element))))
                    rule->checkElement(doc, element);
            }
        rule->finishDocument(doc);
    }
    return std::exchange(m_found, {});
}
