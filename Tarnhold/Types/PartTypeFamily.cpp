/*
 * Tells the part type and category of the family behind a type, and for pipe parts keeps two type
 * parameters that describe the connectors. The pipe cell registers one regeneration step for each
 * of these texts. A change to the family's contents or to the type's values makes the step run,
 * which finds the cell on the type and calls its update method. That reads the connectors from
 * largest to smallest, builds both texts and stores the one asked for through setText. Upgraded
 * documents get there by having the same parameters marked as touched.
 */
#include "Types/PartTypeFamily.h"

#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Ductory/ConnectorDataCell.h"
#include "Ductory/ConnectorParamDefs.h"
#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DD.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/CellList.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// In storage the pipe cell goes by "PipePartTypeCell", not by its class name, so that string has
// to stay the same when the class is renamed.
A_CLASS_DEF(PartTypeFamily, PartTypeBaseCell, A_CREATE)
A_FIELDS(PartTypeFamily, 1)
A_CLASS_DEF(PartTypeFamilyPiping, PartTypeFamily, A_CREATE, A_STORED_AS("PipePartTypeCell"))
A_FIELDS(PartTypeFamilyPiping, 4, A_UPGRADER(2, describeConnectorsAgain))

namespace {
const DDInit kWithdrawnUpgrades([](DD& dd) {
    for (const char* guid : {"75239A99-7542-4D4E-AD61-13319BBD14BC", "EB648B80-2507-4A81-BDCB-517AB5A89F1F",
                             "B7F060C6-0A56-44C8-83FA-4CEF06939931", "0BB9F810-8FD2-4C18-986B-D35038D0DB74"})
        dd.addObsoleteUpgrade(guid);
});

// This list decides which parameters are read-only, copied, regenerated and touched by the
// upgrade. A third entry would also need its own branch in updateConnectorText and in the
// regeneration step, since both treat everything but PIPING_CONNECTION_TYPE as the gender.
constexpr ElementId kConnectorTexts[] = {PIPING_CONNECTION_TYPE, PIPING_GENDER_TYPE};

// An empty text keeps the old value, so a type whose connectors can't be read doesn't lose its
// description. An equal text isn't written again, which avoids a needless change to the type.
void setText(FamilySymbol* type, ElementId param, const AString& text) {
    const Owner<ParameterValue> before = type->getParameterValue(param);
    if (text.empty() || (before && before->isString() && before->asString() == text))
        return;
    const StringParameterValue value(text);
    // A type that doesn't have the parameter yet gets it here, with the text as its first value.
    if (type->setParameterValue(param, &value) == Err_NotFound)
        type->addParamAString(param, text);
}
}  // namespace

// ---- All parts -----------------------------------------------------------------------------------------------------

PartTypeFamily::~PartTypeFamily() = default;

FamilySymbol* PartTypeFamily::getType() const { return asKindOf<FamilySymbol>(getElement_()); }

const FamilyBase* PartTypeFamily::getFamily() const {
    const FamilySymbol* type = getType();
    return type ? type->getSymbolFamilyBase() : nullptr;
}

// Without a type or family the result is -1 cast to the enum, so callers can't count on a named
// part type.
PartType::Enum PartTypeFamily::getPartType_() const {
    const FamilyBase* family = getFamily();
    return family ? family->partType() : static_cast<PartType::Enum>(-1);
}

ElementId PartTypeFamily::getCategory_() const {
    const FamilyBase* family = getFamily();
    return family ? family->getFamilyCategoryId() : ElementId();
}

void PartTypeFamily::orderParameters(ElementId categoryId, Arr<ElementId>* params) {
    static constexpr EntryPoint ep{
        "gensrc\\PartTypeFamily.gen",
        "void __cdecl PartTypeFamily::orderParameters(const class ElementId &,class Arr<class ElementId> *)"};
    ep.notNull(__LINE__, params, "pParamIds");
    // A temporary cell without a type will do, because the order in getParamsSorted_ is the same
    // for all pipe parts.
    if (categoryId == OST_PipeFitting || categoryId == OST_PipeAccessory)
        PartTypeFamilyPiping().sortParams(params);
}

// ---- Pipe parts ----------------------------------------------------------------------------------------------------

