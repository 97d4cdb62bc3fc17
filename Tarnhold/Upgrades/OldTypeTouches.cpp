// Touches types whose geometry or graphics are faulty in older documents, so that they are regenerated. Nothing else is
// changed.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Annora/FilledRegion.h"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/GeomTableIters.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Instances/ImportInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/FamElemVisibility.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

#include <algorithm>

namespace {

// Decides which stored types, families and instances need new geometry or graphics and marks them,
// leaving the rebuilding to regeneration. Each Upgrade object pairs a name and a version with a
// function that tests its element first and leaves it alone if the test fails. Small predicates on
// faces, history tables and family members supply the tests, partly through hasMember. The mark is
// set by touchGeometry, which takes the atom of the type's first geometry step, or by another call
// that the upgrade chooses. The last section also writes a new version into that step, and shares
// this work between an upgrade and a call that regenerates at once.
void touchGeometry(const FamilySymbol& type) { type.getDocument()->markAtomTouched(type.getFirstGStepAtom()); }

// Whether the test is true for any direct member of the family.
template <class Test>
bool hasMember(const FamilyBase& family, const Test& test) {
    // The contents are keyed by member id, so each element has to be looked up. An id without an
    // element is passed over, so `test` gets a real element. The search stops at the first match,
    // and an empty family gives false.
    const auto& contents = family.getContents();
    return std::any_of(contents.begin(), contents.end(), [&](const auto& member) {
        const Element* element = family.getDocument()->getElement(member.first);
        return element && test(*element);
    });
}

}  // namespace

// ---- Solids --------------------------------------------------------------------------------------------------------

namespace {

// Whether faces or edges of cuts have no history entry for what cut them.
bool hasBadTags(const GeomStep& step) {
    // The iterator narrows the table to entries that match the pattern. Field 1 is then read from
    // the entry found, where -1 means that nothing was recorded. One such face is enough, and the
    // edge table is read only if no face has this gap.
    for (MatchingFaceHistTableIter it(step, FaceHist(5, -1, -1)); !it.isDone(); it.increment())
        if (it.getFaceHist()[1] == -1)
            return true;
    for (MatchingEdgeHistTableIter it(step, EdgeHist(3, -1, -1, -1)); !it.isDone(); it.increment())
        if (it.getEdgeHist()[1] == -1)
            return true;
    return false;
}

// Only sweeps, combinations and 3D texts count as solids. For another element neither helper nor
// geometry is fetched, and the null geometry makes the result false. Geometry without faces does
// not count either. A solid without a helper has no visibility setting to consult and counts as
// visible; otherwise its Plan bit decides.
bool isVisibleSolid(const Element& element) {
    const bool isSolid = asKindOf<const GenSweep>(&element) || asKindOf<const FamilyGeomCombination>(&element) ||
                         asKindOf<const Text3dElem>(&element);
    const FamilyHelper* helper = isSolid ? element.getFamilyHelper() : nullptr;
    const Geometry* geometry = isSolid ? element.getGeometry() : nullptr;
    return geometry && geometry->hasFaces() &&
           (!helper || helper->getFamElemVisibility().has(FamElemVisibility::Bit::Plan));
}

// Whether the face belongs to a slanted reference plane and extends beyond the type.
bool reachesOut(const Face& face, const Outline& box) {
    // Null for a surface that is not a plane, and such a face is left alone. So is a plane that
    // cannot supply an envelope, because there would be no corners to test.
    const auto* plane = asKindOf<const Plane>(face.getSurface());
    Envelope envelope;
    if (!plane || plane->getEnvelope(&envelope) != Err_Success)
        return false;
    // A plane square to an axis is not slanted. With the normal (0, 0, 1) the comparison for axis
    // 2 succeeds and the face is skipped; (0, 0.6, 0.8) is parallel to no axis and goes on to the
    // corner test.
    for (int axis = 0; axis < 3; ++axis)
        if (vecsAreParallelExact(plane->getNorm(), vecGetBasis(axis)))
            return false;
    // The corners are parameters on the surface, so evaluate has to turn each one into a 3D point.
    // A corner that cannot be evaluated is skipped, and a point that exceeds the outline by no
    // more than the tolerance still counts as inside. One corner outside is enough.
    for (int corner = 0; corner < 4; ++corner)
        if (XYZ point;
            face.evaluate(envelope.getCorner(corner), &point) == Err_Success && !box.contains(point, kVecTolerance))
            return true;
    return false;
}

}  // namespace

