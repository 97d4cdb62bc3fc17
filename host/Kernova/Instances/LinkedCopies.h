// Copies elements from linked documents and later reports changes of the originals.
#pragma once

#include "Pictal/Pick.h"
#include "TovelDB/Links/WatchRule.h"

#include <vector>

class CopyWatchProperties;
class SymbolPredicate;

// Defines what can be copied and how; one object per kind of element. The one for components is in the family module.
class CopyWatchSettingsFncRegRec : public AObject {
    A_CLASS(CopyWatchSettingsFncRegRec)
public:
    // Whether the linked type has a counterpart that copies of its elements can use.
    virtual bool typeFilterFunc(const ADocument* doc, const ADocument* linked, ElementId type, ElementId* category,
                                ElementId* copyType) const = 0;
    // Null if the type can't be copied.
    virtual Owner<SymbolPredicate> typePredFnc(const ADocument* doc, const ADocument* linked, ElementId type) const = 0;
    // Whether copies of elements of the linked type can be of the given type.
    virtual bool canBeTypeOfCopies(const ADocument* doc, const ADocument* linked, ElementId linkedType,
                                   ElementId type) const = 0;
    virtual bool elementFilterFnc(const ADocument* doc, const ADocument* linked, ElementId element,
                                  const CopyWatchProperties* properties, bool checkType) const = 0;
    // The map contains the original of each copy.
    virtual Err copyElementFnc(ADocument* doc, const ADocument* linked, const Arr<ElementId>* ids,
                               Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals,
                               CopyWatchProperties* properties) const = 0;
};

// Copies types with their families and other elements. Objects that both documents have, such as styles, are not
// copied, and a family gets a new name if its own is taken. The map contains the original of each copy.
Err copyWatchCopyElementsFunction(ADocument* doc, const ADocument* linked, const Arr<ElementId>& ids,
                                  Arr<ElementId>* newIds, kvo::Map<ElementId, ElementId>* originals);

// ---- Commands; call these within a transaction ---------------------------------------------------------------------
struct LinkedCopies {
    Arr<ElementId> copies;
    Arr<ElementId> notCopied;  // originals that could not be copied; the rest succeeded
};
// Sets the type for copies of the linked type; CWP_DONT_COPY_TYPE and CWP_COPY_ORIGINAL_TYPE are also possible.
// Err_InvalidInput if copies can't have that type.
Err chooseCopyType(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                   ElementId linkedType, ElementId copyType);
// From then on, each copy watches its original.
LinkedCopies copyFromLink(ADocument* doc, CopyWatchProperties* properties, const CopyWatchSettingsFncRegRec& settings,
                          const Arr<ElementId>& originals);
// Err_NotApplicable if the element can't watch the other one.
Err watchElement(ADocument* doc, ElementId watching, const Pick& watched);
void stopWatching(ADocument* doc, ElementId watchElemId);

// Checks that the watched element still exists.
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
    ElementId copyId;  // or a tag or dimension whose original is gone; these have neither a rule nor actions
    Pick original;
    MonitorRelationshipCell* cell = nullptr;
    WatchRule* rule = nullptr;
    OwnerArr<WatchRuleAction> actions;
};
// Only compares with links that can be read; if a file is missing, nothing is reported about copies from it.
std::vector<WatchedDifference> findWatchedDifferences(ADocument* doc);
