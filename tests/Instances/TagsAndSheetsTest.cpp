// Families placed in views: tags, title blocks, and the heads of levels and grids.
#include "Annora/IndependentTag.h"
#include "Annora/TagNote.h"
#include "Kernova/Views/MarkTypes.h"
#include "Pictal/GText.h"
#include "TovelDB/Project/ProjectInfo.h"
#include "TovelDB/Project/PurgeUnusedUtility.h"
#include "tests/Instances/Kinds.h"

namespace {

// Builds small annotation and title block families from templates, loads them into a project and
// checks what the project then shows or refuses. In most tests a family is made in its own
// document, given its labels there, loaded, and then placed in the plan or on the sheet that the
// fixture provides. Edits run inside change(), and told() gives the messages that came of them.
// The part helper pairs a parameter with the text put before its value, and a list of such pairs
// makes up the text of one label.
struct TagsAndSheetsTest : KindProject, testing::Test {
    static ParamFormatting part(ElementId param, const char* before) {
        ParamFormatting part;
        part.m_paramId = param;
        part.m_prefix = before;
        return part;
    }
};

}  // namespace

TEST_F(TagsAndSheetsTest, LevelAndGridHeadsCountAsUsed) {
    KindFamily head;
    ASSERT_EQ(head.make(OST_LevelHeads, Template::Plain), "");
    ASSERT_EQ(load(head.doc), "");
    const ElementId id = type("Small")->getId();
    // Both kinds of head use the same type, Small. Large comes from the same loaded family but is
    // assigned to nothing, so it shows that the purge list is not simply empty.
    change(doc, [&] {
        d.draw(new LevelAttributes(&doc))->setFamilyTagId(id);
        d.draw(new GridAttributes(&doc))->setFamilyTagId(id);
    });
    const auto unused = PurgeUnusedUtility(&doc).getUnusedSymbols();
    EXPECT_FALSE(unused.count(id));
    EXPECT_TRUE(unused.count(type("Large")->getId()));
}

// The tag of a window is copied, pasted and grouped with it, and shows the values of that window.
TEST_F(TagsAndSheetsTest, ATagShowsTheValuesOfItsOwnWindow) {
    KindFamily window, tag;
    ASSERT_EQ(window.make(OST_Windows, Template::Plain), "");
    ASSERT_EQ(tag.make(OST_WindowTags, Template::Plain), "");
    // The label has to be in the family before load() copies it into the project. Its two parts
    // run together, so a mark of W1 and a sill height of 0 give "W1 at 0 mm".
    change(tag.doc, [&] {
        tag.draw(new TagNote(&tag.doc))
            ->setParamFormattingArr({part(ALL_MODEL_TYPE_MARK, ""), part(INSTANCE_SILL_HEIGHT_PARAM, " at ")});
    });
    const ElementId id = placeOne(window, Template::Wall);
    ASSERT_EQ(load(tag.doc, "Tag"), "");
    ElementId tagId;
    const StringParameterValue mark("W1");
    change(doc, [&] {
        tagId = d.draw(new IndependentTag(&doc, plan->getId(), HostOrLinkElementId(id), at(4000, 2000), true, 0,
                                          type("Small", "Tag")->getId()))
                    ->getId();
        // The mark is set after the tag was drawn but in the same transaction, so the tag has to
        // show a value that it could not have found when it was created.
        type("Small")->setParameterValue(ALL_MODEL_TYPE_MARK, &mark);
    });
    // The tag is fetched by its id on each call, so the helper serves the original and the copy
    // alike and reads the state after the latest change.
    const auto textOfTag = [&](ElementId tag) {
        return std::string(DLLAccess_Tarnhold::getInstance()
                               ->getTagTextForIndependentTag(doc.getElementAs<IndependentTag>(tag))
                               .c_str());
    };
    EXPECT_EQ(textOfTag(tagId), "W1 at 0 mm");
    kvo::Map<ElementId, ElementId> copies;
    // Window and tag are copied in one call, and the map leads from each old id to the new one. It
    // is the way to find the copied tag and its window afterwards.
    change(doc, [&] { EXPECT_EQ(copyElementsInPlace(&doc, plan, {id, tagId}, &copies), Err_Success); });
    const DoubleParameterValue sill(900 * kMm);
    // The sill height changes on the copied window alone. If the copied tag still pointed to the
    // first window it would read 0 mm, and if the values were shared the first tag would read 900
    // mm as well.
    change(doc, [&] {
        transformElements(&doc, {copies[id], copies[tagId]}, Trf::translation(at(3000, 0)));
        EXPECT_EQ(doc.getElement(copies[id])->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &sill), Err_Success);
    });
    EXPECT_EQ(textOfTag(copies[tagId]), "W1 at 900 mm");
    EXPECT_EQ(textOfTag(tagId), "W1 at 0 mm");
    // Deleting the window has to take its tag along, although the tag is not named in the call.
    change(doc, [&] { doc.deleteElementAndChildren(id); });
    EXPECT_FALSE(doc.getElement(tagId));
}

