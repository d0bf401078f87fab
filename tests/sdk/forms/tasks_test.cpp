#include "sdk/forms/batcher.h"
#include "sdk/forms/device_info_wrapper.h"
#include "sdk/forms/event_args.h"
#include "sdk/forms/kiln_task_util.h"
#include "sdk/forms/reflection.h"
#include "sdk/forms/task_names.h"
#include "sdk/forms/tcp_wrapper.h"
#include "sdk/forms/timers.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

struct Step {};
struct TapStep : Step {};

class Tablet : public DeviceInfoWrapper {
 public:
  using DeviceInfoWrapper::DeviceInfoWrapper;
  sdk::FormFactor FormFactor() override { return sdk::FormFactor::Tablet; }
};

}  // namespace

template <>
struct base::Fields<Step> {
  static constexpr std::array<Entry, 0> list{};
};
template <>
struct base::Fields<TapStep> {
  using Base = Step;
  static constexpr std::array<Entry, 0> list{};
};

TEST(OldNamesOfTasks, FaultsPassAlongAChainAndAFailedBatchIsSentAgain) {
  const base::TaskSource<int> source;
  const auto doubled = CallbackAndForwardErrors(source.task(), [](const Task<int>& task) { return task.value() * 2; });
  const auto ended = ContinueWithGeneric(doubled, [](const Task<int>& task) { return task.succeeded(); });
  source.tryFault(std::make_exception_ptr(base::Error("lost")));
  EXPECT_EQ(base::messageOf(doubled.errors()[0]), "lost");
  EXPECT_FALSE(ended.value());
  LogRecorder log;
  const auto logged = forms::TaskExceptionExtension::LogExceptions(doubled);
  base::Pool::waitUntilIdle();
  EXPECT_TRUE(logged.succeeded());
  EXPECT_EQ(log.take().size(), 1u);
  EXPECT_EQ(forms::TaskExceptionExtension::LogExceptions(ended).outcome(), base::Outcome::Cancelled);

  const auto heart = std::make_shared<ManualHeartBeat>();
  std::vector<int> sent;
  const auto settings = std::make_shared<BatcherSettings>(100, 1, 2);
  forms::Batcher<int> batcher(
      heart,
      [&](const std::vector<int>& jobs, std::function<void(bool)> again) {
        sent.insert(sent.end(), jobs.begin(), jobs.end());
        again(sent.size() == 2);  // the first batch comes twice
      },
      settings);
  batcher.Add({1, 2});
  heart->Pump();
  heart->Pump();
  EXPECT_EQ(sent, (std::vector{1, 2, 1, 2}));
  batcher.Pause();
  batcher.Add({3, 4, 5});
  std::vector<size_t> sizes;
  for (const auto& jobs : batcher.DrainBatches()) sizes.push_back(jobs.size());
  EXPECT_EQ(sizes, (std::vector<size_t>{2, 1}));
}

TEST(OldNamesOfTasks, TypesAndFunctionsAreFoundByTheirNames) {
  KilnAssemblies::Add({"steps", {&base::typeOf<Step>(), &base::typeOf<TapStep>()}});
  const auto assemblies = KilnAssemblies::GetScriptAssemblies();
  EXPECT_EQ(TypeScanner::FindInheritedTypes(assemblies, base::typeOf<Step>()),
            std::vector<const base::Type*>{&base::typeOf<TapStep>()});
  EXPECT_EQ(TypeScanner::FindTypeByName(assemblies, "TapStep"), &base::typeOf<TapStep>());
  ReflectionHelper::AddMethod("Game.Tools", "Count", [](auto arguments) { return std::any(arguments.size()); });
  ReflectionHelper::Method count;
  ASSERT_TRUE(ReflectionHelper::TryResolveStaticMethod("Game.Tools", "Count", count));
  EXPECT_EQ(std::any_cast<size_t>(count(std::vector<std::any>(2))), 2u);
  EXPECT_FALSE(ReflectionHelper::TryResolveStaticMethod("Game.Tools", "Weigh", count));
  EXPECT_FALSE(count);
}

