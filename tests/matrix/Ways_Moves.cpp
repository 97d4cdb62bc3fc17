// Operations that move the subject as a whole, or create copies of it elsewhere: moving, rotating, mirroring, pasting,
// groups and arrays.
#include "Ways.h"

#include "Replico/BaseArray.h"

#include <numbers>

namespace {

using Ids = std::set<ElementId>;

// A transform in plan, and the operation that applies it to elements.
struct Motion {
    const char* name;
    XYZ shift;
    // An angle other than 0 takes precedence over the mirror, and the shift counts only if there
    // is neither. The mirror needs -1 for "none", since 0 is a direction in its own right: its
    // normal is (1, 0, 0), so x changes its sign.
    double angle = 0, mirrorAt = -1;  // in degrees; the direction of the mirror's normal

    // The transform that the checks expect. It must choose between the cases in the same order as
    // apply, or correct results would be reported as flaws. The point has no effect on a plain
    // shift.
    Trf about(const XYZ& point) const {
        Trf way;
        if (angle != 0)
            way.setToRotationAtPoint(point, {0, 0, 1}, radians(angle));
        else if (mirrorAt >= 0)
            way.setMirrorTrf(point, normal());
        else
            way = Trf::translation(shift);
        return way;
    }
    // Does the same to real elements, each case with the operation made for it, so that rotating
    // and mirroring are tried and not only general transforms.
    Err apply(ADocument* doc, const Ids& ids, const XYZ& point) const {
        if (angle != 0)
            return rotateElements(doc, setOf(ids), GLine(point, point + XYZ(0, 0, 1)), radians(angle));
        if (mirrorAt >= 0)
            return mirrorElements(doc, setOf(ids), Plane(normal(), point));
        return transformElements(doc, setOf(ids), Trf::translation(shift));
    }

private:
    static double radians(double degrees) { return degrees * std::numbers::pi / 180; }
    // A unit vector in plan, turned from the x axis: 25 degrees give about (0.906, 0.423, 0).
    XYZ normal() const { return {std::cos(radians(mirrorAt)), std::sin(radians(mirrorAt)), 0}; }
};
// The angles of 37 and 25 degrees bring elements out of line with the axes, while 90 and 0 keep
// them aligned.
const Motion kMoved{"moved", {40, 25, 0}}, kTurned{"turned 90", {}, 90}, kTurnedAskew{"turned 37", {}, 37},
    kMirrored{"mirrored", {}, 0, 0}, kMirroredAskew{"mirrored askew", {}, 0, 25};
// The pivot of the motions, except in moveAlone and makeRing. As it lies away from the origin,
// elements there also change their place: (0, 0, 0) goes to (-35, 45, 0) when turned by 90 degrees
// and to (-80, 0, 0) when mirrored.
const XYZ kCentre(-40, 5, 0);

// ---- Moving
void leaveAlone(Trial& t) {
    // Nothing has been changed at this point, so any difference comes from the scene or the
    // measuring and not from an operation.
    t.expectAsBefore();
    if (!t.flaw().empty())  // only reported here
        t.complain("computed anew, " + t.flaw());
}
void shiftAlone(Trial& t) {
    // This step keeps the subject on its host, so a plain shift is expected. It must not be zero,
    // which goesAlone ensures.
    const Trf way = Trf::translation(t.scene.stepOnHost);
    if (t.change([&] { return transformElements(&t.scene.doc, setOf(t.scene.subject), way); }))
        t.expectMoved(t.subject(), way);
}
// The subject must leave its host, or there must be a message with the reason. It may drop to another height and lose
// its cuts.
void leaveHost(Trial& t) {
    // A refused change is a valid outcome here, so it ends the check without a complaint.
    if (!t.change([&] {
            return transformElements(&t.scene.doc, setOf(t.scene.subject), Trf::translation(t.scene.stepOffHost));
        }))
        return;
    const Looks now = measureLooks(t.scene.doc);
    // Only the distance in plan counts, with a generous limit of 1, because another height or lost
    // cuts also shift the middle. An element that has vanished is reported as well.
    for (const ElementId id : t.subject()) {
        const Look& look = t.before().at(id);
        const auto found = now.find(id);
        if (found == now.end() ||
            vecDist2d(found->second.shape.middle(), look.shape.middle() + t.scene.stepOffHost) > 1)
            t.complain(look.kind + " has not left its host", id);
    }
}
void moveAlone(Trial& t, const Motion& motion) {
    // The pivot is slightly beside the middle, so the subject is shifted as well as turned. At 90
    // degrees, its middle moves by (0.5, -0.1, 0).
    const XYZ middle = t.middle() + XYZ(0.3, 0.2, 0);
    if (t.change([&] { return motion.apply(&t.scene.doc, t.scene.subject, middle); }))
        t.expectMoved(t.subject(), motion.about(middle));
}
void moveTogether(Trial& t, const Motion& motion) {
    if (t.change([&] { return motion.apply(&t.scene.doc, t.scene.all(), kCentre); }))
        t.expectMoved(t.everything(), motion.about(kCentre));
}
void moveHost(Trial& t, const Motion& motion) {
    // Only the base is moved below, and everything else is expected to follow. Where the subject
    // stays behind by design, its elements are taken out of the expected set.
    Ids ids = t.everything();
    if (t.scene.staysWhenBaseMoves)
        for (const ElementId id : t.subject())
            ids.erase(id);
    // Remembered for later operations: getOther then doesn't offer another level for the subject.
    t.scene.lostItsFloor = t.scene.staysWhenBaseMoves;
    if (t.change([&] { return motion.apply(&t.scene.doc, t.scene.base, kCentre); }))
        t.expectMoved(ids, motion.about(kCentre));
}
void moveThereAndBack(Trial& t, const Motion& there, const Motion& back) {
    // The way back is only tried if the way there succeeded, and the two motions must cancel each
    // other out. A mirroring does so with itself.
    if (t.change([&] { return there.apply(&t.scene.doc, t.scene.all(), kCentre); }) &&
        t.change([&] { return back.apply(&t.scene.doc, t.scene.all(), kCentre); }))
        t.expectAsBefore();
}
void openAndMove(Trial& t, const Motion& motion) {
    const TempFile file;
    DocumentFile::saveAs(&t.scene.doc, file.path);
    // Owns the opened document until the checks are done. The ids of the scene are used in it
    // unchanged, so this relies on ids surviving saving and opening.
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    Ids ids = t.scene.all();
    // What holds the bystanders is moved too, so that they can come along. A holder that is in the
    // set already is not added twice.
    for (const ElementId id : t.scene.bystanders)
        ids.insert(t.scene.findHolder(id));
    // The change takes place in the opened document, which is why it is passed along; the scene
    // itself stays as it was and serves as the standard.
    if (t.change([&] { return motion.apply(opened.get(), ids, kCentre); }, opened.get()))
        t.expectCopiesIn(*opened, {motion.about(kCentre)}, true);
}

// ---- Copying
void pasteAlone(Trial& t) {
    t.stayOnBase();
    const Trf way = Trf::translation(t.scene.stepOnHost);
    if (t.change([&] { return paste(t.scene, t.scene.subject, &t.scene.doc, way); }))
        t.expectCopies(t.subject(), {way});
}
void copyAndMove(Trial& t, const Motion& motion) {
    // Maps each original to its copy. Only the copies are moved afterwards, so the originals must
    // remain in their place.
    kvo::Map<ElementId, ElementId> copies;
    if (t.change([&] {
            // Copying and moving share one change, so the copies don't remain on top of the
            // originals as a finished step of its own.
            if (const Err err = copyElementsInPlace(&t.scene.doc, nullptr, listOf(t.scene.all()), &copies))
                return err;
            Ids ids;
            for (const auto& [from, to] : copies)
                ids.insert(to);
            return motion.apply(&t.scene.doc, ids, kCentre);
        }))
        t.expectCopies(t.everything(), {motion.about(kCentre)});
}
void pasteTransformed(Trial& t, const Motion& motion) {
    // Here the paste itself applies the transform, whereas copyAndMove moves the copies
    // afterwards. Both are held to the same expectation.
    if (t.change([&] { return paste(t.scene, t.scene.all(), &t.scene.doc, motion.about(kCentre)); }))
        t.expectCopies(t.everything(), {motion.about(kCentre)});
}

// Another project with the same storeys.
struct OtherProject {
    ADocument doc;
    explicit OtherProject(const Scene& s) {
        change(doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            // The new project gets its own storeys, which are then set to the heights of the
            // scene, one by one. The scene must have at least as many. Equal heights matter
            // because the copies are expected at the same height as the originals.
            const std::vector<Level*> storeys = Scene::addStoreys(&doc);
            for (size_t i = 0; i < storeys.size(); ++i)
                storeys[i]->setElevation_(s.storeys[i]->getElevation());
        });
    }
};
void pasteElsewhere(Trial& t, const Motion& motion) {
    // Must outlive the paste and the checks, which both use its document.
    OtherProject other(t.scene);
    if (t.change([&] { return paste(t.scene, t.scene.all(), &other.doc, motion.about(kCentre)); }, &other.doc))
        t.expectCopiesIn(other.doc, {motion.about(kCentre)});
}
void pasteElsewhereAndSave(Trial& t, bool hasFamilies) {
    OtherProject other(t.scene);
    // With this, the paste meets families that the project has already; without it, the list is
    // empty and the paste has to bring them.
    for (const AString& path : hasFamilies ? t.scene.familyFiles : std::vector<AString>())
        Drawing(&other.doc).load(path);
    // Drops the reports from loading, so they aren't taken for reports from the paste.
    ReportSinks::clear();
    if (t.change([&] { return paste(t.scene, t.scene.all(), &other.doc, Trf()); }, &other.doc)) {
        t.expectCopiesIn(other.doc, {Trf()});
        t.expectLasting(&other.doc);
    }
}
void pasteOften(Trial& t, bool isElsewhere) {
    OtherProject other(t.scene);
    // Both documents can be the target, but the originals come from the scene in either case.
    ADocument* to = isElsewhere ? &other.doc : &t.scene.doc;
    const std::vector<Trf> ways = {kMoved.about(kCentre), kMirrored.about(kCentre),
                                   Trf::translation({0, -200, 0})};  // this also avoids arrays
    // Each paste is a change of its own, so the later ones find the copies of the earlier ones in
    // the document. The check at the end wants all three copies at once.
    for (const Trf& way : ways)
        if (!t.change([&] { return paste(t.scene, t.scene.all(), to, way); }, to))
            return;
    if (isElsewhere)
        t.expectCopiesIn(other.doc, ways);
    else
        t.expectCopies(t.everything(), ways);
}

