/*
 * Drives a batcher by hand: jobs are added, the clock is advanced and the heartbeat pumped, and
 * the send function records each batch with its callback. A test answers through that callback, or
 * sets retryAnswer_ to have batches answered at once. Dropped jobs are collected as readable
 * texts. Nothing depends on real time, so intervals can be checked to a tenth of a second.
 */
#include "sdk/tasks/batcher.h"

#include "tests/sdk/tasks/logging/log_recorder.h"

using namespace sdk;

namespace {

using Jobs = std::vector<int>;

class Batchers : public testing::Test {
 protected:
  std::unique_ptr<Batcher<int>> makeBatcher(BatcherSettings settings) {
    auto batcher = std::make_unique<Batcher<int>>(
        heartBeat_,
        [this](const Jobs& jobs, Batcher<int>::Done onDone) {
          sentJobs_.push_back(jobs);
          callbacks_.push_back(onDone);
          if (retryAnswer_) onDone(*retryAnswer_);
        },
        std::make_shared<BatcherSettings>(settings));
    // There is one subscription for the fixture, so making a second batcher replaces the first
    // one's.
    subscription_ = batcher->OnJobDropped.on([this](const JobDroppedEventArgs<int>& args) {
      constexpr const char* kCauses[] = {" too many", " failed", " cancelled: "};
      droppedJobs_.push_back(std::to_string(args.Job) + kCauses[static_cast<int>(args.Cause)] + args.CancelReason);
    });
    return batcher;
  }
  // The time moves before the beat, so the batcher sees the new time when it decides whether to
  // send.
  void beatAfter(double seconds) {
    clock_->advance(seconds);
    heartBeat_->Pump();
  }

  std::shared_ptr<base::ManualClock> clock_ = std::make_shared<base::ManualClock>();
  const base::Hold usesClock_ = base::useClock(clock_);
  LogRecorder log_;
  std::shared_ptr<ManualHeartBeat> heartBeat_ = std::make_shared<ManualHeartBeat>();
  std::vector<Jobs> sentJobs_;
  std::vector<Batcher<int>::Done> callbacks_;
  std::optional<BatchRetryType> retryAnswer_;
  std::vector<std::string> droppedJobs_;
  base::Subscription subscription_;
};

}  // namespace

// Job 1 leaves at the first beat, and job 2 waits the full 5 seconds. With a batch size of 3, four
// jobs leave as 3 and 1 in the same beat. A pause stops the beats from sending, but not an
// explicit request.
TEST_F(Batchers, SendsAtIntervalsOrWhenFull) {
  retryAnswer_ = BatchRetryType::None;
  const auto batcher = makeBatcher(BatcherSettings(100, 16, 3));
  batcher->Add(1);
  beatAfter(0);
  batcher->Add(2);
  beatAfter(4.9);
  EXPECT_EQ(sentJobs_, std::vector<Jobs>{{1}});
  beatAfter(0.1);
  batcher->Add({3, 4, 5, 6});
  beatAfter(0);
  EXPECT_EQ(sentJobs_, (std::vector<Jobs>{{1}, {2}, {3, 4, 5}, {6}}));
  batcher->Pause();
  batcher->Add(7);
  beatAfter(100);
  EXPECT_EQ(sentJobs_.size(), 4u);
  batcher->SendBatchImmediately();
  EXPECT_EQ(sentJobs_.back(), Jobs{7});
}

TEST_F(Batchers, DropsTheOldestAndRetriesThreeTimes) {
  const auto batcher = makeBatcher(BatcherSettings(3, 1));
  batcher->Add({1, 2, 3, 4});
  EXPECT_EQ(droppedJobs_, std::vector<std::string>{"1 too many"});
  // Answers 0, 2, 3 and 4 count and answer 1 does not, so the fourth counted failure, after three
  // counted retries, drops the jobs. That makes five sends, and the sixth beat finds nothing to
  // send.
  for (int i = 0; i < 6; ++i) {
    beatAfter(5);
    if (i < 5) callbacks_.back()(i == 1 ? BatchRetryType::UncountedRetry : BatchRetryType::CountedRetry);
  }
  EXPECT_EQ(sentJobs_, std::vector<Jobs>(5, {2, 3, 4}));
  EXPECT_EQ(droppedJobs_, (std::vector<std::string>{"1 too many", "2 failed", "3 failed", "4 failed"}));
  batcher->Add(5);
  beatAfter(5);
  batcher->Add(6);
  beatAfter(5);
  EXPECT_EQ(sentJobs_.size(), 6u);  // one batch is still on its way
  callbacks_.back()(BatchRetryType::None);
  callbacks_.back()(BatchRetryType::None);  // called twice, counts once
  beatAfter(5);
  EXPECT_EQ(sentJobs_.back(), Jobs{6});
}

TEST_F(Batchers, ListenersCancelSingleJobs) {
  const auto batcher = makeBatcher(BatcherSettings());
  const auto flood = batcher->OnBeforeBatch.on([](std::vector<CancelableJob<int>>& jobs) {
    for (auto& job : jobs) {
      job.IsCanceled = job.Job != 2;
      job.CancelReason = "flood";
    }
  });
  batcher->Add({1, 2, 3});
  beatAfter(0);
  batcher->Add(4);
  // Job 4 is neither sent nor cancelled, as one second is less than the interval.
  beatAfter(1);
  EXPECT_EQ(sentJobs_, std::vector<Jobs>{{2}});
  EXPECT_EQ(droppedJobs_, (std::vector<std::string>{"1 cancelled: flood", "3 cancelled: flood"}));
}

TEST_F(Batchers, SurvivesOwnersThatThrowOrDestroyIt) {
  int calls = 0;
  // A send that throws leaves its job in the queue, and the next interval tries it again.
  Batcher<int> broken(heartBeat_, [&](const Jobs&, Batcher<int>::Done) {
    ++calls;
    throw base::BadOperation("no network");
  });
  broken.Add(1);
  beatAfter(0);
  beatAfter(5);
  EXPECT_EQ(calls, 2);
  EXPECT_EQ(broken.QueuedJobs(), 1);

  auto batcher = makeBatcher(BatcherSettings(100, 16, 1));
  // The listener destroys the batcher in the middle of its own beat, which must then end without
  // sending.
  const auto end = batcher->OnBeforeBatch.on([&](std::vector<CancelableJob<int>>&) { batcher.reset(); });
  batcher->Add({1, 2});
  beatAfter(0);
  EXPECT_EQ(batcher, nullptr);
  EXPECT_TRUE(sentJobs_.empty());
}

TEST_F(Batchers, DrainsInBatches) {
  const auto batcher = makeBatcher(BatcherSettings());
  for (int i = 0; i < 4500; ++i) batcher->Add(i);
  std::vector<size_t> sizes;
  for (Jobs jobs = batcher->DrainBatch(); !jobs.empty(); jobs = batcher->DrainBatch()) sizes.push_back(jobs.size());
  EXPECT_EQ(sizes, (std::vector<size_t>{2000, 2000, 500}));
  // Zero is ignored and the former size stays, since batches of no jobs would never empty the
  // queue.
  batcher->SetMaxBatchSize(0);
  EXPECT_EQ(batcher->Settings().MaxBatchSize, 2000);

  // Without a heartbeat nothing would ever be sent, and an added job is not kept.
  Batcher<int> lifeless(nullptr, [](const Jobs&, Batcher<int>::Done) {});
  lifeless.SetMaxBatchSize(5);
  lifeless.Add(1);
  EXPECT_TRUE(lifeless.DrainBatch().empty());
}
