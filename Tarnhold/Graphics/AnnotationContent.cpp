// Adds the labels, texts and leaders of a placed annotation to its graphics, and draws a whole
// annotation type at a given anchor, angle and scale into other graphics. Both paths first read
// the family's text rotation mode, which decides whether a note follows the annotation or stays
// level in the view. The box middle points of an instance come from the second path, which draws
// the type into a scratch element that is then dropped. The first path uses one of these points to
// place the control of a generic annotation.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Graphics/AnnotationContent.h"

#include "Annora/Leader.h"
#include "Annora/NoteGraphics.h"
#include "Annora/TextNoteData.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GBitmap.h"
#include "Pictal/GCurve.h"
#include "Pictal/GElement.h"
#include "Pictal/GInstance.h"
#include "Pictal/GOutliner.h"
#include "Regeneration/FamSymRegenServices.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/AnnotationFamilyToGGroupOptions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

namespace {

// How texts in a family rotate with its annotations.
struct TextRotation {
    explicit TextRotation(const FamilyBase& family) {
        decodeTextRotationMode(family.getTextRotationMode(), &movesOrigin, &rotates, &isPerNote, &mirrors,
                               &staysReadable);
    }
    bool turns(const TextNoteData& note) const { return isPerNote ? !note.m_keepUnrotated : rotates; }
    // In other families, plain texts are part of the type's graphics.
    bool drawsTexts() const { return !rotates || mirrors; }
    // Texts that turn are left to the type's graphics unless the family mirrors. With isPerNote
    // set and rotates and mirrors false, a note with m_keepUnrotated is drawn here, while its
    // neighbour without the flag is not.
    bool draws(const TextNoteData& note) const { return mirrors || !turns(note); }
    // A text that doesn't rotate is horizontal in the view; only its origin is moved by the annotation.
    Trf place(const TextNoteData& note, const Trf& trf, const DBView* view) const {
        if (turns(note) || !view)
            return trf;
        XYZ right, up, eye;
        view->getViewDirections(&right, &up, &eye);
        const double scale = vecLength(trf.getX());
        Trf level(scale * right, scale * up, scale * eye, {});
        // The origin is chosen so that both transforms send the note's origin to the same point.
        // For a quarter turn in a view with right (1,0,0) and up (0,1,0), a note at (2,0,0)
        // belongs at (0,2,0). The level axes alone leave it at (2,0,0), so the origin becomes
        // (-2,2,0).
        level.setOrigin(trf.mapPoint(note.getOrig()) - level.mapVector(note.getOrig()));
        return level;
    }

    bool movesOrigin = true, rotates = false, isPerNote = false, mirrors = false, staysReadable = false;
};

// A reverse rotation about the type's centre of rotation.
Trf getBackTurn(const FamilySymbol& type, double angle) {
    // The centre is moved to the origin, turned and moved back, so it stays fixed. With centre
    // (1,0,0) and a quarter turn as the angle, (2,0,0) goes to (1,-1,0).
    Trf turn;
    turn.setToRotation({0, 0, 1}, -angle);
    turn.setOrigin(type.getRotCenter());
    return turn * Trf::translation(-type.getRotCenter());
}

// ---- Content of an instance ------------------------------------------------------------------------------------

const DBView* getOwnView(const FamilyInstance& instance, const DBView* view) {
    // An instance that isn't view-specific accepts whatever view is given, even null. A
    // view-specific one falls back to its owner view if the given view is another.
    if (!instance.isElementViewSpecific() || instance.isElementViewSpecificToDBView(view))
        return view;
    A_WARN("Argument DBView is not a specificDBView to this element.");
    return instance.getOwnerDBView();
}

// In some families, texts stay horizontal when the annotation is rotated.
Trf getNoteTrf(const FamilyInstance& instance, const FamilySymbol& type, const TextRotation& rotation,
               const DBView* view) {
    const Trf& trf = instance.getTrf();
    // Without a centre of rotation there is no point to turn back about, so the notes follow the
    // instance fully.
    if (!type.hasRotCenter() || rotation.movesOrigin)
        return trf;
    if (!view) {
        A_WARN("This rotation mode is only for view-specific family instances");
        return trf;
    }
    XYZ right, eye;
    view->getViewDirections(&right, nullptr, &eye);
    const XYZ x = trf.getX();
    // The back turn acts first, in the type's coordinates, and the instance's own rotation then
    // cancels it. At 30 degrees, the notes are turned by -30 about the centre and then by +30. A
    // null X axis has no direction to measure, so the angle is taken as 0.
    return trf * getBackTurn(type, vecIsNull(x) ? 0.0 : vecAngle(right, x, eye));
}

void addLeaders(const FamilyInstance& instance, const DBView* view, GGroup* graphics) {
    const OwnerArr<Leader>& leaders = instance.getLeaders();
    for (int i = 0; i < leaders.size(); ++i) {
        Owner<GGroup> group(new GGroup);
        // The tag encodes the leader's index, so the third leader gets FirstLeader + 2. Each
        // leader needs a group of its own to carry it.
        group->setTag(PickTag::FirstLeader + i);
        leaders[i]->addToCommonGRep(group.get(), view, &instance, true);
        graphics->attachSubNode(std::move(group));
    }
}

void addLeaderControl(const FamilyInstance& instance, const DBView* view, GGroup* graphics) {
    constexpr int kAddLeader = -2;
    BoxMiddlePoints points;
    if (getGenericAnnotationBoxMiddlePoints(&instance, &points, view) != Err_Success)
        return;
    Owner<GBitmap> control(new GBitmap(5));
    // Index 2 is the middle of the lower side, because computeBoxMiddlePoints fills the points in
    // the order left, right, bottom, top.
    control->setCoord(points[2]);
    control->setTag(10);
    // Of the bits in 0x1E0 only 0x40 stays set, and the remaining flags are kept. For example,
    // 0x1A3 becomes 0x43.
    control->setFlags((control->getFlags() & ~0x1A0u) | 0x40u);
    control->getGInfoForWrite().setControlCommand(kAddLeader, false);
    graphics->attachSubNode(std::move(control));
}

}  // namespace

