// Settings of individual walls, floors, ceilings and roofs.
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

// Of the elements that place others, only handrails have one.
bool hasOwnType(const Element& element) {
    return asKindOf<const HostObj>(&element) || asKindOf<const MemberOwner>(&element);
}

// The other element's type is first mapped by twinOf, so a type and its counterpart count as equal
// even if their ids differ.
void compareTypes(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    if (hasOwnType(comparison.own) && comparison.own.getTypeId() != comparison.twinOf(comparison.other.getTypeId()))
        differing->insert(Setting::Type);
}
void copyType(const Element& from, Element* to, SettingNames* names) {
    if (hasOwnType(*to) && names->count(Setting::Type))
        to->changeTypeIdInternal(from.getTypeId(), nullptr, false);
}
// The two functions share a set of names: the first inserts what differs, and the second only
// applies settings named in the set it gets.
const RegisterSettings kType(compareTypes, copyType);

double getBase(const VWall& wall) {
    double height = 0.0;
    wall.getHeightAboveLevel(&height);
    return height;
}

void compareWalls(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const VWall>(&comparison.other), *own = asKindOf<const VWall>(&comparison.own);
    if (own && other && own->getHeight() != other->getHeight())
        differing->insert(Setting::Height);
    if (own && other && own->isFlipped_() != other->isFlipped_())
        differing->insert(Setting::FlippedY);
    // Walls whose bases differ by just the rise count as equal: with a rise of 10.0, an own base
    // of 13.0 matches another of 3.0.
    if (own && other && !almostEqual(getBase(*own), getBase(*other) + comparison.rise))
        differing->insert(Setting::Base);
}
// The settings are independent of each other, so some may be copied while others are left out.
void copyWall(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const VWall>(&from);
    auto* wall = asKindOf<VWall>(to);
    if (own && wall && names->count(Setting::Height))
        wall->setHeight(own->getHeight());
    // flip_ turns the wall over from its current state instead of setting a side, so it must only
    // run if the two walls differ.
    if (own && wall && names->count(Setting::FlippedY) && wall->isFlipped_() != own->isFlipped_())
        wall->flip_(wall->getDocument());
    // Bases are measured from the wall's level, so the number only means the same on the same
    // level. Walls on different levels keep their own base.
    if (own && wall && names->count(Setting::Base) && wall->getAssocLevelId() == own->getAssocLevelId())
        wall->setHeightAboveLevel(getBase(*own));
}
const RegisterSettings kWall(compareWalls, copyWall);

// Moving a sloping host sideways changes its height above the level by this, and its sketch by the opposite.
double getRiseOnSlope(const Sketch* sketch) { return sketch ? sketch->getMotionInPlane().getOrigin().z : 0.0; }

void compareHeights(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const SketchedHost>(&comparison.other),
               *own = asKindOf<const SketchedHost>(&comparison.own);
    double height = 0.0, due = 0.0;
    // Adding the rise cancels what sideways motion did to the height: 12.0 with a rise of -2.0
    // equals 10.0 with 0.0. Nothing is compared unless both hosts have a height.
    if (own && other && own->getHeightAboveLevel(&height) && other->getHeightAboveLevel(&due) &&
        !almostEqual(height + getRiseOnSlope(own->getSketch()),
                     due + getRiseOnSlope(other->getSketch()) + comparison.rise))
        differing->insert(Setting::Height);
}
void copyHeight(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const SketchedHost>(&from);
    auto* host = asKindOf<SketchedHost>(to);
    double height = 0.0;
    // As with the base of walls, a height can't be carried over to a host on another level.
    if (!own || !host || !names->count(Setting::Height) || host->getAssocLevelId() != own->getAssocLevelId() ||
        !own->getHeightAboveLevel(&height))
        return;
    ADocument* doc = host->getDocument();
    const DocTransactions::LatestChanges latest(&doc->getTransactions());
    // The source's rise is taken from the former state of its sketch; a null sketch counts as 0.0.
    const auto* before = findFormer<Sketch>(CommitRounds::getFormerElements(*doc), *doc, own->getSketchId());
    // Keeps height plus rise the same on both, which is what compareHeights tests. With a height
    // of 10.0 and a former rise of 0.0, a host whose sketch has -2.0 is set to 12.0, which again
    // adds up to 10.0.
    host->setHeightAboveLevel(height + getRiseOnSlope(before) - getRiseOnSlope(host->getSketch()));
}
const RegisterSettings kHeight(compareHeights, copyHeight);

void compareLevels(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    // Only roofs of this class are tested; for other hosts a different level isn't reported here.
    if (asKindOf<const ProfileRoof>(&comparison.own) &&
        comparison.own.getAssocLevelId() != comparison.other.getAssocLevelId())
        differing->insert(Setting::Level);
}
// Only a comparison is registered, without a function that would copy the level.
const RegisterSettings kLevel(compareLevels);

void compareUses(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const Floor>(&comparison.other), *own = asKindOf<const Floor>(&comparison.own);
    if (own && other && own->isStructuralFloor() != other->isStructuralFloor())
        differing->insert(Setting::Use);
}
void copyUse(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const Floor>(&from);
    auto* floor = asKindOf<Floor>(to);
    if (own && floor && names->count(Setting::Use))
        floor->setStructural(own->isStructuralFloor());
}
const RegisterSettings kUse(compareUses, copyUse);

}  // namespace
