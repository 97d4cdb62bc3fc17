// Documents keep answers that take long to work out, such as which elements depend on which. With the debug switch
// CheckKeptData on, they are worked out again after every commit, undo and redo, and a warning is reported for each one
// that was out of date. Tests run with it when the environment variable CHECK_KEPT_DATA is set; `./test` sets it for
// the folders that CMakeLists.txt lists.
#pragma once

class ADocument;

// False for large documents, where it would take too long, and for families: when one becomes parametric, its
// dimensions and forms only learn of it when they are next changed.
bool isKeptDataChecked(const ADocument* doc);
void checkKeptData(ADocument* doc);
