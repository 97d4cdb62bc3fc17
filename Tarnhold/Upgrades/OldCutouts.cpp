// In older documents, each cut that an instance makes in its host is a separate step, of one of several classes.
// Converts them to one WallCutoutGStep per instance. The resulting geometry keeps its ids, so dimensions and tags
// remain valid.
#define A_SOURCE "Elem\\FamilyHostCutoutGStep"
#include "Formex/GeomHistUpgraders.h"
#include "Formex/GeometryEnumerations.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Wallix/OldCutIndexes.h"
#include "Wallix/WallComplexCutoutGStep.h"
#include "Wallix/WallShadowCutoutGStep.h"

#include <utility>

// This module's old step, which is only read.
class FamilyHostCutoutGStep : public WallCutoutGStepBase {
    A_CLASS(FamilyHostCutoutGStep)
public:
    // These steps are loaded only to be converted by mergeOldCutoutGSteps, so one that still gets
    // here fails instead of computing a cut.
    Err regen(Element*) override {
        A_WARN("Obsolete GStep");
        return Err_Failure;
    }

private:
    FamilyHostCutoutGStep() = default;
};
A_CLASS_DEF(FamilyHostCutoutGStep, WallCutoutGStepBase, A_CREATE)
A_FIELDS(FamilyHostCutoutGStep, 1)

