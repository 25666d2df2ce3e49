/*
 * Runs the cloud client against a local service and checks what travels in both directions:
 * records, signatures, context, error codes, retries and priorities. CloudTest composes the client
 * from the game's container, registers one set of credentials for each mode and sends requests
 * through run(), which steps the game until the answer is there. Filler produces the records for
 * the round trips. The last tests leave this fixture aside and look at the queue alone and at the
 * address a freshly started game talks to.
 */
#include <gtest/gtest.h>

#include "cloud/api/Competitions.h"
#include "cloud/api/Content.h"
#include "cloud/api/GenericTournaments.h"
#include "cloud/api/Profiles.h"
#include "cloud/api/RequestFactory.h"
#include "cloud/api/Support.h"
#include "cloud/api/TeamHelp.h"
#include "cloud/api/Teams.h"
#include "cloud/api/Users.h"
#include "cloud/client/CloudUrlGUI.h"
#include "cloud/client/LumoCoreSystem.h"
#include "cloud/client/RequestQueue.h"
#include "engine/canvas/Text.h"
#include "engine/device/Phone.h"
#include "engine/storage/Codecs.h"
#include "engine/storage/Storage.h"
#include "foundation/boot/Boot.h"
#include "foundation/boot/Constants.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/json/JsonSerializer.h"
#include "player/settings/DeviceSynchronization.h"
#include "service/LocalService.h"
#include "support/Folder.h"
#include "support/Game.h"

using namespace QuellarModules::QuellarCloud;
using namespace RequestManagement;
using namespace GameWebServiceRequest;
using engine::Table;
using engine::Value;

namespace {

// Gives every member of a record a value of its own.
class Filler final : public Fields {
 public:
  // Called by a record for each of its members. The name and the omission option don't matter
  // here, as every member gets a value.
  void field(std::string_view, void* value, const engine::ValueType& type,
             engine::NullOmissionOption) override {
    fill(value, type);
  }
  template <class T>
  static T record() {
    // Each call begins with a new count, so two records of the same type are equal. The endpoint
    // test relies on this when it builds the parameters once to send and once to compare.
    T made;
    Filler filler;
    made.fields(filler);
    return made;
  }

