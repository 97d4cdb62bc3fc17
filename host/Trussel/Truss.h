// A truss: its family contains the lines of its members, which are stretched to the length of the truss. It is vertical
// above its line, and its ends follow the columns that support it. Its height follows the closest level.
#pragma once

#include "Kernova/Instances/MemberOwner.h"

class CurveDriver;
class MovePickPredicate;

class Truss : public MemberOwner {
    A_CLASS(Truss)
public:
    ~Truss() override;
    // Null unless the types are valid for a truss and a beam, and the line is long enough and not vertical.
    static Truss* create(ADocument* doc, ElementId trussTypeId, ElementId beamTypeId, const XYZ& start, const XYZ& end);

    Err setEnds(const XYZ& start, const XYZ& end);
    ElementId getTrussTypeId() const;
    Err setTrussTypeId(ElementId typeId);
    ElementId getBeamTypeId() const { return m_beamTypeId; }
    Err setBeamTypeId(ElementId typeId);  // updates its locked members

    ElementId getColumnId(int end) const { return m_columnIds[end]; }
    bool restsOn(ElementId id) const { return id.isValid() && (m_columnIds[0] == id || m_columnIds[1] == id); }
    // True if the column has become the support of an end.
    bool joinToColumn(const Instance& column, int* end);

    void rejoinLater() const;  // including its members, after the regeneration

    Err transformTruss(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms);

    // MemberOwner
    Arr<int> getPlaceNumbers() const override;  // tags of the lines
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
    ElementId m_drawingId;  // a hidden instance of the truss type
    ElementId m_beamTypeId;
    ElementId m_columnIds[2];
};
