// The catalogue next to a family file: each type has the sizes in its line, and unusable content is reported.
#include "Ostrel/FileUtil.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/DocumentFile.h"
#include "tests/Loading/Cabinet.h"

namespace {

// Loads a desk family together with a text catalogue and checks which types result and what is
// reported. One loadWith writes the text to a file, reads it and passes it to the load through the
// options; the other builds on it, collects the widths and undoes the load, so that many
// catalogues can be tried on one project. The desk has a default width of 500 mm, a text parameter
// and a spare length that does not affect its shape. Further tests cover units, reloading and
// nested types.
struct TypeCatalogTest : Shop {
    // No catalogue below asks for 500, so a type with this width shows that its cell was not
    // applied.
    Desk desk{500 * kMm};
    TypeCatalogTest() {
        desk.change([&] {
            Owner<ParamDef> note(new ParamDefString);
            note->setName_("Note");
            desk.family->createParam(std::move(note), ParamStorage(AString("none")));
            desk.addLength("Spare", 1);
        });
    }
    void loadWith(std::string_view text, FamilyDraft& family) {
        const AString path = (files.folder + "/Desk.txt").c_str();
        EXPECT_EQ(FileUtil::stringToFile(path, text), Err_Success);
        // The options refer to the catalogue by address, so it has to live until the load is done.
        FileOpenFamilyData catalog;
        EXPECT_EQ(catalog.read(path), Err_Success);
        LoadFamAuxData options;
        options.fileOpenData = &catalog;
        EXPECT_EQ(load(&project, family.doc, "Desk", &options), Err_Success);
    }
    // The resulting types in the project, by name, with their width in millimetres.
    std::map<std::string, double> loadWith(std::string_view text) {
        loadWith(text, desk);
        std::map<std::string, double> widths;
        // Cleared so that the note of an earlier catalogue is not taken for this one's if no type
        // results.
        m_note = AString();
        for (const auto& [name, type] : findTypes(project)) {
            // Desk:A becomes A. The width is read in feet, and 304800 thousandths of a millimetre
            // make a foot: 600.5 mm is rounded to 600500 and divided to exactly 600.5, so the
            // results can be compared without a tolerance.
            widths[name.substr(name.find(':') + 1)] = std::round(read(type, "Width") * 304800) / 1000;
            // Overwritten for each type, so the last name in sorted order counts: with types A and
            // B it is the note of B.
            m_note = type->getParameterValue(paramOf(type, "Note"))->asString();
        }
        // Without this the types of one catalogue would still be there for the next. The messages
        // are left for the caller to take.
        project.getTransactions().undo();
        return widths;
    }
    AString m_note;  // from the last type
};

// Starts with the byte order mark and writes two bytes per unit. An A, 0x0041, becomes 41 00, or
// 00 41 with the high byte first. The door sign in the test takes two units, each written in the
// same byte order.
std::string toUtf16(std::u16string_view text, bool isHighByteFirst) {
    std::string bytes;
    for (const char16_t unit : u"\uFEFF" + std::u16string(text))
        for (const bool isHigh : {isHighByteFirst, !isHighByteFirst})
            bytes += static_cast<char>(isHigh ? unit >> 8 : unit);
    return bytes;
}

}  // namespace