const Arr<ElementId>* PartTypeFamilyPiping::getParamsSorted_() const {
    // The list is built on the first call and shared by all cells, so the pointer stays valid and
    // must not be deleted by the caller.
    static const Arr<ElementId> kOrder{HYL_PART_TYPE,
                                       HYL_COMPONENT_CLASSIFICATION_PARAM,
                                       HYL_PIPE_MATERIAL_PARAM,
                                       PIPING_CONNECTION_TYPE,
                                       PIPING_GENDER_TYPE,
                                       HYL_PIPE_TYPE_FITTING_LOSS_METHOD_PARAM,
                                       HYL_PIPE_TYPE_FITTING_LOSS_TABLE_PARAM,
                                       HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM,
                                       HYL_PIPE_FITTING_LOSS_METHOD_SERVER_PARAM};
    return &kOrder;
}

// Values entered by hand would be overwritten by the next regeneration of the connector texts, so
// both are locked. Other parameters follow the base class.
TrueFalseMaybe PartTypeFamilyPiping::isParameterModifiable_(ElementId paramId) const {
    return std::count(std::begin(kConnectorTexts), std::end(kConnectorTexts), paramId)
               ? TrueFalseMaybe::False
               : PartTypeFamily::isParameterModifiable_(paramId);
}

Err PartTypeFamilyPiping::copyParamsTo(FamilySymbol* target) const {
    static constexpr EntryPoint ep{"gensrc\\PartTypeFamilyPiping.gen",
                                   "enum Err __cdecl PartTypeFamilyPiping::copyParamsTo(class FamilySymbol *) const"};
    ep.notNull(__LINE__, target, "familySymbol");
    const FamilySymbol* type = getType();
    if (!type)
        return Err_Failure;
    // Goes through setText, so a missing, non-string or empty source value leaves the target's
    // text as it was. Err_Success therefore doesn't mean that something was copied; failure is
    // only returned if this cell has no type.
    for (ElementId param : kConnectorTexts)
        if (const Owner<ParameterValue> value = type->getParameterValue(param); value && value->isString())
            setText(target, param, value->asString());
    return Err_Success;
}

// ---- Connector descriptions ----------------------------------------------------------------------------------------

namespace {

// Keeps the texts twice: in connector order with repeats, for joining, and as a set that shows
// whether they are all the same.
struct ConnectorTexts {
    Arr<AString> m_inOrder;
    kvo::Set<AString> m_distinct;

