// Families drawn in separate documents, and a project that loads them from files, places and changes them.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/ConfirmFamilyReload.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Kernova/World.h"
#include "tests/support/RandomEdits.h"

#include <map>
#include <string>

// Builds families in documents of their own and brings them into a project through real files. A
// FamilyDraft owns one family document and edits it in committed changes; Desk fills such a draft
// with a box driven by three length parameters. Shop holds the project: a draft is saved to a
// temporary folder and loaded from there, after which its types are found by family and type name,
// placed, read and changed. A family has to be loaded before one of its types can be placed.
// expectSound compares a document with a saved, reopened and regenerated copy of itself.
struct FamilyDraft {
    // Declared before the drawing, which keeps its address, so the document is created first and
    // destroyed last.
    ADocument doc;
    Drawing author{&doc};
    Family* family = nullptr;
    const SketchPlane* floor = nullptr;

    explicit FamilyDraft(ElementId category = OST_Furniture) {
        initStyleSettings(&doc, UnitSystem::Metric);
        family = createFamilyOfCategory(&doc, category, false);
        change([&] { floor = author.addSketchPlane(author.addLevel(0)); });
    }
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(World::changeIn(&doc, work), Err_Success);
    }
    // Writes to the family's default parameters, so call it inside change(). With isOfInstance the
    // value belongs to the placed instance instead of the type.
    ElementId addLength(const char* name, double value, bool isOfInstance = false) {
        const ElementId id = author.addParameter(name, value);
        family->getDefaultParamsForWrite()->setInstanceParam(id, isOfInstance);
        return id;
    }
    ElementId find(const char* param) const { return family->getDefaultParams()->lookup_(&doc, param); }
    // A block with its width, depth and height given by parameters.
    ExtrusionElem* addBox(ElementId width, ElementId depth, ElementId height) {
        // The box is drawn at the sizes that the parameters have now, so the dimensions agree with
        // their parameters from the start. All three parameters must therefore exist and hold
        // lengths.
        ParamStorage size[3];
        for (int i = 0; i < 3; ++i)
            family->getDefaultParams()->getParam_(i == 0 ? width : i == 1 ? depth : height, &size[i]);
        const double w = size[0].getDbl(), d = size[1].getDbl();
        // In pairs: the planes at x = 0 and x = w, then those at y = 0 and y = d.
        const RefPlane* sides[] = {author.addPlane(0, 0), author.addPlane(0, w), author.addPlane(1, 0),
                                   author.addPlane(1, d)};
        VarSketch* outline = author.addSketch(floor, {{0, 0, 0}, {w, 0, 0}, {w, d, 0}, {0, d, 0}});
        // The outline runs along y = 0, x = w, y = d and x = 0 as curves 0 to 3. In the order of
        // the planes above that is 3, 1, 0, 2.
        const int lines[] = {3, 1, 0, 2};
        // Ties each outline line to its plane. side / 2 gives 0, 0, 1, 1, so the first two are
        // measured along x and the others along y.
        for (int side = 0; side < 4; ++side)
            author.addDimension(sides[side], outline->getCurveElem(lines[side]), vecGetBasis(side / 2), outline, true);
        // The parameters drive the distances between opposite planes, and the lines follow through
        // the dimensions made in the loop. A new order of the planes would swap width and depth
        // here.
        author.addDimension(sides[0], sides[1], {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        author.addDimension(sides[2], sides[3], {0, 1, 0})->setSegParamId(author.evaluator, 0, depth);
        ExtrusionElem* box = ExtrusionElem::create(&doc, outline, 0, size[2].getDbl());
        // The height does not appear in the sketch, so it is bound directly to the upper end of
        // the extrusion, which starts at 0.
        PEP::bindProp(box, ExtrusionElem::getEndParamId(1), height);
        return box;
    }
    // A family with a single type: a block that stands on any face or plane.
    void makeBlockForPlanes(const XYZ& size, const char* type) {
        change([&] {
            family->setWorkPlaneBased(true);
            const XYZ across(size.x, 0, 0), along(0, size.y, 0);
            ExtrusionElem::create(&doc, author.addSketch(floor, {{}, across, across + along, along}), 0, size.z);
        });
        // addType makes a change of its own, so it is called after the one above has ended.
        addType(type);
    }
    // Values are given by parameter id. Parameters that are not in the map are left to the
    // family's defaults.
    void addType(const char* name, const kvo::Map<ElementId, ParamStorage>& values = {}) {
        change([&] { EXPECT_EQ(author.addType(name, values), Err_Success) << name; });
    }
    // Places an instance of the type 10 away from the origin. One of its parameters can be bound to a parameter of the
    // family.
    FamilyInstance* nest(const FamilySymbol* type, const char* own = nullptr, ElementId follows = ElementId()) {
        FamilyInstance* part = nullptr;
        change([&] {
            XYZ at(0, 10, 0);
            part = author.draw(FamilyInstance::create(&doc, at.data(), type->getId()));
            // The parameter is looked up in the nested type, while follows is the id of a
            // parameter in this family. Without a name nothing is bound and follows is ignored.
            if (own) {
                EXPECT_EQ(PEP::bindProp(part, type->getParams().lookup_(&doc, own), follows), Err_Success);
            }
        });
        return part;
    }
};

// A box 2 wide, 1 deep and 3 high. The height is an instance parameter.
struct Desk : FamilyDraft {
    ElementId width, depth, height;
    explicit Desk(double wide = 2, const char* widthName = "Width") {
        // The parameters come first because addBox reads their values. The base class has already
        // made the floor that the sketch lies on.
        change([&] {
            width = addLength(widthName, wide);
            depth = addLength("Depth", 1);
            height = addLength("Height", 3, true);
            addBox(width, depth, height);
        });
    }
    // Sets just the width; the depth of 1 and the height of 3 come from the defaults.
    void addSize(const char* name, double wide) { addType(name, {{width, wide}}); }
};

struct Shop : testing::Test {
    TempFile files;
    ADocument project;

    Shop() { furnish(&project); }
    // The answer is set through a free function and outlives the fixture, so it is reset here to
    // keep one test from deciding the reloads of the next.
    ~Shop() override { setFamilyReloadAnswer({}); }

    static void furnish(ADocument* doc) {
        World::changeIn(doc, [&] {
            initStyleSettings(doc, UnitSystem::Metric);
            // place() takes the first level it finds in the project, so there has to be one.
            Drawing(doc).addLevel(0);
        });
    }
    template <class Work>
    Err change(Work work) {
        // The error goes back to the caller, unlike in FamilyDraft::change, so a test can also
        // expect a change to fail.
        return World::changeIn(&project, work);
    }
    // The file name becomes the family name in the project: a draft saved as Desk is later found
    // as Desk:A.
    AString pathOf(const char* name) const { return (files.folder + "/" + name + ".zpk").c_str(); }
    // Loading again under the same name overwrites the file and so reloads the family. The
    // returned error is that of the load; a failed save is reported as a test failure.
    Err load(ADocument* host, ADocument& family, const char* name, LoadFamAuxData* options = nullptr) const {
        EXPECT_EQ(DocumentFile::saveAs(&family, pathOf(name)), Err_Success);
        return ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(host, pathOf(name), nullptr, options);
    }
    Err load(FamilyDraft& draft, const char* name) { return load(&project, draft.doc, name); }
    // The family as a separate document, like a file.
    Owner<ADocument> takeOut(ElementId familyId) { return takeOut(&project, familyId); }
    // The caller owns the resulting document, which is separate from doc and can be changed or
    // loaded elsewhere.
    static Owner<ADocument> takeOut(ADocument* doc, ElementId familyId) {
        Owner<ADocument> saved;
        ProjectRef scratch;
        EXPECT_EQ(LoadedFamilySaver(doc, familyId).exec(scratch, true, &saved, nullptr), Err_Success);
        return saved;
    }

    // ---- Types
    // The visible types, by family and type name.
    static std::map<std::string, FamilySymbol*> findTypes(const ADocument& doc) {
        // Keys look like Desk:A. The map is sorted by them, which TypeCatalogTest relies on for
        // its last type, and of two types with the same key the later one stays.
        std::map<std::string, FamilySymbol*> types;
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = doc.getElementAs<FamilySymbol>(id); !type->isASlave()) {
                AString name;
                types[(type->getFamilyName() + ":" + type->getName(&name)).c_str()] = type;
            }
        return types;
    }
    static FamilySymbol* findType(const ADocument& doc, const char* name) {
        const auto types = findTypes(doc);
        const auto found = types.find(name);
        return found == types.end() ? nullptr : found->second;
    }
    FamilySymbol* findType(const char* name) const { return findType(project, name); }
    FamilyInstance* place(const char* type, XYZ at = XYZ(), ElementId hostId = ElementId()) {
        FamilyInstance* instance = nullptr;
        EXPECT_EQ(change([&] {
                      // Needs a project that went through furnish(). The type must be loaded too,
                      // since the result of findType is used without a check for null.
                      const ElementId floorId = project.getElementTable().getIds(Level::s_GetARunTimeClass())[0];
                      instance = Drawing(&project).draw(FamilyInstance::create(
                          &project, at.data(), findType(type)->getId(), nullptr, hostId, floorId));
                  }),
                  Err_Success);
        return instance;
    }

    // ---- Values of types and components
    static ElementId paramOf(const Element* element, const char* name) {
        // An instance has no parameter table here, so its type is asked instead. Any other element
        // passed in must be a type.
        const auto* instance = asKindOf<const FamilyInstance>(element);
        const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : asKindOf<const FamilySymbol>(element);
        return type->getParams().lookup_(element->getDocument(), name);
    }
    // Gives the value in the document's internal units, or -1 when there is no value or it is not
    // a number.
    static double read(const Element* element, const char* name) {
        const Owner<ParameterValue> value = element->getParameterValue(paramOf(element, name));
        return value && value->isDouble() ? value->asDouble() : -1;
    }
    static Err set(Element* element, const char* name, const ParamStorage& value) {
        // Two things can fail: the element can refuse the value, or the change can fail to commit.
        // The refusal is returned first because it is closer to the cause.
        Err result = Err_Success;
        const Err commit = World::changeIn(element->getDocument(), [&] {
            result = element->setParameterValue(paramOf(element, name), ParameterValue::create(value).get());
        });
        return result ? result : commit;
    }
    static XYZ sizeOf(const FamilySymbol* type) { return type->getOutline().getSize(); }
    // Measures the computed symbol and not the placed type, because instance parameters such as
    // the height of a Desk can give an instance a shape of its own.
    static XYZ sizeOf(const FamilyInstance* instance) { return sizeOf(instance->getComputedSymbol()); }

    // ---- Messages since the last call
    std::string takeMessages() { return takeMessages(project); }
    // One message per line, or an empty string if there were none. Clearing them keeps old
    // messages out of the next check.
    static std::string takeMessages(ADocument& doc) {
        std::string text;
        for (const ShownFailure& failure : doc.getFailures()->getShown())
            text += std::string(failure.text.c_str()) + "\n";
        doc.getFailures()->clearShown();
        return text;
    }

    // ---- The document as a whole
    void expectSound(const char* when) { expectSound(project, when); }
    // Checks that there are no references to missing elements, that a saved copy has the same content, and that
    // regenerating it gives the same shapes.
    static void expectSound(ADocument& doc, const char* when) {
        for (ElementId id : doc.getAllElementIds()) {
            kvo::Set<ElementId> named;
            collectElementIds(*doc.getElement(id), &named);
            // Negative ids are accepted as they are, without looking for an element.
            for (ElementId other : named)
                EXPECT_TRUE(other.getInt() < 0 || doc.getElement(other))
                    << when << ": " << doc.getElement(id)->debugGetClassName() << " names " << other.getInt();
        }
        const TempFile file;
        // A failed ASSERT leaves this function but not the test that called it.
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success) << when;
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        ASSERT_TRUE(opened) << when;
        // Compared as a plain truth value, so a failure does not print both documents in full. It
        // has to come before the regeneration below, which changes the copy.
        EXPECT_TRUE(RandomEdits::textOf(doc) == RandomEdits::textOf(*opened)) << when << ": reopened";
        // Touching everything makes the commit compute the whole copy again, while the tested
        // document stays as it was.
        EXPECT_EQ(World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); }), Err_Success)
            << when << ": " << takeMessages(*opened);
        EXPECT_EQ(findSizes(doc), findSizes(*opened)) << when << ": made anew";
    }

private:
    static std::map<int, std::string> findSizes(const ADocument& doc) {
        std::map<int, std::string> sizes;
        const auto describe = [](const FamilySymbol* type) {
            const XYZ size = sizeOf(type);
            // Six decimals hide rounding noise. The added 1e-9 keeps a volume such as -1e-12 from
            // being printed as -0.000000, which would differ from 0.000000.
            return std::string(AString::format("%.6f %.6f %.6f, volume %.6f", size.x, size.y, size.z,
                                               Drawing::volumeOfAll(type) + 1e-9)
                                   .c_str());
        };
        for (ElementId id : doc.getAllElementIds()) {
            // Inactive types and slaves are left out, but an instance is described through its
            // computed symbol whatever kind of type that is.
            if (const auto* type = doc.getElementAs<FamilySymbol>(id); type && type->isActive() && !type->isASlave())
                sizes[id.getInt()] = describe(type);
            if (const auto* instance = doc.getElementAs<FamilyInstance>(id))
                sizes[id.getInt()] = describe(instance->getComputedSymbol());
        }
        return sizes;
    }
};