// In the expected widths, a missing name means that the row was dropped, and 500 means that the
// type was made but kept the family's width.
TEST_F(TypeCatalogTest, CatalogTypesHaveTheSizesOfTheirRows) {
    const struct {
        const char* what;
        // A std::string and not a pointer, because UTF-16 text contains zero bytes that would end
        // it early.
        std::string text;
        std::map<std::string, double> widths;
        // An empty told demands that nothing at all is reported. Otherwise it is a part of the
        // expected message.
        const char *told = "", *note = "none";
    } cases[] = {
        {"plain", ",Width [Length mm]\nA,600\nB,700.5\n", {{"A", 600}, {"B", 700.5}}},
        {"from another system", "\xEF\xBB\xBF,Width [Length mm]\r\nA,600\r\n", {{"A", 600}}},
        {"centimetres", ",Width [Length cm]\nA,60\n", {{"A", 600}}},
        {"metres", ",Width [Length m]\nA,0.6", {{"A", 600}}},
        {"inches", ",Width [Length in]\nA,20\n", {{"A", 508}}},
        {"a unit in the cell", ",Width [Length mm]\nA,60 cm\n", {{"A", 600}}},
        {"a decimal comma before a unit", ";Width [Length mm]\nA;60,5 cm\n", {{"A", 605}}},
        {"a decimal comma in a text", ";Width [Length mm];Note [Text]\nA;600,5;1,5\n", {{"A", 600.5}}, "", "1,5"},
        {"quotes", ",Width [Length mm],Note\n\"A, b\",\"600\",\"a \"\"b\"\"\"\n", {{"A, b", 600}}, "", "a \"b\""},
        {"inch marks", ",Width [Length mm]\n3/4\" pipe,600\n1\",700\n", {{"1\"", 700}, {"3/4\" pipe", 600}}},
        {"an unclosed quote", ",Width [Length mm],Note\nA,600,\"a\nB,700,\"b\"\n", {{"A", 600}, {"B", 700}}, "", "b"},
        {"a line break in quotes", ",Width [Length mm],Note\nA,600,\"a\nb\" \n", {{"A", 600}}, "", "a\nb "},
        {"blanks around names", ",Width [Length mm]\n A ,600\nB\t,700\n", {{"A", 600}, {"B", 700}}},
        {"Windows text", ";Width [Length mm]\nT\xFCr \x96 2;600\n", {{"Tür – 2", 600}}},
        {"UTF-16", toUtf16(u"\tWidth [Length mm]\r\nTür 🚪\t600\r\n", false), {{"Tür 🚪", 600}}},
        {"UTF-16, high byte first", toUtf16(u",Width [Length mm]\nTür,600\n", true), {{"Tür", 600}}},
        {"tabs", "\tWidth [Length mm]\nA\t600,5\n", {{"A", 600.5}}},
        {"a line for spreadsheets", "sep=;\r\n;Width [Length mm]\r\nA;600,5\r\n", {{"A", 600.5}}},
        {"the same in quotes", "\"sep=;\"\r\n;Width [Length mm]\r\nA;600,5\r\n", {{"A", 600.5}}},
        {"a comma in the first heading", "Name, colour;Width [Length mm]\nA;600,5\n", {{"A", 600.5}}},
        {"a comma in a name", "Name;Width [Length mm]\nA, red;600\n", {{"A, red", 600}}},
        {"a semicolon in a name", "Name,Width [Length mm]\nA; red,600\n", {{"A; red", 600}}},
        {"an empty column", ",,Width [Length mm],,Note\nA,,600,,b\n", {{"A", 600}}, "", "b"},
        {"a comma in a heading", ";Width [Length mm];Weight, empty\nA;600,5;7\n", {{"A", 600.5}}, "\"Weight, empty\""},
        {"a thousand with tabs", "\tWidth [Length mm]\nA\t1,500\n", {{"A", 500}}, "\"1,500 mm\" is not a valid value"},
        {"line ends of old Macs", ",Width [Length mm]\rA,600\rB,700\r", {{"A", 600}, {"B", 700}}},
        {"empty columns and rows", ",Width [Length mm],,\nA,600,,\n,,,\n", {{"A", 600}}},
        {"blank lines and names", "\n,Width [Length mm]\n\nA,600\n\n  \n,650\n", {{"A", 600}}},
        {"too few and too many cells", ",Width [Length mm]\nA\nB,700,8,9,10\n", {{"A", 500}, {"B", 700}}},
        {"a name twice", ",Width [Length mm]\nA,600\nA,700\n", {{"A", 600}}, "\"Desk : A\" more than once"},
        {"no such unit", ",Width [Length parsec]\nA,600\n", {{"A", 500}}, "\"Width [Length parsec]\""},
        {"a unit only in the cell", ",Width\nA,600 mm\n", {{"A", 500}}, "\"600 mm\" is not a valid value"},
        {"no such kind", ",Width [lenght mm]\nA,900\n", {{"A", 500}}, "\"Width [lenght mm]\""},
        {"a unit of something else", ",Width [Area m²]\nA,900\n", {{"A", 500}}, "\"Width [Area m²]\""},
        {"no width", ",Width [Length mm]\nA,0\nB,700\n", {{"B", 700}}, "\"A\" of the type catalog is left out"},
        {"less than none", ",Width [Length mm]\nA,-5\nB,700\n", {{"B", 700}}, "\"A\" of the type catalog is left out"},
        {"no width at all", ",Width [Length mm]\nA,0\n", {{"Desk", 500}}, "\"A\" of the type catalog is left out"},
        {"no need", ",Spare [Length mm]\nA,0\n", {{"A", 500}}},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(loadWith(row.text), row.widths) << row.what;
        // Taken for every row, so that a message cannot count for the next one.
        const std::string told = takeMessages();
        EXPECT_TRUE(*row.told ? told.find(row.told) != std::string::npos : told.empty()) << row.what << ": " << told;
        EXPECT_EQ(m_note, row.note) << row.what;
    }
}

