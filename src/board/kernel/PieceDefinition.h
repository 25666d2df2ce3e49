#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "board/kernel/Attacks.h"
#include "board/kernel/RuntimeState.h"
#include "engine/resources/Resources.h"

namespace BoardEngine {

enum class BoardLayer : std::int32_t { VeryBottom = 0, Bottom = 1, Main = 2, Attachments = 3, Top = 4 };
ENUM(BoardLayer, VeryBottom, Bottom, Main, Attachments, Top)

// A behaviour of a piece type, authored on its definition and shared by all its pieces on all boards: what
// changes during a level lies in a state.
class PieceComponent {
 public:
  virtual ~PieceComponent() = default;
  virtual void fields(engine::Fields&) {}
  // First pass over a new piece's components: all its states.
  virtual void InitializeState(Piece&) const {}
  // Second pass.
  virtual void PieceInitialized(Piece&) const {}
  // The state class that this component owns; -1 for none. A level's saved state needs it.
  virtual int RuntimeDataType() const { return -1; }
};

// What a piece type is and does.
class PieceDefinition {
 public:
  PieceDefinition() = default;
  PieceDefinition(const PieceDefinition&) = delete;

  const std::string& Id() const { return id; }
  const std::string& Name() const { return name; }
  const std::string& ReadableName() const { return readableName.empty() ? name : readableName; }
  HitType HitFlags() const { return hitFlags; }
  bool MultipleHitsPerScope() const { return multipleHitsPerScope; }
  const std::vector<std::shared_ptr<PieceComponent>>& IterateComponents() const { return components; }

  // The first component of exactly this class.
  template <class T>
  const T* GetComponent() const {
    static_assert(std::is_final_v<T>, "ask FindComponentImplementing for interfaces and base classes");
    return Find<T>();
  }
  template <class T>
  bool HasComponent() const {
    return GetComponent<T>() != nullptr;
  }
  // The first component that is a T.
  template <class T>
  const T* FindComponentImplementing() const {
    return Find<T>();
  }
  bool OwnsState(const RuntimeState& state) const;

  void fields(engine::Fields& f);

  std::string id, name, readableName;
  std::int32_t boardLayer = static_cast<std::int32_t>(BoardLayer::Main);
  HitType hitFlags = HitType::None;
  bool multipleHitsPerScope = false;
  std::vector<std::shared_ptr<PieceComponent>> components;

 private:
  // Rules ask on every tick, boards on several threads at once: every thread finds the same answer, so it
  // does not matter who writes it down.
  template <class T>
  const T* Find() const {
    std::uint32_t kind = kindOf<PieceComponent, T>();
    const void* known = kind < found_.size() ? found_[kind].load(std::memory_order_relaxed) : nullptr;
    if (known) return known == &none_ ? nullptr : static_cast<const T*>(known);
    const T* found = nullptr;
    for (const auto& c : components)
      if ((found = dynamic_cast<const T*>(c.get()))) break;
    if (kind < found_.size())
      found_[kind].store(found ? static_cast<const void*>(found) : &none_, std::memory_order_relaxed);
    return found;
  }

  static inline const char none_ = 0;
  mutable std::array<std::atomic<const void*>, 192> found_{};
};

class IPieceDefinitionDatabase {
 public:
  virtual const PieceDefinition* Get(
      std::string_view id) const = 0;  // none with an error line when there is none
  virtual const std::vector<std::shared_ptr<PieceDefinition>>& IterateDefinitions() const = 0;

 protected:
  ~IPieceDefinitionDatabase() = default;
};

// Every piece type of the game, as designers list them.
class PieceDefinitions final : public IPieceDefinitionDatabase, public engine::resources::IAfterLoad {
 public:
  const PieceDefinition* Get(std::string_view id) const override;
  const PieceDefinition* TryGet(std::string_view id) const;
  const std::vector<std::shared_ptr<PieceDefinition>>& IterateDefinitions() const override {
    return definitions;
  }
  void loaded(const std::string& file) override;

  void fields(engine::Fields& f);

  std::vector<std::shared_ptr<PieceDefinition>> definitions;
  std::string folderAssetPath;
};

// Asks a dying piece whether it counts for the goals.
class ICustomGoalCollectable {
 public:
  virtual bool CanCollect(const Piece* piece) const = 0;

 protected:
  ~ICustomGoalCollectable() = default;
};

}  // namespace BoardEngine
