/*
 * Keeps the height of a horizontal member owner as an offset above its ground, which is the
 * elevation of its level unless a derived class overrides getGround. Moves are split: the derived
 * class transforms the plan, and the vertical part goes into the offset parameter. The move helper
 * and the height helper at the end lead the general move and storey commands to these same
 * methods, so the offset has one place where it is changed.
 */
#include "Kernova/Instances/LevelMemberOwner.h"

#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Storeys.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <cmath>

A_CLASS_DEF(LevelMemberOwner, MemberOwner, A_ABSTRACT)
A_FIELDS(LevelMemberOwner, 1)

LevelMemberOwner::LevelMemberOwner(ADocument* doc) : MemberOwner(doc) {
    // Creates the parameter at once, so the offset has a stored value from the start.
    setParameterStorage(INSTANCE_ELEVATION_PARAM, 0.0);
}

// ---- Height -------------------------------------------------------------------------------------------------------

double LevelMemberOwner::getGround() const {
    const auto* level = getDocument()->getElementAs<Level>(getAssocLevelId());
    // Without a level, the offset is measured from height 0.
    return level ? level->getElevation() : 0.0;
}

double LevelMemberOwner::getBase() const { return getGround() + getOffset(); }

double LevelMemberOwner::getOffset() const {
    ParamStorage offset;
    return getParameterStorage(INSTANCE_ELEVATION_PARAM, &offset) ? offset.getDbl() : 0.0;
}

void LevelMemberOwner::setOffset(double offset) {
    setParameterStorage(INSTANCE_ELEVATION_PARAM, offset);
    // The touched atom is the one that getPlaceParents lists, which is how a change of the offset
    // reaches whatever depends on the place.
    markAtomTouched(AtomType::Param, INSTANCE_ELEVATION_PARAM);
}

Err LevelMemberOwner::setLevelId(ElementId levelId) {
    if (!getDocument()->getElementAs<Level>(levelId))
        return Err_InvalidInput;
    // The height must be read before the level changes. With a level at 10 and an offset of 2, the
    // base is 12; on a level at 15 the offset becomes 12 - 15 = -3 and the element stays where it
    // is.
    const double base = getBase();
    setAssocLevelId_Internal(levelId);
    setOffset(base - getGround());
    return Err_Success;
}

// Lists all that determines the place: the plan geometry, the offset, and the level if there is
// one. A class that overrides getGround with another source of height has to add that source.
void LevelMemberOwner::getPlaceParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(getOwnAtomType(), getId()));
    parents->push_back(Atom(AtomType::Param, getId(), ElementId(INSTANCE_ELEVATION_PARAM).getInt()));
    if (getAssocLevelId().isValid())
        parents->push_back(Atom(AtomType::DatumPlane, getAssocLevelId()));
}

// ---- Moving -------------------------------------------------------------------------------------------------------

Err LevelMemberOwner::transformOwner(const Trf& trf, Arr<Atom>* atoms) {
    if (atoms) {
        atoms->push_back(Atom(getOwnAtomType(), getId()));
        return Err_Success;
    }
    // The vertical axis must stay vertical and keep its direction, so turning upside down is
    // refused like tilting.
    if (!vecAlmostEqual(trf.getZ(), {0.0, 0.0, 1.0}))
        return Err_NotApplicable;
    // The plan comes first because it can fail, and then the offset is still unchanged.
    if (const Err err = transformPlan(trf))
        return err;
    // With the vertical axis kept, a rigid transform changes heights by the z of its origin alone.
    // A purely horizontal move skips setOffset, so the parameter isn't touched.
    if (const double rise = trf.getOrigin().z; std::abs(rise) > kVecTolerance)
        setOffset(getOffset() + rise);
    return Err_Success;
}

namespace {

class LevelMemberOwnerMoveHelper : public StoreyMoveHelper {
public:
    using StoreyMoveHelper::StoreyMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<LevelMemberOwner*>(getElement())->transformOwner(trf, atoms);
    }
    bool unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved) override {
        // The owner releases its joins to elements that stay behind; the result is false whatever
        // it did.
        static_cast<LevelMemberOwner*>(getElement())->unjoinStationaryElements(trf, moved);
        return false;
    }

protected:
    // If the carrier is in the moved set, it takes this element along. Applying the transform here
    // as well would move it twice: a rise of 5 would become 10.
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs*) const override {
        const ElementId carrier = static_cast<const LevelMemberOwner*>(getElement())->getCarrierId();
        return carrier.isValid() && moved.isMoved(carrier);
    }
};

// Used by commands that move elements to other storeys.
class LevelMemberOwnerHeightHelper : public HeightHelper {
public:
    using HeightHelper::HeightHelper;
    // There is a single height, so `base` selects the offset and the top reports 0. The level
    // parameter is returned invalid; the level is reached through getLevelId and setLevelId
    // instead.
    Err getHeightParams(bool base, ElementId* levelParam, ElementId* offsetParam, double* value) const override {
        *levelParam = ElementId();
        *offsetParam = INSTANCE_ELEVATION_PARAM;
        *value = getLevelOffset(base);
        return Err_Success;
    }
    Err changeOffset(ADocument*, bool base, double offset) override {
        // A change of the top offset is accepted without effect.
        if (base)
            owner().setOffset(offset);
        return Err_Success;
    }
    double getLevelOffset(bool base) const override { return base ? owner().getOffset() : 0.0; }
    int getNumLevels() const override { return owner().getAssocLevelId().isValid() ? 1 : 0; }
    ElementId getLevelId(int index) const override { return index == 0 ? owner().getAssocLevelId() : ElementId(); }
    Err setLevelId(ADocument*, int index, ElementId levelId) override {
        // Keeps the element's height, as the owner's setLevelId adjusts the offset.
        return index == 0 ? owner().setLevelId(levelId) : Err_InvalidInput;
    }

private:
    LevelMemberOwner& owner() const { return *static_cast<LevelMemberOwner*>(getElement()); }
};
// Registers the height helper for this class during static initialization.
const HelperImpl::HelperFactory<LevelMemberOwnerHeightHelper, HeightHelper::FactorySlot> kHeightHelpers(
    LevelMemberOwner::s_GetARunTimeClass());

}  // namespace

MoveHelper* LevelMemberOwner::getMoveHelper() { return makeOnce<LevelMemberOwnerMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* LevelMemberOwner::getMoveHelper() const {
    return const_cast<LevelMemberOwner*>(this)->getMoveHelper();
}
// Takes the same path as the helper's transform, so both ways of moving follow the same rules.
Err LevelMemberOwner::move(const double* vector, Arr<Atom>* atoms) {
    return transformOwner(Trf::translation(XYZ(vector)), atoms);
}
