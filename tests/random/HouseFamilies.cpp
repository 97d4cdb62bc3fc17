/*
 * Draws a door, a window and a column family, saves them as files in a temporary folder and loads
 * those files into the building of a trial. Drawing happens when getFiles() is first called,
 * because its static object does the work in its constructor; later calls in the same process
 * reuse the folder. Calling drawHouseFamilies() early thus moves the cost out of the trials.
 * makeInsertSolids() calculates the solids of a door or window separately, and shares just the
 * frame width with the drawing code.
 */
#include "HouseFamilies.h"

#include "Ostrel/Millimetres.h"
#include "Site.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Views/StyleSettings.h"
#include "app/house/FrameFamilies.h"
#include "app/house/InsertFamily.h"

namespace {

constexpr double kFrame = 0.2;

void drawInsert(ADocument* doc, ElementId category, double height, double sill) {
    InsertFamily family(doc, category, House::kInsertWidths[0], height, sill, kFrame);
    // The index of a type selects both its name and its width: 0 is "Narrow" with 3, 1 is "Wide"
    // with 4.
    for (int type = 0; type < 2; ++type)
        family.addType(nameOfInsertType(type).c_str(), {{family.width, ParamStorage(House::kInsertWidths[type])}});
}

struct FamilyFiles : TempFile {
    FamilyFiles() {
        draw("Door", [](ADocument* doc) { drawInsert(doc, OST_Doors, kDoorHeight, 0); });
        draw("Window", [](ADocument* doc) { drawInsert(doc, OST_Windows, kWindowHeight, kWindowSill); });
        draw("Column", [](ADocument* doc) {
            initStyleSettings(doc, UnitSystem::Metric);
            DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), OST_Columns);
            drawPost(doc, House::Column::kWidth);
        });
    }
    template <class Work>
    void draw(const char* name, const Work& work) const {
        ADocument doc;
        Transaction transaction({"Random", __LINE__}, &doc, name);
        work(&doc);
        transaction.commit();
        DocumentFile::saveAs(&doc, (folder + "/" + name).c_str());
    }
};

const FamilyFiles& getFiles() {
    static const FamilyFiles files;
    return files;
}

}  // namespace

std::string nameOfInsertType(int type) { return type ? "Wide" : "Narrow"; }

void drawHouseFamilies() { getFiles(); }

void loadHouseFamilies(Site& site) {
    Drawing drawing(site.doc.get());
    for (const char* name : {"/Door", "/Window", "/Column"})
        drawing.load((getFiles().folder + name).c_str());
}

std::vector<Corners> makeInsertSolids(House::Insert kind, double width, double height, double sill) {
    constexpr double kFrameDepth = 150 * kMm, kLeafDepth = 40 * kMm;
    const bool isDoor = kind == House::Door;
    // A door's frame has no bottom piece, so its opening starts at the sill. A window with height
    // 4 and sill 3 has its opening from 3.2 to 6.8.
    const double half = width / 2, top = sill + height, bottom = isDoor ? sill : sill + kFrame;
    Corners frame;
    for (const double y : {-kFrameDepth / 2, kFrameDepth / 2})
        for (const double side : {-1, 1})
            frame.insert(frame.end(), {{side * half, y, sill},
                                       {side * half, y, top},
                                       {side * (half - kFrame), y, bottom},
                                       {side * (half - kFrame), y, top - kFrame}});
    // The leaf fills the opening, and its depth runs from -75 to -35 mm, flush with the inside of
    // the frame.
    return {frame,  // the leaf is inside
            makeBox({kFrame - half, -kFrameDepth / 2, bottom},
                    {half - kFrame, kLeafDepth - kFrameDepth / 2, top - kFrame})};
}
