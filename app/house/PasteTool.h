// The application's tool for copied inserts, without its window: with one click all of them stand in another host, as
// far apart and as high as their originals.
#pragma once
#include "Copying/LevelBasedCutEnv.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "app/house/PlacementTool.h"

class PastedPlacement : public ToolPlacement {
public:
    PastedPlacement(ADocument* doc, DBView* view, const LevelBasedCutEnv& cut)
        : ToolPlacement(doc, view, doc->getElementAs<FamilyInstance>(cut.getRequestedIdArr()[0])),
          m_originals(cut.getCutting()->getPastedToOriginalMap()),
          m_data(*cut.getInsertData()) {
        getInsertIds() = cut.getRequestedIdArr();
    }
    double getHostParamDelta(ElementId id) const override {
        return m_data.getParamOffsetForOrigId(of(id)) * m_data.getParamOffsetAdjustmentForOrigId(of(id));
    }
    double getLevelOffsetDelta(ElementId id) const override { return m_data.getLevelOffsetForOrigId(of(id)); }
    double getElevationDelta(ElementId id) const override { return m_data.getElevOffsetForOrigId(of(id)); }
    const Trf& getPlacementTrf() const override { return m_data.getPseudoOrigin(); }
    const Trf& getInstanceTrf(ElementId id) const override { return m_data.getPositionOffsetForOrigId(of(id)); }

protected:
    double getDefaultElevation() const override { return m_data.getBottomOffset(); }

private:
    ElementId of(ElementId copy) const { return m_originals.at(copy); }
    const kvo::Map<ElementId, ElementId>& m_originals;
    const InsertCuttingHelperData& m_data;
};

// One click is one undo.
class PasteTool {
public:
    PasteTool(ADocument* doc, DBView* view) : m_doc(doc), m_view(view) {}

    // The copies, in the order of their originals. None when nothing on the clipboard stands in hosts, or not in this
    // one; then nothing changed.
    Arr<ElementId> click(const XYZ& point, Element* host) {
        Transaction transaction({}, m_doc, AString("Paste components"));
        const auto* cut = asKindOf<LevelBasedCutEnv>(getClipboardEnvironment(ClipboardType::Elements));
        if (!cut || !cut->getInsertData() || pasteFromClipboard(m_doc, m_view) || !place(*cut, point, host)) {
            transaction.rollBack();
            return {};
        }
        const Arr<ElementId> copies = cut->getRequestedIdArr();
        return transaction.commit() ? Arr<ElementId>() : copies;
    }

private:
    bool place(const LevelBasedCutEnv& cut, const XYZ& point, Element* host) {
        for (const ElementId id : cut.getRequestedIdArr())
            if (!m_doc->getElementAs<FamilyInstance>(id))
                return false;
        return PastedPlacement(m_doc, m_view, cut).click(point, host);
    }

    ADocument* m_doc;
    DBView* m_view;
};
