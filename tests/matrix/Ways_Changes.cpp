// Operations that change something else while the subject stays in place: levels, hosts, families, options, phases and
// values.
#include "Ways.h"

#include "Kernova/Curves/CurveDriver.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "tests/support/Phases.h"

namespace {

using Ids = std::set<ElementId>;

// ---- Levels and hosts
void raiseLevels(Trial& t, double rise) {
    // Bystanders are added to the expected set, so they must rise by the same amount as the rest.
    Ids ids = t.everything();
    ids.insert(t.scene.bystanders.begin(), t.scene.bystanders.end());
    if (t.change([&] {
            // All storeys shift by the same amount, which keeps the heights between them. With a
            // rise of 0.5, storeys at 0 and 10 end up at 0.5 and 10.5; a negative rise lowers
            // them.
            for (Level* level : t.scene.storeys)
                level->setElevation_(level->getElevation() + rise);
            return Err_Success;
        }))
        t.expectMoved(ids, Trf::translation({0, 0, rise}));
}
void raiseGroup(Trial& t) {
    // The group is completed in a change of its own, so the levels rise in a second one, when the
    // group already exists. A null group becomes a failure, and then the levels are left alone.
    if (t.change([&] {
            return ElementGroup::create(&t.scene.doc, listOf(t.scene.all()), "Group") ? Err_Success : Err_Failure;
        }))
        raiseLevels(t, 2);
}
bool hasThinHost(const Scene& s) {
    // all_of is true for an empty base, so that case has to be ruled out first. Elements of the
    // base that are not hosts don't matter, but a single host that has the thick layers already
    // makes the scene unsuitable.
    return !s.base.empty() && std::ranges::all_of(s.base, [&](ElementId id) {
        const auto* host = s.doc.getElementAs<HostObj>(id);
        return !host || host->getTypeId() != s.thickLayers;
    });
}
bool hasWall(const Scene& s) {
    return std::ranges::any_of(s.base, [&](ElementId id) {
        // One such wall in the base is enough. A wall without a curve doesn't count, since
        // lengthenWall reads the ends of the curve.
        const auto* wall = s.doc.getElementAs<VWall>(id);
        return wall && wall->getCurve() && wall->getCurve()->curveType() == 1;
    });
}
bool giveLayers(Trial& t, ElementId type) {
    // All hosts of the base get the type within one change. The first error ends the loop and is
    // handed to change; elements that are not hosts are skipped.
    return t.change([&] {
        for (const ElementId id : t.scene.base)
            if (auto* host = t.scene.doc.getElementAs<HostObj>(id))
                if (const Err err = Drawing::changeType(host, type))
                    return err;
        return Err_Success;
    });
}
// The hosts get twice as thick, and so do the openings in them.
void thickenHost(Trial& t) {
    if (!giveLayers(t, t.scene.thickLayers))
        return;
    // Measured only after the change went through, and compared with the looks from the start. The
    // loop runs over the former elements, so one that has vanished is noticed, while one that is
    // new is not looked at.
    const Looks now = measureLooks(t.scene.doc);
    for (const auto& [id, look] : t.before()) {
        const auto found = now.find(id);
        if (found == now.end()) {
            t.complain(look.kind + " is gone", id);
        } else if (t.scene.doc.getElementAs<HostObj>(id) && t.scene.base.count(id)) {
            // Since the openings grow along with the host, its net volume must double exactly: 30
            // has to become 60, give or take 0.001. Only the volume is compared here, as the shape
            // itself is meant to differ.
            if (const double volume = found->second.shape.volume, wanted = 2 * look.shape.volume;
                std::abs(volume - wanted) > 1e-3)
                t.complain("the host, " + look.kind + ", has a volume of " + say(volume) + " not " + say(wanted), id);
        } else if (t.scene.bystanders.count(id) || (t.subject().count(id) && t.scene.whenThicker)) {
            // The subject must have moved by whenThicker, for instance because it sits on a face
            // that moves outwards. Bystanders must stay where they were, hence the zero vector. A
            // subject without whenThicker isn't checked at all, as the condition above leaves it
            // out.
            const XYZ way = t.subject().count(id) ? *t.scene.whenThicker : XYZ();
            if (const double off = found->second.shape.distanceTo(look.shape.moved(Trf::translation(way))); off > 1e-3)
                t.complain(look.kind + " is " + say(off) + " off, in the middle at " +
                               say(found->second.shape.middle()) + " not " + say(look.shape.middle() + way),
                           id);
        }
    }
}
void thickenHostAndBack(Trial& t) {
    // The way back gives the same layers to all hosts, so the comparison presumes that they had
    // this type at the start. If the first change is refused, the second one isn't tried.
    if (giveLayers(t, t.scene.thickLayers) && giveLayers(t, t.scene.layers))
        t.expectAsBefore();
}

void changeWallsAndBack(Trial& t, Err (*there)(VWall*), Err (*back)(VWall*)) {
    // Each direction is a change of its own, so the model is complete in between. When one of them
    // is refused, there is nothing to compare and the function ends early.
    for (const auto work : {there, back})
        if (!t.change([&] {
                for (const ElementId id : t.scene.base)
                    if (auto* wall = t.scene.doc.getElementAs<VWall>(id))
                        if (const Err err = work(wall))
                            return err;
                return Err_Success;
            }))
            return;
    t.expectAsBefore();
}
Err flipWall(VWall* wall) {
    // Flipping twice restores the wall, so this function serves as both directions of the
    // operation.
    wall->flip_(wall->getDocument());
    return Err_Success;
}
// The length is a template parameter so that each instance is a plain function, which is what
// changeWallsAndBack takes. A negative length shortens the wall.
template <int kLonger>
Err lengthenWall(VWall* wall) {
    const GCurve* curve = wall->getCurve();
    // Only the second end moves, along the wall's own direction. A wall from (0, 0, 0) to (10, 0,
    // 0) first ends at (13, 0, 0); its direction is still the same then, so -3 leads back to
    // exactly (10, 0, 0).
    const XYZ from = curve->getEnd(0), to = curve->getEnd(1);
    return wall->getCurveDriverForWrite()->setCurve(wall, GLine(from, to + kLonger * (to - from).unit()).copy(), true,
                                                    true);
}

Ids getHosts(const Scene& s) {
    // Starts from a copy of the base and drops what is not a host. The result can be empty, which
    // listChanges uses to leave out scenes without hosts.
    Ids hosts = s.base;
    std::erase_if(hosts, [&](ElementId id) { return !s.doc.getElementAs<HostObj>(id); });
    return hosts;
}
// The elements on them may or may not be deleted, too, so this only checks that the result is consistent.
void deleteThese(Trial& t, const Ids& ids) {
    // Whether the change succeeded is not looked at, because no comparison with the former state
    // follows.
    t.change([&] {
        t.scene.doc.deleteElementsAndChildren(listOf(ids));
        return Err_Success;
    });
}

// ---- Families and types
FamilyInstance* getComponent(const Trial& t, ElementId id) {
    // An instance without a master symbol is treated as no component, so callers can use the
    // symbol of a non-null result without another check.
    auto* component = t.scene.doc.getElementAs<FamilyInstance>(id);
    return component && component->getMasterFamilySymbol() ? component : nullptr;
}
void loadAgain(Trial& t) {
    setFamilyReloadAnswer({true, false, false});
    for (const AString& path : t.scene.familyFiles)
        t.scene.drawing.load(path);
    // Drops the reports that loading left behind, before the comparison.
    ReportSinks::clear();
    t.expectAsBefore();
}
// In the next version, each family has an additional box.
void loadNextVersion(Trial& t) {
    setFamilyReloadAnswer({true, true, false});
    // A set, so a family that several components share is saved and extended only once. Families
    // made in place are skipped here and again in the check below. The two conditions must agree:
    // a component whose family got no box would be reported as not showing it.
    Ids families;
    for (const ElementId id : t.subject())
        if (const FamilyInstance* component = getComponent(t, id);
            component && !component->getFamInstFamily()->isInPlace())
            families.insert(component->getFamInstFamily()->getId());
    // One folder takes the families as they are, the other one those with the box. The file names
    // are the same in both, so the folder alone decides which version gets loaded.
    const TempFile former, next;
    std::vector<AString> names;
    for (const ElementId id : families) {
        ProjectRef scratch;
        Owner<ADocument> family;
        // A true result means failure here. It ends the whole operation, as the later steps need
        // both versions of each family.
        if (LoadedFamilySaver(&t.scene.doc, id).exec(scratch, true, &family, nullptr))
            return t.complain("its family can't be saved");
        names.push_back("/" + t.scene.doc.getElementAs<Family>(id)->getName());
        // This has to be saved before the box is added, or the former version would contain it too
        // and loading it couldn't restore the start.
        DocumentFile::saveAs(family.get(), former.folder.c_str() + names.back());
        ::change(*family, [&] {
            Drawing d(family.get());
            // The sketch measures 0.6 by 1 and is extruded from 0 to 0.5, which makes a box with a
            // volume of 0.3. That is far more than the 0.001 by which the check below wants the
            // volume to grow.
            ExtrusionElem::create(
                family.get(),
                d.addSketch(d.addSketchPlane(d.addPlane(2, 0)), {{0.4, 3, 0}, {1, 3, 0}, {1, 4, 0}, {0.4, 4, 0}}), 0,
                0.5);
        });
        DocumentFile::saveAs(family.get(), next.folder.c_str() + names.back());
    }
    // A family that can't be loaded is reported with the reason, and the remaining ones are still
    // tried.
    const auto load = [&](const TempFile& from) {
        for (const AString& name : names)
            if (AString why; t.scene.drawing.load(from.folder.c_str() + name, &why))
                t.complain(std::string("it can't be loaded: ") + why.c_str());
    };
    load(next);
    // This must be measured between the two loads, the only time when the components show the box.
    // Without this check, the comparison at the end would also pass if neither load had any
    // effect.
    const Looks now = measureLooks(t.scene.doc);
    for (const ElementId id : t.scene.subject)
        if (const FamilyInstance* component = getComponent(t, id);
            component && !component->getFamInstFamily()->isInPlace() &&
            now.at(id).shape.volume < t.before().at(id).shape.volume + 1e-3)
            t.complain("it does not show what its next version has more");
    // Loading the former version takes the box away again, so all elements must look as they did
    // at the start.
    load(former);
    ReportSinks::clear();
    t.expectAsBefore();
}
void editInPlace(Trial& t) {
    for (const ElementId id : t.scene.all())
        if (FamilyInstance* component = getComponent(t, id); component && component->getFamInstFamily()->isInPlace()) {
            // Receives an id when editing is finished; it isn't used any further. Finishing comes
            // after the change that begins the editing, and only if that change went through. For
            // finishInPlaceFamily, a true result means failure.
            ElementId same;
            if (!t.change([&] { return beginEditingFamilyInPlace(&t.scene.doc, component); }) ||
                DLLAccess_Tarnhold::getInstance()->finishInPlaceFamily(&t.scene.doc, &same))
                return t.complain("it can't be edited in place");
        }
    t.expectAsBefore();
}
void changeType(Trial& t) {
    for (const ElementId id : t.scene.subject)
        if (const FamilyInstance* component = getComponent(t, id)) {
            // The id is remembered before the first change, since afterwards the component refers
            // to the other type.
            const ElementId former = component->getMasterFamilySymbol()->getId();
            // The other type must belong to the same family and be called "Large". If there is
            // none, the operation ends without a comparison.
            const Element* other = t.scene.drawing.findType(component->getFamInstFamily()->getName(), "Large");
            if (!other)
                return;
            // First to the other type, then back, each in a change of its own. The element is
            // looked up by its id anew each time instead of keeping a pointer across the changes.
            for (const ElementId type : {other->getId(), former})
                if (!t.change([&] { return Drawing::changeType(t.scene.doc.getElement(id), type); }))
                    return;
        }
    t.expectAsBefore();
}

// ---- Design options and phases
ElementId addOption(Scene& s) {
    // Creates the set and its option as new elements, so this must be called within a change, as
    // both callers do.
    return s.drawing.draw(new DesignOptionSet(&s.doc, "Set"))->addOption("Option")->getId();
}

void giveOption(Trial& t) {
    // This value differs from the start on purpose, so it must not count in the comparison.
    t.ignore({"Design Option"});
    if (t.change([&] {
            const ElementId option = addOption(t.scene);
            for (const ElementId id : t.scene.all())
                t.scene.doc.getElement(id)->setDesignOptionId(option);
            return DesignOptionMgr::getOrCreate(&t.scene.doc)->setActiveOption(option);  // for further operations
        }))
        t.expectAsBefore();
}
void pasteIntoOption(Trial& t) {
    t.ignore({"Design Option"});
    const Trf way = Trf::translation({40, 25, 0});
    // The option is made active in a change before the paste, so the copies are created while it
    // is active. The originals aren't assigned to it, which is why their option value is ignored
    // when they are compared with the copies.
    if (t.change([&] { return DesignOptionMgr::getOrCreate(&t.scene.doc)->setActiveOption(addOption(t.scene)); }) &&
        t.change([&] { return paste(t.scene, t.scene.all(), &t.scene.doc, way); }))
        t.expectCopies(t.everything(), {way});
}
template <class Work>
void usePhases(Trial& t, const Work& work) {
    // The work sets one of these two values, so they are left out of the comparison; all else must
    // stay the same.
    t.ignore({"Phase Created", "Phase Demolished"});
    if (t.change([&] {
            // Two phases are added, but only the id of the second one is passed to the work.
            addPhase(&t.scene.doc, "First");
            const ElementId later = addPhase(&t.scene.doc, "Later");
            for (const ElementId id : t.scene.all())
                work(t.scene.doc.getElement(id), later);
            return Err_Success;
        }))
        t.expectAsBefore();
}

// ---- Values
// The next choice after this value, from those offered to the user for the element.
int getOtherNumber(Scene& s, ElementId id, ElementId param, int value) {
    // Stays empty for a parameter without a list of choices, and then the last line of the
    // function decides.
    ComboChoiceList choices;
    if (const auto* combo = asKindOf<ParamDefCombo>(getParamDef(&s.doc, param))) {
        const Arr<ElementId> selected{id};
        combo->getChoiceList(&s.doc, &selected, &choices);
    }
    // Goes on to the first choice after the last one: of the choices 0, 1 and 2, the value 1 gives
    // 2, and 2 gives 0. A list with a single choice gives the same value again.
    for (int i = 0; i < choices.size(); ++i)
        if (choices[i].getInt() == value)
            return choices[(i + 1) % choices.size()].getInt();
    // Used if there is no list or the value isn't in it. It swaps 0 and 1, which suits yes/no
    // values, and lowers others by one, so 5 becomes 4.
    return value == 0 ? 1 : value - 1;
}
// A different value of the same type; null if there is none.
Owner<ParameterValue> getOther(Scene& s, ElementId id, ElementId param) {
    const Owner<ParameterValue> old = s.doc.getElement(id)->getParameterValue(param);
    // A value that carries an error counts as missing.
    if (!old || old->getErr())
        return nullptr;
    const ParameterValue& value = *old;
    if (value.isDouble())
        return Owner<ParameterValue>(new DoubleParameterValue(value.asDouble() + 0.25));
    if (value.isInteger())
        return Owner<ParameterValue>(new IntegerParameterValue(getOtherNumber(s, id, param, value.asInteger())));
    if (value.isString())
        return Owner<ParameterValue>(new StringParameterValue("Something else"));
    // Of the references to elements, only levels are exchanged: the upper level for the third
    // storey, another one for the second. This needs at least three storeys, and upper has to be
    // the second for the result to differ. When moveHost has taken the base away from under the
    // subject, lostItsFloor is set and levels are left alone.
    if (s.doc.getElementAs<Level>(value.asElementId()) && !s.lostItsFloor)
        return Owner<ParameterValue>(
            new ElementIdParameterValue(s.storeys[value.asElementId() == s.upper->getId() ? 2 : 1]->getId()));
    return nullptr;
}
// Each modifiable value must survive other changes, and restoring the old value must leave no trace.
void changeValues(Trial& t, const Ids& ids) {
    ADocument& doc = t.scene.doc;
    for (const ElementId id : ids) {
        Arr<ElementId> params;
        doc.getElement(id)->publicListParams(&params);
        for (const ElementId param : params) {
            // Read before anything is set, because it is needed later to restore the parameter.
            const Owner<ParameterValue> old = doc.getElement(id)->getParameterValue(param);
            const Owner<ParameterValue> other = getOther(t.scene, id, param);
            // If the old value is missing, getOther returns null as well, so this check also
            // protects the uses of the old value below.
            if (!other || !doc.getElement(id)->isParameterModifiable(param) ||
                param == ANALYTIC_CONSTRUCTION_LOOKUP_TABLE)  // it only accepts names from a list
                continue;
            // Put together before the change, while the document still has its old value.
            const std::string what =
                "\"" + nameOfParam(doc, param) + "\" set from " + textOf(doc, *old) + " to " + textOf(doc, *other);
            // The free function change returns true on failure, unlike the method of Trial. A
            // value only counts as set if the change went through, the parameter took it and no
            // message was told.
            const auto set = [&](const ParameterValue& value) {
                Err err = Err_Success;
                return !change(doc, [&] { err = doc.getElement(id)->setParameterValue(param, &value); }) && !err &&
                       told().empty();
            };
            // A value that is refused is not a flaw; the checks are then skipped and only the
            // undoing below remains.
            if (set(*other)) {
                // An element can accept a value and still store another one, so it is read back.
                // Comparing texts tolerates differences that the text doesn't show.
                const Owner<ParameterValue> now = doc.getElement(id)->getParameterValue(param);
                if (!now || textOf(doc, *now) != textOf(doc, *other))
                    t.complain(what + " is " + (now ? textOf(doc, *now) : "nothing"));
                const Looks looks = measureLooks(doc);
                // Everything is marked as touched so that it is computed again. The result must
                // match the one that setting the value alone has led to; otherwise some dependent
                // element was not updated.
                change(doc, [&] { markAllAtomsTouched(&doc); });
                if (const std::string difference = differenceOf(looks, measureLooks(doc)); !difference.empty())
                    t.complain(what + " and computed anew, " + difference);
                // Compared with the looks from before the operation, not with those taken above.
                // This works for each parameter because the loop below has undone the previous
                // one.
                if (set(*old))
                    if (const std::string difference = differenceOf(t.before(), measureLooks(doc)); !difference.empty())
                        t.complain(what + " and back, " + difference);
            }
            // Undoes everything there is, until undo returns false. So the history must begin with
            // the state that before() describes. Nothing made here has to be kept, unlike the
            // group in changeMembers.
            while (doc.getTransactions().undo())
                continue;
        }
    }
}

// Parameters that follow from the position of a component. The second component of a row doesn't keep them when the
// first one moves. This list is independent of Repeated::DescribesPosition in the module's tables: add new parameters
// of that kind here, too.
bool describesPosition(ElementId param) {
    // Built on the first call and then kept, as the function is asked about many parameters.
    static const std::set<ElementId> params = {
        FAMILY_BASE_LEVEL_OFFSET_PARAM,
        FAMILY_LEVEL_PARAM,
        FAMILY_TOP_LEVEL_OFFSET_PARAM,
        FLEXIBLE_INSTANCE_FLIP,
        INSTANCE_OFFSET_POS_PARAM,
        INSTANCE_REFERENCE_LEVEL_PARAM,
        INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM,
        STRUCTURAL_BEAM_END0_ELEVATION,
        STRUCTURAL_BEAM_END1_ELEVATION,
        // The attached ends of beams and columns.
        COLUMN_BASE_ATTACHMENT_OFFSET_PARAM,
        COLUMN_TOP_ATTACHMENT_OFFSET_PARAM,
        STRUCTURAL_ATTACHMENT_BASE_DISTANCE,
        STRUCTURAL_ATTACHMENT_BASE_RATIO,
        STRUCTURAL_ATTACHMENT_BASE_REFERENCEDEND,
        STRUCTURAL_ATTACHMENT_BASE_TYPE,
        STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE,
        STRUCTURAL_ATTACHMENT_END_REFELEMENT_END,
        STRUCTURAL_ATTACHMENT_END_TYPE,
        STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE,
        STRUCTURAL_ATTACHMENT_END_VALUE_ELEVATION,
        STRUCTURAL_ATTACHMENT_END_VALUE_RATIO,
        STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE,
        STRUCTURAL_ATTACHMENT_START_REFELEMENT_END,
        STRUCTURAL_ATTACHMENT_START_TYPE,
        STRUCTURAL_ATTACHMENT_START_VALUE_DISTANCE,
        STRUCTURAL_ATTACHMENT_START_VALUE_ELEVATION,
        STRUCTURAL_ATTACHMENT_START_VALUE_RATIO,
        STRUCTURAL_ATTACHMENT_TOP_DISTANCE,
        STRUCTURAL_ATTACHMENT_TOP_RATIO,
        STRUCTURAL_ATTACHMENT_TOP_REFERENCEDEND,
        STRUCTURAL_ATTACHMENT_TOP_TYPE,
        STRUCTURAL_BEAM_END_ATTACHMENT_DISTANCE,
        STRUCTURAL_BEAM_END_ATTACHMENT_REFCOLUMN_END,
        STRUCTURAL_BEAM_END_ATTACHMENT_TYPE,
        STRUCTURAL_BEAM_START_ATTACHMENT_DISTANCE,
        STRUCTURAL_BEAM_START_ATTACHMENT_REFCOLUMN_END,
        STRUCTURAL_BEAM_START_ATTACHMENT_TYPE,
    };
    return params.count(param) > 0;
}
// A value set in one placement of a group must appear in all others. Door numbers are excluded because they are unique.
void changeMembers(Trial& t) {
    ADocument& doc = t.scene.doc;
    const Trf way = Trf::translation({40, 25, 0});
    // The id is kept rather than a pointer, because the group is looked up again after each round
    // of undoing.
    ElementId groupId;
    if (!t.change([&] {
            ElementGroup* made = ElementGroup::create(&doc, listOf(t.scene.all()), "Group");
            groupId = made ? made->getId() : ElementId();
            return made && made->place(way) ? Err_Success : Err_Failure;
        }))
        return;
    // Counted when the group exists. The loop at the end undoes down to this number, so the group
    // with its two placements remains for the next parameter.
    const int steps = doc.getTransactions().getNumUndoSteps();
    for (const ElementId id : t.scene.subject) {
        // Stays empty for elements that are not components, which are thus skipped.
        Arr<ElementId> params;
        if (doc.getElementAs<FamilyInstance>(id))
            doc.getElement(id)->publicListParams(&params);
        for (const ElementId param : params) {
            const Owner<ParameterValue> other = getOther(t.scene, id, param);
            if (!other || !doc.getElement(id)->isParameterModifiable(param) || param == DOOR_NUMBER)
                continue;
            Err err = Err_Success;
            // A refusal can show up in two ways: the change fails, or setting the value returns an
            // error. Both are checked below.
            const bool isRefused = change(doc, [&] {
                auto* group = doc.getElementAs<ElementGroup>(groupId);
                // The value is set while the group is being modified, so that finishing the
                // modification can bring it to the other placement.
                group->beginModification();
                err = doc.getElement(id)->setParameterValue(param, other.get());
                group->finishModification();
            });
            const Looks now = measureLooks(doc);
            const std::string name = nameOfParam(doc, param);
            // An element without such a value gives an empty text, so two elements that both lack
            // it still match.
            const auto valueOf = [&](const Look& look) {
                const auto found = look.values.find(name);
                return found == look.values.end() ? "" : found->second;
            };
            // All original elements are checked, not just the changed one, since the value can
            // affect others too. Elements that are gone now are passed over.
            for (const ElementId member : t.everything()) {
                const auto own = now.find(member);
                if (isRefused || err || own == now.end())
                    continue;
                // The twin is sought where the original is now, shifted by the distance between
                // the placements: for a middle at (1, 2, 0) that is (41, 27, 0). Starting from the
                // present shape allows for values that change the shape. Kind, place, volume and
                // value must all match in one and the same element.
                const Shape due = own->second.shape.moved(way);
                if (std::ranges::none_of(now, [&](const auto& pair) {
                        const Look& look = pair.second;
                        return look.kind == own->second.kind && look.shape.distanceTo(due) < 1e-3 &&
                               std::abs(look.shape.volume - due.volume) < 1e-3 && valueOf(look) == valueOf(own->second);
                    }))
                    t.complain(own->second.kind + " has no twin when \"" + name + "\" is " + textOf(doc, *other));
            }
            while (doc.getTransactions().getNumUndoSteps() > steps)
                doc.getTransactions().undo();
        }
    }
}
void changeSecondOfRow(Trial& t) {
    ADocument& doc = t.scene.doc;
    const Ids ids = t.scene.all();
    ElementId row;
    if (!t.change([&] {
            // A row of two, the second one 60 further along y. The values are set in that second
            // one.
            const Element* made = BaseArray::create(&doc, listOf(ids), Trf::translation({0, 60, 0}), 2);
            row = made ? made->getId() : ElementId();
            return made ? Err_Success : Err_Failure;
        }))
        return;
    const int steps = doc.getTransactions().getNumUndoSteps();
    // Members are counted from 0, so 1 is the second one.
    const Arr<ElementId> second = doc.getElementAs<BaseArray>(row)->getMember(1);
    for (const ElementId id : second) {
        Arr<ElementId> params;
        if (doc.getElementAs<FamilyInstance>(id))
            doc.getElement(id)->publicListParams(&params);
        for (const ElementId param : params) {
            const Owner<ParameterValue> old = doc.getElement(id)->getParameterValue(param);
            const Owner<ParameterValue> other = getOther(t.scene, id, param);
            if (!other || !doc.getElement(id)->isParameterModifiable(param) || describesPosition(param))
                continue;
            Err err = Err_Success;
            // Here both kinds of refusal are joined in one flag.
            const bool isRefused =
                change(doc, [&] { err = doc.getElement(id)->setParameterValue(param, other.get()); }) || err;
            // Read back, since the stored value may differ from the one that was asked for.
            // Further checks use this stored value.
            const Owner<ParameterValue> set = doc.getElement(id)->getParameterValue(param);
            // The move is part of the condition, so it only happens when the value was accepted
            // without a message and really differs from the old one. An unchanged value would
            // prove nothing.
            if (!isRefused && told().empty() && set && !set->isEqual(*old) && !change(doc, [&] {
                    // Moving the first one slightly makes the row update the second, which must
                    // not lose the value it was given.
                    transformElements(&doc, setOf(ids), Trf::translation({0.3, 0.2, 0}));
                })) {
                const Owner<ParameterValue> now = doc.getElement(id)->getParameterValue(param);
                if (!now || textOf(doc, *now) != textOf(doc, *set))
                    t.complain("\"" + nameOfParam(doc, param) + "\" of the second was set to " + textOf(doc, *set) +
                               " and is " + (now ? textOf(doc, *now) : "nothing") + " when the first has moved");
            }
            // Takes back the move and the value but keeps the row, so the ids of the second one
            // can be used for the next parameter.
            while (doc.getTransactions().getNumUndoSteps() > steps)
                doc.getTransactions().undo();
        }
    }
}

Ids getTypes(const Trial& t) {
    // A set, so a type shared by several elements is tried once. Components contribute their
    // master symbol, other elements their type if they have a valid one.
    Ids types;
    for (const ElementId id : t.scene.subject)
        if (const FamilyInstance* component = getComponent(t, id))
            types.insert(component->getMasterFamilySymbol()->getId());
        else if (const ElementId type = t.scene.doc.getElement(id)->getTypeId(); type.isValid())
            types.insert(type);
    return types;
}

}  // namespace

