// Reads and saves documents. A document and its content documents are stored in a single SQLite file. Saving writes
// only the changes, in one transaction. Saving under another name creates a temporary file and then renames it, so that
// a failure leaves any old file intact.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

#include <memory>
#include <vector>

class ADocument;
class GUIDvalue;

class DocumentFile {
public:
    // The current document number. Documents with lower numbers are upgraded, higher ones refused.
    static constexpr int kDocumentNumber = 2660;

    enum class Problem {
        None,
        Missing,
        Unreadable,   // access denied, disk failure or out of memory
        Foreign,      // from another program
        NeedsModule,  // contains families, but the family module isn't loaded
        Newer,        // written by a newer version or with an additional module
        Damaged,
    };
    struct OpenResult {
        Owner<ADocument> document;  // null if the file couldn't be opened
        Problem problem = Problem::None;
        AString message;  // describes the problem
        // What is missing because it was damaged: content documents and, with LoadCorruptFiles, elements. After an
        // upgrade, also what couldn't be upgraded. Such a document can only be saved under another name.
        std::vector<AString> leftOut;
        // Changes that an upgrade made to a document from an older release, described for the user.
        std::vector<AString> changes;
    };

    // Opens, upgrades and regenerates a document. The file isn't changed until the document is saved.
    static OpenResult open(const AString& path);
    // Saves to the file that the document was read from or last saved to; Err_InvalidInput if there is none. Neither
    // function works while a transaction is open. If families had to be left out because they can't be read, the call
    // still succeeds and `message` names them.
    static Err save(ADocument* doc, AString* message = nullptr);
    static Err saveAs(ADocument* doc, const AString& path, AString* message = nullptr);
    // Reads a content document of a top-level document; null if it is damaged.
    static Owner<ADocument> openContentDocument(ADocument* topLevelDoc, const GUIDvalue& guid, int index,
                                                AString* message);
    // Empty if the document was never saved.
    static AString getPath(const ADocument* doc);
};
