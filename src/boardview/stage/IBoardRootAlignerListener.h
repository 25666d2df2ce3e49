#pragma once

namespace DunmereGameBoard {

// Stands above the board's root and hears when that was fitted into its rectangle anew.
class IBoardRootAlignerListener {
 public:
  virtual void OnBoardRealigned() = 0;

 protected:
  ~IBoardRootAlignerListener() = default;
};

}  // namespace DunmereGameBoard