// A note that can't be added only causes a warning, so the remaining notes and the leaders are
// still drawn. A category that isn't found doesn't stop the drawing, but a known one of another
// kind does.
void addAnnotationContentToGRep(const FamilyInstance* instance, GGroup* graphics, const DBView* givenView) {
    const ADocument* doc = instance->getDocument();
    const ElementId categoryId = instance->getCategoryId();
    const CategoryInfo* category = doc->getStyleSettings()->getCategoryTable()->getCategoryInfo(categoryId);
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!graphics || !family || (category && category->m_type != CategoryType::Annotation))
        return;
    const DBView* view = getOwnView(*instance, givenView);
    // A label in a title block shows values of the sheet, or of the title block itself if the parameter belongs to it.
    const auto findTagged = [&](const TagNoteData& label) {
        Arr<ElementId> params;
        label.getParamIds(&params);
        // One parameter found in the type is enough to make the whole label show the title block.
        // A title block without a view also falls back to itself, and categories other than title
        // blocks and generic annotations get an empty id.
        const bool showsOwn =
            std::any_of(params.begin(), params.end(), [&](ElementId id) { return type->getParams().lookup(id); });
        if (categoryId == OST_TitleBlocks && view && !showsOwn)
            return view->getId();
        return categoryId == OST_TitleBlocks || categoryId == OST_GenericAnnotation ? instance->getId() : ElementId();
    };

    const TextRotation rotation(*family);
    const Trf noteTrf = getNoteTrf(*instance, *type, rotation, view);
    const OwnerArr<TagNoteData>& labels = type->getTagNotes();
    for (int i = 0; i < labels.size(); ++i)
        if (addTagNoteToGGroup(doc, labels[i], i, view, rotation.place(*labels[i], noteTrf, view),
                               HostOrLinkElementId(findTagged(*labels[i])), graphics,
                               rotation.staysReadable) != Err_Success)
            A_WARN("Couldn't add tag note to ggroup");
    for (const TextNoteData* note : type->getTextNotes())
        if (rotation.drawsTexts() && rotation.draws(*note) &&
            addTextNoteToGGroup(doc, note, view, rotation.place(*note, noteTrf, view), graphics,
                                rotation.staysReadable) != Err_Success)
            A_WARN("Couldn't add text note to ggroup");
    addLeaders(*instance, view, graphics);
    if (categoryId == OST_GenericAnnotation)
        addLeaderControl(*instance, view, graphics);
}

// ---- Annotation types in other graphics ------------------------------------------------------------------------

namespace {

// Draws one type once. It keeps references to the document access, type and options, so it must
// not outlive them.
class AnnotationDrawer {
public:
    AnnotationDrawer(const ControlledConstDocAccess& doc, const FamilySymbol& type, const Family& family,
                     const AnnotationFamilyToGGroupOptions& options)
        : m_doc(doc), m_type(type), m_options(options), m_rotation(family) {}

