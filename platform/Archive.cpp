#include "platform/Archive.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr char kMark[] = {'K', 'A', 'R', '1'};

void PutText(std::string& out, const Text& text) {
  const auto length = static_cast<uint32_t>(text.GetLength());
  out.append(reinterpret_cast<const char*>(&length), sizeof length);
  out += text.Str();
}

bool TakeText(std::string_view& in, Text& text) {
  uint32_t length;
  if (in.size() < sizeof length) return false;
  std::memcpy(&length, in.data(), sizeof length);
  in.remove_prefix(sizeof length);
  if (in.size() < length) return false;
  text = Text(in.substr(0, length));
  in.remove_prefix(length);
  return true;
}

const Kor::Archive::CKorArchivePackageTree* FindTemplate(
    const std::vector<std::unique_ptr<Kor::Archive::CKorArchivePackageTree>>& templates, const Text& name) {
  const auto found = std::ranges::find_if(templates, [&](const auto& tree) { return tree->GetName() == name; });
  return found == templates.end() ? nullptr : found->get();
}

}  // namespace

namespace Kor {

Archive::CKorArchiveServiceImp* Archive::CKorArchiveServiceImp::GetImp() {
  static auto* service = new CKorArchiveServiceImp;
  return service;
}

void Archive::CKorArchiveServiceImp::AddTemplate(std::unique_ptr<CKorArchivePackageTree> tree) {
  if (!tree || !tree->Root()) return;
  std::lock_guard guard(mMutex);
  mTemplates.push_back(std::move(tree));
}

bool Archive::CKorArchiveServiceImp::Accepts(const Text& name, const std::map<Text, Text>& fields) {
  std::lock_guard guard(mMutex);
  const CKorArchivePackageTree* tree = FindTemplate(mTemplates, name);
  return tree && std::ranges::all_of(tree->Root()->Children(), [&](const auto& node) {
           return !node->IsEssential() || fields.contains(node->GetName());
         });
}

bool Archive::CKorArchiveServiceImp::HasField(const Text& name, const Text& field) {
  std::lock_guard guard(mMutex);
  const CKorArchivePackageTree* tree = FindTemplate(mTemplates, name);
  return tree && std::ranges::any_of(tree->Root()->Children(), [&](const auto& node) { return node->GetName() == field; });
}

CKorArchiveObjHelper::CKorArchiveObjHelper(const void* bytes, uint32_t length) {
  std::string_view in(static_cast<const char*>(bytes), bytes ? length : 0);
  if (!in.starts_with(std::string_view(kMark, sizeof kMark))) return;
  in.remove_prefix(sizeof kMark);
  Text name, key, value;
  std::map<Text, Text> fields;
  if (!TakeText(in, name)) return;
  while (!in.empty()) {
    if (!TakeText(in, key) || !TakeText(in, value)) return;
    fields[key] = value;
  }
  if (!Archive::CKorArchiveServiceImp::GetImp()->Accepts(name, fields)) return;
  mName = std::move(name);
  mFields = std::move(fields);
}

bool CKorArchiveObjHelper::write(const char* key, const Text& value) {
  if (!Archive::CKorArchiveServiceImp::GetImp()->HasField(mName, key)) return false;
  mFields[key] = value;
  return true;
}

bool CKorArchiveObjHelper::read(const char* key, Text& value) const {
  const auto found = mFields.find(key);
  if (found == mFields.end()) return false;
  value = found->second;
  return true;
}

std::string CKorArchiveObjHelper::Flatten() const {
  if (!Archive::CKorArchiveServiceImp::GetImp()->Accepts(mName, mFields)) return {};
  std::string out(kMark, sizeof kMark);
  PutText(out, mName);
  for (const auto& [key, value] : mFields) {
    PutText(out, key);
    PutText(out, value);
  }
  return out;
}

std::unique_ptr<KorMQ_Msg> CKorMessageHelper::FlatternToMsg(const CKorArchiveObjHelper& object, uint32_t id) {
  std::string bytes = object.Flatten();
  return bytes.empty() ? nullptr : std::make_unique<KorMQ_Msg>(id, std::move(bytes));
}

}  // namespace Kor
