#pragma once

#include "foundation/prefs/LocalStorage.h"
#include "player/progress/CurrentLevel.h"

namespace Dunmere::MainLevels {

// A level that was won, until its player has what it pays. That takes some seconds, and whoever closes the
// game in one of them is paid at the next start. It stays on this phone: in the player's document, another
// phone would pay as well.
class UnpaidLevel final {
 public:
  explicit UnpaidLevel(IMainLevelProvider* levels);
  std::int32_t Number() const { return record_.Number; }  // from 1; 0: all is paid
  std::int32_t Coins() const { return record_.Coins; }
  void Set(std::int32_t number, std::int32_t coins) { Store({number, coins}); }
  void Clear() { Store({}); }
  // The next level is the player's, unless he stands beyond it already.
  void CountAsWon();

 private:
  struct Record {
    std::int32_t Number = 0, Coins = 0;
    void fields(Fields& f) { f("level", Number), f("coins", Coins); }
  };
  void Store(Record record);

  IMainLevelProvider& levels_;
  std::shared_ptr<ILocalStorageObject<Record>> storage_ = SignedStorageObject<Record>("MainLevels", "Unpaid");
  Record record_ = storage_->Load();
};

}  // namespace Dunmere::MainLevels
