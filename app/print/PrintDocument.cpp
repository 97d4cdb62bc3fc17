// Prints the elements of a document file, one line each, so that files can be compared and searched with standard
// tools. Each line contains the class, id, name, and bounding box in feet. Category styles are left out. With --all,
// prints the stored data instead, including that of the families' own documents and whatever can still be read from a
// damaged file.
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/ModuleLoader.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Views/GStyleElem.h"

#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>

namespace {

void printElement(const Element& element) {
    AString name;
    std::printf("%-30s %6d  %s", element.getRuntimeClass()->getName(), element.getId().getInt(),
                element.getName(&name).c_str());
    Outline box;
    if (element.getBBox(&box) && !box.isEmpty())
        std::printf("  (%.6g, %.6g, %.6g) to (%.6g, %.6g, %.6g)", box.getMin().x, box.getMin().y, box.getMin().z,
                    box.getMax().x, box.getMax().y, box.getMax().z);
    std::putchar('\n');
}

int printElements(const char* path, const std::filesystem::path& module) {
    ModuleLoader loader;
    AString message;
    if (loader.load(AString(module.string()), &message)) {
        std::fprintf(stderr, "The module does not load: %s\n", message.c_str());
        return 1;
    }
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    if (!opened.document) {
        std::fprintf(stderr, "%s\n", opened.message.c_str());
        return 1;
    }
    for (const ElementId id : opened.document->getAllElementIds())
        if (!opened.document->getElementAs<GStyleElem>(id))  // every document has the same hundreds of styles
            printElement(*opened.document->getElement(id));
    return 0;
}

int printStored(const char* path) {
    try {
        SqlDatabase file(path, SqlDatabase::OpenExisting);
        SqlStatement rows(file, "SELECT document, id, unpack(fields) FROM elements ORDER BY document, id");
        rows.start();
        while (rows.next())
            std::printf("%d %d %s\n", static_cast<int>(rows.getInt(0)), static_cast<int>(rows.getInt(1)),
                        std::string(rows.getText(2)).c_str());
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}

}  // namespace

int main(int numArguments, char** arguments) {
    if (numArguments == 3 && std::string(arguments[1]) == "--all")
        return printStored(arguments[2]);
    if (numArguments == 2)
        return printElements(arguments[1], std::filesystem::path(arguments[0]).parent_path() / MODULE_FILE);
    std::fprintf(stderr, "Usage: %s [--all] FILE\n", arguments[0]);
    return 2;
}
