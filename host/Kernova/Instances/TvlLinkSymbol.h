// The type of a link: a file with another document, which appears wherever the link has instances. The file is read on
// first use, once for all instances. It is never modified or saved, and is closed with this document. Its own links are
// not followed.
#pragma once

#include "TovelDB/Document/ElementType.h"

class TvlLinkSymbol : public ElementType {
    A_CLASS(TvlLinkSymbol)
public:
    TvlLinkSymbol(ADocument* doc, const AString& path);
    ~TvlLinkSymbol() override;

    // Tries the path relative to this document's file, then the original path, then the folder of this document.
    AString getPath() const;
    void setPath(const AString& path);
    // Null if the file doesn't exist, is damaged or is this document's own.
    const ADocument* getOtherADoc() const;
    void reload();  // reads the file again
    // Updates everything that refers to the file if it was saved while this document was closed.
    void followSavedFile();

    // Matches phases by name. An invalid id stays invalid.
    ElementId getEquivalentPhaseInOtherDoc(ElementId phaseId) const;

protected:
    TvlLinkSymbol();
    void fieldsReplaced_() override;

private:
    AString m_path;
    AString m_relativePath;  // relative to this document's file; empty if there was none
    AString m_fileState;     // size and time of the file at the last update
    mutable Owner<ADocument> m_oOther;
    mutable bool m_isRead = false;
};
