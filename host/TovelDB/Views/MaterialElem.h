// The appearance of a material. Colours are stored, but not interpreted.
#pragma once

#include "TovelDB/Document/NamedStyleElem.h"

// Holds the colour and the surface and cut patterns of a named material. Patterns are kept as ids,
// so the material neither owns them nor keeps them alive.
class MaterialElem : public NamedStyleElem {
    A_CLASS(MaterialElem)
public:
    MaterialElem(ADocument* doc, const AString& name) : NamedStyleElem(doc, name) {}
    int getColor() const { return m_color; }
    void setColor(int color);
    ElementId getSurfacePatternId() const { return m_surfacePatternId; }
    void setSurfacePatternId(ElementId id);
    ElementId getCutPatternId() const { return m_cutPatternId; }
    void setCutPatternId(ElementId id);

    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;

protected:
    // Gives no name and leaves the colour at 0; outside code has to use the constructor with a
    // document and a name.
    MaterialElem() = default;

private:
    int m_color = 0;
    ElementId m_surfacePatternId;
    ElementId m_cutPatternId;
};
