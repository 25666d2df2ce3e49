/*
 * Builds objects on request from a list of producers, together with what they need. A request
 * opens a batch unless one is open, then ResolveInjection puts a step on the stack and
 * DoResolveStep answers it from a rule, from an earlier product or by Match and Construct.
 * Construct calls ResolveInjection again for each need, so the stack mirrors the chain of
 * consumers. Problems gather in the batch and are thrown together when it ends, while cycles and
 * excessive depth throw at once.
 */
#include "foundation/composition/Container.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>

#include "engine/core/Environment.h"
#include "engine/types/TypeName.h"
#include "engine/types/Types.h"

namespace QuellarModules::DI {
namespace {

constexpr std::size_t deepest = 100;

std::string shortName(const std::type_info* type) {
  return type ? std::string(engine::shortTypeName(*type)) : std::string();
}
std::string nameOf(const Producer* producer) {
  return producer ? producer->Name() : std::string();
}

// By the names of this project: I and another capital.
bool isInterface(const std::type_info& type) {
  // IOQueue counts as an interface by this test, Image does not.
  std::string_view name = engine::shortTypeName(type);
  return name.size() > 1 && name[0] == 'I' && name[1] >= 'A' && name[1] <= 'Z';
}

// A builder's or composer's service is taken before any number of plain classes; anything else is ambiguous.
const Producer* ChooseBuilderOverClassWithNoAmbiguity(const std::vector<const Producer*>& candidates) {
  auto composite = [](const Producer* p) { return p->composite; };
  // Two composite candidates give null just as none does, and Match then reports the ambiguity.
  if (std::count_if(candidates.begin(), candidates.end(), composite) != 1) return nullptr;
  return *std::find_if(candidates.begin(), candidates.end(), composite);
}

}  // namespace

void* Product::GetInstance(const std::type_info& type) const {
  // The pointer is copied first because isKind is given its address; the stored instance stays as
  // it was.
  auto as = [&](const Instance& i) -> void* {
    void* object = i.object;
    return object && engine::types::isKind(*i.type, type, &object) ? object : nullptr;
  };
  if (void* found = as(construction_.wrapped)) return found;
  for (const Instance& i : construction_.services)
    if (void* found = as(i)) return found;
  return nullptr;
}

ResolveException::ResolveException(std::vector<DI::Error> errors)
    : engine::Error([&] {
        // The base class is initialised before the member Errors, so the text is made while
        // `errors` is still filled; the move comes afterwards.
        std::string text =
            fmt::format("{0} {1} in resolver:\n", errors.size(), errors.size() == 1 ? "Error" : "Errors");
        for (const DI::Error& e : errors) text += e.kind + ": " + e.MessageWithStackDump() + "\n";
        return text;
      }()),
      Errors(std::move(errors)) {}

// --- rules -----------------------------------------------------------------------------------------------

const Specification* DIConfiguration::Find(Specification::Kind kind, const Injection& injection) const {
  // A rule for the exact place hides the general one, stored under 0, in the same set. With rules
  // for 0 and 2, the parameter at place 2 gets the second and place 1 the first. If the rule found
  // is of another kind, this set gives nothing.
  auto ask = [&](const TypeConfiguration& rules) -> const Specification* {
    auto found = rules.find({*injection.type, injection.argument});
    if (found == rules.end()) found = rules.find({*injection.type, 0});
    return found != rules.end() && found->second.kind == kind ? &found->second : nullptr;
  };
  // The consumer's own rules are asked before those for all.
  if (injection.consumer)
    if (auto own = perType_.find(*injection.consumer->type); own != perType_.end())
      if (const Specification* s = ask(own->second)) return s;
  return ask(global_);
}

bool DIConfiguration::Has(const std::type_info& type) const {
  // Compares the type_info objects themselves, not their addresses, which may differ for one type.
  return std::any_of(typesNeedingDependantSystems_.begin(), typesNeedingDependantSystems_.end(),
                     [&](const std::type_info* t) { return *t == type; });
}

// --- the container ---------------------------------------------------------------------------------------

class DIContainer::Locator final : public IDIInstanceLocator {
 public:
  explicit Locator(const DIContainer& container) : container_(container) {}
  void* Get(const std::type_info& type) override {
    // Products are searched in the order they were finished, so the earliest one that offers the
    // type is returned.
    for (const auto& product : container_.products_)
      if (void* found = product->GetInstance(type)) return found;
    throw engine::NullReferenceError("No instance in DI cache for type " + engine::typeName(type));
  }
  std::int32_t Count() const override { return static_cast<std::int32_t>(container_.products_.size()); }

