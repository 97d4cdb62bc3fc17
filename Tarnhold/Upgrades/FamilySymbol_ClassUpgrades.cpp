// Upgrades stored family types while they are read.
#include "Annora/TextNoteData.h"
#include "Ostrel/DD.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/LabelParams.h"

namespace {

// Floor tags now use another parameter for the thickness.
void replaceTagThickness(FamilySymbol& type, const ClassUpgradeContext&) {
    constexpr ElementId kOld{-1001902}, kNew{-1001557};
    const OwnerArr<TagNoteData>& notes = type.getTagNotes();
    for (int i = notes.size() - 1; i >= 0; --i) {
        // Entries can be null, so each is tested before use.
        if (!notes[i])
            continue;
        // The replacement works on a local array, which is written back only if
        // replaceParamInLabel reports a change. Notes that don't use the old parameter are
        // therefore not modified.
        Arr<ParamFormatting> formatting = notes[i]->getParamFormattingArr();
        if (replaceParamInLabel(&formatting, kOld, kNew))
            notes[i]->setParamFormattingArr(formatting);
    }
}

// Registers the upgrades by GUID. The withdrawn ones have no function here and are just declared
// obsolete, so their GUIDs must stay in the list and can't be given to new upgrades.
const DDInit kClassUpgrades([](DD& dd) {
    constexpr const char* kWithdrawn[] = {
        "3D658B47-855E-41A3-AB47-BF70DF128D26", "F6DB964D-B3C5-45E3-9409-03FFBD84B09B",
        "4D7FF17E-E4DC-4D55-89B8-97D8BDF39D97", "ECEBC213-8B29-4CED-85FF-30B19112B4A0",
        "5B96B89B-0FC4-471B-9F93-E39D5299BEAF", "93E3747F-2C90-4346-A6EF-E134A5A9195B",
        "6829208C-87D9-4106-AA2F-A0B40197E4E9", "FC1E5D79-65CD-4405-8C21-992A2B3A65B5",
        "EBD46506-B732-43DA-B906-2B37D07DAAA9", "9908C255-7678-4799-B694-60A3B2FF3816",
        "A745FF86-0D3D-484C-BD6F-B6F08AC834CB", "B120452C-9A16-429F-843C-8A09C2A2091A"};
    for (const char* guid : kWithdrawn)
        dd.addObsoleteUpgrade(guid);
    constexpr const char* kReplaceTagThickness = "0BD20E51-F2DB-423B-8AD5-3E95D664FF58";
    // The function is attached only if checkIncomingGuid accepts the GUID; otherwise nothing is
    // registered for it.
    if (dd.checkIncomingGuid(kReplaceTagThickness))
        dd.addUpgrade(kReplaceTagThickness, replaceTagThickness);
});

}  // namespace
