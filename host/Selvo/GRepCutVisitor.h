// Creates the cut graphics of an element: nodes are removed, kept or cut. Solids are closed at the cut, and each new
// face is passed to a finisher once.
#pragma once

#include "Pictal/GVisitor.h"
#include "Selvo/GenericCutterBase.h"

#include <memory>

class Element;
class GFilter;
class GGroup;
class GInstance;
class GNode;
class GenericFaceFinisherBase;

class GRepCutVisitor : public GVisitor {
public:
    // Null if nothing is left.
    static Owner<GRep> cutGRep(const Element* element, const GenericCutterBase& cutter,
                               GenericFaceFinisherBase& finisher, const GRep* grep, const DBView* view,
                               int options = 4);

    GRepCutVisitor(const Element* element, const GenericCutterBase& cutter, GenericFaceFinisherBase& finisher,
                   const DBView* view, int options);
    GRepCutVisitor(const GRepCutVisitor& outer, const GNode* node);  // one level deeper, with the same result

    int visitNested(const GNode* node) override;
    int visitNode(const GNode* node) override;
    ~GRepCutVisitor() override;
    const DBView* getDBView() const override { return m_view; }
    virtual bool passesFilter(const GFilter* filter);
    virtual void cutGInstanceImpl(const GInstance* instance);
    virtual void markAsInside(const GNode* node);
    virtual void markAsOutside(const GNode* node);
    virtual void markAsCut(const GNode* node);
    virtual void markAsCopied(const GNode* node);
    virtual bool hasUsableCutResult() const;
    virtual bool hasBeenReallyCut() const;

    Owner<GRep> getCutGRep();  // call this after visiting the root
    void attachToResult(Owner<GNode> node);

    const Element* getElement() const { return m_element; }
    const GenericCutterBase& getCutter() const { return *m_cutter; }

protected:
    // Symbolic content is copied instead of cut.
    bool isSymbolic() const { return m_flags & 1; }
    void setSymbolic(bool isSymbolic) { m_flags = (m_flags & ~1u) | unsigned(isSymbolic); }
    bool isRoot() const { return m_parentIndex == -1; }

    static const GVisitorActionMap _m_actionMap;

private:
    struct Result;
    static int cutGroup(GVisitor& visitor, const GNode* node);
    static int cutSolid(GVisitor& visitor, const GNode* node);
    static int cutCurve(GVisitor& visitor, const GNode* node);
    static int cutInstance(GVisitor& visitor, const GNode* node);
    static int keepOrDrop(GVisitor& visitor, const GNode* node);
    bool settleWhole(const GNode* node, const Outline& box);

    const Element* m_element;
    const GenericCutterBase* m_cutter;
    GenericFaceFinisherBase* m_finisher;
    const DBView* m_view;
    int m_options;
    int m_parentIndex = -1;
    unsigned m_flags = 0;
    GGroup* m_target = nullptr;        // receives attached nodes
    std::shared_ptr<Result> m_result;  // shared by all levels
};
