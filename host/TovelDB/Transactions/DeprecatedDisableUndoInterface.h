// Once switched off whether a document could undo. Every document can, at little cost, so nothing is switched.
#pragma once

class ADocument;
class DocTransactions;

struct DeprecatedDisableUndoInterface {
    static void disableUndoPermanantlyForDoc(ADocument*) {}
    static void enableUndo(DocTransactions*) {}
};