// These parameters have units of their own in the document.
TEST_F(TypeCatalogTest, CatalogsCanContainPipeSizesAndAirFlows) {
    desk.change([&] {
        for (const auto& [name, unit] :
             {std::pair("DN", UnitType::PipeSize), {"Air", UnitType::AirFlow}, {"Factor", UnitType::Number}}) {
            Owner<ParamDef> definition(new ParamDefValue(ElementId(), unit));
            definition->setName_(name);
            desk.family->createParam(std::move(definition), ParamStorage(1.0));
        }
    });
    // This loadWith does not undo, so the type stays in the project to be read.
    loadWith(",DN [length mm],Air [flow L/s]\nA,50,100\n", desk);
    EXPECT_EQ(takeMessages(), "");
    EXPECT_NEAR(read(findType("Desk:A"), "DN"), 50 * kMm, 1e-9);
    // A litre is a cube with sides of 100 mm, so 100 litres per second are 100 such cubes,
    // expressed in cubic feet.
    EXPECT_NEAR(read(findType("Desk:A"), "Air"), std::pow(100 * kMm, 3) * 100, 1e-9);
    // An angle does not fit a plain number, so the column is reported by its full heading.
    loadWith(",Factor [angle deg]\nB,45\n", desk);
    EXPECT_NE(takeMessages().find("\"Factor [angle deg]\""), std::string::npos);
}

TEST_F(TypeCatalogTest, DrawingLoadsAFamilyWithItsCatalog) {
    // The catalogue has a different name from the family and the family file has no extension, so
    // neither can be found by guessing from the other.
    const AString family = (files.folder + "/Desk").c_str(), catalog = (files.folder + "/Sizes.csv").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&desk.doc, family), Err_Success);
    EXPECT_EQ(FileUtil::stringToFile(catalog, "Name;Width [length mm]\nW900;900,5\n"), Err_Success);
    Drawing drawing(&project);
    // A missing catalogue must fail with a reason, and the same drawing must still be able to load
    // afterwards.
    EXPECT_NE(drawing.loadWithCatalog(family, "/no/such.csv"), Err_Success);
    EXPECT_FALSE(drawing.reason.isEmpty());
    EXPECT_EQ(drawing.loadWithCatalog(family, catalog), Err_Success) << drawing.reason;
    const ElementType* type = drawing.findType("Desk", "W900");
    ASSERT_TRUE(type);
    // The semicolon separates the cells, so 900,5 is read as 900.5 mm.
    EXPECT_NEAR(type->getParameterValue(drawing.findParameter(type, "Width"))->asDouble(), 900.5 * kMm, 1e-9);
}

// The type was changed in the project in the meantime.
TEST_F(TypeCatalogTest, ReloadingACatalogAsksWhoseValuesToKeep) {
    // In feet, the internal unit, so the 4 in the catalogue is also the 4 that read() returns.
    const char* text = ",Width [Length ft]\nA,4\n";
    loadWith(text, desk);
    EXPECT_EQ(set(findType("Desk:A"), "Width", 5.0), Err_Success);
    // With this answer the 5 set in the project survives the reload. With the empty answer further
    // down, the 4 from the catalogue comes back.
    setFamilyReloadAnswer({true, false, std::nullopt});
    loadWith(text, desk);
    EXPECT_NEAR(read(findType("Desk:A"), "Width"), 5, 1e-9);
    setFamilyReloadAnswer({});
    loadWith(text, desk);
    EXPECT_NEAR(read(findType("Desk:A"), "Width"), 4, 1e-9);
}

TEST_F(TypeCatalogTest, LoadingWithoutTheCatalogAddsTheFamilysOwnTypes) {
    // A type of the family itself, which the catalogue does not list. Loading with the catalogue
    // leaves it out.
    desk.addSize("Own", 2);
    loadWith(",Width [Length mm]\nA,600\n", desk);
    EXPECT_FALSE(findType("Desk:Own"));
    // The same family without options: its own type is added, and A keeps the 600 mm from the
    // catalogue.
    EXPECT_EQ(load(desk, "Desk"), Err_Success);
    EXPECT_TRUE(findType("Desk:Own"));
    EXPECT_NEAR(read(findType("Desk:A"), "Width"), 600 * kMm, 1e-9);
}

TEST_F(TypeCatalogTest, CatalogAcceptsNestedTypesWithOrWithoutSpaces) {
    Cabinet cabinet(*this, false);
    // Three spellings of one nested type: plain, with blanks around the colon, and with a blank in
    // front. A cell that cannot be used is reported, so silence means that all were understood.
    loadWith(",Part\nA,Knob:L\nB,Knob : L\nC, Knob:L\n", cabinet);
    EXPECT_EQ(takeMessages(), "");
}