    // The transforms come first because the later steps read them. Nodes attached before a failure
    // stay in `graphics`, so a caller that gets an error may hold a partial drawing.
    Err draw(GGroup* graphics, BoxMiddlePoints* points) {
        if (const Err err = computeTrfs())
            return err;
        attachType(graphics);
        if (!m_options.m_suppressNotes)
            if (const Err err = addNotes(graphics))
                return err;
        if (points)
            if (const Err err = computeBoxMiddlePoints(points))
                return err;
        attachNotRotatedNodes(graphics);
        return Err_Success;
    }

private:
    // One transform rotates with the annotation, the other keeps texts horizontal.
    Err computeTrfs() {
        Trf toPaper;
        if (m_options.m_trf) {
            toPaper = *m_options.m_trf;
            toPaper.scaleLeft(m_options.m_view->getViewScale_());
        } else {
            toPaper = DBViewTransformUtils::getGlobalToViewFrameTrfWithViewScale(m_options.m_view);
        }
        // The rotation is placed at the anchor as seen in the paper frame, and the inverse leads
        // back from there. The type's origin therefore lands on the anchor whichever frame was
        // chosen above.
        Trf turn;
        turn.setToRotation({0, 0, 1}, m_options.m_angle);
        turn.setOrigin(toPaper.mapPoint(m_options.m_anchor));
        m_turned = toPaper.invert() * turn;
        if (std::abs(m_options.m_scale - 1.0) > kVecTolerance)
            m_turned.scaleRight(m_options.m_scale);
        // Derived after the scaling but before the mirroring, so what m_level places is scaled but
        // never mirrored.
        m_level = m_type.hasRotCenter() ? m_turned * getBackTurn(m_type, m_options.m_angle) : m_turned;

        // Mirroring about both axes is just a half turn, taking (2,3,0) to (-2,-3,0), so it is
        // allowed in every family. A single mirroring needs the family's support; without it the
        // type is drawn unmirrored and the call still succeeds.
        bool mirrored = m_options.m_mirrorAboutX != m_options.m_mirrorAboutY;
        Trf mirror;
        if (m_options.m_mirrorAboutX)
            mirror = Trf({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {}) * mirror;
        if (m_options.m_mirrorAboutY)
            mirror = Trf({-1, 0, 0}, {0, 1, 0}, {0, 0, -1}, {}) * mirror;
        if (mirrored && !m_rotation.mirrors) {
            if (m_rotation.rotates)
                A_WARN("An annotation family is being mirrored, but mirroring isn't supported for this family.");
            return Err_Success;
        }
        m_turned = m_turned * mirror;
        return Err_Success;
    }

    void attachType(GGroup* graphics) {
        Owner<GInstance> node(new GInstance(InstanceInfo(m_doc.getDocument(), m_type.getId(), m_turned)));
        if (m_options.m_controlCommand) {
            node->getGInfoForWrite().setControlCommand(m_options.m_controlCommand, m_options.m_controlFlag);
            // Here 0x80 is the one bit of 0x1E0 that stays set, unlike the leader control, which
            // keeps 0x40.
            node->setFlags((node->getFlags() & ~0x160u) | 0x80u);
            node->setTag(m_options.m_controlCommand);
        }
        const ElementId category = m_type.getCategoryId();
        const GRep* ofType = node->getSymbolGRep_(m_options.m_view);
        // Heads of grids and levels pass the style of their type's graphics on to the whole group.
        // This has to happen before the node is moved away, as `ofType` was obtained from it.
        if (ofType && (category == OST_GridHeads || category == OST_LevelHeads))
            graphics->setGStyleId(ofType->getGStyleId());
        graphics->attachSubNode(std::move(node));
    }

    // Notes and box points share this choice, so the points stay in line with the labels.
    const Trf& getNoteTrf() const { return m_rotation.movesOrigin ? m_turned : m_level; }

    // A label that fails ends the drawing with an error, whereas a failing plain text only causes
    // a warning.
    Err addNotes(GGroup* graphics) {
        const OwnerArr<TagNoteData>& labels = m_type.getTagNotes();
        for (int i = 0; i < labels.size(); ++i)
            if (addTagNoteToGGroup(m_doc, labels[i], i, m_options.m_view,
                                   m_rotation.place(*labels[i], getNoteTrf(), m_options.m_view),
                                   m_options.m_taggedElement, graphics, m_rotation.staysReadable) != Err_Success)
                return Err_Failure;
        for (const TextNoteData* note : m_type.getTextNotes())
            if (m_rotation.drawsTexts() && m_rotation.draws(*note) &&
                addTextNoteToGGroup(m_doc, note, m_options.m_view,
                                    m_rotation.place(*note, getNoteTrf(), m_options.m_view), graphics,
                                    m_rotation.staysReadable) != Err_Success)
                A_WARN("Couldn't add text note to ggroup");
        return Err_Success;
    }

    // The box is measured in the type's own axes and only the finished points are mapped, so they
    // lie on the sides of the turned box rather than of a larger box around it. Nothing to measure
    // is a failure.
    Err computeBoxMiddlePoints(BoxMiddlePoints* points) const {
        Outline box;
        XYZ low, high;
        if (m_type.getBBox(&low, &high)) {
            box.addPoint(low);
            box.addPoint(high);
        }
        const OwnerArr<TagNoteData>& labels = m_type.getTagNotes();
        if (!m_options.m_suppressNotes && !labels.empty()) {
            // Labels are drawn untransformed into a scratch element, just to add their extent to
            // that of the type.
            GElement scratch;
            for (int i = 0; i < labels.size(); ++i)
                if (addTagNoteToGGroup(m_doc, labels[i], i, m_options.m_view, Trf(), m_options.m_taggedElement,
                                       &scratch, true) != Err_Success)
                    return Err_Failure;
            Outline ofLabels;
            if (scratch.getBBox(&ofLabels))
                box.addOutline(ofLabels);
        }
        if (box.isEmpty())
            return Err_Failure;
        // A box from (0,0) to (4,2) has centre (2,1) and half size (2,1), which gives (0,1),
        // (4,1), (2,0) and (2,2).
        const XYZ centre = box.getCenter(), half = 0.5 * box.getSize();
        const XYZ x(half.x, 0, 0), y(0, half.y, 0);
        *points = {centre - x, centre + x, centre - y, centre + y};
        for (XYZ& point : *points)
            point = getNoteTrf().mapPoint(point);
        return Err_Success;
    }

    void attachNotRotatedNodes(GGroup* graphics) const {
        if (m_type.getNotRotatedNodes().empty())
            return;
        Owner<GGroup> group(new GGroup);
        for (const GNode* node : m_type.getNotRotatedNodes()) {
            if (!asKindOf<GCurve>(node))
                continue;
            // The nodes belong to the type, so a copy is transformed and the type's own graphics
            // stay as they are. Nodes other than curves are skipped.
            Owner<GNode> copy = node->deepCopy();
            copy->transform(m_level);
            group->attachSubNode(std::move(copy));
        }
        graphics->attachSubNode(std::move(group));
    }

    const ControlledConstDocAccess& m_doc;
    const FamilySymbol& m_type;
    const AnnotationFamilyToGGroupOptions& m_options;
    const TextRotation m_rotation;
    // Not meaningful until computeTrfs has run.
    Trf m_turned, m_level;
};

}  // namespace

// `points` may be null; otherwise it is reset first, so an early failure leaves no old values in
// it. An id that isn't a family symbol gives Err_NotFound, while a model family or a missing view
// gives Err_Failure.
Err addAnnotationFamilyToGGroup(const ControlledConstDocAccess& doc, ElementId typeId,
                                const AnnotationFamilyToGGroupOptions& options, GGroup* graphics,
                                BoxMiddlePoints* points) {
    if (points)
        *points = {};
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type)
        return Err_NotFound;
    const Family* family = type->getSymbolFamily();
    if (!family || family->isModel() || !options.m_view)
        return Err_Failure;
    return AnnotationDrawer(doc, *type, *family, options).draw(graphics, points);
}

