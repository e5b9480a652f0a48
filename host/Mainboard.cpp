/*
 * Tells a module about a stage of the client's life by registering a one-field template, filling
 * an object with it and delivering the flattened message synchronously, so the module's own result
 * comes back.
 */
#include "host/Mainboard.h"

#include "platform/Archive.h"

namespace host {

int SendMainboardMessage(Kor::IKorMessageQueueClient& module, const MainboardMessage& message) {
  auto tree = std::make_unique<Kor::Archive::CKorArchivePackageTree>(message.name, 10000);
  auto root = std::make_unique<Kor::Archive::CKorArchiveTreeNode>(message.name);
  auto field = std::make_unique<Kor::Archive::CKorArchiveTreeNode>("AppName");
  field->SetAsContainer(0);
  field->SetAsEssential(1);
  root->Append(std::move(field));
  tree->SetRoot(std::move(root));
  // Registered before the object of the same name is written and flattened below, since the
  // template describes its field.
  Kor::Archive::CKorArchiveServiceImp::GetImp()->AddTemplate(std::move(tree));

  Kor::CKorArchiveObjHelper object(message.name);
  object.write("AppName", "client");
  const std::unique_ptr<Kor::KorMQ_Msg> flat = Kor::CKorMessageHelper::FlatternToMsg(object, message.id);
  return module.SyncMessageReceived(message.name, flat.get());
}

}  // namespace host
