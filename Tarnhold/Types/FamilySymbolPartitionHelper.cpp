// The partition of a type in multi-user documents, and its update when its family is replaced.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Copying/SubstitutionManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamSymSurrogate.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PartitionTableInterface.h"
#include "Types/FamilySymbol.h"

namespace {

// Both claims in goesToPartitionOfOtherElement use this priority, but they sit in exclusive
// branches, so one call makes at most one of them before the base class has its turn.
constexpr int kOwnerPriority = 9;

// Ids that aren't families are skipped, and null comes back if there is no family at all. With the
// ids {type, family A, family B} the loop warns at B and still returns A.
const Family* findNewFamily(const ADocument* doc, const Arr<ElementId>& newIds) {
    const Family* found = nullptr;
    for (ElementId id : newIds) {
        const auto* family = doc->getElementAs<Family>(id);
        if (family && found) {
            A_WARN("more than one substitution candidate?");
            break;
        }
        found = family ? family : found;
    }
    return found;
}

// Refines the answers of the base class with what the family of the type says: in-place, nested or
// loaded. The family is looked up anew on each call, so the answers follow a change made by
// moveTo.
class FamilySymbolPartitionHelper : public ElementTypePartitionHelper {
public:
    explicit FamilySymbolPartitionHelper(FamilySymbol* type) : ElementTypePartitionHelper(type), m_type(type) {}

    // ---- Replacement
    Err updateForSubstitution(ADocument* doc, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data) override {
        // The base class goes first and may already change the family id, which the test of
        // isFollowing allows for. An error returns before anything is moved.
        if (const Err result = ElementTypePartitionHelper::updateForSubstitution(doc, oldId, newIds, data)) {
            A_WARN("ASuper::PartitionHelper() had error.");
            return result;
        }
        // Only Substituted goes on to the family. An unknown node type warns, then ends like
        // Continue and Skip: success, with the type left where it is.
        switch (data->getNodeType()) {
            case SubstitutionNodeType::Substituted:
                break;
            default:
                A_WARN("Unknown SubstitutionNodeType");
                [[fallthrough]];
            case SubstitutionNodeType::Continue:
            case SubstitutionNodeType::Skip:
                return Err_Success;
        }
        const Family* family = findNewFamily(doc, newIds);
        // The base class may have replaced the id of the old family already.
        const bool isFollowing =
            m_type->getSymbolFamilyId() == oldId || (family && m_type->getSymbolFamilyId() == family->getId());
        // Suppose family 10 is replaced by 20. A master whose family id is still 10, or already
        // 20, is moved; one in family 30 stays, and so does a slave.
        if (family && isFollowing && !m_type->isASlave())
            moveTo(doc, *family);
        return Err_Success;
    }

    // ---- Partitions
    bool goesToSystemPartition(bool isAskedForOwn, PartitionType::Enum* type, PartitionId* partition,
                               TransferProjectStandardsOptions*) const override {
        // On false, neither output is written. Otherwise the type shares the partition of its
        // family, and either output may be null if the caller doesn't need it.
        if (isAskedForOwn || !getFamily() || getFamily()->isInPlace())
            return false;
        if (type)
            *type = PartitionType::Family;
        if (partition)
            *partition = PartitionTableAccess(m_type->getDocument())->getPartitionIdOf(m_type->getSymbolFamilyId());
        return true;
    }
    bool goesToPartitionOfOtherElement(PartitionMembershipOwner* owner) const override {
        // An owner instance takes precedence over the family. Without one, the family claims the
        // type if it is nested in another family, or if it is in-place and the type is a slave.
        const Family* family = getFamily();
        if (m_type->getOwnerInstanceId().isValid())
            owner->assignOwnerIfHigherPriority(m_type->getOwnerInstanceId(), kOwnerPriority, ReportDirective::Kind1);
        else if (family && ((family->isInPlace() && m_type->isASlave()) || family->isInAFamily()))
            owner->assignOwnerIfHigherPriority(family->getId(), kOwnerPriority, ReportDirective::Kind1);
        return ElementTypePartitionHelper::goesToPartitionOfOtherElement(owner);
    }
    bool mayHaveSubordinates() const override { return getFamily() && getFamily()->getOwnerSymbolId().isValid(); }
    bool containsRuntimeElementIds() const override {
        // Replay items count as runtime ids here, and remapIdsInSafeMerge drops them instead of
        // remapping them.
        return m_type->getReplayItems() || ElementTypePartitionHelper::containsRuntimeElementIds();
    }
    bool elementNeverInDesignOption(FailureDefinitionId* reason) const override {
        return (getFamily() && !getFamily()->isInPlace()) ||
               ElementTypePartitionHelper::elementNeverInDesignOption(reason);
    }
    void remapIdsInSafeMerge(const MergeIdMaps& maps) override {
        m_type->clearReplayItems();  // they are recreated with the ids of the merged document
        m_type->invalidateCaches();
        ElementTypePartitionHelper::remapIdsInSafeMerge(maps);
    }

