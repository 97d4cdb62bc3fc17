/*
 * Gives door and title block instances their additional parameters and picks the right object for
 * an instance's category. A door stores its number itself. A title block passes reads and writes
 * of sheet values on to the view that owns it, and measures its width and height from the bounding
 * box of its type. Parameters that a class doesn't handle end in Err_NotFound. Title block texts
 * from older documents are first collected in m_oldTexts while the object is read; the upgrades at
 * the end then move them to the sheet, so they depend on that earlier step.
 */
#include "Instances/FamInstSpec.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(FamInstSpec, AObject, A_CREATE)
A_FIELDS(FamInstSpec, 1, A_F(m_pInst))
A_CLASS_DEF(FamInstDoor, FamInstSpec, A_CREATE)
A_FIELDS(FamInstDoor, 1, A_F(m_doorNumber))
A_CLASS_DEF(FamInstWindow, FamInstSpec, A_CREATE)
A_FIELDS(FamInstWindow, 0)

struct OldTitleBlock {
    // These members give the retired fields below their names and types. Their values end up in
    // m_oldTexts.
    AString m_sheetNumber, m_date, m_drawnBy, m_checkedBy, m_issueDate;

    // The parameter id is a template argument, so one function serves all five retired texts:
    // take<SHEET_DATE> files its text under SHEET_DATE. A reference argument needs an object with
    // static storage, so the id can't be a local variable or a temporary.
    template <const ElementId& text>
    static void take(FamInstTitleBlock& block, AString& value, const ClassUpgradeContext&) {
        block.m_oldTexts[text] = value;
    }
    // Older documents had a single date for both.
    static void addIssueDate(FamInstTitleBlock& block, const ClassUpgradeContext&) {
        // Works from the text that take<SHEET_DATE> has put into the map, so that has to happen
        // first.
        block.m_oldTexts[SHEET_ISSUE_DATE] = block.m_oldTexts[SHEET_DATE];
    }
};
// m_oldTexts has no A_F entry, because it is a holding place for the retired texts and not a
// stored field.
A_CLASS_DEF(FamInstTitleBlock, FamInstSpec, A_CREATE)
A_FIELDS(FamInstTitleBlock, 3, A_RETIRED(OldTitleBlock, m_sheetNumber, OldTitleBlock::take<SHEET_NUMBER>),
         A_RETIRED(OldTitleBlock, m_date, OldTitleBlock::take<SHEET_DATE>),
         A_RETIRED(OldTitleBlock, m_drawnBy, OldTitleBlock::take<SHEET_DRAWN_BY>),
         A_RETIRED(OldTitleBlock, m_checkedBy, OldTitleBlock::take<SHEET_CHECKED_BY>),
         A_RETIRED(OldTitleBlock, m_issueDate, OldTitleBlock::take<SHEET_ISSUE_DATE>),
         A_UPGRADER(2, OldTitleBlock::addIssueDate))

FamInstSpec::~FamInstSpec() = default;

// The instance must not be null. The choice is made once, from the category at the time of the
// call; the object doesn't follow a later change of category.
FamInstSpec* FamInstSpec::createForInstance(FamilyInstance* inst) {
    const ElementId category = inst->getCategoryId();
    if (category == OST_Doors)
        return new FamInstDoor(inst);
    if (category == OST_Windows)
        return new FamInstWindow(inst);
    return category == OST_TitleBlocks ? new FamInstTitleBlock(inst) : nullptr;
}

// A failure is returned as a value that carries the error, not as null. Derived classes end here
// for ids they don't handle, and getErrFromParameterValue() gets the error back out.
Owner<ParameterValue> FamInstSpec::getParameterValue(ElementId) const {
    return Owner<ParameterValue>(new SpecialParameterValue(Err_NotFound));
}

// ---- Doors -------------------------------------------------------------------------------------------------------

Owner<ParameterValue> FamInstDoor::getParameterValue(ElementId paramId) const {
    return paramId == DOOR_NUMBER ? Owner<ParameterValue>(new StringParameterValue(m_doorNumber))
                                  : FamInstSpec::getParameterValue(paramId);
}

Err FamInstDoor::setParameterValue(ElementId paramId, const ParameterValue* value) {
    if (paramId != DOOR_NUMBER)
        return Err_NotFound;
    // The value is used without a check, so callers must not pass null for the door number.
    const AString number = value->asString();
    // Setting the same number again ends here, before the instance is touched, so it doesn't count
    // as a change.
    if (number == m_doorNumber)
        return Err_Success;
    // preTouch() has to come before the member changes. The new number is announced afterwards, as
    // a change of the DOOR_NUMBER parameter alone.
    getInst()->preTouch();
    m_doorNumber = number;
    getInst()->markAtomTouched(AtomType::Param, DOOR_NUMBER);
    return Err_Success;
}

// In groups and rows, each door keeps its own number.
static void keepOwnNumber(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    // Gives null for an element that isn't an instance or whose data isn't that of a door, so the
    // repair passes over everything else.
    const auto specOf = [](const Element* element) {
        const auto* instance = asKindOf<const FamilyInstance>(element);
        return instance ? asKindOf<FamInstDoor>(instance->getFamInstSpec()) : nullptr;
    };
    FamInstDoor *before = specOf(&former), *now = specOf(copy);
    // takeNumberOf() writes the member directly and, unlike setParameterValue(), marks nothing as
    // touched.
    if (before && now)
        now->takeNumberOf(*before);
}
// Nothing reads this constant. Constructing it at program start is what registers the function.
static const RegisterCopyRepair kKeepOwnNumber(nullptr, nullptr, keepOwnNumber);

