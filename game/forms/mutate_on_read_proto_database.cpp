#include "game/forms/mutate_on_read_proto_database.h"

#include "game/data/definitions/field_access.h"
#include "game/data/records/project.h"
#include "game/data/records/setting.h"

namespace game {

const ProtoSetting* MutateOnReadProtoDatabase::GetSetting(std::string_view key) const {
  return as<ProtoSetting>(copied(immutable_.GetSetting(key)));
}

void MutateOnReadProtoDatabase::RestoreOriginalOverrideValues() {
  due_.clear();
  for (auto& [id, copy] : copies_) past_.push_back(std::move(copy));
  copies_.clear();
  forgetDerived();
  Changed.raise();
}

void MutateOnReadProtoDatabase::ApplyOverrides(const base::Value& variants) {
  RestoreOriginalOverrideValues();
  variants_ = variants;
  due_ = overrides_.GetOverriddenKeys(variants_);
  // Records that refer to a changed record must be copied, too.
  if (const ProtoDatabase::UsedBy* usedBy = immutable_.UsedByMap()) {
    std::vector<std::string> open = due_.items();
    while (!open.empty()) {
      const std::string id = std::move(open.back());
      open.pop_back();
      const auto* users = usedBy->find(id);
      if (!users) continue;
      for (const std::string& user : *users)
        if (due_.add(user)) open.push_back(user);
    }
  }
  forgetDerived();
  Changed.raise();
}

const ProtoData* MutateOnReadProtoDatabase::copied(const ProtoData* original) const {
  if (!original) return nullptr;
  if (const auto found = copies_.find(original->id); found != copies_.end()) return found->second.get();
  // Remove it before its fix-up runs, as records may refer to each other.
  if (!due_.remove(original->id)) return original;
  std::shared_ptr<ProtoData> copy = overrides_.ApplyTo(*original, variants_);
  if (!copy) return original;
  if (const auto* project = as<ProtoProject>(original)) {  // set by its schedule, which does not run again
    auto& changed = static_cast<ProtoProject&>(*copy);
    changed.ProjectIndex = project->ProjectIndex;
    changed.ProjectScheduleId = project->ProjectScheduleId;
  }
  copies_[original->id] = copy;
  copy->PostLoadFixup(const_cast<MutateOnReadProtoDatabase&>(*this));
  return copy.get();
}

const ProtoData* MutateOnReadProtoDatabase::find(std::string_view id) const {
  return copied(immutable_.GetDataByTypeAndId<ProtoData>(id));
}

// Callers that do not say who asks will write to the record (schedules stamp their projects), so they get a copy.
ProtoData* MutateOnReadProtoDatabase::findFor(std::string_view id, std::string_view usedById) {
  const ProtoData* found = find(id);
  if (found && usedById.empty() && !copies_.count(found->id)) {
    std::shared_ptr<ProtoData> copy = GeneratedSerializerOverrides::GeneratedClone(*found);
    if (copy) found = (copies_[found->id] = copy).get();
  }
  return const_cast<ProtoData*>(found);
}

std::shared_ptr<const std::vector<const ProtoData*>> MutateOnReadProtoDatabase::listOf(const base::Type& kind) const {
  auto list = std::make_shared<std::vector<const ProtoData*>>();
  for (const ProtoData& record : immutable_.EnumerateDataByType(kind)) list->push_back(copied(&record));
  return list;
}

}  // namespace game
