// Warns that two elements of the same kind overlap, because quantities then count the shared volume twice. The class of
// each kind defines `overlap`, `kWarningType` and `kMessage`.
#pragma once

#include "Kernova/Curves/DocumentJoinHandler.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PairWarning.h"

#include <algorithm>

template <class Warning, class Kind>
class OverlapWarning : public PairWarning {
public:
    OverlapWarning() = default;
    OverlapWarning(ElementId a, ElementId b) : PairWarning(std::min(a, b), std::max(a, b)) {}

    // Call this for elements that were drawn, moved or rotated.
    static void updateAround(const Kind& changed, ADocument* doc) {
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(doc)->findNear(DocumentJoinHandler::getPlace(changed), &near);
        for (const ElementId id : near)
            if (id != changed.getId() && doc->getElementAs<Kind>(id))
                Warning(changed.getId(), id).update(doc);
    }

    // PostedWarning
    int getWarningType() const override { return Warning::kWarningType; }
    bool isWarningStillValid(const ADocument* doc) const override {
        const auto *one = doc->getElementAs<Kind>(m_first), *other = doc->getElementAs<Kind>(m_second);
        return one && other && Warning::overlap(*one, *other);
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        return new FailureMessage(Warning::kMessage, {m_first, m_second});
    }
    PostedWarning* internalCopy() const override { return new Warning(m_first, m_second); }
};