TEST_F(TagsAndSheetsTest, AnnotationsCanOnlyBePlacedInViews) {
    for (const ElementId category : {OST_TitleBlocks, OST_GenericAnnotation, OST_WindowTags}) {
        // Each category gets a fresh project, so type("Small") finds the family just loaded and
        // not one from an earlier round.
        KindProject project;
        KindFamily note;
        ASSERT_EQ(note.make(category, Template::Plain), "");
        ASSERT_EQ(project.load(note.doc), "");
        change(project.doc, [&] { EXPECT_FALSE(project.d.place(project.type("Small"), at(4000, 4000))); });
        EXPECT_TRUE(AString(told()).contains("placed in a view")) << category.getInt() << told();
        const Instance* placed = nullptr;
        change(project.doc, [&] { placed = project.d.place(project.type("Small"), at(4000, 4000), project.sheet); });
        // The box is measured from the insertion point, so (4000, 4000) drops out and leaves the
        // flat 1000 by 300 outline of the type.
        EXPECT_EQ(boxOf(placed, at(4000, 4000)), "0 0 0 .. 1000 300 0") << category.getInt() << told();
        // A plan accepts the annotation and the tag but not the title block, so a null result is
        // expected for that one category.
        change(project.doc, [&] { placed = project.d.place(project.type("Small"), at(4000, 4000), project.plan); });
        EXPECT_EQ(placed == nullptr, category == OST_TitleBlocks) << told();
    }
}

TEST_F(TagsAndSheetsTest, AnUnattachedTagCanBePasted) {
    KindFamily tag;
    ASSERT_EQ(tag.make(OST_WindowTags, Template::Plain), "");
    // The tag is placed as a plain instance in the plan, without an IndependentTag that would tie
    // it to a window. Copying and pasting must work without such a tie.
    const ElementId id = placeOne(tag, Template::Plain, plan);
    ASSERT_TRUE(id.isValid());
    Arr<ElementId> pasted;
    ResourceId message;
    change(doc, [&] { EXPECT_EQ(copyToClipboard(&doc, plan, {id}), Err_Success); });
    EXPECT_EQ(change(doc, [&] { EXPECT_EQ(pasteFromClipboard(&doc, plan, {}, &pasted), Err_Success); }), 0) << told();
    EXPECT_EQ(pasted.size(), 1);
    // The clipboard is emptied by hand so that its content does not reach the tests that follow.
    clearClipboards();
}

TEST_F(TagsAndSheetsTest, TitleBlocksCanOnlyBePastedOntoSheets) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    const ElementId id = placeOne(block, Template::Plain, sheet);
    ASSERT_EQ(copyToClipboard(&doc, sheet, {id}), Err_Success);
    // The same clipboard content is pasted twice, first into the plan, which is refused, and then
    // onto the sheet. The refusal must therefore leave the content usable. The casts give both
    // pointers one type, which the braced list needs.
    for (DBView* view : {static_cast<DBView*>(plan), static_cast<DBView*>(sheet)}) {
        Err err = Err_Success;
        change(doc, [&] { err = pasteFromClipboard(&doc, view, {}); });
        EXPECT_EQ(err == Err_Success, view == sheet) << told();
        EXPECT_EQ(AString(told()).contains("only on sheets"), view != sheet) << told();
    }
    clearClipboards();
}