// ---- Groups and arrays
Err placeGroup(Scene& s, const Ids& ids, const Trf& way) {
    // The given elements become the first placement, and place adds a second one, transformed by
    // the way. So there is one copy to expect. Null from either step counts as failure.
    ElementGroup* group = ElementGroup::create(&s.doc, listOf(ids), "Group");
    return group && group->place(way) ? Err_Success : Err_Failure;
}
void groupAlone(Trial& t) {
    t.stayOnBase();
    const Trf way = Trf::translation(t.scene.stepOnHost);
    if (t.change([&] { return placeGroup(t.scene, t.scene.subject, way); }))
        t.expectCopies(t.subject(), {way});
}
void placeGroupTransformed(Trial& t, const Motion& motion) {
    if (t.change([&] { return placeGroup(t.scene, t.scene.all(), motion.about(kCentre)); }))
        t.expectCopies(t.everything(), {motion.about(kCentre)});
}
void placeAndUngroup(Trial& t) {
    const Trf there = kTurnedAskew.about(kCentre);
    // Filled only if both placements exist, and used by the second change, which runs only if the
    // first one succeeded.
    Arr<ElementId> groups;
    if (t.change([&] {
            ElementGroup* first = ElementGroup::create(&t.scene.doc, listOf(t.scene.all()), "Group");
            const ElementGroup* second = first ? first->place(there) : nullptr;
            if (second)
                groups = {first->getId(), second->getId()};
            return second ? Err_Success : Err_Failure;
        }) &&
        t.change([&] {
            // Deleting the two groups must leave their members behind, since the check looks for
            // the originals and the copies.
            t.scene.doc.deleteElementsAndChildren(groups);
            return Err_Success;
        }))
        t.expectCopies(t.everything(), {there});
}
void moveGroup(Trial& t, const Motion& motion) {
    // Stays invalid if no group was made, which turns the first change into a failure. The second
    // change moves nothing but the group, yet all its members must follow.
    ElementId group;
    if (t.change([&] {
            if (const auto* made = ElementGroup::create(&t.scene.doc, listOf(t.scene.all()), "Group"))
                group = made->getId();
            return group.isValid() ? Err_Success : Err_Failure;
        }) &&
        t.change([&] { return motion.apply(&t.scene.doc, {group}, kCentre); }))
        t.expectMoved(t.everything(), motion.about(kCentre));
}
Err modify(Scene& s, ElementGroup* group, const Trf& way) {
    // The subject must be moved between the beginning and the end of the modification, so that
    // finishing it can update the other placements.
    group->beginModification();
    const Err err = transformElements(&s.doc, setOf(s.subject), way);
    return err ? err : group->finishModification();
}
void moveMember(Trial& t, const Motion& motion) {
    // The member moves by a part of the step along its host: with a step of (10, 0, 0), by (3, 0,
    // 0). This must show in the original and, transformed accordingly, in the other placement.
    const Trf there = motion.about(kCentre), way = Trf::translation(0.3 * t.scene.stepOnHost);
    // Set in the first change and used in the second, which is only reached if the group exists.
    ElementGroup* group = nullptr;
    if (t.change([&] {
            group = ElementGroup::create(&t.scene.doc, listOf(t.scene.all()), "Group");
            return group && group->place(there) ? Err_Success : Err_Failure;
        }) &&
        t.change([&] { return modify(t.scene, group, way); }))
        t.expectMovedCopies(t.subject(), way, there);
}

