// What is drawn on no level belongs to the one that is nearest to its foot, and goes up and down with that. Whenever
// the foot has come to another height by itself, the nearest one is found again.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class MovePickPredicate;
struct SuppressGenTrfArgs;

class LevelTie : public Cell {
    A_CLASS(LevelTie)
public:
    LevelTie() = default;                                 // finds its level when the element has been regenerated
    static ElementId getLevelId(const Element* element);  // -1: there is none
    // For the element's move helper: a level that is moved with it takes it up.
    static void leaveRiseToLevel(const Element* element, const MovePickPredicate& moved, SuppressGenTrfArgs* args);
    static void leaveLevelsOfOriginals(ADocument* doc, const kvo::Set<ElementId>& copies);

    // Cell
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    Err onFinishStep(Element* element) override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

private:
    friend class FollowLevelStep;

    ElementId m_levelId;
    double m_levelHeight = 0.0;  // when the element last followed it
    double m_footHeight = 0.0;
};