static const Upgrade kBadCutTags("UpgradeBadlyTaggedSymCutGeom", 547, [](FamilySymbol& type) {
    // Steps of other classes in the list are ignored. The mark applies to the whole type, so the
    // first bad step settles the matter and the rest need no look.
    for (const GeomStep* step : type.getGeomSteps().getGList(GStepType::Element))
        if (asKindOf<const BaseFamilySymbolGStep>(step) && hasBadTags(*step)) {
            type.markTouchedAfterParamChange();
            return;
        }
});

// In plans, columns were cut as if their base were at 0.
static const Upgrade kCutColumns("UpgradeFixCutRepsOfColumns", 610, [](FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (doc->getOwnerFamilyId().isValid())
        return;
    if (!family) {
        A_WARN("No family");
        return;
    }
    // Both entries stay null unless the type has exactly two references. A reference that is
    // missing or does not lead to a level also leaves null, and the type is then not touched.
    const Level* levels[2] = {};
    for (int i = 0; i < 2 && type.getNumRefs() == 2; ++i)
        levels[i] = type.getFamilyRef(i) ? doc->getElementAs<Level>(type.getFamilyRef(i)->getRefId()) : nullptr;
    // The lower level is the base, whichever reference comes first. Levels at 0 and 3 give a
    // minimum of 0, so the assumed base was right and nothing happens. Levels at 3 and 6 give 3,
    // and levels at -2 and 0 give -2, with the absolute value 2, so both types are touched.
    if (!family->isInPlace() && levels[0] && levels[1] &&
        std::abs(std::min(levels[0]->getElevation(), levels[1]->getElevation())) > kVecTolerance)
        touchGeometry(type);
});

static const Upgrade kHugeBoxes("SlopingRefPlanesCausingHugeBBox", 898, [](FamilySymbol& type) {
    // Faces from the first core face on are not examined. With an index of 4, the loop covers
    // faces 0 to 3; -1 means that there is no core face, and then it covers all reference faces.
    const int firstOfCore = type.getIdxOfFirstCoreLayerRefFace();
    const int numFaces = firstOfCore == -1 ? type.getNumRefFaces() : firstOfCore;
    for (int i = 0; i < numFaces; ++i)
        if (const Face* face = type.getRefFace(i); face && reachesOut(*face, type.getOutline())) {
            FYI::fyiComment("SlopingRefPlanesCausingHugeBBox: " + type.getFullName() +
                            AString::format(", id = %d", type.getId().getInt()));
            type.markTouchedAfterParamChange();
            return;
        }
});

static const Upgrade kSnapshots("fixStoredSnashotGStepIds", 902, [](FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    // The checks on the type and its family come before hasMember, which has to look up members
    // one by one. What remains are cuttable families that are not cuttable in the instance, whose
    // type has a graphic representation and which hold a solid shown in plans.
    if (!family || !family->isCuttable() || family->isCuttableInInst() || !type.getGRep() ||
        !hasMember(*family, isVisibleSolid))
        return;
    touchGeometry(type);
    // The type is already marked at this point; the rest only writes to the journal.
    FYI::fyiComment(AString::format("--FamSymUpgrd-- [%6d] %20s \"%20s\"", type.getId().getInt(),
                                    type.debugGetClassName(), getStatusPromptName(&type).c_str()));
    if (!type.getFamilyId().isValid())
        return;
    // This is the family that contains the type, whereas `family` above is the one the type
    // belongs to. The lookup can give null even though the id is valid, so the message has a text
    // for that case.
    const auto* around = type.getDocument()->getElementAs<FamilyBase>(type.getFamilyId());
    FYI::fyiComment(AString::format("   in family [%6d] [%20s] %20s", type.getFamilyId().getInt(),
                                    around ? around->getName().c_str() : "<not present?!>",
                                    around && around->isInPlace() ? "<in-place>" : ""));
});

static const Upgrade kMoveRestrictions("UpgradeFamMoveRestrictions", 1038, [](FamilySymbol& type) {
    if (const Family* family = type.getSymbolFamily(); family && family->isInPlace())
        touchGeometry(type);
});

namespace {

// Journals of older versions can record that materials were not upgraded, or that types were completed again for them.
struct JournalDataDisableGeometryMaterialUpgrader : JournalFlag<JournalDataDisableGeometryMaterialUpgrader> {
    static const JournalDataClass kClass;
};
struct JournalDataForceOldGeometryMaterialUpgraderBehavior
    : JournalFlag<JournalDataForceOldGeometryMaterialUpgraderBehavior> {
    static const JournalDataClass kClass;
};
const JournalDataClass JournalDataDisableGeometryMaterialUpgrader::kClass(&create, "DisableGeometryMaterialUpgrader",
                                                                          "2.135", true, true, true);
const JournalDataClass JournalDataForceOldGeometryMaterialUpgraderBehavior::kClass(
    &create, "ForceOldGeometryMaterialUpgraderBehavior", "2.135", true, true, true);

}  // namespace

