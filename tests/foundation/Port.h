/*
 * Ports, a ship and the builders that make them, where the systems own their objects through
 * unique_ptr while Ship and VoyageNeeds hold plain pointers, so ports must outlive the ship.
 */
#pragma once

#include <memory>

// A harbour and its ship, put together by builders.
namespace bootstrapper_test {

struct IPort {
  virtual ~IPort() = default;
  virtual int Depth() const = 0;
};
struct North : IPort {
  int Depth() const override { return 9; }
};
struct South : IPort {
  int Depth() const override { return 5; }
};
struct Ship {
  IPort *home, *goal;
};
struct Captain {};

struct PortSystem {
  std::unique_ptr<North> north;
};
struct PortBuilder {
  static PortSystem Build() { return {std::make_unique<North>()}; }
};
struct ShipSystem {
  std::unique_ptr<Ship> ship;
};
struct ShipBuilder {
  static ShipSystem Build(IPort* home, IPort* goal) { return {std::make_unique<Ship>(Ship{home, goal})}; }
};
struct VoyageNeeds {
  Ship* ship;
  Captain* captain;
};
struct VoyageBuilder {
  // Ignores its needs and returns a system whose north is null.
  static PortSystem Build(VoyageNeeds) { return {}; }
};

}  // namespace bootstrapper_test
