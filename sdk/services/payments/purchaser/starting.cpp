// How the purchaser starts: immediately with the newest local catalogue, and with the store once a player is logged in.
#include "base/data/guid.h"
#include "base/io/files.h"
#include "engine/device/facts.h"
#include "sdk/core/time_util.h"
#include "sdk/services/payments/purchaser/purchaser.h"
#include "sdk/services/payments/stores/amazon_store.h"
#include "sdk/services/payments/stores/apple_store.h"
#include "sdk/services/payments/stores/google_play_store.h"
#include "sdk/services/payments/stores/simulation_store.h"
#include "sdk/tasks/remote_log/package_info.h"
#include "sdk/tasks/task_util.h"

namespace sdk::payments {

using PurchaserLog = Log<InAppPurchaser>;

// The initialisers of service_, catalog_, storage_ and cache_ read settings_, and the one of
// requests_ reads storage_, so the class must declare the members they depend on ahead of them.
// The parameter is moved from in the first initialiser; everything after that must use needs_.
InAppPurchaser::InAppPurchaser(Needs needs)
    : needs_(std::move(needs)),
      settings_(needs_.Settings),
      sessionId_("s-" + base::Guid::random().text()),
      service_(std::make_shared<InAppPurchaseService>(needs_.Client, settings_)),
      catalog_(needs_.Web, settings_),
      storage_(std::make_shared<FileStorage>(settings_->FilesFolder())),
      cache_(settings_->CatalogCachePath()),
      requests_(std::make_shared<RequestRepository>(storage_, settings_->PassthroughDataRepositoryFileKey,
                                                    settings_->PurchaseRequestsFileName)),
      webCurrency_(settings_->InitialWebCurrency),
      webLocale_(settings_->InitialWebLocale) {
  count("initialize", {"started", PackageInfo::kPaymentsVersion, settings_->GameVersion});
  // The catalogue is filled before the store exists and before start() waits for a login, so
  // products are there even if the store never starts.
  populate(firstCatalog());
  // The store receives a reference to this object while the constructor is still running, which is
  // why it is created in the body, after every member has been initialised.
  store_ = createStore({*this, service_, settings_, requests_, needs_.Count, needs_.Callbacks});
  LogExceptions(start());
  fetchWithLog("FetchProducts");
}

void InAppPurchaser::Dispose() {
  if (IsDisposed()) return;
  // Ends the waits in start(), startStore() and waitForStore(), which are bound to life_.
  life_.end();
  if (refresh_) refresh_->cancel();
  // The exchange empties the shared slot at once, while closeStore keeps the old override store
  // alive in its parameter until it finishes.
  LogExceptions(closeStore(std::exchange(OverrideStore(), nullptr)));
}

// One of the store's own events may have called this, so both stores live until that event has been handled.
Task<> InAppPurchaser::closeStore(std::shared_ptr<StoreBase> /*overrideStore*/) {
  // The posted callback completes this source only when the current thread's queue reaches it, so
  // the event that is running now has returned before store_ is reset. Resetting it directly could
  // destroy a store while its own method is still on the call stack.
  const base::TaskSource<> handled;
  base::ThreadQueue::current()->post([handled] { handled.tryDone(); });
  const Task<> waiting = handled.task();
  // Dispose has already ended life_ at this point, so this wait is bound to existence_ instead.
  co_await base::within(existence_, waiting);
  store_.reset();
}

// One slot shared by all purchasers, returned by reference so that callers can replace or empty
// it. The pointer is never deleted, so the slot remains valid while other static objects are
// destroyed at exit.
std::shared_ptr<StoreBase>& InAppPurchaser::OverrideStore() {
  static auto* instance = new std::shared_ptr<StoreBase>;
  return *instance;
}

// The texts fill phylum, class_, family and genus in that order, so callers may pass four at most.
// For example, {"load", "no_catalog"} sets phylum and class_ and leaves family and genus unset.
void InAppPurchaser::count(const char* kingdom, Texts texts, base::OptText attribute,
                           std::optional<int64_t> value) const {
  PurchaseCount event{.kingdom = kingdom, .attribute = std::move(attribute), .value = value};
  base::OptText* const levels[] = {&event.phylum, &event.class_, &event.family, &event.genus};
  size_t next = 0;
  for (const base::OptText& text : texts) *levels[next++] = text;
  needs_.Count(event);
}

std::unique_ptr<StoreBase> InAppPurchaser::createStore(const StoreNeeds& needs) const {
  switch (settings_->DetermineStore()) {
    case Store::Apple:
      return std::make_unique<IOSStore>(needs, std::make_shared<IAppleStoreAdapter>());
    case Store::GooglePlay:
      return std::make_unique<GooglePlayStore>(needs);
    case Store::Amazon:
      return std::make_unique<AmazonStore>(needs);
    // These two stores are looked up by full name in OptionalStores. If the name isn't registered,
    // the break leads to the simulation store at the end, so the caller still gets a store.
    case Store::Facebook:
    case Store::Stripe: {
      const char* name = settings_->DetermineStore() == Store::Facebook ? "FacebookStore" : "StripeStore";
      if (settings_->DetermineStore() == Store::Stripe) PurchaserLog::Trace("IAP - STRIPE STORE IS ENABLED");
      const auto found = OptionalStores().find(std::string("Qorvane.Payments.IAP.Impl.") + name);
      if (found != OptionalStores().end()) {
        auto shop = found->second(needs);
        // Set before the store is handed out: true for Stripe, false for Facebook.
        shop->Saver().ValidatedElsewhere = settings_->DetermineStore() == Store::Stripe;
        return shop;
      }
      PurchaserLog::Error("Unable to reflect {0}, returning SimulationStore", name);
      break;
    }
    case Store::Microsoft:
    case Store::Simulator:
      break;
  }
  return std::make_unique<SimulationStore>(needs);
}

// The catalogue that was packed with the game: "IAP/GOOGLE_PLAY.json".
static base::OptText builtIn(const std::string& path) {
  // Returns no text if there is no content folder or no such file, but an empty text for an empty
  // file; the caller treats both alike.
  const std::string& content = engine::deviceFacts().contentFolder;
  FileStorage files(content);
  return !content.empty() && files.Exists(path + ".json") ? files.Load(path + ".json") : std::nullopt;
}

// FindResource, if it is set, replaces the lookup on disk completely and gets the path without an
// extension; builtIn adds ".json" itself. With the folder "IAP" and the SKU "GOOGLE_PLAY" the path
// is "IAP/GOOGLE_PLAY".
std::optional<CachedCatalog> InAppPurchaser::shippedCatalog() const {
  const std::string path = needs_.CatalogFolder + "/" + settings_->GameSku();
  const base::OptText text = needs_.FindResource ? needs_.FindResource(path) : builtIn(path);
  if (!text || text->empty()) {
    PurchaserLog::Warn(
        "Could not load catalog at {0} - file present, but empty.  Make sure this file exists or your build process "
        "downloads the catalog here.  Continuing initialization with no catalog",
        path);
    return std::nullopt;
  }
  PurchaserLog::Info("Loaded catalog at {0} with contents: {1}", path, text);
  const CatalogResult read = ParseCatalog(text, settings_->ClientSharedKey);
  if (!read.IsSuccessful()) {
    PurchaserLog::Warn("[CreateWithCatalogJSON]{0}", read.ErrorInfo()->Message);
    return std::nullopt;
  }
  const auto& [products, date] = read.SuccessValue();
  PurchaserLog::Info("Found {0} items in the initial catalog JSON.", products.size());
  // A catalogue that parses but has no products is still returned, with its date, and firstCatalog
  // then counts it as shipped.
  CachedCatalog shipped{.CatalogTimestamp = date};
  for (const CatalogProduct& product : products)
    shipped.Items.push_back(std::make_shared<PurchasableItem>(product, std::nullopt));
  return shipped;
}

// The one that came with the game, or the one of the last run: whichever is newer.
CachedCatalog InAppPurchaser::firstCatalog() {
  // The cache counts only if it has items. An empty or unreadable cache loses to the shipped
  // catalogue whatever the dates are.
  const std::optional<CachedCatalog> shipped = shippedCatalog();
  const auto loaded = cache_.Load();
  const CachedCatalog& cached = loaded.GetValueOrDefaultOnError();
  const auto dateOf = [](const CachedCatalog& catalog) { return base::toText(catalog.CatalogTimestamp); };
  if (!cached.Items.empty()) {
    PurchaserLog::Trace("Cached catalog loaded successfully.");
    // The comparison is strict, so the cached catalogue wins a tie: with both dated 1 May it is
    // kept, and a shipped one of 2 May replaces it.
    if (shipped && shipped->CatalogTimestamp > cached.CatalogTimestamp) {
      PurchaserLog::Trace(
          "Initial catalog is newer ({0}) than the cached catalog ({1}).  Populating the catalog with the initial "
          "catalog.",
          dateOf(*shipped), dateOf(cached));
      count("initial_catalog", {"load", "default_selected", dateOf(*shipped), dateOf(cached)});
      return *shipped;
    }
    PurchaserLog::Trace("Populating the catalog with the cached catalog.");
    count("initial_catalog", {"load", "cached_selected", shipped ? dateOf(*shipped) : "<none>", dateOf(cached)});
    return cached;
  }
  // A missing cache is normal on the first start and is logged as information; any other error, or
  // a cache without items, is a warning.
  const bool isFirstStart = !loaded.IsSuccessful() && loaded.ErrorValue() == CacheError::NoCacheFound;
  PurchaserLog::LogLevel(isFirstStart ? LogLevel::Info : LogLevel::Warn,
                         "Could not load catalog from the cache, using the initial catalog instead.  Error: {0}",
                         loaded.IsSuccessful() ? "it is empty" : loaded.ErrorInfo()->ToString());
  if (shipped) {
    count("initial_catalog", {"load", "default_only", dateOf(*shipped)});
    return *shipped;
  }
  PurchaserLog::Warn(
      "Starting IAP with no initial catalog.  It is strongly advised that you provide an initial catalog.  This avoids "
      "errors when granting items when the catalog has not yet been loaded.");
  count("initial_catalog", {"load", "no_catalog"});
  // The constructor populates this empty catalogue like any other and carries on with the store
  // and the fetch.
  return {};
}

// Without a client there is no login to wait for, and the store is started directly. If the wait
// fails or the user isn't authenticated, the method returns without settling storeStarted_.
Task<> InAppPurchaser::start() {
  if (!needs_.Client) {
    PurchaserLog::Warn("serviceClient is null. InAppPurchaser might initialize incorrectly.");
  } else {
    try {
      const auto login = needs_.Client->WaitForReady();
      co_await base::within(life_, login);
    } catch (const base::Error& error) {
      co_return PurchaserLog::Error(error, "Faulted while waiting for services to become available.");
    }
    if (!needs_.Client->HasUserAuth())
      co_return PurchaserLog::Error("Services became available but the user has not been authenticated.");
  }
  count("initialize", {"store_started", PackageInfo::kPaymentsVersion, settings_->GameVersion});
  // Retry may begin an attempt after a pause in which the purchaser was disposed of, so the lambda
  // checks life before it touches this object. A cancelled task makes the retry loop stop instead
  // of trying again.
  starting_.emplace(
      RetryLog{PurchaserLog::Instance(), "InitializeStore"},
      [this, life = life_.ref()] { return life ? startStore() : base::cancelled<Result<>>(); }, settings_->StoreInit,
      settings_->ThreadDispatcher);
  // Stays in place only if the wait below is cancelled. The other paths overwrite it, and an empty
  // text stands for success.
  std::string problem = "Canceled";
  try {
    const Task<Result<>> running = starting_->Run();
    const Result<> result = co_await base::within(life_, running);
    problem = result.IsSuccessful() ? "" : result.ToString();
  } catch (const base::Cancelled&) {
    // Already logged.
  } catch (const base::Error& error) {
    problem = error.message();
  }
  if (problem.empty()) {
    storeStarted_.tryDone(Result<>::Success());
    co_return;
  }
  count("initialize", {"failed", PackageInfo::kPaymentsVersion, settings_->GameVersion, "Max retries"});
  PurchaserLog::Error(
      "Begin store initialization failed, result={0} code=initialization_failed category=native_plugin_failed",
      problem);
  storeStarted_.tryDone(FailedResult("store initization failed"));
}

// Makes a single attempt and counts its result; start() repeats it through Retry. An unsuccessful
// result is returned and an exception is rethrown, because the retry loop decides by the task's
// outcome.
Task<Result<>> InAppPurchaser::startStore() {
  const auto countFailed = [this](const std::string& reason) {
    count("initialize", {"failed", PackageInfo::kPaymentsVersion, settings_->GameVersion, reason});
  };
  try {
    const Task<Result<>> initTask = store().Initialize();
    const Result<> result = co_await base::within(life_, initTask);
    if (result.IsSuccessful()) {
      count("initialize", {"succeed", PackageInfo::kPaymentsVersion, settings_->GameVersion});
      // This and PostInitialize run inside the try, so a base::Error from either fails the attempt
      // and lets it be repeated.
      if (store().CanAccessInflightPurchases()) store().PruneNonInflightPassthroughData();
      store().PostInitialize();
    } else {
      countFailed(result.ErrorInfo()->Message);
      PurchaserLog::Warn(
          "InitializeStore unsuccessful, result={0} code=initialization_failed category=native_plugin_failed", result);
    }
    co_return result;
  } catch (const base::Cancelled&) {
    countFailed("cancelled");
    PurchaserLog::Warn("InitializeStore canceled, code=initialization_failed");
    // Cancellation must reach the retry loop as such, since it ends the loop, whereas the error
    // rethrown below leads to another attempt while retries remain.
    throw;
  } catch (const base::Error& error) {
    countFailed(error.message());
    PurchaserLog::Warn(error, "InitializeStore faulted, code=initialization_failed");
    throw;
  }
}

// The timeout limits only this wait: start() goes on retrying, so a later call can return Started
// after an earlier one returned TimedOut. The result is read only if the task ended in time.
auto InAppPurchaser::waitForStore() -> Task<StoreState> {
  const Task<Result<>> started = storeStarted_.task();
  const Task<bool> waiting = EndsWithin(started, settings_->StoreInitTimeout, settings_->ThreadDispatcher);
  const bool isInTime = co_await base::within(life_, waiting);
  co_return !isInTime              ? StoreState::TimedOut
  : started.value().IsSuccessful() ? StoreState::Started
                                   : StoreState::Failed;
}

void InAppPurchaser::OnResume() {
  if (IsDisposed()) return;
  // The store hears of a resume only after it has started, but pending saves are retried in either
  // case.
  if (GetDiagnosticInfo().IsStoreInitialized) store().OnResume();
  OnServicesBack();
}

void InAppPurchaser::OnServicesBack() {
  if (!IsDisposed()) store().Saver().ForceRetryNow();
}

// The start result is read only after the task has succeeded. After disposal the saver isn't
// asked, because closeStore resets store_, and the count of pending saves is 0.
DiagnosticInfo InAppPurchaser::GetDiagnosticInfo() const {
  const auto started = storeStarted_.task();
  return {settings_->ActiveStoreName(), settings_->IsActiveStoreMobile(),
          started.succeeded() && started.value().IsSuccessful(), IsDisposed() ? 0 : store().Saver().PendingSaves(),
          static_cast<int32_t>(unfinished_.size())};
}

}  // namespace sdk::payments