// ---- Title blocks ------------------------------------------------------------------------------------------------

namespace {

// An id added here becomes listed, readable and writable at once, because all three parameter
// functions use this array.
constexpr ElementId kWritableOfSheet[] = {SHEET_NAME,       SHEET_NUMBER,      SHEET_DATE,
                                          SHEET_FILE_PATH,  SHEET_ISSUE_DATE,  SHEET_DRAWN_BY,
                                          SHEET_CHECKED_BY, SHEET_DESIGNED_BY, SHEET_APPROVED_BY};

bool isWritableOfSheet(ElementId id) { return isOneOf(id, kWritableOfSheet); }

}  // namespace

void FamInstTitleBlock::listParams(Arr<ElementId>* ids) const {
    for (ElementId id : kWritableOfSheet)
        ids->append(id);
    // These three can be read but not set: setParameterValue() accepts just the ids of the array
    // above.
    for (ElementId id : {SHEET_SCALE, SHEET_WIDTH, SHEET_HEIGHT})
        ids->append(id);
}

Owner<ParameterValue> FamInstTitleBlock::getParameterValue(ElementId paramId) const {
    if (isWritableOfSheet(paramId) || paramId == SHEET_SCALE) {
        const DBView* sheet = getInst()->getOwnerDBView();
        // Without an owner view the value stays empty. The error check that follows has to catch
        // this before asString() is called.
        const Owner<ParameterValue> value = sheet ? sheet->getParameterValue(paramId) : Owner<ParameterValue>();
        if (const Err err = getErrFromParameterValue(value))
            return Owner<ParameterValue>(new SpecialParameterValue(err));
        // The sheet's value is turned into a string whatever its own type is, so the scale arrives
        // as text too.
        return Owner<ParameterValue>(new StringParameterValue(value->asString()));
    }
    const Element* type = getInst()->getComputedSymbol();
    Outline box;
    // The order matters: the box is requested only for width or height and only if there is a
    // type. A missing type or box gives the same Err_NotFound as an unknown parameter.
    if ((paramId != SHEET_WIDTH && paramId != SHEET_HEIGHT) || !type || !type->getBBox(&box))
        return FamInstSpec::getParameterValue(paramId);
    // A box from (-0.5, 0, 0) to (2.5, 2, 0) gives a width of 3 and a height of 2, wherever the
    // type's origin lies.
    const XYZ size = box.getMax() - box.getMin();
    return Owner<ParameterValue>(new DoubleParameterValue(paramId == SHEET_WIDTH ? size.x : size.y));
}

Err FamInstTitleBlock::setParameterValue(ElementId paramId, const ParameterValue* value) {
    DBView* sheet = getInst()->getOwnerDBView();
    if (!sheet || !isWritableOfSheet(paramId))
        return Err_NotFound;
    if (const Err err = sheet->setParameterValue(paramId, value))
        return err;
    // The sheet holds the new value; the title block merely reports that its own parameter has
    // changed too. If the sheet refuses the value, this line isn't reached.
    getInst()->markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}

Err FamInstTitleBlock::finishOrGetParents(Arr<Atom>* parents) {
    // The title block shows values of its sheet, so its finish depends on the finish of that view.
    // Without `parents` there is nothing to do.
    if (parents)
        parents->append(Atom(AtomType::Finish, getInst()->getOwnerDBViewId()));
    return Err_Success;
}

// ---- Title blocks of older documents ------------------------------------------------------------------------------

void FamInstTitleBlock::moveOldTextsToSheet(std::initializer_list<ElementId> texts) {
    DBView* sheet = getInst()->getOwnerDBView();
    // A text stays in the map as long as there is no sheet to take it. Ids without an old text are
    // passed over.
    for (ElementId id : texts)
        if (const AString* text = kvo::find(m_oldTexts, id); sheet && text) {
            getInst()->preTouch();
            const StringParameterValue value(*text);
            sheet->setParameterValue(id, &value);
            // Has to come last, because `text` points into the map. With the entry gone, a second
            // run does nothing for this id.
            m_oldTexts.erase(id);
        }
}

static void moveToSheet(FamilyInstance& instance, std::initializer_list<ElementId> texts) {
    if (auto* block = asKindOf<FamInstTitleBlock>(instance.getFamInstSpec()))
        block->moveOldTextsToSheet(texts);
}

// The old texts leave the map in two upgrades, the sheet number in this one and the other four in
// the next. Each handles just the ids it is given, so neither disturbs what the other has still to
// move.
static const Upgrade kSheetNumbers("upgradeTitleblocksExported", {64, 3},
                                   [](FamilyInstance& instance) { moveToSheet(instance, {SHEET_NUMBER}); });
static const Upgrade kOtherTexts("upgradeTitleblocksPass2", 310, [](FamilyInstance& instance) {
    moveToSheet(instance, {SHEET_DATE, SHEET_DRAWN_BY, SHEET_CHECKED_BY, SHEET_ISSUE_DATE});
});
