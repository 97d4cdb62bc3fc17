// Access to a family's own document, by what the caller wants to do with it. Each returns null when the family has none
// that can be read.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Owner.h"

class ADocument;

// The document itself, to be changed within a driven transaction.
class ContentDocAccessorMutable {
public:
    ContentDocAccessorMutable(const ADocument* bigDoc, const GUIDvalue& guid);
    ADocument* getContentDoc() const { return m_contentDoc; }

private:
    ADocument* m_contentDoc;
};

// A private copy that goes with the accessor: whatever happens to it, the family stays as it is.
class ContentDocAccessorTransient {
public:
    ContentDocAccessorTransient(const ADocument* bigDoc, const GUIDvalue& guid);
    ~ContentDocAccessorTransient();
    ADocument* getContentDoc() const { return m_copy.get(); }

private:
    Owner<ADocument> m_copy;
};

// The document for reading.
class ContentDocAccessorConst {
public:
    ContentDocAccessorConst(const ADocument* bigDoc, const GUIDvalue& guid);
    const ADocument* getContentDoc() const { return m_contentDoc; }

private:
    const ADocument* m_contentDoc;
};
