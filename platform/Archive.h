// Messages of the queue are archives: named fields, laid out by a template that is registered under the message's name.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/KorString.h"
#include "platform/MessageQueue.h"

namespace Kor {

class CKorArchiveVarivant {
 public:
  void SetString(const char* text) { text_ = text; }
  const Text& GetString() const { return text_; }

 private:
  Text text_;
};

namespace Archive {

class CKorArchiveTreeNode {
 public:
  explicit CKorArchiveTreeNode(Text name) : name_(std::move(name)) {}

  const Text& GetName() const { return name_; }
  void SetAsContainer(int container) { container_ = container != 0; }
  void SetAsEssential(int essential) { essential_ = essential != 0; }  // a message without it doesn't read
  void SetCountAttr(int count) { count_ = count; }
  bool IsEssential() const { return essential_; }
  CKorArchiveVarivant& Data() { return data_; }
  const CKorArchiveVarivant& Data() const { return data_; }
  void Append(std::unique_ptr<CKorArchiveTreeNode> child) { children_.push_back(std::move(child)); }
  const std::vector<std::unique_ptr<CKorArchiveTreeNode>>& Children() const { return children_; }

 private:
  Text name_;
  bool container_ = true;
  bool essential_ = false;
  int count_ = 0;
  CKorArchiveVarivant data_;
  std::vector<std::unique_ptr<CKorArchiveTreeNode>> children_;
};

class CKorArchivePackageTree {
 public:
  CKorArchivePackageTree(Text name, uint32_t version) : name_(std::move(name)), version_(version) {}

  const Text& GetName() const { return name_; }
  uint32_t GetVersion() const { return version_; }
  void SetRoot(std::unique_ptr<CKorArchiveTreeNode> root) { root_ = std::move(root); }
  const CKorArchiveTreeNode* Root() const { return root_.get(); }

 private:
  Text name_;
  uint32_t version_;
  std::unique_ptr<CKorArchiveTreeNode> root_;
};

class CKorArchiveServiceImp {
 public:
  static CKorArchiveServiceImp* GetImp();
  void AddTemplate(std::unique_ptr<CKorArchivePackageTree> tree);  // one without a root is refused
  // Whether `fields` have all that the template of that name calls essential; false without such a template.
  bool Accepts(const Text& name, const std::map<Text, Text>& fields);
  bool HasField(const Text& name, const Text& field);

 private:
  std::mutex mutex_;
  std::vector<std::unique_ptr<CKorArchivePackageTree>> templates_;
};

// The base of every message class.
struct KorMessageInterface {
  virtual ~KorMessageInterface() = default;
  virtual std::unique_ptr<KorMQ_Msg> Build(uint32_t id) = 0;  // 0xFFFFFFFF: the message's own
  virtual uint32_t Parse(KorMQ_Msg* message) = 0;             // non-zero when it was read
};

}  // namespace Archive

// One message while it is written or read. Bytes that are no archive, or lack an essential field, have no fields.
class CKorArchiveObjHelper {
 public:
  explicit CKorArchiveObjHelper(const Text& name) : name_(name) {}
  CKorArchiveObjHelper(const void* bytes, uint32_t length);

  bool write(const char* key, const Text& value);  // false for a field that the template doesn't have
  bool read(const char* key, Text& value) const;
  std::string Flatten() const;  // empty when an essential field is missing

 private:
  Text name_;
  std::map<Text, Text> fields_;
};

struct CKorMessageHelper {
  static std::unique_ptr<KorMQ_Msg> FlatternToMsg(const CKorArchiveObjHelper& object, uint32_t id);
};

}  // namespace Kor
