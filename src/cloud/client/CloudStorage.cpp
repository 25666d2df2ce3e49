/*
 * Stores and fetches whole files in an S3 bucket over blocking web calls. Upload signs a PUT with
 * the secret and sends it, Download sends a plain GET, and both turn a failed transfer into an
 * exception that names file and address. Build ties the parts together and returns them with a
 * pointer to the storage.
 */
#include "cloud/client/CloudStorage.h"

#include <fmt/format.h>

#include <chrono>

#include "engine/core/Environment.h"
#include "engine/storage/Codecs.h"
#include "foundation/composition/Producer.h"
#include "foundation/runtime/DateHelper.h"

namespace QuellarModules::AmazonS3 {

BUILDER(AmazonS3SystemBuilder)

namespace {

const std::string& bytesOf(const engine::web::Answer& answer) {
  // A transport error becomes an exception here, since the callers have no other way to report it.
  // The returned reference lives only as long as the answer, so DownloadData copies the bytes
  // before its temporary answer goes.
  if (!answer.error().empty()) throw engine::InputOutputError(answer.error());
  return answer.bytes();
}

// The local time with its zone: Wed, 23 Dec 2026 04:58:02 +0100
std::string dateNow() {
  constexpr const char *days[] = {"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"},
                       *months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                    "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  // Both times come from one reading of the clock, so their difference is exactly the zone's
  // offset.
  const engine::DateTime utc = engine::environment().utc(), local = DateHelper::ToLocalTime(utc);
  const std::int64_t minutes = (local.ticks - utc.ticks) / (60 * DateHelper::ticksPerSecond),
                     day = local.ticks / DateHelper::ticksPerDay,
                     second = local.ticks % DateHelper::ticksPerDay / DateHelper::ticksPerSecond;
  using namespace std::chrono;
  // Days count from 1 January of year 1, a Monday, which is why day % 7 == 0 picks "Mon".
  const year_month_day date(sys_days(year{1} / 1 / 1) + std::chrono::days(day));
  // With second = 17882 this prints 04:58:02. The sign is written apart from the absolute values,
  // so -210 minutes become -0330.
  return fmt::format("{}, {:02} {} {:04} {:02}:{:02}:{:02} {}{:02}{:02}", days[day % 7], unsigned(date.day()),
                     months[unsigned(date.month()) - 1], int(date.year()), second / 3600, second / 60 % 60,
                     second % 60, minutes < 0 ? '-' : '+', std::abs(minutes) / 60, std::abs(minutes) % 60);
}

}  // namespace

void WebClientWrapper::UploadData(const std::string& url, const std::string& method,
                                  const engine::web::Headers& headers, const std::string& data) {
  bytesOf(*engine::web::sendAndWait({.method = method, .address = url, .headers = headers, .body = data}));
}

std::string WebClientWrapper::DownloadData(const std::string& url) {
  return bytesOf(*engine::web::sendAndWait({.address = url}));
}

void Uploader::Upload(const std::string& filename, const std::string& data) {
  // Both checks stand outside the try block, so bad arguments arrive as ArgumentError and nothing
  // is sent.
  if (filename.empty()) throw engine::ArgumentError("Filename cannot be null or empty");
  if (data.empty()) throw engine::ArgumentError("Data must not be empty");
  const std::string url = locations_.GetS3Url(filename), date = dateNow();
  // The service computes the same text from what it receives, so type, date and path must match
  // the request exactly. The empty lines hold the places of the body's MD5 and the Date header,
  // which x-amz-date replaces.
  const std::string toSign = fmt::format("PUT\n\n{}\n\nx-amz-date:{}\n/{}/{}", CONTENT_TYPE, date, bucket_,
                                         locations_.GetBucketFileName(filename));
  const std::string signature = engine::codecs::toBase64(engine::codecs::hmacSha1(secret_, toSign));
  try {
    webClient_.UploadData(url, "PUT",
                          {{"Authorization", "AWS " + key_ + ":" + signature},
                           {"x-amz-date", date},
                           {"Content-Type", CONTENT_TYPE}},
                          data);
  } catch (const std::exception& error) {
    throw CloudStorage::UploadFailedException(filename, url, error.what());
  }
}

std::string Downloader::Download(const std::string& filename) {
  // Nothing is signed here, so the object must be readable without credentials.
  const std::string url = locations_.GetS3Url(filename);
  try {
    return webClient_.DownloadData(url);
  } catch (const std::exception& error) {
    throw CloudStorage::DownloadFailedException(filename, url, error.what());
  }
}

AmazonS3System AmazonS3SystemBuilder::Build(AmazonS3Parameters* parameters) {
  struct Parts {
    // Members are built in the order of their declaration: client and locations must come before
    // the uploader and downloader that take them, and the storage last.
    explicit Parts(const AmazonS3Parameters& p)
        : locations{p.GameName, p.Bucket, p.Domain},
          uploader(p.Key, p.Secret, p.Bucket, locations, webClient) {}
    WebClientWrapper webClient;
    Locations locations;
    Uploader uploader;
    Downloader downloader{locations, webClient};
    AmazonS3Storage storage{uploader, downloader};
  };
  // The parts refer to each other, so they are built in place on the heap and never moved. The
  // parameters are copied, must not be null and may go afterwards.
  auto parts = std::make_shared<Parts>(*parameters);
  return {parts, &parts->storage};
}

}  // namespace QuellarModules::AmazonS3