    // ---- Surrogate in the partition tables
    bool needsSurrogate() const override { return !m_type->isASlave(); }
    ElementId getSurrogateId() const override { return m_type->getPartitionSurrogateId(); }
    ElementId createSurrogate(ADocument* doc) override {
        // Needs a family and no valid surrogate id yet. Otherwise it warns and returns the id as
        // it stands, which can be invalid when the family is missing.
        if (getSurrogateId().isValid() || !getFamily()) {
            A_WARN(getFamily() ? "Trying to create a surrogate for something that already has one" : "No family");
            return getSurrogateId();
        }
        AString name;
        auto* surrogate = new FamSymSurrogate(doc, m_type->getId(), m_type->getName(&name));
        // The surrogate is filled in before it joins the document; its id is known only
        // afterwards, so the type stores it last.
        describe(surrogate);
        const ElementId id = doc->addElement(surrogate);
        m_type->setPartitionSurrogateId(id);
        return id;
    }
    // Has two modes. With a list, it only appends the atoms for the name and the family category;
    // without one, it rewrites the name, the category and the family's surrogate id in the
    // surrogate.
    void updateSurrogate(Arr<Atom>* parents) const override {
        ElementTypePartitionHelper::updateSurrogate(parents);
        if (parents) {
            parents->append(Atom(AtomType::ElemName, m_type->getId()));
            parents->append(Atom(AtomType::FamilyCategory, m_type->getSymbolFamilyId()));
        } else if (!getFamily()) {
            A_WARN("No family");
        } else if (auto* surrogate = m_type->getDocument()->getElementAs<FamSymSurrogate>(getSurrogateId())) {
            AString name;
            surrogate->setName(m_type->getName(&name));
            describe(surrogate);
        }
    }

private:
    const Family* getFamily() const { return m_type->getSymbolFamily(); }
    // The family must exist, as it is dereferenced unchecked; both callers test for it first.
    void describe(FamSymSurrogate* surrogate) const {
        surrogate->setFamilyCategoryId(m_type->getCategoryId());
        surrogate->setFamilySurrogateId(getFamily()->getSurrogateId());
    }
    void moveTo(ADocument* doc, const Family& family) {
        // Must precede the new surrogate, because describe reads the family through the type and
        // would otherwise record the old one.
        m_type->setFamily(family.getId());
        if (getSurrogateId().isValid() && getSurrogateId() != m_type->getId()) {
            // createSurrogate refuses a type whose surrogate id is valid, so the id is cleared
            // first. A type that is its own surrogate keeps its id.
            m_type->setPartitionSurrogateId(ElementId());
            createSurrogateIfNecessary(m_type, doc);
        }
        // The marker is added once, however often the family is replaced. createIdenticalSymbol
        // leaves it out of duplicates.
        if (doc->isContentDocument() && !getFamilySubstitutionMarkerCell(m_type))
            m_type->addCell(new FamilySubstitutionMarkerCell);
        m_type->markTouchedAfterParamChange();
        m_type->markAtomTouched(AtomType::TypeParamsAdjusted);
    }

    FamilySymbol* m_type;
};

}  // namespace

PartitionHelper* FamilySymbol::getPartitionHelper() {
    return makeOnce<FamilySymbolPartitionHelper>(m_oPartitionHelper, this);
}
const PartitionHelper* FamilySymbol::getPartitionHelper() const {
    // The cast is needed because the first call may have to store the helper in the type, even
    // when asked through a const type.
    return const_cast<FamilySymbol*>(this)->getPartitionHelper();
}
