/*
 * Maps a file extension to its MIME type by walking a small constant table and comparing the whole
 * text.
 */
#include "vExa/launcher/MimeTypes.h"

#include <string_view>

namespace quol_apps {

const char* FindMimeType(const Text& extension) {
  static constexpr struct {
    std::string_view extension;
    const char* mimeType;
  } kMimeTypes[] = {
      {".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
      {".odt", "application/vnd.oasis.opendocument.text"},
      {".rtf", "application/rtf"},
      {".pdf", "application/pdf"},
      {".txt", "text/plain"},
      {".zip", "application/zip"},
      {".epub", "application/epub+zip"},
      {".md", "text/markdown"},
      {".xlsx", "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
      {".ods", "application/vnd.oasis.opendocument.spreadsheet"},
      {".csv", "text/csv"},
      {".tsv", "text/tab-separated-values"},
      {".pptx", "application/vnd.openxmlformats-officedocument.presentationml.presentation"},
      {".odp", "application/vnd.oasis.opendocument.presentation"},
      {".jpg", "image/jpeg"},
      {".png", "image/png"},
      {".svg", "image/svg+xml"},
      {".json", "application/vnd.google-apps.script+json"},
      {".mp4", "application/mp4"},
  };
  // The comparison is exact: ".pdf" is found, while ".PDF" and "pdf" give null, and so does
  // ".jpeg", as only ".jpg" has an entry. The result points to a string literal, so the caller may
  // keep it and must not free it.
  for (const auto& entry : kMimeTypes)
    if (entry.extension == extension.Str()) return entry.mimeType;
  return nullptr;
}

}  // namespace quol_apps
