// Settings of individual walls, floors, ceilings and roofs.
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

void compareTypes(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    if (asKindOf<const HostObj>(&comparison.own) &&
        comparison.own.getTypeId() != comparison.twinOf(comparison.other.getTypeId()))
        differing->insert(Setting::Type);
}
void copyType(const Element& from, Element* to, SettingNames* names) {
    if (asKindOf<HostObj>(to) && names->count(Setting::Type))
        to->changeTypeIdInternal(from.getTypeId(), nullptr, false);
}
const RegisterSettings kType(compareTypes, copyType);

void compareWalls(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const VWall>(&comparison.other), *own = asKindOf<const VWall>(&comparison.own);
    if (own && other && own->getHeight() != other->getHeight())
        differing->insert(Setting::Height);
    if (own && other && own->isFlipped_() != other->isFlipped_())
        differing->insert(Setting::FlippedY);
}
void copyWall(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const VWall>(&from);
    auto* wall = asKindOf<VWall>(to);
    if (own && wall && names->count(Setting::Height))
        wall->setHeight(own->getHeight());
    if (own && wall && names->count(Setting::FlippedY) && wall->isFlipped_() != own->isFlipped_())
        wall->flip_(wall->getDocument());
}
const RegisterSettings kWall(compareWalls, copyWall);

// Moving a sloping host sideways changes its height above the level by this, and its sketch by the opposite.
double getRiseOnSlope(const Sketch* sketch) { return sketch ? sketch->getMotionInPlane().getOrigin().z : 0.0; }

void compareHeights(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const SketchedHost>(&comparison.other),
               *own = asKindOf<const SketchedHost>(&comparison.own);
    double height = 0.0, due = 0.0;
    if (own && other && own->getHeightAboveLevel(&height) && other->getHeightAboveLevel(&due) &&
        !almostEqual(height + getRiseOnSlope(own->getSketch()),
                     due + getRiseOnSlope(other->getSketch()) + comparison.rise))
        differing->insert(Setting::Height);
}
void copyHeight(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const SketchedHost>(&from);
    auto* host = asKindOf<SketchedHost>(to);
    double height = 0.0;
    if (!own || !host || !names->count(Setting::Height) || host->getAssocLevelId() != own->getAssocLevelId() ||
        !own->getHeightAboveLevel(&height))
        return;
    ADocument* doc = host->getDocument();
    const DocTransactions::LatestChanges latest(&doc->getTransactions());
    const auto* before = findFormer<Sketch>(CommitRounds::getFormerElements(*doc), *doc, own->getSketchId());
    host->setHeightAboveLevel(height + getRiseOnSlope(before) - getRiseOnSlope(host->getSketch()));
}
const RegisterSettings kHeight(compareHeights, copyHeight);

}  // namespace
