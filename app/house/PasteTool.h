// The application's tool for pasting inserts, without its user interface. One click places all of them in another host,
// with the same spacing and heights as the originals.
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

// Each click is a single undo step.
class PasteTool {
public:
    PasteTool(ADocument* doc, DBView* view) : m_doc(doc), m_view(view) {}

    // Returns the copies in the order of their originals. Empty, with nothing changed, if the clipboard contains no
    // inserts or they don't fit this host.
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
