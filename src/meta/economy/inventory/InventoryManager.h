/*
 * Gives older modules a view of the inventory in which each call is forwarded to an
 * IInventoryService and no count is stored. Changes come back the other way: the manager listens
 * to the service and raises its own InventoryChanged. The single instance is known only through a
 * weak pointer, so it exists just as long as somebody holds the shared pointer that CreateInstance
 * returned.
 */
#pragma once

#include <memory>

#include "meta/economy/inventory/Inventory.h"

// The inventory as older modules know it: one for the whole game, without purchase ids.
class IInventoryManager {
 public:
  using ItemChangeInfo = QuellarModules::Inventory::ItemChangeInfo;
  virtual ~IInventoryManager() = default;
  engine::Event<const ItemChangeInfo&> InventoryChanged;
  virtual std::int32_t Coins() const = 0;
  virtual std::int32_t Lives() const = 0;
  virtual void ConsumeCoins(std::int32_t value, const std::optional<std::string>& analyticsTag) = 0;
  virtual void Consume(const std::string& type, std::int32_t value,
                       const std::optional<std::string>& analyticsTag) = 0;
  virtual void Add(const std::string& type, std::int32_t value,
                   const std::optional<std::string>& analyticsTag,
                   const std::optional<std::string>& sessionId,
                   const std::optional<std::string>& transactionId) = 0;
  virtual std::int32_t GetAmount(const std::string& type) const = 0;
  virtual void SetAmount(const std::string& type, std::int32_t value,
                         const std::optional<std::string>& analytics) = 0;
  virtual const QuellarModules::Inventory::InventoryItemMetaData* GetMetaData(
      const std::string& type) const = 0;
  // A template cannot be virtual, so this one reaches the implementation through the virtual
  // Service() below.
  template <class T>
  std::vector<const T*> GetAllMetaDataOf() const {
    return Service().template GetAllItemsMetaData<T>();
  }

 protected:
  virtual const IInventoryService& Service() const = 0;
};

class InventoryManager final : public IInventoryManager {
 public:
  // The one that stands, whatever the service, or a new one.
  static std::shared_ptr<InventoryManager> CreateInstance(IInventoryService& inventoryService);
  // Null when no manager stands. The temporary shared pointer is gone after the call, so the
  // result is valid only while another owner keeps the manager alive.
  static InventoryManager* Instance() { return instance().lock().get(); }
  // Only forgets the manager: present owners keep theirs, and the next CreateInstance builds a new
  // one.
  static void ResetInstance() { instance().reset(); }

  std::int32_t Coins() const override { return GetAmount(InventoryItem::Coin); }
  std::int32_t Lives() const override { return GetAmount(InventoryItem::Life); }
  void ConsumeCoins(std::int32_t value, const std::optional<std::string>& analyticsTag) override {
    Consume(InventoryItem::Coin, value, analyticsTag);
  }
  // Not part of IInventoryManager, so it can be called only through the concrete class. It passes
  // no purchase ids.
  void AddCoins(std::int32_t value, const std::optional<std::string>& analyticsTag) {
    inventoryService_.Add(InventoryItem::Coin, value, analyticsTag);
  }
  void Consume(const std::string& type, std::int32_t value,
               const std::optional<std::string>& analyticsTag) override {
    inventoryService_.Consume(type, value, analyticsTag);
  }
  void Add(const std::string& type, std::int32_t value, const std::optional<std::string>& analyticsTag,
           const std::optional<std::string>& sessionId,
           const std::optional<std::string>& transactionId) override {
    inventoryService_.Add(type, value, analyticsTag, sessionId, transactionId);
  }
  std::int32_t GetAmount(const std::string& type) const override { return inventoryService_.GetAmount(type); }
  void SetAmount(const std::string& type, std::int32_t value,
                 const std::optional<std::string>& analytics) override {
    inventoryService_.Set(type, value, analytics);
  }
  const QuellarModules::Inventory::InventoryItemMetaData* GetMetaData(
      const std::string& type) const override {
    // The explicit type argument selects the template below; without it this function would call
    // itself.
    return GetMetaData<QuellarModules::Inventory::InventoryItemMetaData>(type);
  }
  template <class T>
  const T* GetMetaData(const std::string& type) const {
    return inventoryService_.GetItemMetaData<T>(type);
  }

 protected:
  const IInventoryService& Service() const override { return inventoryService_; }

 private:
  explicit InventoryManager(IInventoryService& service);
  static std::weak_ptr<InventoryManager>& instance();
  // Not owned: the service has to outlive the manager, whoever holds the last shared pointer.
  IInventoryService& inventoryService_;
  engine::ScopedToken changed_;
};
