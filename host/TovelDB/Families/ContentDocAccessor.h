// Access to a family's content document, depending on what the caller intends to do. All return null if the family has
// no readable content document.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Owner.h"

class ADocument;

// The document itself, which may be changed in a driven transaction.
class ContentDocAccessorMutable {
public:
    ContentDocAccessorMutable(const ADocument* bigDoc, const GUIDvalue& guid);
    ADocument* getContentDoc() const { return m_contentDoc; }

private:
    ADocument* m_contentDoc;
};

// A temporary copy that is deleted with the accessor. Changes to it never affect the family.
class ContentDocAccessorTransient {
public:
    ContentDocAccessorTransient(const ADocument* bigDoc, const GUIDvalue& guid);
    ~ContentDocAccessorTransient();
    ADocument* getContentDoc() const { return m_copy.get(); }

private:
    Owner<ADocument> m_copy;
};

// Read-only access.
class ContentDocAccessorConst {
public:
    ContentDocAccessorConst(const ADocument* bigDoc, const GUIDvalue& guid);
    const ADocument* getContentDoc() const { return m_contentDoc; }

private:
    const ADocument* m_contentDoc;
};
