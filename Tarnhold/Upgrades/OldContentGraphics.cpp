// Upgrades families whose values refer to types that are not allowed, and graphics that refer to missing elements.
#define A_SOURCE "Elem\\UpgradesForVQTSTarnhold"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Instances/ImageSymbol.h"
#include "Kernova/Instances/ImportSymbol.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/GStyleElem.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

namespace DebugModes {
// Repairs family type parameters whose values are no longer allowed, and marks elements for
// regeneration when their graphics refer to missing elements or into other families. For the
// values, PossibleTypes is built once per family and then applied to its defaults, its table of
// types, its symbols and their instances. For the graphics, each element's references are
// collected and tested one by one, and debug modes can switch this off, narrow it or make it print
// more. Two further upgrades only report unpaired images or serve for testing.
static DebugMode DisableRegenGRepsContainingOutsideRefsUpgrader(
    "DisableRegenGRepsContainingOutsideRefsUpgrader", 5,
    "Disable upgrade that regenerates GReps of elements that contain outside references");
static DebugMode AllowRegenGRepsContainingOutsideRefsUpgraderOnlyForNonOwnerFamilyElems(
    "AllowRegenGRepsContainingOutsideRefsUpgraderOnlyForNonOwnerFamilyElems", 5,
    "Allow upgrade that regenerates GReps of elements that contain outside references only for non owner family "
    "elements");
static DebugMode RegenGRepsContainingOutsideRefsUpgrader_PrintMore(
    "RegenGRepsContainingOutsideRefsUpgrader_PrintMore", 5,
    "Print more illegal refs in RegenGRepsContainingOutsideRefsUpgrader");
static DebugMode TestExtrusionHeightTripleUpgrader_ForVQTS("TestExtrusionHeightTripleUpgrader_ForVQTS", 5,
                                                           "Test ExtrusionHeightTripleUpgrader (DO NOT USE)");
}  // namespace DebugModes

// ---- Family type parameters ----------------------------------------------------------------------------------------

namespace {

// The types allowed for each family type parameter.
class PossibleTypes {
public:
    // Built-in parameters are passed over silently, while another parameter without an element is
    // reported. Naming `m_values[id]` creates the entry even if no type is added to it. A
    // parameter without allowed types is therefore still checked, and empty() means that the
    // family has no family type parameters at all.
    explicit PossibleTypes(const Family& family) : m_doc(family.getDocument()) {
        for (ElementId id : family.getDefaultParams()->listFamParams(true, true)) {
            const auto* element = id.isBuiltIn() ? nullptr : m_doc->getElementAs<ParamElem>(id);
            if (!id.isBuiltIn() && !element)
                A_WARN("Where is the ParamElem");
            if (const auto* definition = element ? asKindOf<const ParamDefFamType>(element->getParamDef()) : nullptr)
                ParamDefFamType::addPossibleValues(m_doc, &family, definition->getCategoryId(), &m_values[id], true);
        }
    }
    bool empty() const { return m_values.empty(); }

    // Calls `work` for each value that is no longer allowed, with the allowed type of the same name.
    template <class Work>
    void forEachInvalidValue(const Element& element, const FamilyParams& params, const Work& work) const {
        // The walk goes over the stored parameter ids and not over `params`, so `work` may change
        // the parameters meanwhile. A parameter that is absent is normal and skipped, whereas one
        // that is present but unreadable is reported.
        for (const auto& [paramId, allowed] : m_values) {
            ParamStorage value;
            if (!params.lookup(paramId))
                continue;
            if (params.getParam_(paramId, &value) != Err_Success) {
                A_WARN("Can't get the value of parameter?");
                continue;
            }
            const ElementId id = value.getElemId();
            // Negative ids aren't looked for among the allowed types and stay as they are.
            if (id.getInt() < 0 || allowed.count(id))
                continue;
            // Suppose the value is 120 and only 340 is allowed. If both have the same display
            // name, `work` receives 340. If no allowed type has that name, the value is kept and a
            // warning names the element, the parameter and the value.
            if (const ElementId replacement = findSameNamedFamType(paramId, id, allowed); replacement.isValid())
                work(paramId, ParamStorage(replacement));
            else
                A_WARN_SEVERITY(5, "Should not happen: " + dbgElementAndMembershipInfoStrForVQTS(&element) +
                                       AString::format(" parameter[%d] has a value [%d] may not be valid.",
                                                       paramId.getInt(), id.getInt()));
        }
    }

private:
    // Compares display names as the parameter's definition gives them. If the name of the present
    // type can't be read, nothing is compared and the result is an invalid id. An allowed type
    // without a readable name is reported and passed over, and the first match in the order of the
    // set wins.
    ElementId findSameNamedFamType(ElementId paramId, ElementId typeId, const kvo::Set<ElementId>& allowed) const {
        const auto* definition = asKindOf<const ParamDefFamType>(getParamDef(m_doc, paramId));
        const auto getName = [&](ElementId id, AString* name) {
            const bool isNamed = definition && definition->getValueText(m_doc, id, name);
            if (!isNamed)
                A_WARN("Can't get the display name of the family type");
            return isNamed;
        };
        AString name, other;
        if (getName(typeId, &name))
            for (ElementId id : allowed)
                if (getName(id, &other) && other == name)
                    return id;
        return {};
    }