namespace {

// ---- Histories with the number of their cut: twice its index, plus one for a void -----------------------------------

class WallCutoutGStepFaceHistUpgrader : public FaceHistUpgrader {
public:
    WallCutoutGStepFaceHistUpgrader(GeomStep* step, int cutKey) : FaceHistUpgrader(step), m_cutKey(cutKey) {}

protected:
    // Only a last key of -1 counts as free. Another value is reported and left alone, so stamping
    // the same histories twice does not overwrite the first number.
    bool upgradeHist(int, int, int*, int* lastKey) override {
        if (*lastKey != -1)
            return A_WARNED(false, "Non-trivial third key in FaceHist table ");
        *lastKey = m_cutKey;
        return true;
    }

private:
    int m_cutKey;
};

class WallCutoutGStepEdgeHistUpgrader : public EdgeHistUpgrader {
public:
    WallCutoutGStepEdgeHistUpgrader(GeomStep* step, int cutKey) : EdgeHistUpgrader(step), m_cutKey(cutKey) {}

protected:
    // Edges where faces meet hold face ids in their keys, so there is no place for a cut number in
    // them; kept edges are left alone as well.
    bool upgradeHist(int, int type, int*, int* second, int* third) override {
        if (type == EdgeHistoryKind::FaceMeeting || type == EdgeHistoryKind::KeptEdge)
            return false;
        // The number goes into the first free key. With keys 5 and -1 it becomes the third key;
        // with -1 in the second, it goes there. The conditional below yields the variable itself,
        // so the assignment writes to the chosen one.
        if (*second != -1 && *third != -1)
            return A_WARNED(false, "Non-trivial third key in EdgeHist table ");
        (*second == -1 ? *second : *third) = m_cutKey;
        return true;
    }

private:
    int m_cutKey;
};

void stampCut(GeomStep* step, int cutKey) {
    WallCutoutGStepFaceHistUpgrader(step, cutKey).go();
    WallCutoutGStepEdgeHistUpgrader(step, cutKey).go();
}

// ---- Types, in which the step for solids stored the results of cuts -------------------------------------------------

template <class Hist, class Work>
void forAllHists(const GeomHistTable& table, Work work) {
    for (int row = 0; row < table.size(); ++row)
        work(table.getId(row), Hist(table.getKeys(row)));
}

// Takes the rows that stem from this cut out of the first Element step and appends them to the
// cut's own histories. A row belongs to the cut if it copies one of the cut's faces or edges, or
// is an edge at which one of its faces meets another. The remaining rows stay with the Element
// step.
void moveCutHistoriesIntoGStep(GeomStepList& steps, WallCutoutGStepBase* cut) {
    if (steps.getGList(GStepType::Element).empty())
        return;
    GeomStep* maker = steps.findGStepForWrite(steps.getGList(GStepType::Element)[0]->getId());
    // The ids of the faces and edges that the cut itself made; rows of the Element step are
    // matched against them.
    kvo::Set<int> faces, edges;
    forAllHists<FaceHist>(cut->getFaceHists(), [&](int id, const FaceHist&) { faces.insert(id); });
    forAllHists<EdgeHist>(cut->getEdgeHists(), [&](int id, const EdgeHist&) { edges.insert(id); });
    const auto isOfCut = [&](const FaceHist& face) {
        return face.getType() == FaceHistoryKind::CopiedFace && faces.count(face[1]) && face[2] == -1;
    };
    const auto isCopyOfCut = [&](const EdgeHist& edge) {
        return edge.getType() == EdgeHistoryKind::CopiedEdge && edges.count(edge[1]) && edge[2] == -1;
    };
    const auto isWhereCutMeets = [&](const EdgeHist& edge) {
        return edge.getType() == EdgeHistoryKind::FaceMeeting && (faces.count(edge[1]) || faces.count(edge[2]));
    };
    // Such steps also contain copies of copies.
    if (asKindOf<FamilyHostCutoutGStep>(cut)) {
        // Adds the copies to the set while walking, so that a copy of a copy is recognized if its
        // source comes earlier. If the cut made face 10, row 20 copying 10 is added, and then row
        // 30 copying 20.
        forAllHists<FaceHist>(maker->getFaceHists(), [&](int id, const FaceHist& face) {
            if (isOfCut(face))
                faces.insert(id);
        });
        forAllHists<EdgeHist>(maker->getEdgeHists(), [&](int id, const EdgeHist& edge) {
            if (isCopyOfCut(edge))
                edges.insert(id);
        });
    }
    // Rows to keep are collected in new tables, because the loops are still reading the old ones.
    // The swaps therefore come last.
    GeomHistTable otherFaces(FaceHist::Size), otherEdges(EdgeHist::Size);
    forAllHists<FaceHist>(maker->getFaceHists(), [&](int id, const FaceHist& face) {
        if (isOfCut(face))
            cut->appendFaceHist(id, face);
        else
            otherFaces.set(id, face.data());
    });
    forAllHists<EdgeHist>(maker->getEdgeHists(), [&](int id, const EdgeHist& edge) {
        if (isCopyOfCut(edge) || isWhereCutMeets(edge))
            cut->appendEdgeHist(id, edge);
        else
            otherEdges.set(id, edge.data());
    });
    GeomHistUpgraderAccess::swapFaceHists(maker, otherFaces);
    GeomHistUpgraderAccess::swapEdgeHists(maker, otherEdges);
}

// ---- One step per instance ------------------------------------------------------------------------------------------

// Replaces the old step, keeping its id and histories.
WallCutoutGStep* replaceByToday(Element& host, const WallCutoutGStepBase& old) {
    const auto* ofVoid = asKindOf<WallComplexCutoutGStep>(&old);
    const unsigned before = GeomHistUpgraderAccess::getVersion(old);
    // For an old version of 1 this gives 64 for a step that is not of a void, 8 for a void's step
    // that keeps faces, and 8 | 32 = 40 for one that doesn't. The multiplication binds before the
    // |. Results from 128 up are reported, but the conversion goes on.
    const unsigned version = !ofVoid ? before * 64 : ofVoid->keepsFaces() ? before * 8 : before * 8 | 32;
    if (version >= 128)
        A_WARN("Invalid version");
    Owner<WallCutoutGStep> today(new WallCutoutGStep(&host, old.getInsertId(), old.isExplicit()));
    today->assignBitFlags(old.getBitFlags());
    today->setGeneratorId(old.getId());
    GeomGenerator::copyHistory(today.get(), &old);
    GeomHistUpgraderAccess::setVersion(today.get(), version);
    WallCutoutGStep* result = today.release();
    // The caller's pointer to the old step must not be used after this.
    host.getGeomStepsForWrite().replaceGStep(old.getId(), result);
    return result;
}

// The step into which an instance's later cuts are merged. A null step means that none has been
// met yet, which is how a new map entry starts.
struct FirstCut {
    WallCutoutGStep* step = nullptr;
    const ARuntimeClass* formerClass = nullptr;
};

// The map leads from step ids to cut indexes. The first step met for an instance stays or is
// replaced; the later ones are merged into it and removed.
void mergeOldCutoutGSteps(Element& host, const kvo::Map<int, int>& cuts) {
    host.preTouch();
    GeomStepList& steps = host.getGeomStepsForWrite();
    kvo::Map<ElementId, FirstCut> firstCuts;  // by instance
    for (const auto& [stepId, index] : cuts) {
        auto* step = asKindOf<WallCutoutGStepBase>(steps.findGStepForWrite(stepId));
        if (!step) {
            A_WARN("No such GStep");
            continue;
        }
        // Of the shadow steps only that of cut 0 remains. It is not stamped here but by kShadows.
        if (asKindOf<WallShadowCutoutGStep>(step)) {
            if (index >= 1)
                steps.removeGStep(stepId);
            continue;
        }
        const bool isOfVoid = asKindOf<WallComplexCutoutGStep>(step);
        if (!isOfVoid && !asKindOf<WallCutoutGStep>(step) && !asKindOf<FamilyHostCutoutGStep>(step))
            continue;
        // Must come before the stamping: rows are recognized by a key that is still -1, and the
        // rows moved here need the cut's number too.
        if (asKindOf<FamilySymbol>(&host))
            moveCutHistoriesIntoGStep(steps, step);
        // Cut 2 gets 4 for a solid and 5 for a void. Each step is stamped before its histories are
        // joined with others, since afterwards the cuts could not be told apart.
        stampCut(step, 2 * index + int(isOfVoid));

        FirstCut& first = firstCuts[step->getInsertId()];
        const ARuntimeClass* itsClass = step->getRuntimeClass();
        if (!first.step) {
            // Saved before the replacement, after which the step's class is WallCutoutGStep
            // whatever it was before.
            first.formerClass = itsClass;
            first.step = asKindOf<WallCutoutGStep>(step);
            if (first.step)
                first.step->markMyAtomTouched();
            else
                first.step = replaceByToday(host, *step);
            continue;
        }
        // Histories are joined only between steps that had the same class. For a different class
        // only a journal entry is written, and the step is removed without its histories.
        if (first.formerClass == itsClass)
            first.step->appendHistory(*step);
        else
            FYI::fyiComment(AString("Cutout GSteps of different class: host ") + host.getRuntimeClass()->getName() +
                            AString::format(" %d, step ", host.getId().getInt()) + itsClass->getName() +
                            AString::format(" %d, insert %d, cut %d is not of class ", stepId,
                                            step->getInsertId().getInt(), index) +
                            first.formerClass->getName());
        steps.removeGStep(stepId);
    }
}

}  // namespace