void moveInnerMember(Trial& t, const Motion& motion) {
    const Trf there = motion.about(kCentre), way = Trf::translation(0.3 * t.scene.stepOnHost);
    ElementGroup* inner = nullptr;
    if (t.change([&] {
            // The inner group holds the subject alone. The outer one is then made of the base and
            // the inner group itself, so the subject is nested two levels deep.
            inner = ElementGroup::create(&t.scene.doc, listOf(t.scene.subject), "Inner");
            if (!inner)
                return Err_Failure;
            // The id of the inner group stands in for its members, which must not be listed
            // separately.
            Ids all = t.scene.base;
            all.insert(inner->getId());
            return placeGroup(t.scene, all, there);
        }) &&
        t.change([&] { return modify(t.scene, inner, way); }))
        t.expectMovedCopies(t.subject(), way, there);
}

// The count includes the original, so 3 leads to two copies.
Err repeat(Scene& s, const Ids& ids, const Trf& step, int count) {
    return BaseArray::create(&s.doc, listOf(ids), step, count) ? Err_Success : Err_Failure;
}
// A subject on its own must stay on its host, so it uses the step that fits there. Whole scenes
// are set 60 apart along y.
Trf getStep(const Scene& s, bool isAlone) { return Trf::translation(isAlone ? s.stepOnHost : XYZ(0, 60, 0)); }
void makeRow(Trial& t, bool isAlone) {
    if (isAlone)
        t.stayOnBase();
    const Trf step = getStep(t.scene, isAlone);
    // The third element is two steps from the first: with whole scenes, the copies are 60 and 120
    // away.
    if (t.change([&] { return repeat(t.scene, isAlone ? t.scene.subject : t.scene.all(), step, 3); }))
        t.expectCopies(isAlone ? t.subject() : t.everything(), {step, step * step});
}
void changeCount(Trial& t) {
    t.stayOnBase();
    // Shared by the three changes, each of which runs only if the one before it succeeded.
    BaseArray* row = nullptr;
    if (t.change([&] {
            // The row has three elements, then four, then two. In the end only the copy one step
            // away may remain.
            row = BaseArray::create(&t.scene.doc, listOf(t.scene.subject), Trf::translation(t.scene.stepOnHost), 3);
            return row ? Err_Success : Err_Failure;
        }) &&
        t.change([&] { return row->setCount(4); }) && t.change([&] { return row->setCount(2); }))
        t.expectCopies(t.subject(), {Trf::translation(t.scene.stepOnHost)});
}
void moveFirstOfRow(Trial& t, bool isAlone) {
    if (isAlone)
        t.stayOnBase();
    // The first one moves backwards, away from the second, and the whole row must follow. With a
    // step of (10, 0, 0), the elements go from 0, 10 and 20 to -3, 7 and 17.
    const Trf step = getStep(t.scene, isAlone), way = Trf::translation(-0.3 * t.scene.stepOnHost);
    const Ids ids = isAlone ? t.scene.subject : t.scene.all();
    if (t.change([&] { return repeat(t.scene, ids, step, 3); }) &&
        t.change([&] { return transformElements(&t.scene.doc, setOf(ids), way); }))
        t.expect(isAlone ? t.subject() : t.everything(), way, {step * way, step * step * way});
}
void makeRing(Trial& t) {
    // Four elements at 90 degrees close the circle. From (0, 0, 0), the copies go to (95, -85, 0),
    // (180, 10, 0) and (85, 95, 0).
    const Trf step = Motion{"", {}, 90}.about({90, 5, 0});  // far enough away that the copies don't overlap
    if (t.change([&] { return repeat(t.scene, t.scene.all(), step, 4); }))
        t.expectCopies(t.everything(), {step, step * step, step * step * step});
}

