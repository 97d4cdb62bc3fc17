// The ways to treat a scene. New ones stand at the end, so that the tests go on playing the same share of the others.
#include "Trial.h"

#include "Replico/BaseArray.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "tests/support/Phases.h"

#include <numbers>

namespace {

using Ids = std::set<ElementId>;
kvo::Set<ElementId> setOf(const Ids& ids) { return kvo::Set<ElementId>(ids.begin(), ids.end()); }
Arr<ElementId> listOf(const Ids& ids) { return Arr<ElementId>(ids.begin(), ids.end()); }

// A way through the plan, and the operation that takes elements on it.
struct Motion {
    const char* name;
    XYZ shift;
    double angle = 0, mirrorAt = -1;  // degrees; the direction of the mirror's normal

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
    Err apply(ADocument* doc, const Ids& ids, const XYZ& point) const {
        if (angle != 0)
            return rotateElements(doc, setOf(ids), GLine(point, point + XYZ(0, 0, 1)), radians(angle));
        if (mirrorAt >= 0)
            return mirrorElements(doc, setOf(ids), Plane(normal(), point));
        return transformElements(doc, setOf(ids), Trf::translation(shift));
    }

private:
    static double radians(double degrees) { return degrees * std::numbers::pi / 180; }
    XYZ normal() const { return {std::cos(radians(mirrorAt)), std::sin(radians(mirrorAt)), 0}; }
};
const Motion kMotions[] = {
    {"moved", {40, 25, 0}}, {"turned 90", {}, 90},         {"turned 37", {}, 37},
    {"mirrored", {}, 0, 0}, {"mirrored askew", {}, 0, 25},
};
const XYZ kCentre(-40, 5, 0);

Err paste(Scene& s, const Ids& ids, ADocument* to, const Trf& way, ElementId level = ElementId()) {
    PasteOptions options;
    options.trf = way;
    options.levelId = level;
    const Err err = copyToClipboard(&s.doc, nullptr, listOf(ids));
    return err ? err : pasteFromClipboard(to, nullptr, options);
}
Err placeGroup(Scene& s, const Ids& ids, const Trf& way) {
    ElementGroup* group = ElementGroup::create(&s.doc, listOf(ids), "Group");
    return group && group->place(way) ? Err_Success : Err_Failure;
}
Err repeat(Scene& s, const Ids& ids, const Trf& step, int count) {
    return BaseArray::create(&s.doc, listOf(ids), step, count) ? Err_Success : Err_Failure;
}
// Another one, with the same storeys.
void startProject(const Scene& s, ADocument* doc) {
    change(*doc, [&] {
        initStyleSettings(doc, UnitSystem::Metric);
        const std::vector<Level*> storeys = Scene::addStoreys(doc);
        for (size_t i = 0; i < storeys.size(); ++i)
            storeys[i]->setElevation_(s.storeys[i]->getElevation());
    });
}
Err raiseAll(Scene& s, double rise) {
    for (Level* level : s.storeys)
        level->setElevation_(level->getElevation() + rise);
    return Err_Success;
}
ElementId idOf(const Element* element) { return element ? element->getId() : ElementId(); }

// Another one of the same kind; null when there is none.
Owner<ParameterValue> getOther(const Scene& s, const ParameterValue& value) {
    if (value.isDouble())
        return Owner<ParameterValue>(new DoubleParameterValue(value.asDouble() + 0.25));
    if (value.isInteger())
        return Owner<ParameterValue>(new IntegerParameterValue(value.asInteger() == 0 ? 1 : value.asInteger() - 1));
    if (value.isString())
        return Owner<ParameterValue>(new StringParameterValue("Something else"));
    if (s.doc.getElementAs<Level>(value.asElementId()))
        return Owner<ParameterValue>(
            new ElementIdParameterValue(s.storeys[value.asElementId() == s.upper->getId() ? 2 : 1]->getId()));
    return nullptr;
}
// Each value that may be changed keeps what it is given while something else changes, and given back leaves no trace.
void changeValues(Trial& t) {
    ADocument& doc = t.s.doc;
    for (const ElementId id : t.s.subject) {
        Arr<ElementId> params;
        doc.getElement(id)->publicListParams(&params);
        for (const ElementId param : params) {
            const Owner<ParameterValue> old = doc.getElement(id)->getParameterValue(param);
            const Owner<ParameterValue> other = old && !old->getErr() ? getOther(t.s, *old) : nullptr;
            if (!other || !doc.getElement(id)->isParameterModifiable(param))
                continue;
            const std::string what =
                "\"" + nameOfParam(doc, param) + "\" set from " + textOf(doc, *old) + " to " + textOf(doc, *other);
            const auto set = [&](const ParameterValue& value) {
                Err err = Err_Success;
                return !change(doc, [&] { err = doc.getElement(id)->setParameterValue(param, &value); }) && !err &&
                       told().empty();
            };
            if (set(*other)) {
                const Owner<ParameterValue> now = doc.getElement(id)->getParameterValue(param);
                if (!now || textOf(doc, *now) != textOf(doc, *other))
                    t.complain(what + " is " + (now ? textOf(doc, *now) : "nothing"));
                const Looks looks = lookAt(doc);
                change(doc, [&] { markAllAtomsTouched(&doc); });
                if (const std::string difference = differenceOf(looks, lookAt(doc)); !difference.empty())
                    t.complain(what + " and computed anew, " + difference);
                if (set(*old))
                    if (const std::string difference = differenceOf(t.before(), lookAt(doc)); !difference.empty())
                        t.complain(what + " and back, " + difference);
            }
            while (doc.getTransactions().undo())
                continue;
        }
    }
}

// What is set on the second of a row stays while the first one moves, but for where it stands.
bool tellsPlace(const std::string& param) {
    static const std::set<std::string> names = {
        "Family Base Level Offset",      "Family Level",         "Family Top Level Offset",
        "Flexible Instance Flip",        "Instance Elevation",   "Instance Free Host Offset",
        "Instance Head Height",          "Instance Offset Pos",  "Instance Reference Level",
        "Instance Schedule Only Level",  "Instance Sill Height", "Structural Beam End0 Elevation",
        "Structural Beam End1 Elevation"};
    return names.count(param) || param.starts_with("Structural Attachment");
}
void changeSecondOfRow(Trial& t) {
    ADocument& doc = t.s.doc;
    const Ids ids = t.s.all();
    ElementId row;
    if (!t.change([&] {
            row = idOf(BaseArray::create(&doc, listOf(ids), Trf::translation({0, 60, 0}), 2));
            return row.isValid() ? Err_Success : Err_Failure;
        }))
        return;
    const int steps = doc.getTransactions().getNumUndoSteps();
    for (const ElementId id : doc.getElementAs<BaseArray>(row)->getMember(1)) {
        Arr<ElementId> params;
        if (doc.getElementAs<FamilyInstance>(id))
            doc.getElement(id)->publicListParams(&params);
        for (const ElementId param : params) {
            const Owner<ParameterValue> old = doc.getElement(id)->getParameterValue(param);
            const Owner<ParameterValue> other = old && !old->getErr() ? getOther(t.s, *old) : nullptr;
            if (!other || !doc.getElement(id)->isParameterModifiable(param) || tellsPlace(nameOfParam(doc, param)))
                continue;
            Err err = Err_Success;
            const bool isRefused =
                change(doc, [&] { err = doc.getElement(id)->setParameterValue(param, other.get()); }) || err;
            const Owner<ParameterValue> set = doc.getElement(id)->getParameterValue(param);
            if (!isRefused && told().empty() && set && !set->isEqual(*old) && !change(doc, [&] {
                    transformElements(&doc, setOf(ids), Trf::translation({0.3, 0.2, 0}));
                })) {
                const Owner<ParameterValue> now = doc.getElement(id)->getParameterValue(param);
                if (!now || textOf(doc, *now) != textOf(doc, *set))
                    t.complain("\"" + nameOfParam(doc, param) + "\" of the second was set to " + textOf(doc, *set) +
                               " and is " + (now ? textOf(doc, *now) : "nothing") + " when the first has moved");
            }
            while (doc.getTransactions().getNumUndoSteps() > steps)
                doc.getTransactions().undo();
        }
    }
}

// What came to the next storey goes up and down with that.
void expectToRise(Trial& t) {
    const Looks looks = lookAt(t.s.doc);
    if (!t.change([&] {
            for (size_t storey = t.s.storey + !t.s.isFromBelow; storey < t.s.storeys.size(); ++storey)
                t.s.storeys[storey]->setElevation_(t.s.storeys[storey]->getElevation() + 1);
            return Err_Success;
        }))
        return;
    const Looks now = lookAt(t.s.doc);
    for (const auto& [id, look] : looks) {
        const auto risen = now.find(id);
        if (t.before().count(id))
            continue;
        if (risen == now.end())
            t.complain(look.kind + " is gone");
        else if (const double off = risen->second.shape.distanceTo(look.shape.moved(Trf::translation({0, 0, 1})));
                 off > 1e-3)
            t.complain(look.kind + " is " + say(off) + " off when its storey is raised by 1");
    }
}

bool goesAlone(const Scene& s) { return !vecIsNull(s.aside); }

double getRise(const Scene& s) { return s.upper->getElevation() - s.ground->getElevation(); }
Trf upstairs(const Scene& s) { return Trf::translation({0, 0, getRise(s)}); }
// All storeys are as high, and there is one more.
bool goesUpstairs(const Scene& s) {
    for (size_t i = 1; i < s.storeys.size(); ++i)
        if (std::abs(s.storeys[i]->getElevation() - s.storeys[i - 1]->getElevation() - getRise(s)) > 1e-9)
            return false;
    return s.storey + 1 < static_cast<int>(s.storeys.size());
}

std::vector<Way> makeWays() {
    std::vector<Way> ways;
    const auto add = [&](const std::string& name, std::function<void(Trial&)> work,
                         std::function<bool(const Scene&)> fits = {}) {
        ways.push_back({name, std::move(work), std::move(fits)});
    };
    add("left alone", [](Trial& t) {
        t.expectAsBefore();
        if (!t.flaw().empty())  // it is said only here
            t.complain("computed anew, " + t.flaw());
    });
    add(
        "moved alone",
        [](Trial& t) {
            const Trf way = Trf::translation(t.s.aside);
            if (t.change([&] { return transformElements(&t.s.doc, setOf(t.s.subject), way); }))
                t.expectMoved(t.subject(), way);
        },
        goesAlone);
    for (const Motion& motion : kMotions) {
        const std::string name = motion.name;
        if (motion.angle != 0 || motion.mirrorAt >= 0)
            add(
                name + " alone",
                [&](Trial& t) {
                    const XYZ middle = t.middle() + XYZ(0.3, 0.2, 0);
                    if (t.change([&] { return motion.apply(&t.s.doc, t.s.subject, middle); }))
                        t.expectMoved(t.subject(), motion.about(middle));
                },
                [](const Scene& s) { return s.turns; });
        add(name + " together", [&](Trial& t) {
            if (t.change([&] { return motion.apply(&t.s.doc, t.s.all(), kCentre); }))
                t.expectMoved(t.everything(), motion.about(kCentre));
        });
        add(
            name + " with its host",
            [&](Trial& t) {
                if (t.change([&] { return motion.apply(&t.s.doc, t.s.base, kCentre); }))
                    t.expectMoved(t.everything(), motion.about(kCentre));
            },
            [](const Scene& s) { return !s.base.empty() && s.isCarried; });
        add("copied, " + name, [&](Trial& t) {
            kvo::Map<ElementId, ElementId> copies;
            if (t.change([&] {
                    if (const Err err = copyElementsInPlace(&t.s.doc, nullptr, listOf(t.s.all()), &copies))
                        return err;
                    Ids ids;
                    for (const auto& [from, to] : copies)
                        ids.insert(to);
                    return motion.apply(&t.s.doc, ids, kCentre);
                }))
                t.expectCopies(t.everything(), {motion.about(kCentre)});
        });
        add("pasted, " + name, [&](Trial& t) {
            if (t.change([&] { return paste(t.s, t.s.all(), &t.s.doc, motion.about(kCentre)); }))
                t.expectCopies(t.everything(), {motion.about(kCentre)});
        });
        add("group placed, " + name, [&](Trial& t) {
            if (t.change([&] { return placeGroup(t.s, t.s.all(), motion.about(kCentre)); }))
                t.expectCopies(t.everything(), {motion.about(kCentre)});
        });
    }
    add(
        "pasted alone",
        [](Trial& t) {
            const Trf way = Trf::translation(t.s.aside);
            if (t.change([&] { return paste(t.s, t.s.subject, &t.s.doc, way); }))
                t.expectCopies(t.subject(), {way});
        },
        goesAlone);
    add(
        "pasted upstairs, mirrored",
        [](Trial& t) {
            t.goUpstairs();
            const Trf way = upstairs(t.s) * kMotions[3].about(kCentre);
            if (t.change([&] { return paste(t.s, t.s.all(), &t.s.doc, way, t.s.storeys[t.s.storey + 1]->getId()); }))
                t.expectCopies(t.everything(), {way});
        },
        goesUpstairs);
    for (const bool hasFamilies : {false, true})
        add(hasFamilies ? "into a project with the family" : "into another project", [=](Trial& t) {
            ADocument other;
            startProject(t.s, &other);
            Drawing drawing(&other);
            if (hasFamilies)
                for (const AString& path : t.s.familyFiles)
                    drawing.load(path);
            ReportSinks::clear();
            if (t.change([&] { return paste(t.s, t.s.all(), &other, Trf()); }, &other)) {
                t.expectCopiesIn(other, {Trf()});
                t.expectLasting(&other);
            }
        });
    for (const Motion& motion : kMotions)
        add(std::string("into another project, ") + motion.name, [=](Trial& t) {
            ADocument other;
            startProject(t.s, &other);
            if (t.change([&] { return paste(t.s, t.s.all(), &other, motion.about(kCentre)); }, &other))
                t.expectCopiesIn(other, {motion.about(kCentre)});
        });
    for (const bool isElsewhere : {false, true})
        add(isElsewhere ? "into another project twice" : "pasted twice", [=](Trial& t) {
            ADocument other;
            startProject(t.s, &other);
            ADocument* to = isElsewhere ? &other : &t.s.doc;
            const std::vector<Trf> ways = {kMotions[0].about(kCentre), kMotions[3].about(kCentre),
                                           Trf::translation({0, -50, 0})};
            for (const Trf& way : ways)
                if (!t.change([&] { return paste(t.s, t.s.all(), to, way); }, to))
                    return;
            if (isElsewhere)
                t.expectCopiesIn(other, ways);
            else
                t.expectCopies(t.everything(), ways);
        });
    add(
        "group alone",
        [](Trial& t) {
            const Trf way = Trf::translation(t.s.aside);
            if (t.change([&] { return placeGroup(t.s, t.s.subject, way); }))
                t.expectCopies(t.subject(), {way});
        },
        goesAlone);
    for (const Motion& motion : {kMotions[0], kMotions[2], kMotions[3]})
        add(std::string("group ") + motion.name, [=](Trial& t) {
            ElementId group;
            if (t.change([&] {
                    group = idOf(ElementGroup::create(&t.s.doc, listOf(t.s.all()), "Group"));
                    return group.isValid() ? Err_Success : Err_Failure;
                }) &&
                t.change([&] { return motion.apply(&t.s.doc, {group}, kCentre); }))
                t.expectMoved(t.everything(), motion.about(kCentre));
        });
    add("row", [](Trial& t) {
        const Trf step = Trf::translation({0, 60, 0});
        if (t.change([&] { return repeat(t.s, t.s.all(), step, 3); }))
            t.expectCopies(t.everything(), {step, step * step});
    });
    add(
        "row alone",
        [](Trial& t) {
            const Trf step = Trf::translation(t.s.aside);
            if (t.change([&] { return repeat(t.s, t.s.subject, step, 3); }))
                t.expectCopies(t.subject(), {step, step * step});
        },
        goesAlone);
    const struct {
        const char* name;
        std::function<Err(Scene&)> work;
    } upwards[] = {
        {"pasted upstairs",
         [](Scene& s) { return paste(s, s.all(), &s.doc, upstairs(s), s.storeys[s.storey + 1]->getId()); }},
        {"group upstairs", [](Scene& s) { return placeGroup(s, s.all(), upstairs(s)); }},
        {"row of storeys", [](Scene& s) { return repeat(s, s.all(), upstairs(s), 2); }},
    };
    for (const auto& [name, work] : upwards) {
        add(
            name,
            [=](Trial& t) {
                t.goUpstairs();
                if (t.change([&] { return work(t.s); }))
                    t.expectCopies(t.everything(), {upstairs(t.s)});
            },
            goesUpstairs);
        add(
            std::string(name) + ", raised there",
            [=](Trial& t) {
                if (t.change([&] { return work(t.s); }))
                    expectToRise(t);
            },
            [](const Scene& s) { return s.isRaised && goesUpstairs(s); });
    }
    for (const bool isAlone : {false, true})
        add(
            isAlone ? "row alone, the first moved" : "row, the first moved",
            [=](Trial& t) {
                const Trf step = Trf::translation(isAlone ? t.s.aside : XYZ(0, 60, 0)),
                          way = Trf::translation(-0.3 * t.s.aside);
                const Ids ids = isAlone ? t.s.subject : t.s.all();
                if (t.change([&] { return repeat(t.s, ids, step, 3); }) &&
                    t.change([&] { return transformElements(&t.s.doc, setOf(ids), way); }))
                    t.expect(isAlone ? t.subject() : t.everything(), way, {step * way, step * step * way});
            },
            goesAlone);
    for (const Motion& motion : {kMotions[0], kMotions[2], kMotions[3]})
        add(
            std::string("group ") + motion.name + ", a member moved",
            [=](Trial& t) {
                ADocument* doc = &t.s.doc;
                const Trf there = motion.about(kCentre), way = Trf::translation(0.3 * t.s.aside);
                ElementId group;
                if (!t.change([&] {
                        auto* first = ElementGroup::create(doc, listOf(t.s.all()), "Group");
                        group = idOf(first);
                        return first && first->place(there) ? Err_Success : Err_Failure;
                    }) ||
                    !t.change([&] {
                        auto* first = doc->getElementAs<ElementGroup>(group);
                        first->beginModification();
                        const Err err = transformElements(doc, setOf(t.s.subject), way);
                        return err ? err : first->finishModification();
                    }))
                    return;
                t.expectMovedCopies(t.subject(), way, there);
            },
            goesAlone);
    add(
        "group, all levels raised",
        [](Trial& t) {
            Ids ids = t.everything();
            ids.insert(t.s.bystanders.begin(), t.s.bystanders.end());
            const Trf way = Trf::translation({0, 0, 2});
            if (t.change([&] {
                    return ElementGroup::create(&t.s.doc, listOf(t.s.all()), "Group") ? Err_Success : Err_Failure;
                }) &&
                t.change([&] { return raiseAll(t.s, 2); }))
                t.expectMoved(ids, way);
        },
        [](const Scene& s) { return s.isRaised; });
    add("turned there and back", [](Trial& t) {
        for (const double angle : {0.7, -0.7})
            if (!t.change([&] {
                    return rotateElements(&t.s.doc, setOf(t.s.all()), GLine(kCentre, kCentre + XYZ(0, 0, 1)), angle);
                }))
                return;
        t.expectAsBefore();
    });
    add("mirrored there and back", [](Trial& t) {
        for (int i = 0; i < 2; ++i)
            if (!t.change([&] { return kMotions[4].apply(&t.s.doc, t.s.all(), kCentre); }))
                return;
        t.expectAsBefore();
    });
    for (const Motion& motion : {kMotions[0], kMotions[2], kMotions[3]})
        add(std::string("opened again, ") + motion.name, [=](Trial& t) {
            const TempFile file;
            DocumentFile::saveAs(&t.s.doc, file.path);
            const Owner<ADocument> opened = DocumentFile::open(file.path).document;
            Ids ids = t.s.all();
            for (const ElementId id : t.s.bystanders)
                ids.insert(t.s.findHolder(id));
            if (t.change([&] { return motion.apply(opened.get(), ids, kCentre); }, opened.get()))
                t.expectCopiesIn(*opened, {motion.about(kCentre)}, true);
        });
    add("families loaded again", [](Trial& t) {
        setFamilyReloadAnswer({true, false, false});
        for (const AString& path : t.s.familyFiles)
            t.s.d.load(path);
        ReportSinks::clear();
        t.expectAsBefore();
    });
    add("edited in place", [](Trial& t) {
        for (const ElementId id : t.s.all())
            if (const auto* instance = t.s.doc.getElementAs<FamilyInstance>(id);
                instance && instance->getFamInstFamily()->isInPlace()) {
                ElementId same;
                if (!t.change([&] {
                        return beginEditingFamilyInPlace(&t.s.doc, t.s.doc.getElementAs<FamilyInstance>(id));
                    }) ||
                    DLLAccess_Tarnhold::getInstance()->finishInPlaceFamily(&t.s.doc, &same))
                    return t.complain("it can't be edited in place");
            }
        t.expectAsBefore();
    });
    add("ring", [](Trial& t) {
        const Trf step = kMotions[1].about(kCentre);
        if (t.change([&] { return repeat(t.s, t.s.all(), step, 4); }))
            t.expectCopies(t.everything(), {step, step * step, step * step * step});
    });
    for (const double rise : {0.5, 10.0, 25.0, -3.0})
        add(
            "all levels raised by " + say(rise),
            [=](Trial& t) {
                Ids ids = t.everything();
                ids.insert(t.s.bystanders.begin(), t.s.bystanders.end());
                if (t.change([&] { return raiseAll(t.s, rise); }))
                    t.expectMoved(ids, Trf::translation({0, 0, rise}));
            },
            [](const Scene& s) { return s.isRaised; });
    add("another type and back", [](Trial& t) {
        for (const ElementId id : t.s.subject)
            if (const auto* instance = t.s.doc.getElementAs<FamilyInstance>(id);
                instance && instance->getMasterFamilySymbol()) {
                const ElementId former = instance->getMasterFamilySymbol()->getId();
                const Element* other = t.s.d.findType(instance->getFamInstFamily()->getName(), "Large");
                if (!other)
                    return;
                for (const ElementId type : {other->getId(), former})
                    if (!t.change([&] { return t.s.doc.getElement(id)->changeTypeIdInternal(type, nullptr, false); }))
                        return;
            }
        t.expectAsBefore();
    });
    add(
        "thicker host and back",
        [](Trial& t) {
            for (const ElementId type : {t.s.thickLayers, t.s.layers})
                if (!t.change([&] {
                        for (const ElementId id : t.s.base)
                            if (auto* host = t.s.doc.getElementAs<HostObj>(id))
                                if (const Err err = host->changeTypeIdInternal(type, nullptr, false))
                                    return err;
                        return Err_Success;
                    }))
                    return;
            t.expectAsBefore();
        },
        [](const Scene& s) { return !s.base.empty(); });
    add("in a design option", [](Trial& t) {
        t.ignore({"Design Option"});
        if (t.change([&] {
                auto* set = t.s.d.draw(new DesignOptionSet(&t.s.doc, "Set"));
                const ElementId option = set->addOption("Option")->getId();
                for (const ElementId id : t.s.all())
                    t.s.doc.getElement(id)->setDesignOptionId(option);
                return Err_Success;
            }))
            t.expectAsBefore();
    });
    add("in a later phase", [](Trial& t) {
        if (t.change([&] {
                addPhase(&t.s.doc, "First");
                const ElementId later = addPhase(&t.s.doc, "Later");
                for (const ElementId id : t.s.all())
                    t.s.doc.getElement(id)->setPhaseCreated_(later);
                return Err_Success;
            }))
            t.expectAsBefore();
    });
    add("values", [](Trial& t) { changeValues(t); });
    add("values in a row", [](Trial& t) { changeSecondOfRow(t); });
    return ways;
}

}  // namespace

const std::vector<Way>& getWays() {
    static const std::vector<Way> ways = makeWays();
    return ways;
}
