// Advice about ducts, pipes and trays: connected elements that don't match. A pipe keeps its size when the boiler at
// its end is replaced with a larger one, and its position when the element at its end is rotated. The latter is also
// reported immediately, and so are sizes when a pipe is resized: its fittings take its new size, but not the pipes
// behind them.
#include "Ductory/ConnectorSteps.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PairWarning.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

#include <algorithm>
#include <vector>

namespace {

// Both ids are shared by the adviser rule and the immediate warnings, so the same problem has the
// same message in either case.
constexpr FailureDefinitionId kOtherSize{"0B1D5C3A-52F4-4C0E-8E56-2F8C7D1A9E41"};
constexpr FailureDefinitionId kNotFacing{"7E2A9C64-1B83-4F5D-A0C7-93D46B5E8F12"};
const RegisterFailureDefinition kFailures[] = {
    defineFailure(kOtherSize, FailureSeverity::Warning, {"Failure_JoinedOtherSize", 60712}),
    defineFailure(kNotFacing, FailureSeverity::Warning, {"Failure_JoinedNotFacing", 60713})};

// Returns null if the reference isn't to an end connector, or if its element or connector no
// longer exists; forEachJoint then skips the joint.
const Connector* findOther(const ADocument& doc, const ConnectorId& ref) {
    const Element* element = ref.m_type == ConnectorType::End ? doc.getElement(ref.m_elementId) : nullptr;
    const ConnectorManager* connectors = element ? element->getConnectorManager() : nullptr;
    return connectors ? connectors->getConnectorFromConnectorId(ref) : nullptr;
}

bool haveOneSize(const Connector& a, const Connector& b) {
    const auto *first = findConnectorModifier<MEPConnectorDataModifier>(&a),
               *second = findConnectorModifier<MEPConnectorDataModifier>(&b);
    double sizes[2][2];
    // A failing getSize returns a nonzero error. The tests stop at the first failure, so the sizes
    // are compared only after both have been filled in.
    if (!first || !second || first->getSize(sizes[0][0], sizes[0][1]) || second->getSize(sizes[1][0], sizes[1][1]))
        return true;  // elements without a size fit everything
    // The values are compared in order and the profile must match as well: 0.3 x 0.2 doesn't fit
    // 0.2 x 0.3, and a round connector doesn't fit a rectangular one.
    return first->profileType() == second->profileType() && almostEqual(sizes[0][0], sizes[1][0]) &&
           almostEqual(sizes[0][1], sizes[1][1]);
}

// Skips wires, which have no direction.
template <class Work>
void forEachJoint(const Element& element, Work work) {
    const ConnectorManager* connectors = element.getConnectorManager();
    // Connectors inside a family are skipped along with elements that have no connectors.
    if (!connectors || element.getFamilyId().isValid())
        return;
    for (const Connector* own : connectors->getConnectors(ConnectorType::End))
        for (const ConnectorId& ref : own->getAllRefs())
            if (const Connector* other = findOther(*element.getDocument(), ref);
                other && own->getDomainType() != ConnectorDomainType::Electrical)
                work(*own, *other);
}

class ConnectionRule : public IPerformanceAdviserRule {
public:
    bool checksElements() const override { return true; }
    AString getRuleName() const override { return AString::loadStr({"String_Ductory_ConnectionRule", 60714}); }
    AString getRuleDescription() const override {
        return AString::loadStr({"String_Ductory_ConnectionRuleDescr", 60715});
    }
    void checkElement(ADocument*, Element* element) override {
        forEachJoint(*element, [&](const Connector& own, const Connector& other) {
            // A joint is found from both of its sides, so only the element with the lower id
            // reports it. Between 12 and 15, the check of 12 posts the warning and the check of 15
            // returns here.
            if (other.ownerId() < element->getId())
                return;
            // The two tests are independent, so one joint can get both warnings.
            if (!haveOneSize(own, other))
                post(kOtherSize, {element->getId(), other.ownerId()});
            if (!faceEachOther(own, other))
                post(kNotFacing, {element->getId(), other.ownerId()});
        });
    }

private:
    static void post(const FailureDefinitionId& id, const kvo::Set<ElementId>& elements) {
        PerformanceAdviser::getPerformanceAdviser()->postWarning(FailureMessage(id, elements));
    }
};

// The initializer registers the rule when the program or library is loaded; the constant exists
// only to run it.
const bool kIsAdded = [] {
    Owner<IPerformanceAdviserRule> rule(new ConnectionRule);
    return PerformanceAdviser::getPerformanceAdviser()->addRule(GUIDvalue("C5F0E7B2-6A1D-4B39-9D84-0E3C7A5B2F68"),
                                                                rule);
}();

// ---- Immediate reports ---------------------------------------------------------------------------------------------

bool isAnyJointWrong(const ADocument* doc, ElementId first, ElementId second,
                     bool (*isRight)(const Connector&, const Connector&)) {
    // Two elements can share several joints, and one wrong joint is enough. If either element has
    // been deleted, no joint is found and the result is false, so a warning about the pair is no
    // longer valid.
    bool isWrong = false;
    if (const Element* element = doc->getElement(first))
        forEachJoint(*element, [&](const Connector& own, const Connector& other) {
            isWrong |= other.ownerId() == second && !isRight(own, other);
        });
    return isWrong;
}

// Warns that two connected elements don't face each other. The lower id comes first, so a pair has
// the same key no matter from which side the joint was found. A silent warning is judged by the
// same test as a visible one.
class NotFacingWarning : public PairWarning {
    A_CLASS(NotFacingWarning)
public:
    NotFacingWarning() = default;
    // Pass true if another message already explains the problem.
    NotFacingWarning(ElementId a, ElementId b, bool isSilent)
        : PairWarning(std::min(a, b), std::max(a, b)), m_isSilent(isSilent) {}

