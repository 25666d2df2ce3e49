#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/types/Types.h"

namespace engine {

// Fills records, and all else that a ValueType describes, from a tree of JSON values. What only some readers
// take, such as numbers in texts or references, they read themselves in `readOther`.
class RecordReader {
 public:
  virtual ~RecordReader() = default;

  void read(void* value, const ValueType& type, const Value& from);
  // The fields that a table names, or as many as a list has. `ignored` are keys that belong to whoever calls.
  void readFields(void* record, void (*fields)(void*, Fields&), const Value& from,
                  const std::vector<std::string_view>& ignored = {});
  // A new record of the class that the table names, or else of the declared one, described by `record`. None
  // when there is no such class.
  std::shared_ptr<void> readNew(const std::type_info& declared, const ValueType* record, const Value& from);

 protected:
  enum class AtFault { End, TellAndGoOn };
  // `classKeys`: under which a table names its class; the first that it has counts.
  RecordReader(AtFault atFault, std::vector<std::string_view> classKeys)
      : goesOn_(atFault == AtFault::TellAndGoOn), classKeys_(std::move(classKeys)) {}

  virtual const ValueType* recordNamed(const std::string& name, const std::type_info& declared) = 0;
  // A reference, or a value of another kind than its type. Whatever it can't read either, it refuses.
  virtual void readOther(void* value, const ValueType& type, const Value& from) = 0;
  [[noreturn]] static void refuse(const Value& from, const std::type_info& type);

  virtual void tell(std::string_view fault) = 0;                     // of what is read now, at place()
  virtual void tellUnknown(std::string_view fault) { tell(fault); }  // a key that no field has
  std::string place() const;                                         // "sd.pcs[3].m"
  bool goesOn() const { return goesOn_; }

  struct Part {
    std::string_view name;  // none for an element
    std::size_t index = 0;
  };
  std::vector<Part> place_;  // of what is being read
  bool ownsTree_ = false;    // nobody else holds it: its texts are moved

 private:
  class FieldReader;
  void readAt(Part part, void* value, const ValueType& type, const Value& from);
  bool readAlike(void* value, const ValueType& type, const Value& from);  // false for what readOther reads
  void readList(void* value, const ValueType& type, const List& list);

  bool goesOn_;
  std::vector<std::string_view> classKeys_;
};

}  // namespace engine