std::vector<Way> listChanges() {
    const auto isRaised = [](const Scene& s) { return s.isRaised; };
    // Each row has a name, the work, an optional condition and a mark for operations that must
    // come last. An empty condition suits all scenes and is only written out where the mark
    // follows it.
    std::vector<Way> ways = {
        {"group, all levels raised", raiseGroup, isRaised},
        {"thicker host", thickenHost, hasThinHost},
        {"thicker host and back", thickenHostAndBack, hasThinHost},
        {"families loaded again", loadAgain},
        {"next version and back", loadNextVersion},
        {"edited in place", editInPlace},
        {"wall flipped there and back", [](Trial& t) { changeWallsAndBack(t, flipWall, flipWall); }, hasWall},
        {"wall longer and back", [](Trial& t) { changeWallsAndBack(t, lengthenWall<3>, lengthenWall<-3>); }, hasWall},
        {"host deleted", [](Trial& t) { deleteThese(t, getHosts(t.scene)); },
         [](const Scene& s) { return !getHosts(s).empty(); }, true},
        {"level deleted", [](Trial& t) { deleteThese(t, {t.scene.ground->getId()}); }, {}, true},
        {"another type and back", changeType},
        {"in a design option", giveOption},
        {"pasted into an option", pasteIntoOption},
        {"in a later phase",
         [](Trial& t) { usePhases(t, [](Element* element, ElementId phase) { element->setPhaseCreated_(phase); }); },
         [](const Scene& s) {  // an element can't be demolished before it is created
             const Ids ids = s.all();
             return std::ranges::none_of(
                 ids, [&](ElementId id) { return s.doc.getElement(id)->getDemolishedPhaseId().isValid(); });
         }},
        {"demolished",
         [](Trial& t) {
             usePhases(t, [](Element* element, ElementId phase) { element->setPhaseDemolished_(phase); });
         }},
        {"values", [](Trial& t) { changeValues(t, t.scene.subject); }},
        {"values of its type", [](Trial& t) { changeValues(t, getTypes(t)); }},
        {"values in a row", changeSecondOfRow},
        {"values in a group", changeMembers, {}, true},
    };
    // Covers small and large steps as well as lowering. The rise is captured by value, as the work
    // runs long after this loop.
    for (const double rise : {0.5, 10.0, 25.0, -3.0})
        ways.push_back({"all levels raised by " + say(rise), [=](Trial& t) { raiseLevels(t, rise); }, isRaised});
    return ways;
}
