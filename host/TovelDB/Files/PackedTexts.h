// Rows of a document file consist mostly of field names. Each is packed separately, so that single rows can be read and
// replaced, but all use the same dictionary. The file contains two copies of it.
//
// SQL uses this through two functions. pack(text) returns the text unchanged if the file has no dictionary.
// unpack(value) also accepts unpacked texts, and returns damaged values unchanged.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct sqlite3;

namespace PackedTexts {

void addFunctions(sqlite3* db);

// Creates a dictionary from typical texts; frequent ones should come last.
std::string makeDictionary(const std::vector<std::string>& samples);
// The two keys in the table meta under which the dictionary is stored.
std::pair<std::string, std::string> getKeys(std::string_view dictionary);

}  // namespace PackedTexts
