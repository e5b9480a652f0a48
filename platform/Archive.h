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
  void SetString(const char* text) { mText = text; }
  const Text& GetString() const { return mText; }

 private:
  Text mText;
};

namespace Archive {

class CKorArchiveTreeNode {
 public:
  explicit CKorArchiveTreeNode(Text name) : mName(std::move(name)) {}

  const Text& GetName() const { return mName; }
  void SetAsContainer(int container) { mContainer = container != 0; }
  void SetAsEssential(int essential) { mEssential = essential != 0; }  // a message without it doesn't read
  void SetCountAttr(int count) { mCount = count; }
  bool IsEssential() const { return mEssential; }
  CKorArchiveVarivant& Data() { return mData; }
  const CKorArchiveVarivant& Data() const { return mData; }
  void Append(std::unique_ptr<CKorArchiveTreeNode> child) { mChildren.push_back(std::move(child)); }
  const std::vector<std::unique_ptr<CKorArchiveTreeNode>>& Children() const { return mChildren; }

 private:
  Text mName;
  bool mContainer = true;
  bool mEssential = false;
  int mCount = 0;
  CKorArchiveVarivant mData;
  std::vector<std::unique_ptr<CKorArchiveTreeNode>> mChildren;
};

class CKorArchivePackageTree {
 public:
  CKorArchivePackageTree(Text name, uint32_t version) : mName(std::move(name)), mVersion(version) {}

  const Text& GetName() const { return mName; }
  uint32_t GetVersion() const { return mVersion; }
  void SetRoot(std::unique_ptr<CKorArchiveTreeNode> root) { mRoot = std::move(root); }
  const CKorArchiveTreeNode* Root() const { return mRoot.get(); }

 private:
  Text mName;
  uint32_t mVersion;
  std::unique_ptr<CKorArchiveTreeNode> mRoot;
};

class CKorArchiveServiceImp {
 public:
  static CKorArchiveServiceImp* GetImp();
  void AddTemplate(std::unique_ptr<CKorArchivePackageTree> tree);  // one without a root is refused
  // Whether `fields` have all that the template of that name calls essential; false without such a template.
  bool Accepts(const Text& name, const std::map<Text, Text>& fields);
  bool HasField(const Text& name, const Text& field);

 private:
  std::mutex mMutex;
  std::vector<std::unique_ptr<CKorArchivePackageTree>> mTemplates;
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
  explicit CKorArchiveObjHelper(const Text& name) : mName(name) {}
  CKorArchiveObjHelper(const void* bytes, uint32_t length);

  bool write(const char* key, const Text& value);  // false for a field that the template doesn't have
  bool read(const char* key, Text& value) const;
  std::string Flatten() const;  // empty when an essential field is missing

 private:
  Text mName;
  std::map<Text, Text> mFields;
};

struct CKorMessageHelper {
  static std::unique_ptr<KorMQ_Msg> FlatternToMsg(const CKorArchiveObjHelper& object, uint32_t id);
};

}  // namespace Kor