    const ADocument* m_doc;
    kvo::Map<ElementId, kvo::Set<ElementId>> m_values;
};

void fixOwnValues(Family& family, const PossibleTypes& types) {
    // The defaults are read through the const access, and write access is requested only when a
    // value really has to be replaced.
    types.forEachInvalidValue(family, *family.getDefaultParams(), [&](ElementId id, const ParamStorage& value) {
        family.getDefaultParamsForWrite()->setParam(id, value);
    });
    // Each row is checked on its own because each has its own parameters. The table is fetched for
    // writing only for a row with an invalid value, so a family in good order isn't changed.
    for (int row = 0; row < family.getFamilyTypeTable()->size(); ++row)
        types.forEachInvalidValue(family, (*family.getFamilyTypeTable())[row].m_params,
                                  [&](ElementId id, const ParamStorage& value) {
                                      (*family.getFamilyTypeTableForWrite())[row].m_params.setParam(id, value);
                                  });
}

void fixValues(Element& element, const FamilyParams& params, const PossibleTypes& types) {
    // Works on a copy because `params` belongs to the element, and setting a value may change it
    // during the walk.
    const FamilyParams before = params;
    types.forEachInvalidValue(element, before, [&](ElementId id, const ParamStorage& value) {
        // The created value is a temporary that lives until the end of this statement, so the
        // pointer is good for this call only.
        element.setParameterValue(id, ParameterValue::create(value).get());
    });
}

// Calls `work` for each dependent element in the same family.
template <class T, class Work>
void forAllChildren(const Element& parent, const Work& work) {
    // Takes the dependants of the parent and filters them by class and by containing family. An id
    // that gives no element of class T is skipped.
    ADocument* doc = parent.getDocument();
    for (ElementId id : ElemDepFunctions::getChildren(doc, parent.getId()))
        if (T* child = doc->getElementAs<T>(id); child && child->getFamilyId() == parent.getFamilyId())
            work(*child);
}

}  // namespace

// Only families directly in the document's owner family are handled; those nested deeper return
// here. The allowed types are gathered before anything is changed and then serve for the family,
// its types and their instances alike.
static void fixTypeValues(Family& family) {
    if (family.getFamilyId() != family.getDocument()->getOwnerFamilyId())
        return;
    const PossibleTypes types(family);
    if (types.empty())
        return;
    fixOwnValues(family, types);
    forAllChildren<FamilySymbol>(family, [&](FamilySymbol& type) {
        // A dependent type may belong to another family, whose parameters these allowed types
        // don't describe. The same holds for the instances below.
        if (type.getSymbolFamilyId() != family.getId())
            return;
        fixValues(type, type.getParams(), types);
        forAllChildren<FamilyInstance>(type, [&](FamilyInstance& instance) {
            if (instance.getFamInstFamilyId() == family.getId())
                fixValues(instance, instance.getInstanceParams(), types);
        });
    });
}
static const Upgrade kTypeValues("FixInvalidFamTypeParameterValues", ReleaseVersion::Release7,
                                 "32AEB5CF-9E21-4CBF-AD3C-4535140D5910", fixTypeValues);

// ---- Graphics ------------------------------------------------------------------------------------------------------