// Takes a plain Element because two classes need the mark. A type of a 3D family gets
// GeometryRebuild, or Finish if the journal flag for the old behavior is set, while a GenSweep
// gets Finish in either case. A type of a 2D family, or one without a family, matches neither
// branch and stays unmarked.
static void touchMaterials(Element& element) {
    if (JournalDataDisableGeometryMaterialUpgrader::isSet())
        return;
    const auto* type = asKindOf<const FamilySymbol>(&element);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    if (family && !family->is2d())
        type->markAtomTouched(JournalDataForceOldGeometryMaterialUpgraderBehavior::isSet() ? AtomType::Finish
                                                                                           : AtomType::GeometryRebuild);
    else if (asKindOf<const GenSweep>(&element))
        element.markAtomTouched(AtomType::Finish);
}
static const Upgrade kMaterials("GeometryMaterialUpgrader", ReleaseVersion::Release5,
                                "FD56C77D-854A-48E3-A6CD-B94C55E53A6A", touchMaterials);

// getBendingData gets null for its three outputs because only its result code matters here:
// success means that the type has bending data. A type with complex cuts but no bending, or the
// reverse, is not marked.
static void remakeBentVoids(FamilySymbol& type) {
    if (type.getNumComplexCuts() > 0 && type.getBendingData(nullptr, nullptr, nullptr) == Err_Success)
        type.markTouchedAfterParamChange();
}
static const Upgrade kBentVoids("RegenerateBentVoidsUpgrader", ReleaseVersion::Release9,
                                "C1B38B3F-C51C-4D74-9D26-803132150DFD", remakeBentVoids);

// Each type of a part used to number its faces itself, so signs moved when the part got another type. Types of families
// with changed content are regenerated, after that content.
static const Upgrade kPartFaces("UsePartFaceKeys", ReleaseVersion::Release11, "e21334ef-0e2f-47c3-9c06-8dd5400da6c9",
                                [](FamilyInstance& part) {
                                    // The part is reported to the file state as changed but not
                                    // touched itself. In a document that is not a content
                                    // document, nothing happens.
                                    if (part.getDocument()->isContentDocument())
                                        part.getDocument()->getFileState()->elementChanged(part.getId());
                                });

// ---- Filled regions, imported images and texts ---------------------------------------------------------------------

namespace {

// Checks for recursion, because damaged families can contain each other.
bool familyContainsFilledRegion(const FamilyBase& family, kvo::Set<ElementId>* met) {
    // The insertion fails for a family that was met before, and the result is then false. If A
    // contains B and B contains A, the search enters A, then B, meets A again and stops there. A
    // family nested in several places is searched once, which is enough because a region found the
    // first time would have ended the whole search.
    return met->insert(family.getId()).second && hasMember(family, [&](const Element& member) {
               const auto* nested = asKindOf<const Family>(&member);
               return asKindOf<const FilledRegion>(&member) ||
                      (nested && nested->isModel() && familyContainsFilledRegion(*nested, met));
           });
}

// Looks for an import that is shown in one plane whose normal runs along Y. Axes are counted from
// 0, so the base index 1 stands for Y. An import that cannot give its normal causes a warning and
// counts as no match, and the search goes on with the next member.
bool familyHasViewSpecificImportAlongY(const FamilyBase& family) {
    return hasMember(family, [](const Element& member) {
        const FamilyHelper* helper = asKindOf<const ImportInstance>(&member) ? member.getFamilyHelper() : nullptr;
        if (!helper || helper->getVisType() != FamElemVisType::Planar)
            return false;
        double normal[3];
        if (helper->getPlaneNorm(normal) == Err_Success)
            return vecGetBaseIndex({normal[0], normal[1], normal[2]}) == 1;
        A_WARN("ImportInstance could not furnish plane normal!");
        return false;
    });
}

}  // namespace

static const Upgrade kMirroredRegions("UpgradeMirroredSymbolsWithRegions", 519, [](FamilySymbol& type) {
    if (!type.isMirrored())
        return;
    // The table holds nodes of several kinds, and those that are not faces drop out through the
    // null cast. One face with regions is enough to mark the type.
    for (GeomTableIterator at(type.getGeomTable()); !at.isDone(); at.increment())
        if (const auto* face = asKindOf<const GFace>(at.getNode()); face && face->getNumRegions() > 0) {
            type.markTouchedAfterParamChange();
            return;
        }
});

