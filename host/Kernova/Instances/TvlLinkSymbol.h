// The type of a link: a file with another document, which stands wherever the link has instances. It is read when
// somebody first asks for it, once for all instances; it is never changed or saved, and closes with this document. What
// it links in its turn is not followed.
#pragma once

#include "TovelDB/Document/ElementType.h"

class TvlLinkSymbol : public ElementType {
    A_CLASS(TvlLinkSymbol)
public:
    TvlLinkSymbol(ADocument* doc, const AString& path);
    ~TvlLinkSymbol() override;

    // As it lay to this document's own file, else where it was, else beside this document.
    AString getPath() const;
    void setPath(const AString& path);
    // Null when there is no such file, it is damaged, or it is this document's own.
    const ADocument* getOtherADoc() const;
    void reload();  // reads the file again
    // What refers to the file follows when that has been saved again while this document was closed.
    void followSavedFile();

    // By name. No phase stands for no phase.
    ElementId getEquivalentPhaseInOtherDoc(ElementId phaseId) const;

protected:
    TvlLinkSymbol();
    void fieldsReplaced_() override;

private:
    AString m_path;
    AString m_relativePath;  // to this document's file; empty when there was none
    AString m_fileState;     // of the file when it was last followed
    mutable Owner<ADocument> m_oOther;
    mutable bool m_isRead = false;
};
