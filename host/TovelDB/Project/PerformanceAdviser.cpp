#include "TovelDB/Project/PerformanceAdviser.h"

#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElementFilter.h"
#include "TovelDB/Transactions/ElemsOverlapWarning.h"
#include "TovelDB/Transactions/PostedWarningElem.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>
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

namespace {

struct Place {
    std::array<long long, 15> key;  // type, view, design option, and the transform in small steps
    ElementId id;
    auto operator<=>(const Place&) const = default;
};

Arr<Place> findPlaces(const ADocument* doc) {
    constexpr double kStepsInAFoot = 1e5;
    Arr<Place> places;
    for (ElementId id : doc->getAllElementIds()) {
        const Element* element = doc->getElement(id);
        Trf trf;
        if (!element || !element->getTypeId().isValid() || !element->getInstanceTrf(&trf) ||
            ElementRecord(doc, element).isFromNonOwnerFamily_())
            continue;
        Place place{{element->getTypeId().getInt(), element->getOwnerDBViewId().getInt(),
                     element->getDesignOptionId().getInt()},
                    id};
        int next = 3;
        for (const XYZ& part : {trf.getOrigin(), trf.getX(), trf.getY(), trf.getZ()})
            for (int axis = 0; axis < 3; ++axis)
                place.key[next++] = std::llround(part.data()[axis] * kStepsInAFoot);
        places.append(place);
    }
    return places;
}

// Instances of one type that stand in the same place.
std::vector<kvo::Set<ElementId>> findDuplicates(const ADocument* doc) {
    Arr<Place> places = findPlaces(doc);
    std::sort(places.begin(), places.end());
    std::vector<kvo::Set<ElementId>> duplicates;
    for (int i = 1; i < places.size(); ++i) {
        if (places[i].key != places[i - 1].key)
            continue;
        if (i < 2 || places[i - 2].key != places[i].key)
            duplicates.push_back({places[i - 1].id});
        duplicates.back().insert(places[i].id);
    }
    return duplicates;
}

// Overlaps are not kept as warnings: they are looked for when a rule asks for them.
std::vector<Owner<PostedWarningElem>> makeWarningElements(ADocument* doc) {
    std::vector<Owner<PostedWarningElem>> elements;
    for (const kvo::Set<ElementId>& ids : findDuplicates(doc))
        elements.emplace_back(new PostedWarningElem(
            doc, Owner<PostedWarning>(new ElemsOverlapWarning(ElemsOverlapWarning::Kind::SameInstances, ids))));
    return elements;
}

}  // namespace

std::vector<ShownFailure> PerformanceAdviser::executeRules(ADocument* doc) {
    static std::mutex s_oneAtATime;  // rules post to the adviser, which all threads share
    const std::lock_guard lock(s_oneAtATime);
    m_found.clear();
    if (!doc)
        return {};
    const std::vector<Owner<PostedWarningElem>> warnings = makeWarningElements(doc);
    for (const auto& [id, rule] : m_rules) {
        rule->checkDocument(doc);
        const ElementFilter* filter = rule->getElementFilter();
        const auto check = [&](Element* element) {
            if (element && (!filter || filter->passesFilter_(ElementRecord(doc, element))))
                rule->checkElement(doc, element);
        };
        if (rule->checksElements()) {
            for (ElementId elementId : doc->getAllElementIds())
                check(doc->getElement(elementId));
            for (const Owner<PostedWarningElem>& warning : warnings)
                check(warning.get());
        }
        rule->finishDocument(doc);
    }
    return std::exchange(m_found, {});
}