TEST(OldNamesOfTasks, ATransportUsesTheConnectionThatItsCallerProvides) {
  struct Paper final : TcpWrapperBase {
    explicit Paper(std::string* written) : written(written) {}
    bool Connected() const override { return true; }
    Task<> Connect(std::string, int port) override {
      if (port == 0) throw base::Error("nowhere");
      return port == 1 ? base::faulted(base::Error("no")) : base::finished();
    }
    Task<std::string> Read(size_t most) override { return most > 0 ? base::finished(*written) : waiting.task(); }
    Task<> Write(std::string bytes) override { return *written += bytes, base::finished(); }
    void Close() override {
      *written = "closed";
      waiting.tryFault(std::make_exception_ptr(base::Error("closed")));
    }
    std::string* written;
    const base::TaskSource<std::string> waiting;
  };
  struct Papers final : TcpWrapperFactoryBase {
    std::unique_ptr<TcpWrapperBase> CreateNewTcpClient() override { return std::make_unique<Paper>(&written); }
    std::string written;
  } papers;
  const auto transport = forms::TcpTransportFactory().CreateTransport(papers);
  EXPECT_EQ(transport->Connect("city", 0).value().ErrorInfo()->Message,
            "Exception occured attempting to connect to city:0");
  EXPECT_EQ(transport->Connect("city", 1).value().ErrorInfo()->Message, "Error connecting to city:1");
  EXPECT_TRUE(transport->Connect("city", 2).value().IsSuccessful());
  EXPECT_TRUE(transport->Write("hello").value().IsSuccessful());
  EXPECT_EQ(transport->Read(9).value().Bytes, "hello");
  const auto pending = transport->Read(0);
  transport->Dispose();
  EXPECT_TRUE(pending.value().IsSuccessful());
  EXPECT_EQ(papers.written, "closed");
  EXPECT_EQ(transport->Read(9).value().ErrorInfo()->Message, "TcpTransport is disposed");
}

TEST(OldNamesOfTasks, ATimerRestartsUntilItIsDisposedOf) {
  struct Clock final : forms::TimerBase {
    using TimerBase::TimerBase;
    void StartTimer(base::TimeSpan delay) override { delays.push_back(delay.totalSeconds()); }
    std::vector<double> delays;
  };
  int rung = 0;
  Clock clock([&] { ++rung; });
  clock.RestartWithTime(1.5f);
  clock.RestartWithTime(base::TimeSpan::seconds(2));
  clock.TimerAction()();
  clock.Dispose();
  LogRecorder lines;
  clock.RestartWithTime(3.0f);
  EXPECT_EQ(lines.take().size(), 1u);
  EXPECT_EQ(clock.delays, (std::vector{1.5, 2.0}));
  EXPECT_EQ(rung, 1);

  const auto dispatcher = std::make_shared<ManualThreadDispatcher>(false);
  forms::KilnTimer timer(
      base::TimeSpan::seconds(60), [] {}, *dispatcher);
  timer.RestartWithTime(0.0f);
  while (!dispatcher->HasQueuedActions()) std::this_thread::yield();
  timer.Cancel();

  const PeriodicJobSchedulerSettings settings{base::TimeSpan::seconds(7)};
  EXPECT_EQ(forms::PeriodicJobSchedulerSettings::Builder(settings).Build()->Interval, settings.Interval);
}

TEST(OldNamesOfTasks, TheArgumentsOfAnEventArriveAsOneRecord) {
  base::Event<const int&> loaded;
  base::Event<const int*> full;
  base::Event<std::vector<CancelableJob<int>>&> before;
  int sum = 0;
  const auto one = loaded.on([&](const forms::JobEventArgs<int>& args) { sum += args.Job; });
  const auto two = full.on([&](const forms::InsufficientJobStorageArgs<int>& args) { sum += args.JobCall; });
  const auto three = before.on([](forms::JobBatchEventArgs<int> args) { args.Jobs[0].IsCanceled = true; });
  loaded.raise(5);
  full.raise(nullptr);
  std::vector<CancelableJob<int>> jobs{{1}};
  before.raise(jobs);
  EXPECT_EQ(sum, 5);
  EXPECT_TRUE(jobs[0].IsCanceled);
  std::string failures;
  const auto four = Result<>::AnyError().on(
      [&](const forms::ResultEventArgs& args) { failures += args.Result.ErrorInfo()->Message; });
  Result<>::Error(base::Any(), "lost").DiscardErrors();
  EXPECT_EQ(failures, "lost");
}

