// Rows of a document file are mostly names of fields. They are packed one by one, against a dictionary that all share
// and that the file holds twice, so that single rows can still be read and replaced.
//
// SQL sees this through two functions. pack(text) returns the text as it is while the file has no dictionary, and
// unpack(value) takes texts that are not packed too; what is damaged comes out as it is.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct sqlite3;

namespace PackedTexts {

void addFunctions(sqlite3* db);

// From texts as they will be packed; what is frequent should come last.
std::string makeDictionary(const std::vector<std::string>& samples);
// The keys in the table meta under which the dictionary is stored.
std::pair<std::string, std::string> getKeys(std::string_view dictionary);

}  // namespace PackedTexts