// Detail components in model families.
static const Upgrade kNestedDetail("UpgradeSymbolsWithNestedDetailCompsWithFilledRegions", 853, [](FamilySymbol& type) {
    ADocument* doc = type.getDocument();
    // `family` is the family the type belongs to, `owner` the one that contains the type. Either
    // can be null, and then nothing is touched.
    const Family* family = type.isInUserInaccessibleFamily() ? type.getSymbolFamily() : nullptr;
    const auto* owner = doc->getElementAs<Family>(type.getFamilyId());
    kvo::Set<ElementId> met;
    // The recursive search comes last, so it runs only for a 2D model family inside a 3D one.
    // `met` has to be empty at that point, since a family already in it counts as searched.
    if (!family || !owner || !family->isModel() || !family->is2d() || owner->is2d() ||
        !familyContainsFilledRegion(*family, &met))
        return;
    touchGeometry(type);
    if (type.isActive())
        owner->markAtomTouched(AtomType::Finish);
});

static const Upgrade kMirroredImports("MirrorViewDirSpecImportsProperly", 1823, [](FamilySymbol& type) {
    // A type that is not mirrored gets a null family here, which saves the search through the
    // members.
    const Family* family = type.isMirrored() ? type.getSymbolFamily() : nullptr;
    if (family && familyHasViewSpecificImportAlongY(*family))
        touchGeometry(type);
});

static const Upgrade kMaskingRegions("TouchFamsWithMaskingRegions", 1828, [](Family& family) {
    // Masking regions share the class FilledRegion with ordinary ones, so the class alone is not
    // enough.
    const auto isMask = [](const Element& member) {
        const auto* region = asKindOf<const FilledRegion>(&member);
        return region && region->isMasking();
    };
    if (!family.is2d() && hasMember(family, isMask))
        family.markAtomTouched(AtomType::FamilyContents);
});

static const Upgrade kLightShapes("regenLightSourceDefinitionShapeForFamilySymbol", 2141, [](FamilySymbol& type) {
    if (type.getCategoryId() == OST_LightingFixtures)
        type.markAtomTouched(AtomType::Finish);
});

static void touchTitleBlock(FamilySymbol& type) {
    if (type.getCategoryId() == OST_TitleBlocks)
        touchGeometry(type);
}
static const Upgrade kTitleBlocks("TouchTitleblockFamSyms", ReleaseVersion::Release6,
                                  "8B2DCFBF-5D33-4B7E-A4A8-ED324836C036", touchTitleBlock);

static void remakeTexts(FamilySymbol& type) {
    if (!type.getTextNotes().empty())
        type.markAtomTouched(AtomType::Finish);
}
static const Upgrade kTexts("RecreateTextNoteDataUpgrader", ReleaseVersion::Release10,
                            "8FC3B14A-17B7-4E22-AD18-D732A95A8AD0", remakeTexts);

// ---- Types created by an older version of their step ---------------------------------------------------------------

static bool upgradeFamSymVersion(FamilySymbol& type) {
    // The other data of the atom is the id of the geometry step, which ties the mark set below to
    // the step looked up here. A type without steps takes the same way out as one whose step has
    // another class: a warning and false, with nothing changed.
    const Atom atom = type.getFirstGStepAtom();
    const GeomStep* step = type.hasGeomSteps() ? type.getGeomSteps().findGStep(atom.getOtherData()) : nullptr;
    if (!asKindOf<BaseFamilySymbolGStep>(step))
        return A_WARNED(false, "Failed to find symbol's gstep");
    if (step->getVersion() == BaseFamilySymbolGStep::kCurrentVersion)
        return false;
    // preTouch has to precede the first write. The step is then found again by its id, because
    // `step` gives read access only. Once the version is stored, a second call returns at the
    // comparison above, so the type is not marked again.
    type.preTouch();
    type.getGeomStepsForWrite().findGStepForWrite(step->getId())->setVersion(BaseFamilySymbolGStep::kCurrentVersion);
    type.markAtomTouched(atom.getType(), atom.getOtherData());
    return true;
}

Err DLLAccess_TarnholdImpl::upgradeFamSymVersions(ADocument* doc) {
    bool isAnyChanged = false;
    // Unlike ||, the operator |= evaluates its right side even when the flag is already true, so
    // the loop upgrades each type. The document is regenerated once, after the loop, and not at
    // all if no version changed.
    for (FamilySymbol* type : getAll<FamilySymbol>(*doc))
        isAnyChanged |= upgradeFamSymVersion(*type);
    return isAnyChanged ? doc->regenerate(RegenerateOptions("upgradeFamSymVersions")) : Err_Success;
}

// The return value only serves the caller that regenerates by itself, so it is dropped here.
static const Upgrade kTypeVersions("upgradeFamSymVersions", 2651,
                                   [](FamilySymbol& type) { upgradeFamSymVersion(type); });
