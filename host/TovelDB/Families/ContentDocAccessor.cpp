#include "TovelDB/Families/ContentDocAccessor.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"

namespace {

ADocument* findContentDoc(const ADocument* bigDoc, const GUIDvalue& guid) {
    return bigDoc ? bigDoc->getContentTable()->getDocument(guid) : nullptr;
}

}  // namespace

ContentDocAccessorMutable::ContentDocAccessorMutable(const ADocument* bigDoc, const GUIDvalue& guid)
    : m_contentDoc(findContentDoc(bigDoc, guid)) {}

ContentDocAccessorTransient::ContentDocAccessorTransient(const ADocument* bigDoc, const GUIDvalue& guid) {
    if (const ADocument* contentDoc = findContentDoc(bigDoc, guid)) {
        m_copy = ContentTable::copyDoc(contentDoc);
        m_copy->setGUID(guid);
        m_copy->setMainDocument(contentDoc->getMainDocument());
    }
}

ContentDocAccessorTransient::~ContentDocAccessorTransient() = default;

ContentDocAccessorConst::ContentDocAccessorConst(const ADocument* bigDoc, const GUIDvalue& guid)
    : m_contentDoc(findContentDoc(bigDoc, guid)) {}