 private:
  void fill(void* value, const engine::ValueType& type) {
    using engine::Kind;
    // Counted for containers and nested records too. In a record with a text and then a list of
    // integers, the text is "text 1", the list takes 2 and its element is 3.
    const int n = ++count_;
    switch (type.kind) {
      case Kind::Bool:
        *static_cast<bool*>(value) = true;
        break;
      case Kind::Int32:
        *static_cast<std::int32_t*>(value) = n;
        break;
      case Kind::Int64:
        *static_cast<std::int64_t*>(value) = n;
        break;
      case Kind::Double:
        *static_cast<double*>(value) = n + .5;
        break;
      case Kind::Text:
        *static_cast<std::string*>(value) = "text " + std::to_string(n);
        break;
      case Kind::Free:
        *static_cast<Value*>(value) = Table{{"key", n}};
        break;
      case Kind::Enumeration: {
        // The remainder keeps the index in range: with three members, a count of 4 picks the one
        // at index 1.
        const auto& members = type.names()->members;
        type.setEnum(value, members[std::size_t(n) % members.size()].second);
        break;
      }
      case Kind::Record:
        // The nested record is visited by the same Filler, so its numbers go on from the outer
        // ones and stay different.
        type.fields(value, *this);
        break;
      case Kind::List:
      case Kind::Map:
      case Kind::Optional:
        // Adds one element and fills it in place, so that no list, map or optional travels empty.
        fill(type.add(value, "key"), type.element());
        break;
      case Kind::Custom:
        ASSERT_EQ(*type.info, typeid(engine::DateTime));
        // The count changes whole multiples of ten million ticks, so each date differs from the
        // others by its count.
        static_cast<engine::DateTime*>(value)->ticks = (63'900'000'000 + n) * 10'000'000;
        break;
      // A kind that isn't handled fails the test. Left at its default, the member could get lost
      // on the way without being noticed.
      default:
        ADD_FAILURE() << "a member of another kind: " << type.info->name();
    }
  }
  int count_ = 0;
};

// The secret is a function, so it is read when a request is signed: the user's secret is known
// only after signIn(). Clearing the flag makes the credentials unavailable in the middle of a
// test.
struct Credentials final : IAuthenticationProvider {
  Credentials(AuthenticationMode mode, std::function<std::string()> secret) : mode(mode), secret(secret) {}
  AuthenticationMode GetAuthorizationMode() const override { return mode; }
  bool IsAvailable() const override { return available; }
  std::string GetSecretPart() const override { return secret(); }
  AuthenticationMode mode;
  std::function<std::string()> secret;
  bool available = true;
};
// While the user is empty, the context is sent without the key "userId", as a test below checks.
struct UserInContext final : IContextDecorationProvider {
  std::string GetKey() const override { return "userId"; }
  std::string GetValue() const override { return user; }
  std::string user;
};

// The client as the game composes it, and the service of this machine.
class CloudTest : public testing::Test {
 protected:
  // The container has to be configured before the client is built from its services, and the
  // factory comes last because it needs the client's runner.
  CloudTest() {
    Dunmere::BootStrapping::Boot::Configure(container);
    client = QuellarLumoCoreSystemBuilder::Build(
        container.Resolve<IInstallTime>(), container.Resolve<ISystemInfo>(), container.Resolve<IInstallId>(),
        container.Resolve<IBuildProperties>(), container.Resolve<IQuellarDateTime>(), &setup);
    // Each has a mode of its own. A second provider for the same mode would be refused with an
    // exception.
    for (Credentials* one : {&registration, &device, &user})
      client.authenticationProviderRepository->Register(one);
    client.contextDecorator->Register(&inContext);
    factory_ = std::make_unique<Api::RequestFactory>(*client.cloudRequestRunner);
    service.keepRequests();
  }
  // Sends a request and steps the game until it is answered. The reference that comes back points
  // into the request, which is kept only until the next call, so it must not be used after that.
  template <class Result>
  const ICloudResponseGeneric<Result>& run(const std::shared_ptr<ICloudRequest<Result>>& request) {
    bool done = false;
    // The request and the flag are parameters and not captures: a coroutine copies its parameters
    // into its frame, while captures would go with the temporary lambda.
    fibers.Run([](auto request, bool* done) -> Step {
      co_yield request->Execute();
      *done = true;
    }(request, &done));
    EXPECT_TRUE(game.runUntil([&] { return done; }));
    last_ = request;
    return request->GetResponse();
  }
  // Registers the user "anna" and takes the id and the secret from the service's own data. Later
  // requests then carry the id in their context and are signed with the secret.
  void signIn() {
    // Cleared first, so the registration doesn't go out under the id of an earlier sign-in.
    inContext.user.clear();
    Api::CreateOrUpdateUserParameters parameters;
    parameters.User.emplace();
    parameters.User->AccessToken = "token";
    parameters.User->ExternalId = "anna";
    run(factory().CreateCreateOrUpdateUserRequest(parameters, RequestPriority::Default));
    const Value users = service.data()["users"];
    for (const auto& [id, known] : *users.asTable())
      if (known["externalId"].text() == "anna") {
        inContext.user = id;
        secret = known["authSecret"].text();
      }
  }
  Api::IRequestFactory& factory() { return *factory_; }

  // Members are built from the top down and destroyed from the bottom up, so their order matters:
  // the service needs the folder, the setup reads the service's address and secret, and the
  // factory has to go before the client whose runner it uses.
  Folder folder;
  service::LocalService service{folder.path()};
  Game game;
  DIContainer container;
  LumoCoreSetupData setup{service.address(), service.sharedSecret, 1, 1};
  std::string secret;
  // The device id is looked up at the time of use, since the container is not configured yet when
  // these members are made.
  Credentials registration{AuthenticationMode::DeviceRegistration, [this] { return deviceId(); }},
      device{AuthenticationMode::Device, [this] { return deviceId(); }},
      user{AuthenticationMode::User, [this] { return secret; }};
  UserInContext inContext;
  QuellarLumoCoreSystem client;
  std::unique_ptr<Api::IRequestFactory> factory_;
  FiberRunner fibers;