    void add(const AString& text) {
        m_inOrder.append(text);
        m_distinct.insert(text);
    }
    // The texts "A", "B" and "A" give "A - B - A"; no texts give an empty string.
    AString join() const {
        AString all;
        for (int i = 0; i < m_inOrder.size(); ++i)
            all += i ? " - " + m_inOrder[i] : m_inOrder[i];
        return all;
    }
};

// The largest connector comes first. If all are alike, they are only described once.
void collectPipingConnectorTypeTexts(const ADocument* doc, const FamilySymbol* type, AString* connection,
                                     AString* gender) {
    const auto* joints = asKindOf<ConnectorJointTypeParamDefCombo>(getParamDef(doc, CONNECTOR_JOINT_TYPE));
    const auto* genders = asKindOf<ConnectorGenderTypeParamDefCombo>(getParamDef(doc, CONNECTOR_GENDER_TYPE));
    // Both results stay empty here, and setText then keeps the stored texts.
    if (!type || !joints || !genders)
        return;
    Arr<const ConnectorDataCell*> cells;
    Arr<int> order;
    MEPConnectorUtils::getConnectorDataCells(type, &cells);
    MEPConnectorUtils::getConnectorOrderBySize(type, ConnectorDomainType::Piping, order);
    ConnectorTexts ofJoints, ofGenders;
    // The order holds indexes into cells, so both must come from the same type.
    for (int index : order) {
        const auto read = [&](ElementId param) {
            return MEPConnectorUtils::getFamilyConnectorParamValue(type, cells[index], param);
        };
        AString text;
        if (const Owner<ParameterValue> joint = read(CONNECTOR_JOINT_TYPE);
            joint && joint->isInteger() && joints->getChoiceText(doc, joint->asInteger(), &text) && !text.empty())
            ofJoints.add(text);
        // Without this, a gender lookup that writes nothing would add the joint's text as a
        // gender.
        text.clear();
        if (const Owner<ParameterValue> gender = read(CONNECTOR_GENDER_TYPE); gender && gender->isInteger()) {
            genders->getChoiceText(doc, gender->asInteger(), &text);
            ofGenders.add(text);
        }
    }
    // Both kinds must be uniform before either is shortened. Two connectors with joints A and A
    // but genders M and F give "A - A" and "M - F", not "A" and "M - F". A set of size 1 also
    // ensures that the first entry exists; without connectors, join returns an empty text.
    const bool areAlike = ofJoints.m_distinct.size() == 1 && ofGenders.m_distinct.size() == 1;
    *connection += areAlike ? ofJoints.m_inOrder[0] : ofJoints.join();
    *gender += areAlike ? ofGenders.m_inOrder[0] : ofGenders.join();
}

// Both texts are built each time although one is stored, because whether the connectors are alike
// depends on both.
void updateConnectorText(FamilySymbol* type, ElementId param) {
    AString connection, gender;
    if (!type)
        return;
    collectPipingConnectorTypeTexts(type->getDocument(), type, &connection, &gender);
    setText(type, param, param == PIPING_CONNECTION_TYPE ? connection : gender);
}

// Updates the texts when the family (including its connectors) or a value of the type has changed.
class PipingConnectorPropertiesChangedRegenStep : public RegenStep {
public:
    // The parameter's id becomes part of the step's atom, and executeOrGetParents reads it back
    // from there to choose the text.
    PipingConnectorPropertiesChangedRegenStep(ElementId type, ElementId param)
        : RegenStep(AtomType::Param, type, param.getInt()) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* type = doc->getElementAs<FamilySymbol>(getElementId());
        if (!type)
            return Err_Success;
        // With a parents array the call only reports what the step depends on and changes nothing.
        // A type without a valid family reports no parents.
        if (parents) {
            if (type->getSymbolFamilyId().isValid()) {
                parents->append(Atom(AtomType::FamilyContents, type->getSymbolFamilyId()));
                parents->append(Atom(AtomType::TypeParams, type->getId()));
            }
            return Err_Success;
        }
        // The cell is looked up by the class that all part type cells share, so the cast is needed
        // to pass over types whose cell is not the pipe one.
        auto* cell = asKindOf<PartTypeFamilyPiping>(
            type->getCellsForWrite().getUniqueCellFW(PartTypeBaseCell::getUniqueCellClassStatic()));
        if (!cell)
            setStepDidNothing();
        else if (getAtom().getOtherElementId() == PIPING_CONNECTION_TYPE)
            cell->updateConnectionTypes_();
        else
            cell->updateGenderTypes_();
        return Err_Success;
    }
    // Only types of pipe fittings and accessories are worth running. A missing type or family
    // leaves the category empty, which also counts as nothing to do.
    bool isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                            Owner<IsAboutToDoNothingData>*) const override {
        const auto* type = doc->getElementAs<FamilySymbol>(getElementId());
        const ElementId category = type && type->getSymbolFamilyBase() ? type->getCategoryId() : ElementId();
        return category != OST_PipeFitting && category != OST_PipeAccessory;
    }
};

}  // namespace

void PartTypeFamilyPiping::updateConnectionTypes_() { updateConnectorText(getType(), PIPING_CONNECTION_TYPE); }
void PartTypeFamilyPiping::updateGenderTypes_() { updateConnectorText(getType(), PIPING_GENDER_TYPE); }

// Older versions didn't store the texts.
void PartTypeFamilyPiping::describeConnectorsAgain(PartTypeFamilyPiping&, const ClassUpgradeContext& context) {
    // Touching the parameters lets the regeneration steps write the texts later, instead of
    // reading connectors during the upgrade.
    if (const Element* type = context.getTopLevelObjectAsElement())
        for (ElementId param : kConnectorTexts)
            type->markAtomTouched(AtomType::Param, param);
}

void PartTypeFamilyPiping::getDetermRegenSteps(const Element* type, Arr<RegenStep*>* steps) const {
    PartTypeFamily::getDetermRegenSteps(type, steps);
    for (ElementId param : kConnectorTexts)
        steps->append(new PipingConnectorPropertiesChangedRegenStep(type->getId(), param));
}

// These atoms must match the steps made in getDetermRegenSteps, which is why both loop over the
// same list.
void PartTypeFamilyPiping::getAllAtoms(const Element* type, Arr<Atom>* atoms) const {
    for (ElementId param : kConnectorTexts)
        atoms->append(Atom(AtomType::Param, type->getId(), param));
    PartTypeFamily::getAllAtoms(type, atoms);
}
