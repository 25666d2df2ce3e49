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
#include "cloud/client/LumoCoreSystem.h"
#include "engine/device/Phone.h"
#include "engine/storage/Codecs.h"
#include "foundation/boot/Boot.h"
#include "foundation/fibers/Fiber.h"
#include "foundation/json/JsonSerializer.h"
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
  void field(std::string_view, void* value, const engine::ValueType& type,
             engine::NullOmissionOption) override {
    fill(value, type);
  }
  template <class T>
  static T record() {
    T made;
    Filler filler;
    made.fields(filler);
    return made;
  }

 private:
  void fill(void* value, const engine::ValueType& type) {
    using engine::Kind;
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
        const auto& members = type.names()->members;
        type.setEnum(value, members[std::size_t(n) % members.size()].second);
        break;
      }
      case Kind::Record:
        type.fields(value, *this);
        break;
      case Kind::List:
      case Kind::Map:
      case Kind::Optional:
        fill(type.add(value, "key"), type.element());
        break;
      case Kind::Custom:
        ASSERT_EQ(*type.info, typeid(engine::DateTime));
        static_cast<engine::DateTime*>(value)->ticks = (63'900'000'000 + n) * 10'000'000;
        break;
      default:
        ADD_FAILURE() << "a member of another kind: " << type.info->name();
    }
  }
  int count_ = 0;
};

struct Credentials final : IAuthenticationProvider {
  Credentials(AuthenticationMode mode, std::function<std::string()> secret) : mode(mode), secret(secret) {}
  AuthenticationMode GetAuthorizationMode() const override { return mode; }
  bool IsAvailable() const override { return true; }
  std::string GetSecretPart() const override { return secret(); }
  AuthenticationMode mode;
  std::function<std::string()> secret;
};
struct UserInContext final : IContextDecorationProvider {
  std::string GetKey() const override { return "userId"; }
  std::string GetValue() const override { return user; }
  std::string user;
};

// The client as the game composes it, and the service of this machine.
class CloudTest : public testing::Test {
 protected:
  CloudTest() {
    Dunmere::BootStrapping::Boot::Configure(container);
    client = QuellarLumoCoreSystemBuilder::Build(
        container.Resolve<IInstallTime>(), container.Resolve<ISystemInfo>(), container.Resolve<IInstallId>(),
        container.Resolve<IBuildProperties>(), container.Resolve<IQuellarDateTime>(), &setup);
    for (Credentials* one : {&registration, &device, &user})
      client.authenticationProviderRepository->Register(one);
    client.contextDecorator->Register(&inContext);
    factory_ = std::make_unique<Api::RequestFactory>(*client.cloudRequestRunner);
    service.keepRequests();
  }
  template <class Result>
  const ICloudResponseGeneric<Result>& run(const std::shared_ptr<ICloudRequest<Result>>& request) {
    bool done = false;
    fibers.Run([](auto request, bool* done) -> Step {
      co_yield request->Execute();
      *done = true;
    }(request, &done));
    EXPECT_TRUE(game.runUntil([&] { return done; }));
    last_ = request;
    return request->GetResponse();
  }
  void signIn() {
    inContext.user.clear();
    Api::CreateOrUpdateUserParameters parameters;
    parameters.User.emplace();
    parameters.User->AccessToken = "token", parameters.User->ExternalId = "anna";
    run(factory().CreateCreateOrUpdateUserRequest(parameters, RequestPriority::Default));
    const Value users = service.data()["users"];
    for (const auto& [id, known] : *users.asTable())
      if (known["externalId"].text() == "anna") inContext.user = id, secret = known["authSecret"].text();
  }
  Api::IRequestFactory& factory() { return *factory_; }

  Folder folder;
  service::LocalService service{folder.path()};
  Game game{{.scene = "Boot"}};
  DIContainer container;
  LumoCoreSetupData setup{service.address(), service.sharedSecret, 1, 1};
  std::string secret;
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

TEST_F(CloudTest, EveryEndpointCarriesItsRecordsBothWays) {
  std::set<std::string> paths;
  auto travel = [&]<class Parameters, class Result>(std::string path, AuthenticationMode mode, auto create,
                                                    Parameters*, Result*) {
    SCOPED_TRACE(path);
    EXPECT_TRUE(paths.insert(path).second);
    if (mode == AuthenticationMode::User) signIn();
    const Value sent = JsonSerializer::ObjectToHashtable(Filler::record<Parameters>());
    const Value laidOut = JsonSerializer::ObjectToHashtable(Filler::record<Result>());
    service.layOut(path, *laidOut.asTable());
    const auto& response = run((factory().*create)(Filler::record<Parameters>(), RequestPriority::Default));
    EXPECT_NE(response.GetReturnCode(), ReturnCode::AuthenticationFailed);
    ASSERT_TRUE(response.GetResult());
    EXPECT_EQ(jsonEncode(JsonSerializer::ObjectToHashtable(*response.GetResult())), jsonEncode(laidOut));
    const auto received = service.received(path);
    ASSERT_FALSE(received.empty());
    const Value arrived = jsonDecode(received.back().body);
    for (const auto& [key, value] : *sent.asTable())
      EXPECT_EQ(jsonEncode(arrived[key]), jsonEncode(value)) << key;
  };
#define ENDPOINT(Name, Path, Mode, Parameters, Result)                                 \
  travel(Path, AuthenticationMode::Mode, &Api::IRequestFactory::Create##Name##Request, \
         (Api::Parameters*)nullptr, (Api::Result*)nullptr);
  ENDPOINTS(ENDPOINT)
#undef ENDPOINT
  EXPECT_EQ(paths.size(), 102u);
}

TEST_F(CloudTest, WhateverTheServiceDoesTheCallerReadsACode) {
  using enum ReturnCode;
  engine::web::setPatience(0.2);
  const char* none = "No response data available - errorInfo not available";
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
    EXPECT_EQ(response.WasSuccessful(), std::int32_t(c.code) >= 0);
    if (!c.info.empty()) EXPECT_EQ(response.GetErrorInfo(), c.info);
  }
  const service::Outgoing stale{.body = R"({"returnCode":-11})"};
  auto asked = [&] { return service.received("/profile/v1/get").size(); };
  run(factory().CreateGetProfileRequest({}, RequestPriority::Default));  // brings the first nonce
  std::size_t before = asked();
  service.next("/profile/v1/get", stale);
  EXPECT_TRUE(run(factory().CreateGetProfileRequest({}, RequestPriority::Default)).WasSuccessful());
  EXPECT_EQ(asked(), before + 2);
  service.always("/profile/v1/get", stale);
  EXPECT_EQ(run(factory().CreateGetProfileRequest({}, RequestPriority::Default)).GetReturnCode(),
            AuthenticationFailedInvalidNonce);
  EXPECT_EQ(asked(), before + 4);
  engine::web::setPatience(5);
}

}  // namespace
