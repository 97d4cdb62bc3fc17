// Cuts the graphics of an instance. What a view shows only for its own sake, such as symbolic lines, is copied instead
// of cut. Filters and cutters are asked in the coordinates of each type on the way down.
#pragma once

#include "Ostrel/Owner.h"
#include "Selvo/GRepCutVisitor.h"

#include <memory>

class FamInstGRepCutVisitor : public GRepCutVisitor {
public:
    // Null when nothing that can be seen is left, or only symbols of something that lies before the cut.
    static Owner<GRep> cutGRep(const Element* element, const GenericCutterBase& cutter,
                               GenericFaceFinisherBase& finisher, const GRep* grep, const DBView* view,
                               int options = 4);

    FamInstGRepCutVisitor(const Element* element, const GenericCutterBase& cutter, GenericFaceFinisherBase& finisher,
                          const DBView* view, int options);
    FamInstGRepCutVisitor(const FamInstGRepCutVisitor& outer, const GNode* node);
    ~FamInstGRepCutVisitor() override;

    int visitNested(const GNode* node) override;
    int visitNode(const GNode* node) override;
    bool passesFilter(const GFilter* filter) override;
    void cutGInstanceImpl(const GInstance* instance) override;
    void markAsInside(const GNode* node) override;
    void markAsOutside(const GNode* node) override;
    void markAsCut(const GNode* node) override;
    void markAsCopied(const GNode* node) override;
    bool hasUsableCutResult() const override;

private:
    struct Views;
    void note(const GNode* node, unsigned what);

    std::shared_ptr<const Views> m_views;  // as seen from the graphics that are cut now
    std::shared_ptr<unsigned> m_found;     // one for all levels
};