 private:
  const DIContainer& container_;
};

DIContainer::DIContainer(std::vector<const Producer*> producers)
    : locator_(std::make_unique<Locator>(*this)), producers_(std::move(producers)) {}

DIContainer::~DIContainer() {
  // The map shares ownership of the products. Were it not emptied first, popping the list would
  // not release them in reverse order.
  productOf_.clear();
  while (!products_.empty()) products_.pop_back();
}

IDIInstanceLocator& DIContainer::InstanceLocator() {
  return *locator_;
}

const std::type_info* DIContainer::FindType(std::string_view name) const {
  bool full = name.find('.') != name.npos;
  auto is = [&](const std::type_info* t) {
    return (full ? engine::typeName(*t) : engine::shortTypeName(*t)) == name;
  };
  // A producer's own type is preferred to an output of the same name, even one of an earlier
  // producer.
  for (const Producer* p : producers_)
    if (is(p->type)) return p->type;
  for (const Producer* p : producers_)
    for (const std::type_info* o : p->outputs)
      if (is(o)) return o;
  return nullptr;
}

const std::vector<const Producer*>& DIContainer::FindProducers(const std::type_info& type) {
  // The answer is computed once per type, which holds because the producers don't change after
  // construction. References returned stay valid when later requests add entries, since a std::map
  // doesn't move its elements.
  auto [place, fresh] = candidates_.try_emplace(type);
  std::vector<const Producer*>& found = place->second;
  if (!fresh) return found;
  bool interface = isInterface(type);
  for (const Producer* p : producers_) {
    auto declares = [&](const std::type_info* o) {
      return *o == type || (interface && engine::types::isKind(*o, type));
    };
    if (*p->type == type || std::any_of(p->outputs.begin(), p->outputs.end(), declares)) found.push_back(p);
  }
  // Offers is asked only when no producer declares the type, so a declared output takes precedence
  // over it.
  if (found.empty())
    std::copy_if(producers_.begin(), producers_.end(), std::back_inserter(found),
                 [&](const Producer* p) { return p->Offers(type); });
  return found;
}

const Product* DIContainer::FindProduct(const Producer* producer) const {
  auto found = productOf_.find(producer);
  return found == productOf_.end() ? nullptr : found->second.get();
}

void* DIContainer::Resolve(const std::type_info& type) {
  return ExplicitResolve({&type});
}

void* DIContainer::ResolveIntoDependantType(const std::type_info& type, const std::type_info& consumingType) {
  const auto& consumers = FindProducers(consumingType);
  if (consumers.empty()) throw engine::IndexError("Nothing builds " + engine::typeName(consumingType));
  // The argument stays 0, so rules for a single place don't apply. The consumer is named so that
  // its own rules are used and the cycle check can tell this request from one made from outside.
  return ExplicitResolve({&type, consumers.front()});
}

void* DIContainer::ExplicitResolve(Injection injection) {
  // Inside an open batch, collected problems don't throw here; whoever ends that batch throws
  // them.
  bool own = !batchOpen_;
  if (own) BeginResolveBatch();
  std::shared_ptr<Product> product;
  try {
    product = ResolveInjection(injection);
  } catch (...) {
    // Without this, the next BeginResolveBatch would refuse to start. A batch opened by the caller
    // remains the caller's to end.
    if (own) batchOpen_ = false;
    throw;
  }
  if (own) EndResolveBatch();
  return product->GetInstance(*injection.type);
}

void DIContainer::BeginResolveBatch() {
  if (batchOpen_) throw engine::Error("Cannot start a resolve batch within an existing batch.");
  batchOpen_ = true;
  ++batchNumber_;
  batch_.clear();
  ResolveBatchStarted();
}

void DIContainer::EndResolveBatch() {
  if (!batchOpen_) throw engine::Error("No resolve batch to end.");
  // The batch is still open during this event, so a request made by a listener joins it and its
  // problems are thrown below.
  ResolveBatchEnded();
  batchOpen_ = false;
  // The flag is reset and the errors are moved out before the throw, so the container can take the
  // next request.
  if (!batch_.empty()) throw ResolveException(std::exchange(batch_, {}));
}

std::shared_ptr<Product> DIContainer::ResolveInjection(const Injection& injection) {
  // A consumer asks for its needs one after another, so finding it on the stack means that
  // building it led back to it. Requests from outside have a null consumer and match each other
  // too: a plain Resolve made during a build that a plain Resolve started is reported as a cycle.
  if (std::any_of(stack_.begin(), stack_.end(),
                  [&](auto* s) { return s->injection.consumer == injection.consumer; }))
    throw CyclicDependencyException(DumpChain(injection.consumer) + "\n" + DumpStack());
  // With 100 steps on the stack one more is accepted; with 101 this throws.
  if (stack_.size() > deepest)
    throw engine::OverflowError(fmt::format("Dependency depth exceeded {0}. Suspicious behavior.", deepest));

  ResolveStep step{injection};
  // Marks where the errors of this step and of everything below it begin.
  std::size_t firstError = batch_.size();
  {
    // Pops the step even when an exception passes through; a leftover entry would point to a dead
    // step and look like a cycle.
    struct OnStack {
      std::vector<ResolveStep*>& stack;
      OnStack(std::vector<ResolveStep*>& s, ResolveStep* step) : stack(s) { stack.push_back(step); }
      ~OnStack() { stack.pop_back(); }
    } onStack(stack_, &step);
    PreResolveStep(step);
    DoResolveStep(step);
  }
  PostResolveStep(step);
  // Must follow the pop, because dependants are built only once the stack is empty.
  ResolveDependants(step);
  batch_.insert(batch_.end(), step.errors.begin(), step.errors.end());
  // A failed product keeps its errors and those of its needs for later batches. If the batch held
  // two errors and a missing need added a third, just the third is kept.
  if (step.constructed && step.result->IsBad())
    step.result->Errors.assign(batch_.begin() + static_cast<std::ptrdiff_t>(firstError), batch_.end());
  return step.result;
}

void DIContainer::DoResolveStep(ResolveStep& step) {
  using Kind = Specification::Kind;
  // Results of rules are put neither in products_ nor in productOf_, so the locator doesn't find
  // them. An object given without an owner gets a dummy one, because IsBad looks at the owner.
  if (const Specification* rule = Configuration.Find(Kind::Object, step.injection)) {
    // An object of the rule is never told to be missing: none may be what is wanted.
    step.result = std::make_shared<Product>(
        nullptr, Construction{rule->owner ? rule->owner : std::make_shared<int>(), rule->object, {}});
    return;
  }
  // A list is made anew for each injection by a producer of its own whose needs are the listed
  // types. Its elements thus take the usual path and are the shared products.
  if (const Specification* rule = Configuration.Find(Kind::TypeList, step.injection)) {
    // Whoever listens keeps its pointer to it.
    lists_.push_back(std::make_unique<Producer>(Producer{
        "", step.injection.type, false, rule->types, {step.injection.type}, [rule](void* const* found) {
          std::vector<Instance> instances;
          for (std::size_t i = 0; i < rule->types.size(); ++i)
            instances.push_back({found[i], rule->types[i]});
          return rule->makeList(instances);
        }}));
    step.result = Construct(*lists_.back(), step);
    // Marks the list as the result of a rule, which ResolveDependants passes over.
    step.result->Producer = nullptr;
    return;
  }
  step.chosen = Match(step);
  if (!step.chosen) {
    // An empty product counts as bad, so the consumer won't be built. It isn't remembered, and a
    // further request reports the problem again.
    step.result = std::make_shared<Product>();
    return;
  }
  if (auto known = productOf_.find(step.chosen); known != productOf_.end()) {
    step.result = known->second;
    // A later request is told again why there is no such thing.
    if (step.result->IsBad() && std::exchange(step.result->batch, batchNumber_) != batchNumber_)
      step.errors = step.result->Errors;
    return;
  }
  step.result = Construct(*step.chosen, step);
  // A second request in the same batch sees this number and doesn't repeat the errors.
  step.result->batch = batchNumber_;
  // Needs are finished first and so stand before their consumer, the order the destructor
  // reverses. Failed products are recorded too and not tried again.
  products_.push_back(step.result);
  productOf_[step.chosen] = step.result;
}

const Producer* DIContainer::Match(ResolveStep& step) {
  const Injection& wanted = step.injection;
  const Specification* rule = Configuration.Find(Specification::Kind::Type, wanted);
  // A Type rule changes only where candidates are looked for. The consumer still asks the product
  // for the type it wanted, so the substitute has to offer that type.
  const auto& candidates = FindProducers(rule ? *rule->types.front() : *wanted.type);
  if (candidates.size() == 1) return candidates.front();
  if (candidates.empty()) {
    step.errors.push_back(
        {"MissingCandidatesError", "No candidates for " + shortName(wanted.type), DumpStack()});
    return nullptr;
  }
  if (const Producer* best = ChooseBuilderOverClassWithNoAmbiguity(candidates)) return best;
  std::string message = "Multiple providers of " + shortName(wanted.type) + " wanted by " +
                        nameOf(wanted.consumer) + ": Possible candidates are:\n";
  for (const Producer* p : candidates) message += engine::typeName(*p->type) + "\n";
  step.errors.push_back({"AmbiguityError", std::move(message), DumpStack()});
  return nullptr;
}

std::shared_ptr<Product> DIContainer::Construct(const Producer& producer, ResolveStep& step) {
  // Set before anything can fail, so that ResolveInjection also stores the errors of a failed
  // attempt.
  step.constructed = true;
  std::vector<void*> arguments;
  // Keeps the arguments alive while the constructor runs; a list made by a rule has no other owner
  // in the container.
  std::vector<std::shared_ptr<Product>> held;
  bool complete = true;
  // Goes on after a failed need, so one request reports all that are missing.
  for (std::size_t i = 0; i < producer.needs.size(); ++i) {
    const std::type_info& type = *producer.needs[i];
    // Places count from 1 because 0 stands for a rule without a place: needs[0] is asked for as
    // argument 1.
    held.push_back(ResolveInjection({&type, &producer, static_cast<std::int32_t>(i) + 1}));
    const Product& product = *held.back();
    arguments.push_back(product.GetInstance(type));
    if (arguments.back() || (!product.IsBad() && !product.Producer))
      continue;  // an object of a rule may be none
    complete = false;
    // A bad product has already reported its reason; only a good one that yields null needs an
    // error here.
    if (!product.IsBad())
      step.errors.push_back({"ProductHavingNullError",
                             shortName(product.WrappedInstance().type) +
                                 " is returning NULL when asked for " + shortName(&type) +
                                 ". Check that it is initialized when constructed or built.",
                             DumpStack()});
  }
  // Nothing is built from what is missing.
  if (!complete) return std::make_shared<Product>(&producer, Construction());
  // The needs are already resolved, so their time isn't counted, but requests made from inside the
  // build are.
  auto start = std::chrono::steady_clock::now();
  Construction made;
  try {
    made = producer.construct(arguments.data());
    if (!made.owner) throw engine::NullReferenceError("The build gave nothing");
  } catch (...) {
    // Whatever was thrown, even a cycle met by a request inside the build, becomes an error of
    // this step. Clearing the result makes the product bad and leaves nothing in it to hand out.
    made = {};
    step.errors.push_back(
        {"ConstructionError",
         "Caught exception in " + producer.Name() + " :\n " + engine::describe(std::current_exception()),
         DumpStack()});
  }
  step.constructionTimeInMs =
      std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
  return std::make_shared<Product>(&producer, std::move(made));
}

void DIContainer::ResolveDependants(const ResolveStep& step) {
  // Types that were marked in the configuration and are offered by the new product are noted at
  // any depth, then handled when the outermost step is done.
  if (step.constructed && step.result->Producer)
    for (const std::type_info* t : Configuration.TypesNeedingDependantSystems())
      if (std::find(needingDependants_.begin(), needingDependants_.end(), t) == needingDependants_.end() &&
          step.result->Producer->Offers(*t))
        needingDependants_.push_back(t);
  if (!stack_.empty()) return;
  // The list is taken out before the loop, since building a dependant may note further types and
  // come through here itself.
  for (const std::type_info* t : std::exchange(needingDependants_, {}))
    for (const Producer* p : producers_)
      if (p->composite && std::any_of(p->needs.begin(), p->needs.end(),
                                      [&](const std::type_info* need) { return *need == *t; }))
        ResolveInjection({p->type});
}

// --- texts -----------------------------------------------------------------------------------------------

std::string DIContainer::DumpStack() const {
  std::string text = "--Resolve Stack--:\n";
  // Innermost request first. While Match is at work its step has no chosen producer yet and shows
  // as unresolved.
  for (auto at = stack_.rbegin(); at != stack_.rend(); ++at) {
    const ResolveStep& step = **at;
    std::string producer = step.chosen ? step.chosen->Name() : "<unresolved>";
    if (!step.injection.consumer)
      text += "Resolving " + producer + "\n";
    else
      text += fmt::format("{} [{} {}] <-- {}\n", step.injection.consumer->Name(),
                          engine::typeName(*step.injection.type), step.injection.argument, producer);
  }
  return text;
}

std::string DIContainer::DumpChain(const Producer* dependant) const {
  std::string chain;
  auto at =
      std::find_if(stack_.begin(), stack_.end(), [&](auto* s) { return s->injection.consumer == dependant; });
  // The request that closes the cycle isn't on the stack yet, so its consumer is added at the end.
  // If A needs B and B needs A, this gives "A --> B --> A".
  for (; at != stack_.end(); ++at) chain += nameOf((*at)->injection.consumer) + " --> ";
  return chain + nameOf(dependant);
}

std::string PrintListOfRemainingSystemBuildersNotBooted(const DIContainer& container) {
  std::string list;
  // A failed build has a product as well, so it isn't listed.
  for (const Producer* p : container.GetAllProducers())
    if (p->composite && !container.FindProduct(p)) list += "\n" + engine::typeName(*p->type);
  return list;
}

}  // namespace QuellarModules::DI
