// The detail component drawn for the profile of a mullion. The helper has no state, so one object serves all instances.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstDetailrepHelper"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Formex/CurveLoop.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/DetailrepHelper.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

// The comparison relies on the order of the ViewType values: whatever lies from FloorPlan through
// Section counts, so a kind inserted between them is accepted here too. Without a view the answer
// is false.
bool showsProfiles(const DBView* view) {
    return view && view->getViewType() >= ViewType::FloorPlan && view->getViewType() <= ViewType::Section;
}

// A corner mullion is turned down even if its type has a valid profile id.
bool hasProfile(const DLLAccess_Mullara& grids, const Element* type) {
    return grids.isMullionType(type) && !grids.isCornerMullionType(type) && grids.getProfileTypeId(type).isValid();
}

Trf turnAbout(const XYZ& axis, double angle) {
    Trf turn;
    turn.setToRotationAtPoint(XYZ(), axis, angle);
    return turn;
}

class FamilyInstanceDetailrepHelper : public DetailrepHelper {
public:
    bool hasCustomProfile(const Element* element, const DBView* view) const override {
        const auto* instance = asKindOf<const FamilyInstance>(element);
        const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
        return showsProfiles(view) && instance && isMullion(instance) &&
               hasProfile(grids, instance->getMasterFamilySymbol());
    }
    bool replacesOwnGeometry() const override { return true; }

    // Err_Success doesn't mean that there is a loop: a mullion without a profile also returns it,
    // with nothing appended to loops. *source is read as well as written, so the caller must set
    // it before the call.
    Err getCustomProfilePlacement(const Element* element, const DBView* view, OwnerArr<CurveLoop>* loops, Trf* trf,
                                  const Element** source) const override {
        const auto* instance = asKindOf<const FamilyInstance>(element);
        const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        if (!type || !grids.isMullionType(type))
            return Err_Failure;
        if (!isMullion(instance) || !hasProfile(grids, type))
            return Err_Success;
        const auto* profile = element->getDocument()->getElementAs<FamilySymbol>(grids.getProfileTypeId(type));
        if (!profile)
            return A_WARNED(Err_Success, "No family symbol for profile id.");
        const Family* family = profile->getSymbolFamily();
        if (!family)
            return A_WARNED(Err_Success, "can't find family of profile.");
        // Has to be read before the next line overwrites *source. Passing the element itself asks
        // for the profile type, anything else for its family. The family is already set when the
        // test below returns Err_Failure.
        const bool wantsType = *source == element;
        *source = family;
        if (!isShapedByGrid(type->getFamilyRefs()) || !showsProfiles(view))
            return Err_Failure;
        Owner<GCurve> curve = grids.getProfileCurve(type);
        if (!curve)
            return A_WARNED(Err_Success, "This mullion has no profile curve");
        // Two flips cancel each other out, so only an instance flipped in exactly one direction is
        // mirrored.
        const bool isMirrored = instance->flippedX() != instance->flippedY();
        double across = 0.0, along = 0.0;
        grids.getProfileOffset(type, &across, &along);
        curve->transform(Trf::translation(XYZ(across, 0, 0)));
        // The offset is multiplied on the right, so it follows the axes of the instance. With
        // along = 0.5, the profile moves by -0.5 in Y, or by +0.5 if mirrored.
        const Trf place = instance->getTrf() * Trf::translation(XYZ(0, isMirrored ? along : -along, 0));
        Owner<CurveLoop> loop(new CurveLoop);
        loop->append(std::move(curve));
        loop->transform(place);
        loops->append(std::move(loop));

        *trf = place * getTurn(grids.getProfileAngle(type), *view, place, isMirrored);
        // Only the orientation is returned, since the position is already contained in the loop.
        // The origin is cleared before correctTrfForProfileGRep, so whatever that call changes is
        // kept.
        trf->setOrigin(XYZ());
        if (wantsType) {
            *source = profile;
            profile->correctTrfForProfileGRep(trf);
        }
        return Err_Success;
    }

private:
    // Rotates the profile as in its mullion, and flips it whenever it is seen from the other side.
    static Trf getTurn(double angle, const DBView& view, const Trf& place, bool isMirrored) {
        bool isSeenFromBehind = view.getViewType() == ViewType::CeilingPlan;
        if (view.getViewType() == ViewType::Section) {
            XYZ towards;
            view.getViewDirections(nullptr, nullptr, &towards);
            // A section perpendicular to the Z axis of the mullion gives 0 and counts as seen from
            // the front.
            isSeenFromBehind = vecDot(place.getZ(), towards) < 0.0;
        }
        // Each change of side reverses the sense of rotation, and two restore it: 0.3 becomes -0.3
        // if the profile is either mirrored or seen from behind, but stays 0.3 if both hold.
        Trf turn = turnAbout({0, 0, 1}, isSeenFromBehind != isMirrored ? -angle : angle);
        if (isMirrored)
            turn = turn * turnAbout({1, 0, 0}, M_PI);
        return isSeenFromBehind ? turn * turnAbout({0, 1, 0}, M_PI) : turn;
    }
};

const FamilyInstanceDetailrepHelper kHelper;

}  // namespace

// The object is static and shared, so callers must not delete it.
const DetailrepHelper* FamilyInstance::getDetailrepHelper() const { return &kHelper; }