namespace {

void report(const char* fault, const AString& text) {
    FYI::fyiComment(AString("RegenGRepsContainingOutsideRefsUpgrader::") + fault + ": " + text + ".\n");
}

// Elements without a family may be referred to from everywhere.
bool isOutsideRef(const Element& element, ElementId id) {
    const Element* named = element.getDocument()->getElement(id);
    // A missing element counts as an outside reference, since the graphics can't be right without
    // it.
    if (!named) {
        report("RefElemMissing", "The GRep of " + dbgElementAndMembershipInfoStrForVQTS(&element) +
                                     AString::format(" contains reference to a deleted Element id = %d", id.getInt()));
        return true;
    }
    // Three kinds of reference are fine: to an element without a family, to one in the same
    // family, and to a core element. What is left crosses from one family into another.
    if (!named->getFamilyId().isValid() || named->getFamilyId() == element.getFamilyId() || CoreHelper::isCore_(named))
        return false;
    report("CrossFamilyRef", "The GRep of " + dbgElementAndMembershipInfoStrForVQTS(&element) +
                                 " contains reference to " + dbgElementAndMembershipInfoStrForVQTS(named));
    return true;
}

bool containsOutsideRefs(const Element& element) {
    const bool printsAll = DebugModes::RegenGRepsContainingOutsideRefsUpgrader_PrintMore;
    const GRep* graphics = element.getGRep();
    if (!graphics) {
        if (printsAll)
            report("NoGRep", "Element [" + dbgElementAndMembershipInfoStrForVQTS(&element) + "] has no GRep");
        return false;
    }
    // The style of the graphics as a whole is checked before the references inside. It must be a
    // GStyleElem and not just an existing element. Negative ids aren't looked up, and a bad style
    // ends the check at once.
    const ElementId styleId = graphics->getGStyleId();
    if (styleId.getInt() >= 0 && !element.getDocument()->getElementAs<GStyleElem>(styleId)) {
        report("BadGStyleId", "The GRep of [" + dbgElementAndMembershipInfoStrForVQTS(&element) +
                                  AString::format("] uses a bad GStyle id = %d", styleId.getInt()));
        return true;
    }
    kvo::Set<ElementId> ids;
    collectElementIds(*graphics, &ids);
    bool isFound = false;
    // Normally the testing stops after the first outside reference, because one is enough to
    // decide. With the printing mode on, the rest are tested too, so that each gets its line in
    // the journal. The result is the same either way.
    for (ElementId id : ids)
        if ((!isFound || printsAll) && id.getInt() >= 0)
            isFound |= isOutsideRef(element, id);
    return isFound;
}

}  // namespace

static const Upgrade kOutsideRefs(
    "RegenGRepsContainingOutsideRefs", ReleaseVersion::Release7, "CF8C015A-B644-4732-9C4D-720FB71EE31B",
    [](ADocument& doc) {
        if (DebugModes::DisableRegenGRepsContainingOutsideRefsUpgrader)
            return;
        for (const Element* element : getAll<Element>(doc)) {
            // In this mode, elements outside user-inaccessible families are skipped before their
            // graphics are examined.
            if (DebugModes::AllowRegenGRepsContainingOutsideRefsUpgraderOnlyForNonOwnerFamilyElems &&
                !element->isInUserInaccessibleFamily())
                continue;
            if (!containsOutsideRefs(*element))
                continue;
            // Comes after the check of the references, so the faults of an import symbol are still
            // reported although it isn't touched here.
            if (asKindOf<const ImportSymbol>(element)) {
                A_WARN_SEVERITY(
                    5,
                    "There is already a dedicated upgrader InvalidateMissingAndCrossRefsInImportSymbolGRepUpgrader to "
                    "deal with invalid element ids in ImportSymbol GRep");
                continue;
            }
            // Elements built from geometry steps have to rebuild their geometry as well, because
            // it is the source of their graphics. The finish is touched in both cases.
            if (element->hasGeomSteps())
                element->markAtomTouched(AtomType::GeometryRebuild);
            element->markAtomTouched(AtomType::Finish);
        }
    });

// ---- Images --------------------------------------------------------------------------------------------------------

