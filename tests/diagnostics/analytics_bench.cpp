#include <benchmark/benchmark.h>

#include "diagnostics/analytics/Analytics.h"
#include "engine/core/App.h"
#include "engine/types/Types.h"
#include "foundation/boot/Boot.h"

struct BusyEvent {
  QuellarAnalytics::RequiredParam<std::int32_t> a, b, c, d, e, f, g, h, i, j;
  QuellarAnalytics::RequiredParam<std::string> k, l, m, n, o, p, q, r, s, t;
  void fields(Fields& x) {
    x("a", a), x("b", b), x("c", c), x("d", d), x("e", e), x("f", f), x("g", g), x("h", h), x("i", i),
        x("j", j);
    x("k", k), x("l", l), x("m", m), x("n", n), x("o", o), x("p", p), x("q", q), x("r", r), x("s", s),
        x("t", t);
  }
};
TYPE(BusyEvent, QuellarAnalytics::EventAttribute("busy"))

namespace {

// Twenty parameters beside those that every event has: under 50 us.
void LogEvent(benchmark::State& state) {
  auto& app = engine::App::current();
  app.start({.offscreen = true, .scene = "Boot"});
  app.step(5);
  auto* analytics = Dunmere::BootStrapping::Boot::Container()->Resolve<IAnalytics>();
  BusyEvent event;
  for (auto* number :
       {&event.a, &event.b, &event.c, &event.d, &event.e, &event.f, &event.g, &event.h, &event.i, &event.j})
    *number = 12345;
  for (auto* text :
       {&event.k, &event.l, &event.m, &event.n, &event.o, &event.p, &event.q, &event.r, &event.s, &event.t})
    *text = "a text of some length";
  for (auto _ : state) analytics->LogEvent(event);
  app.reset();
}
BENCHMARK(LogEvent)->Unit(benchmark::kMicrosecond);

}  // namespace