    int getWarningType() const override { return PostedWarningType::ConnectedAskew; }
    bool isSilent() const override { return m_isSilent; }
    bool isWarningStillValid(const ADocument* doc) const override {
        return isAnyJointWrong(doc, m_first, m_second, faceEachOther);
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        return new FailureMessage(kNotFacing, {m_first, m_second});
    }
    // The copy has to keep the silent flag, or the copied warning would appear beside the message
    // that explains it.
    PostedWarning* internalCopy() const override { return new NotFacingWarning(m_first, m_second, m_isSilent); }

private:
    bool m_isSilent = false;
};
A_CLASS_DEF(NotFacingWarning, PairWarning, A_CREATE)
A_FIELDS(NotFacingWarning, 1, A_F(m_isSilent))

bool isLeftAskew(const Element& element) {
    const auto* curve = asKindOf<const MEPCurve>(&element);
    return curve && curve->isLeftAskew();  // has its own message
}

void warnAboutMisalignment(ADocument* doc) {
    // Elements that have been deleted since are skipped. Joints aren't tested here: a warning is
    // updated for each of them, right or wrong, and isWarningStillValid holds the test.
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc))
        if (const Element* element = doc->getElement(id))
            forEachJoint(*element, [&, id = id](const Connector&, const Connector& other) {
                // The warning is silent if either side is a curve with its own message, or if the
                // latest failures already include this pair.
                const bool isExplained = isLeftAskew(*element) || isLeftAskew(*other.ownerPtr()) ||
                                         doc->getFailures()->hasLatestFailuresFor({id, other.ownerId()});
                NotFacingWarning(id, other.ownerId(), isExplained).update(doc);
            });
}
const RegisterSettledCheck kWarnWhenSettled(warnAboutMisalignment, RegisterSettledCheck::Changes::AlsoMembers);

// Warns about two connected elements of different size. It has the same ordered pair of ids as
// NotFacingWarning, but no silent form.
class OtherSizeWarning : public PairWarning {
    A_CLASS(OtherSizeWarning)
public:
    OtherSizeWarning() = default;
    OtherSizeWarning(ElementId a, ElementId b) : PairWarning(std::min(a, b), std::max(a, b)) {}

    int getWarningType() const override { return PostedWarningType::ConnectedAskew; }  // differs by class
    bool isWarningStillValid(const ADocument* doc) const override {
        return isAnyJointWrong(doc, m_first, m_second, haveOneSize);
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        return new FailureMessage(kOtherSize, {m_first, m_second});
    }
    PostedWarning* internalCopy() const override { return new OtherSizeWarning(m_first, m_second); }
};
A_CLASS_DEF(OtherSizeWarning, PairWarning, A_CREATE)
A_FIELDS(OtherSizeWarning, 0)

bool isResized(const Element* before, const Element* now) {
    const auto *former = asKindOf<const MEPCurve>(before), *curve = asKindOf<const MEPCurve>(now);
    // Only a curve that had a size before can be resized, so a new one doesn't count, nor one
    // whose first size was 0. A change of either dimension is enough.
    return former && curve && former->getSize(0) > 0.0 &&
           (!almostEqual(former->getSize(0), curve->getSize(0)) || !almostEqual(former->getSize(1), curve->getSize(1)));
}

// The resized curves, and the fittings that have taken their size.
std::vector<ElementId> findResized(const ADocument& doc) {
    const FormerElements changed = CommitRounds::getFormerElements(doc);
    std::vector<ElementId> resized;
    for (const auto& [id, before] : changed)
        if (isResized(before, doc.getElement(id)))
            resized.push_back(id);
    // The list grows while it is processed, hence the index instead of an iterator. If a pipe goes
    // from 0.1 to 0.2 and its elbow has changed with it, the pipe adds the elbow, and the elbow's
    // own joints are examined next. The search in the list ends the loop where fittings form a
    // ring.
    for (size_t i = 0; i < resized.size(); ++i)
        forEachJoint(*doc.getElement(resized[i]), [&](const Connector&, const Connector& other) {
            const ElementId id = other.ownerId();
            // A neighbour is added only if it has changed too and is one that chooses its type. An
            // ordinary pipe behind a fitting therefore stays out of the list, and warnAboutSizes
            // compares it with the fitting.
            if (changed.count(id) && DLLAccess_Ductory::getInstance().choosesTypes(doc.getElement(id)) &&
                std::ranges::find(resized, id) == resized.end())
                resized.push_back(id);
        });
    return resized;
}

void warnAboutSizes(ADocument* doc) {
    // Covers all joints of the elements found, including those between two of them; these lead to
    // the same ordered pair from both sides.
    for (const ElementId id : findResized(*doc))
        forEachJoint(*doc->getElement(id), [&](const Connector&, const Connector& other) {
            OtherSizeWarning(id, other.ownerId()).update(doc);
        });
}
const RegisterSettledCheck kWarnAboutSizes(warnAboutSizes, RegisterSettledCheck::Changes::Nothing);

}  // namespace