// ---- The next storey
double getRise(const Scene& s) { return s.upper->getElevation() - s.ground->getElevation(); }
Trf upstairs(const Scene& s) { return Trf::translation({0, 0, getRise(s)}); }
// Needs a storey above the present one, which goesUpstairs ensures. The level is passed to the
// paste along with the transform.
Err pasteUpstairs(Scene& s, const Trf& way) { return paste(s, s.all(), &s.doc, way, s.storeys[s.storey + 1]->getId()); }
void pasteUpstairsMirrored(Trial& t) {
    t.goUpstairs();
    // Lifts and mirrors in a single transform, so the paste must handle a new level and a mirrored
    // copy at the same time.
    const Trf way = upstairs(t.scene) * kMirrored.about(kCentre);
    if (t.change([&] { return pasteUpstairs(t.scene, way); }))
        t.expectCopies(t.everything(), {way});
}
// Elements copied to the next storey must follow its level.
void expectToRise(Trial& t) {
    // Measured when the copies exist already but their storey has not been raised yet.
    const Looks looks = measureLooks(t.scene.doc);
    if (!t.change([&] {
            // Raises the storey above the present one and all those higher up. For a scene on
            // storey 1 this begins with 2, or with 1 itself if the scene starts one storey lower.
            for (size_t storey = t.scene.storey + !t.scene.startsOneStoreyLower; storey < t.scene.storeys.size();
                 ++storey)
                t.scene.storeys[storey]->setElevation_(t.scene.storeys[storey]->getElevation() + 1);
            return Err_Success;
        }))
        return;
    const Looks now = measureLooks(t.scene.doc);
    for (const auto& [id, look] : looks) {
        const auto risen = now.find(id);
        // Originals are known from before the copying and are skipped, so only the copies have to
        // rise.
        if (t.before().count(id))
            continue;
        if (risen == now.end())
            t.complain(look.kind + " is gone", id);
        else if (const double off = risen->second.shape.distanceTo(look.shape.moved(Trf::translation({0, 0, 1})));
                 off > 1e-3)
            t.complain(look.kind + " is " + say(off) + " off when its storey is raised by 1", id);
    }
}

}  // namespace

