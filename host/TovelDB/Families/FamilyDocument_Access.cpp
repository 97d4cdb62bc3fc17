// Access to a family's content document: for reading, for trials on a copy, and for changes.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/DrivenTransaction.h"

// This and the next two getters make a new accessor on each call and hand its ownership to the
// caller. They differ in the kind of access and share the look-up key, m_contentDocGUID.
Owner<ContentDocAccessorMutable> FamilyDocument::getSmallDocMutableAccessor(const ADocument* big) const {
    return Owner<ContentDocAccessorMutable>(new ContentDocAccessorMutable(big, m_contentDocGUID));
}

Owner<ContentDocAccessorTransient> FamilyDocument::getSmallDocAccessor(const ADocument* big) const {
    return Owner<ContentDocAccessorTransient>(new ContentDocAccessorTransient(big, m_contentDocGUID));
}

Owner<ContentDocAccessorConst> FamilyDocument::getSmallDocConstAccessor(const ADocument* big) const {
    return Owner<ContentDocAccessorConst>(new ContentDocAccessorConst(big, m_contentDocGUID));
}

// A null accessor is accepted and gives a null document, so the result needs a check.
ADocument* FamilyDocument::getSmallDocPermanent(const Owner<ContentDocAccessorMutable>& accessor) {
    return accessor ? accessor->getContentDoc() : nullptr;
}

const ADocument* FamilyDocument::getSmallDocCached(const Owner<ContentDocAccessorConst>& accessor) {
    return accessor ? accessor->getContentDoc() : nullptr;
}

void FamilyDocument::startDrivenTransactionIfNeeded(ADocument* big, ADocument* small, const AString& name) {
    DrivenTransaction::startIfNeeded(big, small, name);
}

Err FamilyDocument::commitDrivenTransaction(ADocument* big, const AString&) {
    // The start function is given the content document, whereas here it is found again by its
    // GUID.
    const ADocument* small = big->getContentTable()->findOpenDocument(m_contentDocGUID);
    // Ownership passes to this function, so the transaction is destroyed on return. If none was
    // started there is nothing to commit, and the call reports success.
    const std::unique_ptr<DrivenTransaction> driven = big->getTransactions().takeDriven(small);
    return driven ? driven->commit() : Err_Success;
}

void FamilyDocument::rollBackDrivenTransaction(ADocument* big, const AString&) {
    const ADocument* small = big->getContentTable()->findOpenDocument(m_contentDocGUID);
    // The returned pointer is deliberately not kept: as a temporary it is destroyed at the end of
    // this statement, so the roll-back is finished before the function returns.
    big->getTransactions().takeDriven(small);  // its destructor rolls back
}

const kvo::Set<Atom>& FamilyDocument::getCollectedAtoms(const ADocument* big) const {
    return big->getContentTable()->getTouchedAtoms(m_contentDocGUID);
}

// The atoms are held by the content table under the GUID, not by this object, which is why a const
// method can clear them.
void FamilyDocument::clearCollectedAtoms(const ADocument* big) const {
    big->getContentTable()->clearTouchedAtoms(m_contentDocGUID);
}