namespace {

using Partners = kvo::Map<ElementId, ElementId>;  // the element that each one refers to

// Prints one line for each element whose partner doesn't refer back to it. The labels are for elements that refer to
// nothing, to a missing element, to one without a partner, and to one with another partner.
void reportUnpaired(const ADocument& doc, const Partners& elements, const Partners& others, const char* (&&nouns)[2],
                    const char* (&&labels)[4]) {
    // A pair is sound when the partner's entry leads back to the same id. Both maps must be
    // complete before this is called, or partners not yet entered would look missing.
    for (const auto& [id, partnerId] : elements) {
        const ElementId* back = kvo::find(others, partnerId);
        if (back && *back == id)
            continue;
        // The tests run from the first link to the last, since each needs the one before. If
        // symbol 10 refers to holder 20 and holder 20 refers to symbol 11, the fault is 3, and the
        // line names 10, 20 and 11.
        const int fault = !partnerId.isValid() ? 0 : !back ? 1 : !back->isValid() ? 2 : 3;
        AString text = AString("ImageSymbolAndImageHolderDiagonosticsUpgrader::") + labels[fault];
        const auto add = [&](const char* noun, ElementId named) {
            text += AString(" ") + noun + " = " + dbgElementAndMembershipInfoStrForVQTS(doc.getElement(named));
        };
        add(nouns[0], id);
        if (fault > 0)
            add(nouns[1], partnerId);
        if (fault == 3)
            add(nouns[0], *back);
        // The text is passed as an argument and not as the format, so a percent sign in an
        // element's name can't be taken for a placeholder.
        dbgOut(false, false, true, false, false).printf("%s", (text + ".\n").c_str());
    }
}

}  // namespace

static void reportUnpairedPictures(ADocument& doc) {
    Partners symbols, holders;
    for (const ImageSymbol* symbol : getAll<ImageSymbol>(doc))
        symbols[symbol->getId()] = symbol->getImageHolderId();
    for (const ImageHolder* holder : getAll<ImageHolder>(doc))
        holders[holder->getId()] = holder->getImageSymbolId();
    // Both directions are needed, as each names the fault from its own side. If holder 20 refers
    // to symbol 10, which refers to nothing, the first call prints Symbol_NoHolder and the second
    // Holder_Symbol_NoHolder. Nothing in the document is changed.
    reportUnpaired(
        doc, symbols, holders, {"Symbol", "Holder"},
        {"Symbol_NoHolder:", "Symbol_CorruptHolder:", "Symbol_Holder_NoSymbol:", "Symbol_Holder_BadSymbol:"});
    reportUnpaired(
        doc, holders, symbols, {"Holder", "Symbol"},
        {"Holder_NoSymbol:", "Holder_CorruptSymbol:", "Holder_Symbol_NoHolder: ", "Holder_Symbol_BadHolder:"});
}
static const Upgrade kPictures("ImageSymbolAndImageHolderDiagonostics", ReleaseVersion::Release8,
                               "B0025B74-AECC-4E6F-8F92-241122E2EED9", reportUnpairedPictures);

// ---- For testing upgrades ------------------------------------------------------------------------------------------

static void tripleHeight(ExtrusionElem& extrusion) {
    // Does nothing unless the debug mode is on and the extrusion lies in a user-inaccessible
    // family.
    if (!DebugModes::TestExtrusionHeightTripleUpgrader_ForVQTS || !extrusion.isInUserInaccessibleFamily())
        return;
    // Only the parameter of end 1 is multiplied, for example from 2.5 to 7.5.
    extrusion.setEndParam(1, extrusion.getEndParam(1) * 3.0);
    const auto* family = extrusion.getDocument()->getElementAs<Family>(extrusion.getFamilyId());
    if (!family) {
        A_WARN("Where is the Family?");
        return;
    }
    // The family has to regenerate its contents for the new shape to show. If it can't be found,
    // the changed parameter stays but nothing is marked.
    family->markAtomTouched(AtomType::FamilyContents);
    FYI::fyiComment("ExtrusionHeightTripleUpgrader: Multiplied the height of " +
                    dbgElementAndMembershipInfoStrForVQTS(&extrusion) + "by three.\n");
}
static const Upgrade kTripleHeights("ExtrusionHeightTriple", ReleaseVersion::Release7,
                                    "901EBF23-2349-4476-9EAB-0D008B48E5DE", tripleHeight);