std::vector<Way> listMoves() {
    // Conditions for the operations.
    const auto goesAlone = [](const Scene& s) { return !vecIsNull(s.stepOnHost); };
    const auto turnsAlone = [](const Scene& s) { return s.turns; };
    const auto isCarried = [](const Scene& s) { return !s.base.empty() && s.followsBase; };
    const auto goesUpstairs = [](const Scene& s) {  // requires storeys of equal height, with one more above
        // All neighbouring storeys must be as far apart as ground and upper: 0, 10 and 20 fit, 0,
        // 10 and 25 don't. Otherwise a copy lifted by that height would miss its new level.
        for (size_t i = 1; i < s.storeys.size(); ++i)
            if (std::abs(s.storeys[i]->getElevation() - s.storeys[i - 1]->getElevation() - getRise(s)) > 1e-9)
                return false;
        // With three storeys, the scene may be on 0 or 1 but not on 2.
        return s.storey + 1 < static_cast<int>(s.storeys.size());
    };
    // Captures by value, as the condition is still used after this function has returned.
    const auto risesUpstairs = [=](const Scene& s) { return s.isRaised && goesUpstairs(s); };

    std::vector<Way> ways = {
        {"left alone", leaveAlone},
        {"moved alone", shiftAlone, goesAlone},
        {"turned there and back",
         [](Trial& t) {
             moveThereAndBack(t, {"", {}, -60}, {"", {}, 60});  // where there are no copies
         }},
        {"mirrored there and back", [](Trial& t) { moveThereAndBack(t, kMirroredAskew, kMirroredAskew); }},
        {"off its host", leaveHost,
         [](const Scene& s) { return !vecIsNull(s.stepOnHost) && !vecIsNull(s.stepOffHost) && !s.base.empty(); }, true},
        {"pasted alone", pasteAlone, goesAlone},
        {"pasted twice", [](Trial& t) { pasteOften(t, false); }},
        {"into another project", [](Trial& t) { pasteElsewhereAndSave(t, false); }},
        {"into a project with the family", [](Trial& t) { pasteElsewhereAndSave(t, true); }},
        {"into another project twice", [](Trial& t) { pasteOften(t, true); }},
        {"group alone", groupAlone, goesAlone},
        {"row", [](Trial& t) { makeRow(t, false); }},
        {"row alone", [](Trial& t) { makeRow(t, true); }, goesAlone},
        {"row, the first moved", [](Trial& t) { moveFirstOfRow(t, false); }, goesAlone},
        {"row alone, the first moved", [](Trial& t) { moveFirstOfRow(t, true); }, goesAlone},
        {"row alone, longer and shorter", changeCount, goesAlone},
        {"group placed and dissolved", placeAndUngroup},
        {"ring", makeRing},
        {"pasted upstairs, mirrored", pasteUpstairsMirrored, goesUpstairs},
    };
    // Binds a motion to a function that takes one. Both are copied into the work, because the
    // loops that call this are over by the time it runs. Without a condition, the way suits all
    // scenes.
    const auto add = [&](const std::string& name, void (*work)(Trial&, const Motion&), const Motion& motion,
                         std::function<bool(const Scene&)> fits = {}) {
        ways.push_back({name, [=](Trial& t) { work(t, motion); }, std::move(fits)});
    };
    for (const Motion& motion : {kMoved, kTurned, kTurnedAskew, kMirrored, kMirroredAskew}) {
        const std::string name = motion.name;
        // The plain shift of the subject is in the list above as "moved alone", with a step that
        // suits the host. A second entry with that name couldn't be reached through findWay, which
        // returns the first match.
        if (name != kMoved.name)
            add(name + " alone", moveAlone, motion, turnsAlone);
        add(name + " together", moveTogether, motion);
        add(name + " with its host", moveHost, motion, isCarried);
        add("copied, " + name, copyAndMove, motion);
        add("pasted, " + name, pasteTransformed, motion);
        add("into another project, " + name, pasteElsewhere, motion);
        add("group placed, " + name, placeGroupTransformed, motion);
    }
    for (const Motion& motion : {kMoved, kTurnedAskew, kMirrored}) {
        const std::string name = motion.name;
        add("opened again, " + name, openAndMove, motion);
        add("group " + name, moveGroup, motion);
        // These two move a member by a part of stepOnHost, so they need a step that is not zero.
        add("group " + name + ", a member moved", moveMember, motion, goesAlone);
        add("group " + name + ", a member of a group in it moved", moveInnerMember, motion, goesAlone);
    }
    // Three means to the same end: each must yield exactly one copy, on the next storey. That is
    // why the row has a count of 2.
    const struct {
        const char* name;
        Err (*work)(Scene&);
    } upwards[] = {
        {"pasted upstairs", [](Scene& s) { return pasteUpstairs(s, upstairs(s)); }},
        {"group upstairs", [](Scene& s) { return placeGroup(s, s.all(), upstairs(s)); }},
        {"row of storeys", [](Scene& s) { return repeat(s, s.all(), upstairs(s), 2); }},
    };
    for (const auto& [name, work] : upwards) {
        const auto go = [=](Trial& t) { return t.change([&] { return work(t.scene); }); };
        const auto goUp = [=](Trial& t) {
            // Called first, so that the way and the expectation below are derived from the scene
            // as it is afterwards.
            t.goUpstairs();
            if (go(t))
                t.expectCopies(t.everything(), {upstairs(t.scene)});
        };
        // Builds on goUp, including its check. The levels are only raised if the copying wasn't
        // refused, as there would be no copies to follow them.
        const auto goUpAndRise = [=](Trial& t) {
            goUp(t);
            if (!t.isRefused())
                expectToRise(t);
        };
        ways.push_back({name, goUp, goesUpstairs});
        // Needs a scene that follows its levels, in addition to the storeys that goesUpstairs asks
        // for.
        ways.push_back({std::string(name) + ", raised there", goUpAndRise, risesUpstairs});
    }
    return ways;
}
