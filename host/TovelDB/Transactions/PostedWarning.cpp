/*
 * Gives warnings an identity and a lifetime within a document. The ids from addDeletionParents
 * serve both to list the affected elements and to decide whether the warning can still be valid.
 * updateWarning adds or removes a warning by equality, so callers can build a temporary one each
 * time instead of keeping a pointer to the posted one. BasicWarning implements this for a type
 * number and one element.
 */
#include "TovelDB/Transactions/PostedWarning.h"

#include "Ostrel/ADDTable.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <cstring>

#define A_SOURCE "TovelDB\\PostedWarning"

A_CLASS_DEF(PostedWarning, AObject, A_ABSTRACT)
A_FIELDS(PostedWarning, 1)
A_CLASS_DEF(BasicWarning, PostedWarning, A_CREATE)
A_FIELDS(BasicWarning, 1, A_F(m_warningType), A_F(m_elementId))

PostedWarning::~PostedWarning() = default;

// Overrides of addDeletionParents get null for the arguments here and in isStillValid, so they
// must not rely on them. Negative ids don't stand for elements to show and are left out.
void PostedWarning::elemsPosted(kvo::Set<ElementId>* elements) const {
    kvo::Set<ElementId> parents;
    addDeletionParents(nullptr, &parents);
    for (ElementId id : parents)
        if (id.getInt() >= 0)
            elements->insert(id);
}

// Existence is checked first, so isWarningStillValid is only asked when each parent with a
// non-negative id was found. Negative ids don't make a warning invalid.
bool PostedWarning::isStillValid(const ControlledConstDocAccess& doc) const {
    kvo::Set<ElementId> parents;
    addDeletionParents(nullptr, &parents);
    for (ElementId id : parents)
        if (id.getInt() >= 0 && !doc->getElement(id))
            return false;
    return isWarningStillValid(doc.getDocument());
}

Err PostedWarning::updateWarning(const ControlledConstDocAccess& doc, bool post) const {
    if (!doc.getDocument())
        return A_WARNED(Err_Failure, "No document to post a warning to");
    // Code that may change the document's elements may also post warnings, so remove the const.
    ADocWarnings& warnings = *const_cast<ADocument*>(doc.getDocument())->getDocWarnings();
    if (post) {
        // Posting the same warning twice leaves one entry. The document receives a copy, so the
        // caller keeps its own object.
        if (!warnings.find(*this))
            warnings.add(internalCopy());
    } else {
        warnings.remove(*this);
    }
    return Err_Success;
}

// The type alone isn't enough: ProfileLoops7 and FamilyValidation are both 66, and only the class
// tells them apart. Comparing classes before internalCompare also makes the static casts in its
// overrides valid. Class names are used rather than addresses, so the order doesn't change between
// runs.
int PostedWarning::compare(const PostedWarning& a, const PostedWarning& b) {
    if (a.getWarningType() != b.getWarningType())
        return a.getWarningType() < b.getWarningType() ? -1 : 1;
    if (a.getRuntimeClass() != b.getRuntimeClass())
        return std::strcmp(a.getRuntimeClass()->getName(), b.getRuntimeClass()->getName());
    return a.internalCompare(&b);
}

// --- Basic warnings

void BasicWarning::addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const {
    if (parents)
        parents->insert(m_elementId);
}

int BasicWarning::internalCompare(const PostedWarning* other) const {
    const ElementId otherId = static_cast<const BasicWarning*>(other)->m_elementId;
    return m_elementId == otherId ? 0 : m_elementId < otherId ? -1 : 1;
}

FailureMessage* BasicWarning::createBasicFailureMessage(const ControlledConstDocAccess&, bool) const {
    struct Row {
        int warningType;
        ResourceId text;
    };
    // Types without a row get the general text set below; 58, for example, ends up with
    // Warning_Other. The types 65, 66 and 90 share one text.
    static const Row kTexts[] = {
        {PostedWarningType::InstanceConnectors, {"Warning_InstanceConnectors", 60101}},
        {PostedWarningType::PipeFittingParameter, {"Warning_PipeFittingParameter", 60102}},
        {65, {"Warning_ProfileLoops", 60103}},
        {66, {"Warning_ProfileLoops", 60103}},
        {90, {"Warning_ProfileLoops", 60103}},
    };
    ResourceId text{"Warning_Other", 60104};
    for (const Row& row : kTexts)
        if (row.warningType == m_warningType)
            text = row.text;
    auto* message = new FailureMessage(GeneralFailures::DocumentWarning);
    message->setMessageString(StdMessage(text).getText());
    message->setRefsToShow(m_elementId);
    return message;
}

PostedWarning* BasicWarning::internalCopy() const { return new BasicWarning(m_warningType, m_elementId); }

// A null warning matches no type.
bool IsWarningTypePredicate::operator()(const PostedWarning* warning) const {
    return warning && warning->getWarningType() == m_warningType;
}
