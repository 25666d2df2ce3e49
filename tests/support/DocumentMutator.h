#pragma once

// For fuzz targets that read JSON documents: changes one value into another, so that the text stays a
// document. Included once by a target.

#include <cstring>

#include "support/DocumentChanges.h"

// The target's own: a whole document to start from.
std::string startingDocument(unsigned random);

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t most);

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t most,
                                               unsigned seed) {
  std::minstd_rand random(seed);
  std::string text(reinterpret_cast<const char*>(data), size);
  mutator::Value document = mutator::decode(text);
  if (!document.isTable()) document = mutator::decode(startingDocument(seed));
  if (!document.isTable() || random() % 16 == 0) return LLVMFuzzerMutate(data, size, most);
  for (unsigned changes = random() % 3 + 1; changes > 0; --changes) mutator::change(document, random);
  text = jsonEncode(document);
  if (text.size() > most) return LLVMFuzzerMutate(data, size, most);
  std::memcpy(data, text.data(), text.size());
  return text.size();
}
