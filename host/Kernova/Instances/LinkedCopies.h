// Copies elements out of linked documents, and tells later what has become of the originals.
#pragma once

#include "Pictal/Pick.h"
#include "TovelDB/Links/WatchRule.h"

#include <vector>

class CopyWatchProperties;
class SymbolPredicate;

// What can be copied, and how: one for each kind of element. Components have theirs in the family module.
class CopyWatchSettingsFncRegRec : public AObject {
    A_CLASS(CopyWatchSettingsFncRegRec)
public:
    // Whether copies of linked elements can be of a type that stands for the linked one.
    virtual bool typeFilterFunc(const ADocument* doc, const ADocument* linked, ElementId type, ElementId* category,
                                ElementId* copyType) const = 0;
    // Null when the type can't be copied.
    virtual Owner<SymbolPredicate> typePredFnc(const ADocument* doc, const ADocument* linked, ElementId type) const = 0;
    // Whether copies of what is of the linked type can be of that one.
    virtual bool canBeTypeOfCopies(const ADocument* doc, const ADocument* linked, ElementId linkedType,
                                   ElementId type) const = 0;
    virtual bool elementFilterFnc(const ADocument* doc, const ADocument* linked, ElementId element,
                                  const CopyWatchProperties* properties, bool checkType) const = 0;
    // The map leads from each copy to its original.
    virtual Err copyElementFnc(ADocument* doc, const ADocument* linked, const Arr<ElementId>* ids,
                               Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals,
                               CopyWatchProperties* properties) const = 0;
};

// Types with their families, among others. What both documents have, such as styles, is not copied, and a family whose
// name is taken gets another one. The map leads from each copy to its original.
Err copyWatchCopyElementsFunction(ADocument* doc, const ADocument* linked, const Arr<ElementId>& ids,
                                  Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals);

// ---- Commands, each within a transaction ---------------------------------------------------------------------------
struct LinkedCopies {
    Arr<ElementId> copies;
    Arr<ElementId> notCopied;  // originals; the others are there all the same
};
// What copies of the linked type will be of; also CWP_DONT_COPY_TYPE and CWP_COPY_ORIGINAL_TYPE. Err_InvalidInput for a
// type that they can't have.
Err chooseCopyType(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                   ElementId linkedType, ElementId copyType);
// Each copy watches its original from then on.
LinkedCopies copyFromLink(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                          const Arr<ElementId>& originals);
// Err_NotApplicable for an element that can't watch the other one.
Err watchElement(ADocument* doc, ElementId watching, const Pick& watched);
void stopWatching(ADocument* doc, ElementId watchElemId);

// Whether what is watched is still there.
class HostInLinkStillExistsRule : public WatchRule {
    A_CLASS(HostInLinkStillExistsRule)
public:
    ResourceId getNameId() const override { return {"IDS_LINKED_ORIGINAL_GONE", 60711}; }

protected:
    Err checkRuleInternal(const MonitorRelationshipCell& cell, ResourceId* message,
                          WatchRuleStatus::Enum* status) override;
};

struct WatchedDifference {
    AString message;
    ElementId copyId;  // or the tag or dimension whose original has gone; that has no rule, and nothing is offered
    Pick original;
    MonitorRelationshipCell* cell = nullptr;
    WatchRule* rule = nullptr;
    OwnerArr<WatchRuleAction> actions;
};
// The links are asked, and nobody else: while a file can't be read, nothing is said of what was copied from it.
std::vector<WatchedDifference> findWatchedDifferences(ADocument* doc);
