/*
 * Defines the errors thrown on purpose: a base with a message and an optional inner error, and
 * kinds made by a macro that differ only in type and kindName().
 */
#pragma once

#include <exception>
#include <stdexcept>
#include <string>

namespace engine {

// The base of every error the game throws on purpose. Fixed texts name the kinds by `kindName`.
class Error : public std::runtime_error {
 public:
  explicit Error(const std::string& text, std::exception_ptr inner = nullptr)
      : std::runtime_error(text), inner_(std::move(inner)) {}
  virtual const char* kindName() const { return "Exception"; }
  std::exception_ptr inner() const { return inner_; }

 private:
  // The error that led to this one, or null; describe() follows the chain to its end.
  std::exception_ptr inner_;
};

// The class name becomes the text of kindName(), so renaming a kind also changes what is logged.
#define ENGINE_ERROR_KIND(Name)             \
  class Name : public Error {               \
   public:                                  \
    using Error::Error;                     \
    const char* kindName() const override { \
      return #Name;                         \
    }                                       \
  };

ENGINE_ERROR_KIND(NullReferenceError)
ENGINE_ERROR_KIND(ArgumentError)
ENGINE_ERROR_KIND(FormatError)
ENGINE_ERROR_KIND(OverflowError)
ENGINE_ERROR_KIND(InvalidCastError)
ENGINE_ERROR_KIND(IndexError)
ENGINE_ERROR_KIND(MissingKeyError)
ENGINE_ERROR_KIND(NotImplementedError)
ENGINE_ERROR_KIND(InputOutputError)

#undef ENGINE_ERROR_KIND

}  // namespace engine
