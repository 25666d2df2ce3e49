/*
 * Plays the device's app store within the process: it signs receipts with its own RSA key, keeps
 * them in a JSON ledger and answers through events. A purchase goes from PurchaseProduct to
 * showScreen, then to endScreen, where sell writes the receipt and check reads it back as the
 * client would. Queries, consumption and history pass through the same check, so an entry whose
 * signature does not fit never reaches the game as a purchase. Requests are answered in later
 * frames, except GetPurchaseHistory, which returns its table directly. The shared plan decides
 * which answers fail, come late or stay away.
 */
#include "service/LocalStore.h"

#include <fmt/format.h>
#include <openssl/evp.h>
#include <openssl/rsa.h>
#include <openssl/x509.h>

#include <algorithm>

#include "engine/core/App.h"
#include "engine/core/Errors.h"
#include "engine/device/NativeDialog.h"
#include "engine/device/Phone.h"
#include "engine/resources/Resources.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "engine/types/JsonText.h"
#include "foundation/json/JsonSerializer.h"
#include "foundation/runtime/DateHelper.h"
#include "store/iap/Products.h"
#include "ui/localization/L.h"

namespace service {

using engine::App;
using engine::Table;
using engine::Value;
using QuellarModules::InAppPurchase::IAPConfig;
using QuellarModules::InAppPurchase::StoreProduct;
namespace codecs = engine::codecs;

TYPE(LocalStore)

namespace {

constexpr const char* fileName = "/local-store.json";

void forgetPlan() {
  storePlan() = {};
}
LOAD_HOOK(Reset, 200, forgetPlan)

// Frame 1 is the next one.
void inFrame(int frame, std::function<void()> what) {
  // Each post counts one frame down: 3 is posted again as 2, then as 1, and runs there. Zero still
  // waits for one post, so nothing runs inside the caller.
  App::current().post([frame, what = std::move(what)] {
    if (frame > 1)
      inFrame(frame - 1, what);
    else
      what();
  });
}

const unsigned char* bytes(std::string_view text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

// Owns the OpenSSL context, so that it is freed on the throwing path of sign too.
struct Digest {
  EVP_MD_CTX* context = EVP_MD_CTX_new();
  ~Digest() { EVP_MD_CTX_free(context); }
};

std::string sign(EVP_PKEY* key, std::string_view text) {
  Digest digest;
  std::size_t size = 0;
  // The call with a null buffer only asks for the size, 256 bytes for a 2048-bit key; the second
  // call fills the string.
  if (EVP_DigestSignInit(digest.context, nullptr, EVP_sha256(), nullptr, key) != 1 ||
      EVP_DigestSign(digest.context, nullptr, &size, bytes(text), text.size()) != 1)
    throw engine::Error("The store can't sign");
  std::string signature(size, '\0');
  EVP_DigestSign(digest.context, reinterpret_cast<unsigned char*>(signature.data()), &size, bytes(text),
                 text.size());
  return codecs::toBase64(signature);
}

bool isSigned(EVP_PKEY* key, std::string_view text, std::string_view signature) {
  Digest digest;
  const std::string plain = codecs::fromBase64(signature).value_or("");
  // Without a key nothing counts as signed. OpenSSL returns 1 for a match only, and 0 or a
  // negative number otherwise, hence the comparison. Text that is no base64 becomes an empty
  // signature, which fails as well.
  return key && EVP_DigestVerifyInit(digest.context, nullptr, EVP_sha256(), nullptr, key) == 1 &&
         EVP_DigestVerify(digest.context, bytes(plain), plain.size(), bytes(text), text.size()) == 1;
}

std::vector<StoreProduct> catalogue() {
  const auto* text = engine::resources::load<engine::resources::TextAsset>("Configuration/configuration");
  const auto config = JsonSerializer::HashtableToObject<IAPConfig>(
      engine::readJson(text->text, "configuration")["IAPConfig"]);
  // The price goes in twice, as text and in millionths: 2.5 becomes "2.5" and 2500000. Without a
  // configuration the list stays empty.
  std::vector<StoreProduct> products;
  if (config)
    for (const auto& p : config->InAppProducts)
      products.push_back({p.FullIdentifier(), p.Title, p.Description, "inapp", fmt::format("{}", p.Price),
                          p.CurrencyCode, std::int64_t(p.Price * 1e6), p.FormattedPrice, ""});
  return products;
}

}  // namespace

StorePlan& storePlan() {
  static StorePlan one;
  return one;
}

LocalStore::Ledger LocalStore::read(const std::string& folder) {
  const std::string file = folder + fileName;
  // A missing or undecodable file gives an empty ledger, and the next save then replaces what was
  // there.
  try {
    if (engine::resources::fileExists(file))
      if (auto read = JsonSerializer::Decode<Ledger>(engine::resources::readFile(file)))
        return std::move(*read);
  } catch (const engine::Error& error) {
    engine::logWarning(std::string("The local store starts anew: ") + error.what());
  }
  return {};
}

// The order of the members matters: folder_ is set before ledger_ is read from it, and the key
// comes out of the ledger.
LocalStore::LocalStore()
    : folder_(engine::storage::persistentFolder()), ledger_(read(folder_)), key_(nullptr, EVP_PKEY_free) {
  const std::string key = codecs::fromBase64(ledger_.key).value_or("");
  // OpenSSL moves this pointer forward while it reads, so it is kept apart from the string. If the
  // bytes are no key, key_ stays null and the next sale makes a new one; receipts signed before
  // then no longer pass check.
  const unsigned char* from = bytes(key);
  if (!key.empty()) key_.reset(d2i_AutoPrivateKey(nullptr, &from, long(key.size())));
}

void LocalStore::save() {
  engine::storage::replaceFile(folder_ + fileName, JsonSerializer::Encode(ledger_, true, 1));
}

// --- the store --------------------------------------------------------------------------------------------

LocalStore::Sold LocalStore::sell(const StorePlan::Sale& sale) {
  if (!key_) {
    key_.reset(EVP_RSA_gen(2048));
    // Given a null pointer, OpenSSL allocates the buffer itself, so it has to be released with
    // OPENSSL_free. The key is stored beside the receipts because they could not be verified after
    // a restart without it.
    unsigned char* der = nullptr;
    const int size = i2d_PrivateKey(key_.get(), &der);
    ledger_.key = codecs::toBase64({reinterpret_cast<char*>(der), std::size_t(size)});
    OPENSSL_free(der);
  }
  Table receipt{
      {"packageName", engine::device::phone().packageName},
      {"productId", sale.product},
      {"purchaseTime", std::int64_t(DateTimeExtensions::ToUtcEpoch(engine::environment().utc()) * 1000)},
      {"purchaseState", std::int64_t(sale.state)},
      {"developerPayload", sale.payload.value_or("")},
      {"purchaseToken", codecs::randomGuid()}};
  if (sale.hasOrderId) receipt.set("orderId", "Order." + codecs::randomGuid());
  const std::string json = engine::writeJson(receipt);
  // The signature covers the exact text, so the JSON is kept as written and not built again. A
  // forged sale signs the text with one more space, and check then refuses the entry.
  ledger_.sold.push_back({json, sign(key_.get(), sale.forged ? json + " " : json)});
  save();
  return ledger_.sold.back();
}

LocalStore::Sold* LocalStore::unconsumed(const std::string& productId) {
  for (Sold& one : ledger_.sold)
    if (const auto purchase = check(one); !one.consumed && purchase && purchase->ProductId == productId &&
                                          purchase->State == PurchaseState::Purchased)
      return &one;
  return nullptr;
}

void LocalStore::Init(const std::string&) {
  // The exchange empties the list, so these sales happen once. They raise no purchase event: the
  // game learns of them from a query or the history.
  for (const StorePlan::Sale& sale : std::exchange(storePlan().elsewhere, {})) sell(sale);
  inFrame(1, [this, why = storePlan().noBilling] {
    if (why.empty())
      BillingSupportedEvent();
    else
      BillingNotSupportedEvent(why);
  });
}

void LocalStore::QueryInventory(std::vector<std::string> identifiers) {
  inFrame(storePlan().queryFrames, [this, identifiers = std::move(identifiers)] {
    // Counted when the answer is due, not when it was asked for. With 2, two queries fail and the
    // third succeeds; the test for more than zero keeps the count from going negative.
    if (storePlan().failingQueries > 0 && storePlan().failingQueries--)
      return QueryInventoryFailedEvent("The store does not answer");
    std::vector<StorePurchase> owned;
    // What is owned is not narrowed to the identifiers, and pending purchases are listed too; only
    // the products below are filtered.
    for (const Sold& one : ledger_.sold) {
      if (one.consumed) continue;
      if (auto purchase = check(one))
        owned.push_back(std::move(*purchase));
      else
        engine::logWarning("The store lists a purchase that it has not signed");
    }
    std::vector<StoreProduct> products = catalogue();
    std::erase_if(products, [&](const StoreProduct& product) {
      return std::ranges::find(identifiers, product.ProductId) == identifiers.end();
    });
    QueryInventorySucceededEvent(owned, products);
  });
}

// First the store forgets the purchase, then it says so.
void LocalStore::ConsumeProduct(const std::string& productId) {
  inFrame(1, [this, productId] {
    const bool fails = storePlan().failingConsumptions > 0 && storePlan().failingConsumptions--;
    Sold* found = fails ? nullptr : unconsumed(productId);
    if (!found) return ConsumePurchaseFailedEvent("response: 8:Item Not Owned");
    found->consumed = true;
    save();
    // The purchase is copied here, as a sale before the next frame could move the ledger's
    // entries. It has a value because unconsumed has just checked the same entry.
    inFrame(1, [this, purchase = *check(*found)] { ConsumePurchaseSucceededEvent(purchase); });
  });
}

void LocalStore::PurchaseProduct(const std::string& productId, const std::string& developerPayload) {
  inFrame(1, [this, wanted = StorePlan::Sale{productId, developerPayload}] { showScreen(wanted); });
}

void LocalStore::showScreen(StorePlan::Sale wanted) {
  auto& screens = storePlan().screens;
  if (!screens.empty()) {
    StorePlan::Screen plan = std::move(screens.front());
    screens.pop_front();
    // The product is always the one asked for, while the payload is filled in only if the plan has
    // none; an empty text counts as one.
    plan.sale.product = wanted.product;
    if (!plan.sale.payload) plan.sale.payload = wanted.payload;
    return endScreen(std::move(plan));
  }
  // A product outside the catalogue is shown by its identifier and without a price.
  std::string title = wanted.product, price;
  for (const StoreProduct& product : catalogue())
    if (product.ProductId == wanted.product) {
      title = product.Title;
      price = product.FormattedPrice;
    }
  auto& dialog = engine::device::nativeDialog();
  // Whichever signal comes first drops both subscriptions, so one dialog ends one purchase. Any
  // button text other than the localized "Buy" counts as cancelling.
  auto end = [this, wanted](bool buys) {
    clicked_.remove();
    cancelled_.remove();
    endScreen({wanted, buys ? "" : StorePlan::cancelled});
  };
  const std::string buy = L::Get("Buy");
  clicked_ = dialog.buttonClicked.add([end, buy](const std::string& button) { end(button == buy); });
  cancelled_ = dialog.cancelled.add([end] { end(false); });
  dialog.show({title, price, buy, L::Get("Cancel")});
}

void LocalStore::endScreen(StorePlan::Screen plan) {
  // A planned error goes first; otherwise a product that is still unconsumed can't be sold again.
  if (plan.error.empty() && unconsumed(plan.sale.product)) plan.error = "response: 7:Item Already Owned";
  std::function<void()> answer = [this, error = plan.error] { PurchaseFailedEvent(error, 1); };
  if (plan.error.empty())
    answer = [this, sold = sell(plan.sale)] {
      if (const auto purchase = check(sold))
        PurchaseSucceededEvent(*purchase);
      else
        PurchaseFailedEvent("The store has not signed this purchase", 6);
    };
  // The game may have drawn the question itself: only now it is away. On a phone, too, the answer and the way
  // back wait for its first frame.
  App::current().setPaused(true);
  const int back = 2;
  // Without framesLate the answer is queued ahead of the return, both for frame 2. With 0 it is
  // queued behind it in that frame, and with 3 it comes in frame 5.
  if (plan.answers && !plan.framesLate) inFrame(back, std::move(answer));
  inFrame(back, [] { App::current().setPaused(false); });
  if (plan.answers && plan.framesLate) inFrame(back + *plan.framesLate, std::move(answer));
}

engine::Table LocalStore::GetPurchaseHistory() {
  Table history;
  // Consumed purchases stay in the history, keyed by token, with the receipt as its raw JSON text.
  for (const Sold& one : ledger_.sold)
    if (const auto purchase = check(one)) history.set(purchase->PurchaseToken, one.json);
  return history;
}

// --- its client -------------------------------------------------------------------------------------------

std::optional<StorePurchase> LocalStore::check(const Sold& sold) const {
  // The signature is tested before the text is parsed, so the fields below come only from receipts
  // that this key has signed.
  if (!isSigned(key_.get(), sold.json, sold.signature)) return {};
  const Value receipt = engine::readJson(sold.json, fileName);
  StorePurchase purchase;
  purchase.PackageName = receipt["packageName"].text();
  if (receipt["orderId"].isText()) purchase.OrderId = receipt["orderId"].text();
  purchase.ProductId = receipt["productId"].text();
  purchase.DeveloperPayload = receipt["developerPayload"].text();
  purchase.PurchaseTime = std::int64_t(receipt["purchaseTime"].number());
  purchase.State = PurchaseState(std::int32_t(receipt["purchaseState"].number()));
  purchase.PurchaseToken = receipt["purchaseToken"].text();
  purchase.Signature = sold.signature;
  purchase.OriginalJson = sold.json;
  return purchase;
}

}  // namespace service