TEST(OldNamesOfTasks, AWrapperReplacesSingleAnswersOfTheDevice) {
  const auto device = std::make_shared<DeviceInfoDefault>();
  Tablet tablet(device);
  EXPECT_EQ(tablet.FormFactor(), FormFactor::Tablet);
  EXPECT_EQ(tablet.DeviceModel(), device->DeviceModel());
}

TEST(OldNamesOfTasks, ALockSurvivesFailingTasksAndLongQueues) {
  const auto broken = std::make_exception_ptr(base::BadOperation("broken"));
  TaskLock lock;
  const base::TaskSource<int> gate;
  const auto first = lock.Lock([&] { return gate.task(); });
  const auto second = lock.Lock([&]() -> Task<int> { std::rethrow_exception(broken); });
  int runs = 0;
  for (int i = 0; i < 100'000; ++i) lock.Lock([&] { return ++runs, base::finished(); });
  EXPECT_EQ(runs, 0);
  gate.tryDone(1);
  EXPECT_EQ(first.value(), 1);
  EXPECT_EQ(second.errors()[0], broken);
  EXPECT_EQ(runs, 100'000);
}

TEST(OldNamesOfTasks, AfterTheContextRemoverCodeRunsAtOnceAndIsNotOnTheMainThread) {
  std::thread::id at;
  bool isOwn = true;
  const auto run = [&]() -> Task<> {
    co_await SynchronizationContextRemover();
    at = std::this_thread::get_id();
    isOwn = base::MainThread::isCurrent();
  };
  base::MainThread::adopt();
  EXPECT_TRUE(run().succeeded());
  EXPECT_EQ(at, std::this_thread::get_id());
  EXPECT_FALSE(isOwn);
  EXPECT_TRUE(base::MainThread::isCurrent());
}

TEST(ExclusiveRuns, NothingThatWaitedRunsAfterTheEnd) {
  base::TaskSource<> first;
  int runs = 0;
  forms::TaskUtil::RunExclusively([&] { return first.task(); }, "x");
  forms::TaskUtil::RunExclusively([&] { return ++runs, base::finished(); }, "x");
  TaskUtil::Cleanup();
  first.tryDone();
  EXPECT_EQ(runs, 0);
}

TEST(ExclusiveRuns, ExclusiveWorkRunsInTurn) {
  const auto broken = std::make_exception_ptr(base::BadOperation("broken"));
  LogRecorder log;
  std::vector<std::string> order;
  std::vector<base::TaskSource<>> sources(4);
  const auto start = [&](int i) {
    return [&, i] {
      order.push_back(std::to_string(i));
      return sources[i].task();
    };
  };
  const auto first = forms::TaskUtil::RunExclusively(start(0), "a");
  const auto second = forms::TaskUtil::RunExclusively(start(1), "a");
  const auto third = forms::TaskUtil::RunExclusively(start(2), "a");
  forms::TaskUtil::RunExclusively(start(3), "b");
  EXPECT_EQ(order, (std::vector<std::string>{"0", "3"}));
  sources[0].tryFault(broken);
  EXPECT_EQ(first.errors()[0], broken);
  EXPECT_EQ(order.back(), "1");
  sources[1].tryDone();
  sources[2].tryDone();
  EXPECT_TRUE(third.succeeded());

  // Finished ids free their place; the 257th open one is refused.
  for (int i = 0; i < 300; ++i)
    EXPECT_TRUE(forms::TaskUtil::RunExclusively([] { return base::finished(); }, std::to_string(i)).succeeded());
  base::TaskSource<> open;
  const auto keep = [&] { return open.task(); };
  for (int i = 0; i < 255; ++i) forms::TaskUtil::RunExclusively(keep, std::to_string(i));
  log.take();
  const auto refused = forms::TaskUtil::RunExclusively(keep, "one too many");
  EXPECT_EQ(base::messageOf(refused.errors()[0]), "Too many exclusive tasks are created 256");
  EXPECT_EQ(log.take(),
            std::vector<std::string>{
                "ERROR Precondition Failed! Statement is not false. Too many exclusive tasks are created 256"});
}
