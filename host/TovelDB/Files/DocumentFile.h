// A document on disk: one SQLite file for the document and its content documents. Saving writes only what changed, in
// one transaction; save-as builds a new file beside the target and renames it, so that a failure leaves the old file.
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
    // The number of documents as they are written now. Older ones are upgraded, newer ones refused.
    static constexpr int kDocumentNumber = 2660;

    enum class Problem {
        None,
        Missing,      // there is no such file
        Unreadable,   // it may not be read, the disk fails, or memory is short
        Foreign,      // of another program
        NeedsModule,  // holds families, and the family module is not loaded
        Newer,        // written by a later version, or with another module
        Damaged,
    };
    struct OpenResult {
        Owner<ADocument> document;  // null when the file could not be opened
        Problem problem = Problem::None;
        AString message;  // what was wrong with it
        // What is damaged and could not be read: families' own documents, and with the switch LoadCorruptFiles
        // elements; and what the file has lost. Of a document from an older release also what could not be brought up
        // to date. Such a document is saved under another name only.
        std::vector<AString> leftOut;
        // What the user should know of a document from an older release: what was changed in it. Else empty.
        std::vector<AString> changes;
    };

    // Opens, upgrades and regenerates. The file is untouched until the document is saved.
    static OpenResult open(const AString& path);
    // Writes to the file that the document came from or was last saved to; Err_InvalidInput when there is none. Both
    // ways of saving are refused while a transaction is open. A document that was saved without families that can't be
    // read any more is saved, and the message names them.
    static Err save(ADocument* doc, AString* message = nullptr);
    static Err saveAs(ADocument* doc, const AString& path, AString* message = nullptr);
    // Reads one of the content documents of a top-level document; null when it is damaged.
    static Owner<ADocument> openContentDocument(ADocument* topLevelDoc, const GUIDvalue& guid, int index,
                                                AString* message);
    // Empty for a document that was never saved.
    static AString getPath(const ADocument* doc);
};
