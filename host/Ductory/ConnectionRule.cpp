// Advice about ducts, pipes and trays: connectors that are joined, and yet do not fit. A pipe keeps its size when the
// boiler at its end becomes a larger one, and its place when something is turned away from it.
#include "Ductory/MEPConnectorDataModifier.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

constexpr FailureDefinitionId kOtherSize{"0B1D5C3A-52F4-4C0E-8E56-2F8C7D1A9E41"};
constexpr FailureDefinitionId kNotFacing{"7E2A9C64-1B83-4F5D-A0C7-93D46B5E8F12"};
const RegisterFailureDefinition kFailures[] = {
    FailureDefinition::createFailureDefinition(kOtherSize, FailureSeverity::Warning, {"Failure_JoinedOtherSize", 60712},
                                               "Ductory\\ConnectionRule", __LINE__),
    FailureDefinition::createFailureDefinition(kNotFacing, FailureSeverity::Warning, {"Failure_JoinedNotFacing", 60713},
                                               "Ductory\\ConnectionRule", __LINE__)};

const Connector* findOther(const ADocument& doc, const ConnectorId& ref) {
    const Element* element = ref.m_type == ConnectorType::End ? doc.getElement(ref.m_elementId) : nullptr;
    const ConnectorManager* connectors = element ? element->getConnectorManager() : nullptr;
    return connectors ? connectors->getConnectorFromConnectorId(ref) : nullptr;
}

bool haveOneSize(const Connector& a, const Connector& b) {
    const auto *first = findConnectorModifier<MEPConnectorDataModifier>(&a),
               *second = findConnectorModifier<MEPConnectorDataModifier>(&b);
    double sizes[2][2];
    if (!first || !second || first->getSize(sizes[0][0], sizes[0][1]) || second->getSize(sizes[1][0], sizes[1][1]))
        return true;  // one has none
    return first->profileType() == second->profileType() && almostEqual(sizes[0][0], sizes[1][0]) &&
           almostEqual(sizes[0][1], sizes[1][1]);
}

bool faceEachOther(const Connector& a, const Connector& b) {
    constexpr double kStraight = 0.9999;  // within a degree
    Trf first, second;
    return a.getCoordinateSystem(&first) || b.getCoordinateSystem(&second) ||
           vecDot(first.getZ(), second.getZ()) < -kStraight;
}

class ConnectionRule : public IPerformanceAdviserRule {
public:
    bool checksElements() const override { return true; }
    AString getRuleName() const override { return AString::loadStr({"String_Ductory_ConnectionRule", 60714}); }
    AString getRuleDescription() const override {
        return AString::loadStr({"String_Ductory_ConnectionRuleDescr", 60715});
    }
    void checkElement(ADocument* doc, Element* element) override {
        const ConnectorManager* connectors = element->getConnectorManager();
        if (!connectors || element->getFamilyId().isValid())
            return;
        for (const Connector* own : connectors->getConnectors(ConnectorType::End))
            for (const ConnectorId& ref : own->getAllRefs())
                if (const Connector* other = element->getId() < ref.m_elementId ? findOther(*doc, ref) : nullptr;
                    other && own->getDomainType() != ConnectorDomainType::Electrical) {
                    if (!haveOneSize(*own, *other))
                        post(kOtherSize, {element->getId(), ref.m_elementId});
                    if (!faceEachOther(*own, *other))
                        post(kNotFacing, {element->getId(), ref.m_elementId});
                }
    }

private:
    static void post(const FailureDefinitionId& id, const kvo::Set<ElementId>& elements) {
        PerformanceAdviser::getPerformanceAdviser()->postWarning(FailureMessage(id, elements));
    }
};

const bool kIsAdded = [] {
    Owner<IPerformanceAdviserRule> rule(new ConnectionRule);
    return PerformanceAdviser::getPerformanceAdviser()->addRule(GUIDvalue("C5F0E7B2-6A1D-4B39-9D84-0E3C7A5B2F68"),
                                                                rule);
}();

}  // namespace