static const Upgrade kCutouts("upgradeWallCutoutGSteps", 1176, [](ADocument& doc) {
    // Takes the notes out of the document and leaves empty ones, as the indexes have no use after
    // this conversion.
    const OldCutIndexes old = std::exchange(getUpgradeNotes<OldCutIndexes>(&doc), {});
    for (const auto& [hostId, cuts] : old.ofHosts)
        if (Element* host = doc.getElement(hostId))
            mergeOldCutoutGSteps(*host, cuts);
});

// Needs kCutouts to have run: it looks for the other wall's step by its old id and expects it to
// be a WallCutoutGStep by now. The number 0 is that of cut 0 of a solid, the only cut whose shadow
// steps were left.
static const Upgrade kShadows("WallCutoutGStepBrondar", 1177, [](ADocument& doc) {
    for (Element* wall : getAll<Element>(doc)) {
        Arr<const WallShadowCutoutGStep*> shadows;
        if (!WallShadowCutoutGStep::hasShadowCutoutSteps(wall, &shadows))
            continue;
        wall->preTouch();
        for (const WallShadowCutoutGStep* shadow : shadows) {
            const Element* other = doc.getElement(shadow->getOtherWallId());
            if (!other)
                A_WARN("While upgrading WallShadowCutoutGStep: OtherWall gone!");
            else if (other->hasGeomSteps() &&
                     asKindOf<WallCutoutGStep>(other->getGeomSteps().findGStep(shadow->getOtherStepId())))
                stampCut(wall->getGeomStepsForWrite().findGStepForWrite(shadow->getId()), 0);
        }
    }
});