 private:
  std::shared_ptr<void> last_;  // owns the answer that is looked at
  std::string deviceId() { return container.Resolve<ISystemInfo>()->GetDeviceId(); }
};

// Sends a filled record to each endpoint and has the service answer with another. Both must arrive
// unchanged.
TEST_F(CloudTest, EveryEndpointCarriesItsRecordsBothWays) {
  std::set<std::string> paths;
  // The two pointers are null and only carry types, from which the template deduces the records of
  // parameters and result.
  auto travel = [&]<class Parameters, class Result>(std::string path, AuthenticationMode mode, auto create,
                                                    Parameters*, Result*) {
    SCOPED_TRACE(path);
    // An insertion fails if two endpoints were listed with the same path, where one would hide the
    // other.
    EXPECT_TRUE(paths.insert(path).second);
    if (mode == AuthenticationMode::User) signIn();
    const Value sent = JsonSerializer::ObjectToHashtable(Filler::record<Parameters>());
    const Value laidOut = JsonSerializer::ObjectToHashtable(Filler::record<Result>());
    service.layOut(path, *laidOut.asTable());
    const auto& response = run((factory().*create)(Filler::record<Parameters>(), RequestPriority::Default));
    EXPECT_NE(response.GetReturnCode(), ReturnCode::AuthenticationFailed);
    ASSERT_TRUE(response.GetResult());
    // The answer has been decoded into its type and encoded again by now, so a member that either
    // way misses shows up as a difference.
    EXPECT_EQ(jsonEncode(JsonSerializer::ObjectToHashtable(*response.GetResult())), jsonEncode(laidOut));
    const auto received = service.received(path);
    ASSERT_FALSE(received.empty());
    const Value arrived = jsonDecode(received.back().body);
    // Goes through the keys of the parameters only, as the client adds members of its own, such as
    // the context.
    for (const auto& [key, value] : *sent.asTable())
      EXPECT_EQ(jsonEncode(arrived[key]), jsonEncode(value)) << key;
  };
// ENDPOINTS applies this to each entry of its list. The name becomes the factory method, so
// "GetProfile" calls CreateGetProfileRequest.
#define ENDPOINT(Name, Path, Mode, Parameters, Result)                                 \
  travel(Path, AuthenticationMode::Mode, &Api::IRequestFactory::Create##Name##Request, \
         (Api::Parameters*)nullptr, (Api::Result*)nullptr);
  ENDPOINTS(ENDPOINT)
#undef ENDPOINT
  EXPECT_EQ(paths.size(), 102u);
}

// Whatever goes wrong on the way, the request ends with a code instead of an exception. The second
// half covers the one code that the client answers by asking again.
TEST_F(CloudTest, WhateverTheServiceDoesTheCallerReadsACode) {
  using enum ReturnCode;
  // A short patience keeps the case of the silent service brief. It holds for the whole process,
  // so the last line of the test sets a longer one for those that follow.
  engine::web::setPatience(0.2);
  const char* none = "No response data available - errorInfo not available";
  // An empty info means that the text isn't compared. The table shows that an empty body differs
  // from a blank one, that a wrong type in one member spoils an answer with code 0, and that an
  // unknown code such as -99 is passed on as it is.
  struct {
    service::Outgoing answer;
    ReturnCode code;
    std::string info;
  } cases[] = {
      {{.silent = true}, ClientConnectionError, "Client timeout. Request timed out..."},
      {{.cut = true}, ClientConnectionError, ""},
      {{.status = 500}, ClientConnectionError, ""},
      {{.body = ""}, UnexpectedError, "Unexpected error..."},
      {{.body = "  "}, UnexpectedError, none},
      {{.body = "[1]"}, UnexpectedError, none},
      {{.body = R"({"returnCode":0,"prof)"}, UnexpectedError, none},
      {{.body = R"({"returnCode":0,"time":null})"}, UnexpectedError, none},
      {{.body = R"({"returnCode":0,"profile":7})"}, UnexpectedError, none},
      {{.body = R"({"returnCode":-99,"errorInfo":"new"})"}, ReturnCode(-99), "new"},
      {{.body = R"({"returnCode":0})"}, NoError, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.answer.body + std::to_string(c.answer.status));
    service.next("/profile/v1/get", c.answer);
    const auto& response = run(factory().CreateGetProfileRequest({}, RequestPriority::Default));
    EXPECT_EQ(response.GetReturnCode(), c.code);
    // Zero and above count as success, negative codes as failure.
    EXPECT_EQ(response.WasSuccessful(), std::int32_t(c.code) >= 0);
    if (!c.info.empty()) EXPECT_EQ(response.GetErrorInfo(), c.info);
  }
  const service::Outgoing stale{.body = R"({"returnCode":-11})"};
  auto asked = [&] { return service.received("/profile/v1/get").size(); };
  run(factory().CreateGetProfileRequest({}, RequestPriority::Default));  // brings the first nonce
  std::size_t before = asked();
  service.next("/profile/v1/get", stale);
  // The caller sees only the success: the refused nonce costs one more request, which makes two
  // for this call.
  EXPECT_TRUE(run(factory().CreateGetProfileRequest({}, RequestPriority::Default)).WasSuccessful());
  EXPECT_EQ(asked(), before + 2);
  service.always("/profile/v1/get", stale);
  // When the second try is refused as well, the client gives up and returns the code. These two
  // requests bring the count to 4.
  EXPECT_EQ(run(factory().CreateGetProfileRequest({}, RequestPriority::Default)).GetReturnCode(),
            AuthenticationFailedInvalidNonce);
  EXPECT_EQ(asked(), before + 4);
  engine::web::setPatience(5);
}

// Worked out apart from both sides, which could be wrong together.
TEST_F(CloudTest, SignsAsEverySideMust) {
  // The id goes into the hashes below, so it has to be fixed for them to come out the same on
  // every machine.
  engine::device::phone().id = "test-device-0001";
  const ISystemInfo& systemInfo = *container.Resolve<ISystemInfo>();
  CloudRequestConfiguration configuration(systemInfo, "", "00000000-0000-4000-8000-000000000001");
  PersistedStateHandler state(std::make_shared<PlayerPrefsSignedString>("Test", "State"));
  AuthenticationProviderRepository repository;
  Credentials odd(AuthenticationMode::DeviceRegistration, [] { return "abc12"; });
  // The two have different modes and are both accepted. The line after it offers the second one
  // again and must fail.
  for (Credentials* one : {&odd, &device}) repository.Register(one);
  EXPECT_ANY_THROW(repository.Register(&device));
  SharedSecretGenerator secrets(configuration, state, repository);
  RequestSignature signature(secrets);
  EXPECT_EQ(signature.Calculate("/devices/v1/create-or-update", "{}", AuthenticationMode::DeviceRegistration),
            "5b6f9f31239da7dae21223f3a0051a8e0b6fca761933ab4aa4b3752125cea2a6");
  // The first signature is worked out before there is a nonce. The second needs the stored one,
  // and its body carries the same "abc".
  state.SetNonceValue("abc");
  const char* body =
      R"({"nonceSession":"s1","nonceValue":"abc","cnonce":7,"context":{"deviceUid":"test-device-0001"}})";
  EXPECT_EQ(signature.Calculate("/profile/v1/get", body, AuthenticationMode::Device),
            "300d27ac324e37a7fc7cd48180e416d77cdcb9c98d624b8197c02a80277b54c1");
  EXPECT_EQ(SignatureHasher(systemInfo).GetHashedSignature({{}, "", 7}), "7be51b609cd44a4441889cab3b561e7b");
  EXPECT_EQ(QuellarModules::DeviceSynchronization::DeviceInfo::DeviceInfoHashBuilder().BuildHash(
                {"test-device-0001", "Android", "google", "English", true, "<noname>"}),
            "8ad223fbddcc0e6d4ab3516ba67de63feea9702d");
}

// Two of these write to the same key, so that the test can see which of them wins.
struct Tag final : IRequestMetaDataDecorator {
  Tag(std::string value, std::string pattern) : value(value), pattern(pattern) {}
  std::string GetMetaDataKey() const override { return "tag"; }
  Value GetMetaDataValue(const std::string&) const override { return value; }
  std::vector<std::string> GetEndPoints() const override { return {pattern}; }
  std::string value, pattern;
};

TEST_F(CloudTest, OthersAddToWhatIsSent) {
  // Both patterns match the path that is asked, one through its star. The one registered first
  // decides the value, although the other is more exact.
  Tag first("first", "/profile/*/get"), second("second", "/profile/v1/get");
  for (Tag* one : {&first, &second}) client.requestMetaDataDecoratorRegistry->RegisterProvider(one);
  // Set after the client has been built and still found in the context, so the id is read at the
  // time of sending.
  container.Resolve<IInstallId>()->Set("install-1");
  run(factory().CreateGetProfileRequest({}, RequestPriority::Default));
  Value sent = jsonDecode(service.received("/profile/v1/get").back().body);
  EXPECT_EQ(sent["tag"].text(), "first");
  EXPECT_FALSE(sent["context"].asTable()->has("userId"));
  EXPECT_EQ(sent["context"]["installId"].text(), "install-1");
  signIn();
  run(factory().CreateGetProfileRequest({}, RequestPriority::Default));
  sent = jsonDecode(service.received("/profile/v1/get").back().body);
  EXPECT_EQ(sent["context"]["userId"].text(), inContext.user);

  // The star stands for at least one letter or digit: "v12" fits, but nothing at all or "v-1" does
  // not. The pattern may lie anywhere within the path, as the second row shows.
  for (auto [path, matches] : {std::pair("/devices/v1/create-or-update", true),
                               {"x/devices/v12/create-or-update/y", true},
                               {"/devices//create-or-update", false},
                               {"/devices/v-1/create-or-update", false}})
    EXPECT_EQ(EndpointWildcardMatcher::IsMatch(path, "/devices/*/create-or-update"), matches) << path;
}

TEST_F(CloudTest, ARequestGoesOnceAndOnlyWithItsCredentials) {
  auto request = factory().CreateGetProfileRequest({}, RequestPriority::Default);
  EXPECT_TRUE(run(request).WasSuccessful());
  // The step is never run here, so the exception must come from the call itself.
  EXPECT_ANY_THROW(request->Execute());
  const std::size_t before = service.received("/profile/v1/get").size();
  // Without its credentials the request is refused before it leaves: the caller gets a code, and
  // the service's count stays the same.
  device.available = false;
  const auto& refused = run(factory().CreateGetProfileRequest({}, RequestPriority::Default));
  EXPECT_EQ(refused.GetReturnCode(), ReturnCode::AuthenticationFailed);
  EXPECT_EQ(refused.GetErrorInfo(), "Authentication unavailable, request aborted...");
  EXPECT_EQ(service.received("/profile/v1/get").size(), before);
}

// Interactive requests overtake the default ones that were queued earlier, and within one priority
// the order of arrival holds.
TEST(RequestQueue, LetsThePlayersRequestsGoFirst) {
  RequestPriorityQueue queue;
  EXPECT_FALSE(queue.IsNextRequest("a"));
  for (const char* id : {"a", "b"}) queue.Enqueue(RequestPriority::Default, id);
  EXPECT_TRUE(queue.IsNextRequest("a"));
  for (const char* id : {"i", "j"}) queue.Enqueue(RequestPriority::Interactive, id);
  std::string order;
  for (const char* id : {"i", "j", "a", "b"}) {
    // All four are asked in each round, so if two claimed to be next, the order would come out
    // longer than four letters.
    for (const char* other : {"a", "b", "i", "j"})
      if (queue.IsNextRequest(other)) order += other;
    const auto priority = *id < 'i' ? RequestPriority::Default : RequestPriority::Interactive;
    EXPECT_TRUE(queue.Remove(priority, id));
    // Removing the same id again finds nothing and returns false, and the requests behind it keep
    // their places.
    EXPECT_FALSE(queue.Remove(priority, id));
  }
  EXPECT_EQ(order, "ijab");
}

// The address of the secrets, and the one that a developer has stored since: no service of the game's own.
TEST(CloudUrl, SaysWhomTheGameTalksTo) {
  std::string asked;
  // Each port records its name and the path, so one string tells both who was asked and for what,
  // and a request to the wrong port shows at once.
  auto listen = [&asked](const char* name) {
    return [&asked, name](const service::Incoming& incoming) {
      asked += name + incoming.path;
      return service::Outgoing{.body = R"({"returnCode":0})"};
    };
  };
  service::Port configured(listen("configured")), stored(listen("stored"));
  Folder folder;
  // Two starts on the same folder. The first finds nothing stored and uses the constant. It then
  // stores the other address, which must win in the second, although the constant is set again.
  for (const char* expected : {"configured", "stored"}) {
    engine::App::Options options;
    options.scene = "Boot";
    options.storage = folder.path();
    // Set before the game is made, because its first request already goes out during the start.
    Constants::CLOUD_URL = configured.address();
    asked.clear();
    Game game(options);
    EXPECT_TRUE(game.runUntil([&] { return !asked.empty(); }));
    EXPECT_EQ(asked, expected + std::string("/devices/v1/create-or-update"));
    // With an address given, the game must not bring up a local service.
    EXPECT_FALSE(service::LocalService::current());
    CloudUrlProviding::PersistableCloudUrlCache cache;
    CloudUrlProviding::CloudUrlDrawer bar(cache);
    game.step();
    const engine::Object* text = game.object("CloudUrl/Screen/Bar/Label");
    // The bar names an address only if one is stored, so the label is missing or empty in the
    // first round.
    EXPECT_EQ(text ? text->get<engine::Text>()->text() : "",
              cache.GetCloudUrl().empty() ? "" : "Current cloud url: " + stored.address());
    cache.SetCloudUrl(stored.address());
    // Written out at once, as the next game reads its storage from the folder again.
    engine::storage::saveToDisk();
  }
  // The constant outlives the test, while the ports behind the address do not.
  Constants::CLOUD_URL.clear();
}

}  // namespace
