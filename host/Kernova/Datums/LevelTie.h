// An element drawn without a level is assigned one by the height of its base, and belongs to that storey from then on
// (`Storeys.h`). When the base moves to another height independently, the level is determined again. Elements that are
// assigned to a level, such as pitched roofs, follow that one.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class LevelTie : public Cell {
    A_CLASS(LevelTie)
public:
    enum class Finds { Nearest, NextBelow };  // NextBelow is for elements that pass through storeys
    explicit LevelTie(Finds finds = Finds::Nearest) : m_finds(finds) {}  // takes effect in the next regeneration
    static ElementId getLevelId(const Element* element);                 // -1 if there is none
    static double getRiseToCome(const Element* element);                 // 0 once it has followed its level
    // Moves the element together with its level.
    virtual Err raise(Element* element, double way) const;
    // For a copy that has risen by `rise`. It goes on to follow the level from there; without one, it finds its own.
    static void changeLevel(Element* copy, ElementId levelId, double rise = 0.0);
    static const LevelTie* find(const Element* element);  // null if it has none
    ElementId getLevelId() const { return m_levelId; }
    double getLevelHeight() const { return m_levelHeight; }  // when the element last followed its level
    double getHeightAboveLevel() const { return m_footHeight - m_levelHeight; }

    // Cell
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void addFinishParents(const Element* element, Arr<Atom>* parents) const override;
    Err onFinishStep(Element* element) override;
    void listAllParams_(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValue_(ElementId paramId) const override;
    Err getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    virtual bool findFoot(const Element& element, double* height) const;  // false until the element has a shape
    virtual ElementId findLevel(const Element& element, double foot) const;

private:
    friend class FollowLevelStep;

    Finds m_finds = Finds::Nearest;
    ElementId m_levelId;
    double m_levelHeight = 0.0;
    double m_footHeight = 0.0;
};