Err getGenericAnnotationBoxMiddlePoints(const FamilyInstance* instance, BoxMiddlePoints* points, const DBView* view) {
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || instance->getCategoryId() != OST_GenericAnnotation)
        return Err_Failure;
    if (!instance->isElementViewSpecificToDBView(view)) {
        view = instance->getOwnerDBView();
        if (view)
            A_WARN("Argument DBView is not a specificDBView to this FamInst.");
    }
    // The first plan view found is taken; once `view` is set, the rest of the loop changes
    // nothing.
    if (!view && instance->getDocument()->isFamilyOwned())  // it has no view, and is visible in all plans
        for (const DBView* other : instance->getDocument()->getAllDBViews())
            if (!view)
                view = asKindOf<const DBViewPlan>(other);
    if (!view)
        return Err_Failure;
    XYZ origin, right, eye;
    type->getOrigin(&origin);
    view->getViewDirections(&right, nullptr, &eye);
    AnnotationFamilyToGGroupOptions options;
    // Anchor and angle are recovered from the instance's transform, so the type is laid out where
    // the instance stands. With a null X axis the angle keeps its default.
    options.m_anchor = instance->getTrf().mapPoint(origin);
    if (!vecIsNull(instance->getTrf().getX()))
        options.m_angle = vecAngle(right, instance->getTrf().getX(), eye);
    options.m_view = view;
    options.m_taggedElement = HostOrLinkElementId(instance->getId());
    GElement scratch;
    return addAnnotationFamilyToGGroup(instance->getDocument(), type->getId(), options, &scratch, points);
}
