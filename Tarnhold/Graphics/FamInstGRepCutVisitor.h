// Cuts the graphics of an instance. Graphics that are specific to the view, such as symbolic lines, are copied instead
// of cut. At each level, filters and cutters use the coordinates of that type.
#pragma once

#include "Ostrel/Owner.h"
#include "Selvo/GRepCutVisitor.h"

#include <memory>

class FamInstGRepCutVisitor : public GRepCutVisitor {
public:
    // Null if nothing visible is left, or only symbols of an object in front of the cut.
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

    std::shared_ptr<const Views> m_views;  // in the coordinates of the current graphics
    std::shared_ptr<unsigned> m_found;     // shared by all levels
};
