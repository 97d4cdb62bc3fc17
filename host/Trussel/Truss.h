// A truss: its family draws the lines of its members, and the truss stretches them to its own length. It stands upright
// on its line, and its ends go where the columns go that it rests on. The nearest level takes it up and down.
#pragma once

#include "Kernova/Instances/MemberOwner.h"

class CurveDriver;
class MovePickPredicate;

class Truss : public MemberOwner {
    A_CLASS(Truss)
public:
    ~Truss() override;
    // Null unless the types are those of a truss and of a beam, and the line is long enough and not upright.
    static Truss* create(ADocument* doc, ElementId trussTypeId, ElementId beamTypeId, const XYZ& start, const XYZ& end);

    Err setEnds(const XYZ& start, const XYZ& end);
    ElementId getTrussTypeId() const;
    Err setTrussTypeId(ElementId typeId);
    ElementId getBeamTypeId() const { return m_beamTypeId; }
    Err setBeamTypeId(ElementId typeId);  // its held members follow

    ElementId getColumnId(int end) const { return m_columnIds[end]; }
    bool restsOn(ElementId id) const { return id.isValid() && (m_columnIds[0] == id || m_columnIds[1] == id); }
    // True when an end of the truss newly rests on the column.
    bool joinToColumn(const Instance& column, int* end);

    void joinAnew() const;  // with its members, once the regeneration is over

    Err transformTruss(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);

    // MemberOwner
    Arr<int> getPlaceNumbers() const override;  // the tags of the lines
    bool getPlace(int number, MemberPlace* place) const override;
    void getPlaceParents(Arr<Atom>* parents) const override;
    int getMemberAtomType() const override;

    // Element
    const CurveDriver* getCurveDriver() const override;
    CurveDriver* getCurveDriverForWrite() override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    void getAllAtoms(Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

protected:
    Instance* makeMember(const MemberPlace& place) override;
    void onMembersAdded() override;
    int getOwnAtomType() const override;

private:
    struct Shape;
    friend struct TrussCopies;
    Truss();
    explicit Truss(ADocument* doc);
    Shape getShape() const;
    void shareCorners();
    const Instance* getDrawing() const;

    Owner<CurveDriver> m_oDriver;
    ElementId m_drawingId;  // an instance of the truss type that nobody sees
    ElementId m_beamTypeId;
    ElementId m_columnIds[2];
};
