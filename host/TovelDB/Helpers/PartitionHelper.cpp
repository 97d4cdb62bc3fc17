/*
 * Holds the base behaviour for replacing references to a substituted element, for choosing the
 * owner that decides about a partition, and for creating surrogates on demand.
 */
#include "TovelDB/Helpers/PartitionHelper.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"

PartitionHelper::~PartitionHelper() = default;

bool PartitionMembershipOwner::assignOwnerIfHigherPriority(ElementId ownerId, int priority, int) {
    // The priority starts at -1, so any from 0 up is accepted at first. On a tie the earlier owner
    // stays: a second owner with 9 doesn't replace the first.
    if (priority <= m_priority)
        return false;
    m_ownerId = ownerId;
    m_priority = priority;
    return true;
}

Err PartitionHelper::updateForSubstitution(ADocument*, ElementId oldId, const Arr<ElementId>& newIds,
                                           SubstitutionData*) {
    // With no replacement or several, there is no single new id to map to, so references stay as
    // they are.
    if (!m_element || newIds.size() != 1)
        return Err_Success;
    m_element->preTouch();
    // The record of a family's content document must not be remapped; it only changes together with that document.
    auto* family = asKindOf<FamilyBase>(m_element);
    // Copied before the remapping and put back afterwards, which undoes any change to the record.
    Owner<FamilyDocument> record = copyObject(family ? family->getFamilyDocument() : nullptr);
    remapElementIds(m_element, {{oldId, newIds[0]}}, false);
    if (record)
        family->acquireFamilyDocument(std::move(record));
    return Err_Success;
}

ElementId PartitionHelper::createSurrogateIfNecessary(Element* element, ADocument* doc) {
    PartitionHelper* helper = element ? element->getPartitionHelper() : nullptr;
    if (!helper || !helper->needsSurrogate())
        return ElementId();
    // An existing surrogate is reused, so repeated calls don't create more.
    return helper->getSurrogateId().isValid() ? helper->getSurrogateId() : helper->createSurrogate(doc);
}
