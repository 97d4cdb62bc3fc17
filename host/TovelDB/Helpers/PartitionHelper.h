// Worksharing for an element: its partition, its surrogate, and how it reacts when an element that it refers to is
// substituted. Partitions are switched off, so most functions return fixed values, but substitution works. Every
// element has a helper, created on first use.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

class ADocument;
class Element;
class FailureDefinitionId;
class MergeIdMaps;
class SubstitutionData;
class TransferProjectStandardsOptions;

struct PartitionMembershipPriority {
    enum Enum : int {
        SlaveTracker = 9,  // a slave tracker belongs to the partition of its master
    };
};

struct PartitionType {
    enum Enum : int {
        Family = 2,
        SystemPartition = 7,  // the global slave tracker
    };
};

struct ReportDirective {
    enum Enum : int {
        Kind1 = 1,  // used when a slave tracker gets its master's partition
    };
};

using PartitionId = int;

class NewPartitionCB {
public:
    virtual ~NewPartitionCB() = default;
};

// Determines the owner that decides about an element's partition: the one with the highest priority.
class PartitionMembershipOwner {
public:
    bool assignOwnerIfHigherPriority(ElementId ownerId, int priority, int reportDirective);
    ElementId getOwnerId() const { return m_ownerId; }
    int getPriority() const { return m_priority; }

private:
    ElementId m_ownerId;
    int m_priority = -1;
};

class PartitionHelper {
public:
    explicit PartitionHelper(Element* element = nullptr) : m_element(element) {}
    virtual ~PartitionHelper();
    Element* getElement() const { return m_element; }

    // ---- Substitution -------------------------------------------------------------------------------------------
    // By default, replaces all references to the old element with references to the new one.
    virtual Err updateForSubstitution(ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds,
                                      SubstitutionData* data);
    virtual void addSubstitutionParents(kvo::Set<ElementId>*) const {}

    // ---- Surrogates ---------------------------------------------------------------------------------------------
    virtual bool needsSurrogate() const { return false; }
    virtual ElementId getSurrogateId() const { return ElementId(); }
    virtual ElementId createSurrogate(ADocument*) { return ElementId(); }
    virtual void updateSurrogate(Arr<Atom>* /*parents*/) const {}
    static ElementId createSurrogateIfNecessary(Element* element, ADocument* doc);

    // ---- Partitions ---------------------------------------------------------------------------------------------
    virtual bool goesToSystemPartition(bool, PartitionType::Enum*, PartitionId*,
                                       TransferProjectStandardsOptions*) const {
        return false;
    }
    virtual bool createsNewPartitionsImpl(Arr<AString>* /*names*/, Arr<PartitionType::Enum>* /*types*/,
                                          OwnerArr<NewPartitionCB>*) const {
        return false;
    }
    virtual bool deleteMyPartitionWithMeImpl(const ADocument*, PartitionId) const { return false; }
    virtual bool mayHaveSubordinates() const { return false; }
    virtual bool goesToPartitionOfOtherElement(PartitionMembershipOwner*) const { return false; }

    // ---- Merging and design options -----------------------------------------------------------------------------
    virtual bool containsRuntimeElementIds() const { return false; }
    virtual void remapIdsInSafeMerge(const MergeIdMaps&) {}
    virtual void onElementDeletion(ElementId) {}
    virtual bool elementNeverInDesignOption(FailureDefinitionId*) const { return false; }
    virtual void OnChangeOldElementOption() {}
    virtual ElementId getOwnerForOption() const { return ElementId(); }  // the element that determines its option
    virtual void insertMembers(kvo::Set<ElementId>*) const {}  // of a group, an array or an assembly (Wholes.h)

private:
    Element* m_element;
};

// Types are never in a design option.
class ElementTypePartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    bool elementNeverInDesignOption(FailureDefinitionId*) const override { return true; }
};

class FamilyBasePartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
};
