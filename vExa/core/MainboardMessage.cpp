#include "vExa/core/MainboardMessage.h"

#include <set>

namespace quol_apps {
namespace {

constexpr const char* kAppName = "AppName";
constexpr uint32_t kTemplateVersion = 10000;

void RegisterTemplate(const Text& name) {
  static std::mutex mutex;
  static std::set<Text> registered;
  std::lock_guard guard(mutex);
  if (!registered.insert(name).second) return;

  auto field = std::make_unique<Kor::Archive::CKorArchiveTreeNode>(kAppName);
  field->SetAsContainer(0);
  field->SetAsEssential(1);
  field->SetCountAttr(1);
  field->Data().SetString(nullptr);
  auto root = std::make_unique<Kor::Archive::CKorArchiveTreeNode>(name);
  root->Append(std::move(field));
  auto tree = std::make_unique<Kor::Archive::CKorArchivePackageTree>(name, kTemplateVersion);
  tree->SetRoot(std::move(root));
  Kor::Archive::CKorArchiveServiceImp::GetImp()->AddTemplate(std::move(tree));
}

}  // namespace

MainboardMessage::MainboardMessage(uint32_t id, const char* name) : mId(id), mName(name) { RegisterTemplate(mName); }

std::unique_ptr<Kor::KorMQ_Msg> MainboardMessage::Build(uint32_t id) {
  constexpr uint32_t kOwnId = 0xFFFFFFFF;  // the caller leaves the id to the message
  Kor::CKorArchiveObjHelper object(mName);
  if (!object.write(kAppName, appName)) return nullptr;
  return Kor::CKorMessageHelper::FlatternToMsg(object, id == kOwnId ? mId : id);
}

uint32_t MainboardMessage::Parse(Kor::KorMQ_Msg* message) {
  return message && Kor::CKorArchiveObjHelper(message->data(), message->length()).read(kAppName, appName);
}

}  // namespace quol_apps
