/*
 * Sends real requests to a port on this machine and checks what arrives, what comes back and how
 * failures look. The port's callback decides by path how to answer, and sendAndWait returns when
 * the request is over, so both sides can be compared directly.
 */
#include <gtest/gtest.h>

#include <chrono>

#include "engine/web/WebRequest.h"
#include "service/Port.h"

using namespace engine;

TEST(WebRequest, CarriesBothWays) {
  service::Incoming arrived;
  service::Port port([&](const service::Incoming& incoming) {
    arrived = incoming;
    service::Outgoing answer{.body = "{\"a\":1}"};
    if (incoming.path == "/lost") answer.status = 404;
    answer.headers = {{"X-Mark", "7"}};
    return answer;
  });
  // The length is given because the text has a zero byte in the middle; without it the string
  // would end after "a".
  std::string body("a\0b", 3);
  auto answer = web::sendAndWait(
      {.method = "POST", .address = port.address() + "/save", .headers = {{"x-sign", "abc"}}, .body = body});
  EXPECT_EQ(answer->error(), "");
  EXPECT_EQ(answer->status(), 200);
  EXPECT_EQ(answer->bytes(), "{\"a\":1}");
  // Names of headers are matched without regard to case, here and for "X-Sign" on the way out.
  EXPECT_EQ(answer->header("x-mark"), "7");
  EXPECT_EQ(arrived.method + arrived.path + arrived.header("X-Sign"), "POST/saveabc");
  EXPECT_EQ(arrived.body, body);

  // An answer with 404 counts as an error but keeps its status and body, unlike the failures
  // below, whose status is 0.
  answer = web::sendAndWait({.address = port.address() + "/lost"});
  EXPECT_EQ(answer->status(), 404);
  EXPECT_NE(answer->error(), "");
  EXPECT_EQ(answer->bytes(), "{\"a\":1}");

  web::sendAndWait({.method = "POST",
                    .address = port.address() + "/form",
                    .form = {{"data", "bytes", "save.json", "application/json"}}});
  ASSERT_EQ(arrived.form.size(), 1u);
  EXPECT_EQ(arrived.form[0].fileName + arrived.form[0].value, "save.jsonbytes");
}

TEST(WebRequest, FailuresAreTold) {
  service::Port port([](const service::Incoming& incoming) {
    service::Outgoing answer{.body = std::string(2000, 'x')};
    answer.silent = incoming.path == "/silent";
    answer.cut = incoming.path == "/cut";
    return answer;
  });
  // The defaults let the 2000 bytes of the port's answer through. "/long" lowers the limit to 1000
  // and fails on size, while "/silent" waits one second, not thirty.
  struct {
    std::string address;
    double seconds = 30;
    std::size_t largest = 10000;
  } cases[] = {{port.address() + "/cut"},
               {port.address() + "/silent", 1},
               {port.address() + "/long", 30, 1000},
               {"http://127.0.0.1:1/"},
               {"http://example.com/"},  // without encryption only the own machine is asked
               {"file:///etc/passwd"},
               {"no address"}};
  for (const auto& c : cases) {
    auto answer = web::sendAndWait(
        {.address = c.address, .secondsWithoutProgress = c.seconds, .largestAnswer = c.largest});
    EXPECT_NE(answer->error(), "") << c.address;
    EXPECT_EQ(answer->status(), 0) << c.address;
  }
}

TEST(WebRequest, ADroppedRequestEnds) {
  service::Port port([](const service::Incoming&) { return service::Outgoing{.silent = true}; });
  // Returns before an answer is there, and this port won't give one. Dropping the object is what
  // ends the request; otherwise waitForNew would still have it to wait for.
  auto answer = web::send({.address = port.address()});
  EXPECT_FALSE(answer->done());
  answer.reset();
  auto start = std::chrono::steady_clock::now();
  web::waitForNew();  // has nothing left to wait for
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(3));
}
