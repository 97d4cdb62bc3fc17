#include "TovelDB/Project/PerformanceAdviser.h"

#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElementFilter.h"
#include "TovelDB/Transactions/ElemsOverlapWarning.h"
#include "TovelDB/Transactions/PostedWarningElem.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <map>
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
    if (m_running < m_found.size())
        m_found[m_running].push_back({message.getFailureDefinitionId(), message.getSeverity(),
                                      message.getDescriptionText(), message.getAllElements()});
}

namespace {

// Type, view, design option, and the bounding box of an instance in small steps; the transform if it has no box.
using Place = std::array<long long, 15>;

// Shifts the rounding boundaries away from simple fractions of a foot, so that rounding errors don't change the result.
long long toSteps(double length) {
    constexpr double kStepsInAFoot = 1e5, kShift = 0.3;
    return std::llround(length * kStepsInAFoot + kShift);
}

// False if it isn't an instance in the document itself. The families of trusses are never visible.
bool findPlace(const ADocument* doc, const Element* element, Place* place) {
    Trf trf;
    if (!element->getTypeId().isValid() || element->getCategoryId() == OST_Truss || !element->getInstanceTrf(&trf) ||
        ElementRecord(doc, element).isFromNonOwnerFamily_())
        return false;
    *place = {element->getTypeId().getInt(), element->getOwnerDBViewId().getInt(),
              element->getDesignOptionId().getInt()};
    int next = 3;
    const auto add = [&](const XYZ& part) {
        for (int axis = 0; axis < 3; ++axis)
            (*place)[next++] = toSteps(part.data()[axis]);
    };
    if (Outline box; element->getBBox(&box))
        for (const XYZ& corner : {box.getMin(), box.getMax()})
            add(corner);
    else
        for (const XYZ& part : {trf.getOrigin(), trf.getX(), trf.getY(), trf.getZ()})
            add(part);
    return true;
}

// Whether two instances in the same place have the same orientation or the same shape. A beam may have been drawn from
// either end.
bool fillTheSameRoom(const Element* a, const Element* b) {
    constexpr double kTolerance = 1e-5;
    if (!elemsCoexist(a, b))  // one replaces the other
        return false;
    Trf frames[2];
    a->getInstanceTrf(&frames[0]);
    b->getInstanceTrf(&frames[1]);
    if (frames[0].isEqual(frames[1], kTolerance))
        return true;
    OwnerArr<ElemGeometry> solids[2];
    ElemGeometry::makeElemGeometries(a, &solids[0]);
    ElemGeometry::makeElemGeometries(b, &solids[1]);
    const auto isIn = [&](const ElemGeometry* solid, const OwnerArr<ElemGeometry>& others) {
        const Owner<Geometry> own = solid->makeModelGeometry();
        return own && std::any_of(others.begin(), others.end(), [&](const ElemGeometry* candidate) {
                   const Owner<Geometry> other = candidate->makeModelGeometry();
                   bool differ = true;
                   return other && !compareGeometries(*own, *other, kTolerance, &differ) && !differ;
               });
    };
    return !solids[0].empty() && solids[0].size() == solids[1].size() &&
           std::all_of(solids[0].begin(), solids[0].end(),
                       [&](const ElemGeometry* solid) { return isIn(solid, solids[1]); });
}

// Finds instances of the same type in the same place. Compares hashes first, because places are large.
class Duplicates {
public:
    void add(const ADocument* doc, const Element* element) {
        Place place;
        if (!findPlace(doc, element, &place))
            return;
        std::uint64_t number = 0;
        for (const long long part : place)
            number = (number ^ static_cast<std::uint64_t>(part)) * 0x9E3779B97F4A7C15u + (number >> 29);
        m_numbers.push_back({number, element->getId()});
    }
    std::vector<kvo::Set<ElementId>> find(const ADocument* doc) {
        std::sort(m_numbers.begin(), m_numbers.end());
        std::map<Place, std::vector<kvo::Set<ElementId>>> together;
        for (std::size_t i = 0; i < m_numbers.size(); ++i) {
            const auto isLike = [&](std::size_t other) {
                return other < m_numbers.size() && m_numbers[other].first == m_numbers[i].first;
            };
            const Element* element = doc->getElement(m_numbers[i].second);
            Place place;
            if ((!isLike(i - 1) && !isLike(i + 1)) || !findPlace(doc, element, &place))
                continue;
            std::vector<kvo::Set<ElementId>>& there = together[place];
            const auto same = std::find_if(there.begin(), there.end(), [&](const kvo::Set<ElementId>& ids) {
                return fillTheSameRoom(doc->getElement(*ids.begin()), element);
            });
            if (same == there.end())
                there.push_back({element->getId()});
            else
                same->insert(element->getId());
        }
        std::vector<kvo::Set<ElementId>> duplicates;
        for (const auto& [place, there] : together)
            std::copy_if(there.begin(), there.end(), std::back_inserter(duplicates),
                         [](const kvo::Set<ElementId>& ids) { return ids.size() > 1; });
        return duplicates;
    }

private:
    std::vector<std::pair<std::uint64_t, ElementId>> m_numbers;
};

}  // namespace

// Passes each element to all rules in a single pass, so the time grows only linearly with the project.
std::vector<ShownFailure> PerformanceAdviser::executeRules(ADocument* doc) {
    static std::mutex s_oneAtATime;  // rules post to the adviser, which is shared by all threads
    const std::lock_guard lock(s_oneAtATime);
    if (!doc)
        return {};
    m_found.assign(m_rules.size(), {});
    const auto forAll = [&](const auto& work) {
        m_running = 0;
        for (const auto& [id, rule] : m_rules) {
            work(*rule);
            ++m_running;
        }
    };
    std::vector<const ElementFilter*> filters;
    forAll([&](IPerformanceAdviserRule& rule) {
        rule.checkDocument(doc);
        filters.push_back(rule.getElementFilter());
    });
    const auto check = [&](Element* element) {
        const ElementRecord record(doc, element);
        forAll([&](IPerformanceAdviserRule& rule) {
            const ElementFilter* filter = filters[m_running];
            if (rule.checksElements() && (!filter || filter->passesFilter_(record)))
                rule.checkElement(doc, element);
        });
    };
    Duplicates duplicates;
    for (ElementId id : doc->getAllElementIds())
        if (Element* element = doc->getElement(id)) {
            check(element);
            duplicates.add(doc, element);
        }
    // Overlaps aren't stored as warnings; they are created here for the rules that check them.
    for (const kvo::Set<ElementId>& ids : duplicates.find(doc)) {
        PostedWarningElem warning(
            doc, Owner<PostedWarning>(new ElemsOverlapWarning(ElemsOverlapWarning::Kind::SameInstances, ids)));
        check(&warning);
    }
    forAll([&](IPerformanceAdviserRule& rule) { rule.finishDocument(doc); });

    std::vector<ShownFailure> all;
    for (std::vector<ShownFailure>& found : std::exchange(m_found, {}))
        std::move(found.begin(), found.end(), std::back_inserter(all));
    return all;
}