// One text comes from the type, one from each title block, and one is the sheet number. The project's name also has a
// label of its own.
TEST_F(TagsAndSheetsTest, TitleBlocksShowTypeInstanceAndSheetValues) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    // Creates a text parameter in the family with a default value, owned by the instance or by the
    // type, and returns its id for use in a label. It changes the family document and so is called
    // inside change().
    const auto addText = [&](const char* name, const char* value, bool ofInstance) {
        Owner<ParamDef> definition(new ParamDefString);
        definition->setName_(name);
        const ElementId id = block.family->createParam(std::move(definition), ParamStorage(AString(value)));
        block.family->getDefaultParamsForWrite()->setInstanceParam(id, ofInstance);
        return id;
    };
    change(block.doc, [&] {
        block.draw(new TagNote(&block.doc))
            ->setParamFormattingArr({part(addText("Client", "Ann", false), "for "),
                                     part(addText("Part", "1", true), ", part "), part(SHEET_NUMBER, ", no. "),
                                     part(PROJECT_NAME, ", ")});
        block.draw(new TagNote(&block.doc))->setParamFormattingArr({part(PROJECT_NAME, "; ")});
    });
    const ElementId id = placeOne(block, Template::Plain, sheet);
    // Collects the texts of a drawing depth first, a node's own text before that of its children,
    // so labels come out in drawing order. The lambda calls itself, which is why it has a
    // std::function type and not auto. A null node adds nothing.
    const std::function<std::string(const GNode*)> textsIn = [&](const GNode* node) {
        const auto* text = asKindOf<GText>(node);
        std::string found = text ? text->getText().c_str() : "";
        for (int i = 0; node && i < node->numSubNodes(); ++i)
            found += textsIn(node->getSubNode(i));
        return found;
    };
    const auto read = [&] { return textsIn(sheet->getGRep(doc.getElement(id)).get()); };
    // Prefixes appear even where the value is empty. The sheet number and the project name are
    // still blank, so ", no. " is followed directly by ", " and the second label is just "; ".
    EXPECT_EQ(read(), "for Ann, part 1, no. , ; ");
    const StringParameterValue number("A-7"), client("Bob"), school("School"), bakery("Bakery");
    change(doc, [&] {
        EXPECT_EQ(sheet->setParameterValue(SHEET_NUMBER, &number), Err_Success);
        FamilySymbol* small = type("Small");
        // The parameter is looked up by name in the loaded type, because the id that addText
        // returned belongs to the family's own document.
        EXPECT_EQ(small->setParameterValue(small->getParams().lookup_(&doc, "Client"), &client), Err_Success);
    });
    EXPECT_EQ(read(), "for Bob, part 1, no. A-7, ; ");
    // Two rounds are needed: the first fills an empty name, the second replaces one already shown.
    // Both labels must follow each time.
    for (const auto& [name, shown] : {std::pair(&school, "School"), std::pair(&bakery, "Bakery")}) {
        change(doc,
               [&] { EXPECT_EQ(ProjectInfo::getOrCreate(&doc)->setParameterValue(PROJECT_NAME, name), Err_Success); });
        EXPECT_EQ(read(), std::string("for Bob, part 1, no. A-7, ") + shown + "; " + shown);
    }
}

TEST_F(TagsAndSheetsTest, SheetSizeAndScaleAreReadOnly) {
    KindFamily block;
    ASSERT_EQ(block.make(OST_TitleBlocks, Template::Plain), "");
    const Element* placed = doc.getElement(placeOne(block, Template::Plain, sheet));
    // These values are asked for through the placed title block. The sheet number, also a value of
    // the sheet, stays modifiable and shows that the refusal is not general.
    for (const ElementId id : {SHEET_SCALE, SHEET_WIDTH, SHEET_HEIGHT})
        EXPECT_FALSE(placed->isParameterModifiable(id)) << id.getInt();
    EXPECT_TRUE(placed->isParameterModifiable(SHEET_NUMBER));
}
