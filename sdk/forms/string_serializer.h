// An interface for formats of string packages. There is only one format, and it is the same for every language.
#pragma once

#include <istream>
#include <iterator>
#include <ostream>

#include "sdk/localization/locale.h"
#include "sdk/localization/package_file.h"

namespace sdk::localization {

enum class ExportVariant : int32_t { Basic, Neutral, Gendered, Neuter, Common, Russian, Polish, Arabic, Hindi };

struct LocCaseReplacementEntry {
  LocStringAttributes Attributes;
  localization::Case Case{};
};

class IStringPackageSerializer {
 public:
  using Read = Result<LocPackage, DeserializationError>;
  virtual ~IStringPackageSerializer() = default;
  virtual void Serialize(const LocPackage& package, const LocalePtr& locale, std::ostream& output,
                         ExportVariant variant) const = 0;
  // If `known` is given, merges the package into it and returns the result.
  virtual Read Deserialize(std::istream& input, const std::string& bundleName, const LocPackage* known,
                           ExportVariant variant) const = 0;
};

class StringBinarySerializer final : public IStringPackageSerializer {
 public:
  void Serialize(const LocPackage& package, const LocalePtr&, std::ostream& output, ExportVariant) const override {
    const std::string bytes = WritePackage(package);
    output.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  }
  Read Deserialize(std::istream& input, const std::string&, const LocPackage* known, ExportVariant) const override {
    const std::string bytes{std::istreambuf_iterator<char>(input), {}};
    Read read = ReadPackage(bytes);
    if (!known || !read.IsSuccessful()) return read;
    LocPackage merged = *known;
    merged.Merge(read.SuccessValue());
    return Read::Success(std::move(merged));
  }
};

}  // namespace sdk::localization
