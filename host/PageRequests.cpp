/*
 * Answers web processes that ask over a local socket whether a page's request may go out, and with
 * which headers. ServePageRequests opens the socket and passes its address to the web extensions;
 * OnQuestion reads one line per connection and gives a PageRequest to the handler registered for
 * that page. The handler may keep it and call Go later. The table of handlers has no lock, so it
 * belongs to the main thread.
 */
#include "host/PageRequests.h"

#include <gio/gunixsocketaddress.h>
#include <webkit2/webkit2.h>

#include <filesystem>
#include <sstream>
#include <string>

#include "platform/Guid.h"

namespace host {
namespace {

constexpr guint kPatienceSeconds = 1;  // with a web process that has connected and says nothing

std::map<uint64_t, RequestHandler> g_handlers;

// Gives an empty string on an error, a timeout or an end before the newline. The loop stops only
// when the last byte received is a newline, so the asker must send one line and then wait.
std::string ReadLine(GSocketConnection* connection) {
  GInputStream* in = g_io_stream_get_input_stream(G_IO_STREAM(connection));
  std::string line;
  char part[4096];
  while (!line.ends_with('\n')) {
    const gssize size = g_input_stream_read(in, part, sizeof part, nullptr, nullptr);
    if (size <= 0) return {};
    line.append(part, size);
  }
  line.pop_back();
  return line;
}

gboolean OnQuestion(GSocketService*, GSocketConnection* connection, GObject*, gpointer) {
  // Reading blocks the main loop, so each wait for data is limited.
  g_socket_set_timeout(g_socket_connection_get_socket(connection), kPatienceSeconds);
  std::istringstream question(ReadLine(connection));
  uint64_t pageId = 0;
  std::string cause, method, url;
  // "7 redirect GET" and an address give page 7 and isRedirect true. A line with too few words
  // leaves url empty and is dropped below.
  question >> pageId >> cause >> method >> url;
  const auto handler = g_handlers.find(pageId);
  if (handler == g_handlers.end() || url.empty()) return TRUE;
  // A copy, since IgnoreRequestsOf would otherwise destroy the function while it runs.
  const RequestHandler handle = handler->second;  // the page may end meanwhile
  handle(std::make_unique<PageRequest>(connection, method), url, cause == "redirect");
  return TRUE;
}

}  // namespace

void ServePageRequests() {
  // A new GUID keeps two running clients apart, and an abstract name leaves no socket file behind.
  const Text address = "vexa-client-" + Kor::KorGUID().ToText();
  GSocketService* service = g_socket_service_new();  // to the end of the process
  g_autoptr(GSocketAddress) socket = g_unix_socket_address_new_with_type(
      address.c_str(), static_cast<int>(address.GetLength()), G_UNIX_SOCKET_ADDRESS_ABSTRACT);
  g_socket_listener_add_address(G_SOCKET_LISTENER(service), socket, G_SOCKET_TYPE_STREAM, G_SOCKET_PROTOCOL_DEFAULT, nullptr,
                                nullptr, nullptr);
  g_signal_connect(service, "incoming", G_CALLBACK(OnQuestion), nullptr);
  g_socket_service_start(service);

  WebKitWebContext* engine = webkit_web_context_get_default();
  // Without caches: a page that one of them has would be shown even if its request is refused.
  webkit_web_context_set_cache_model(engine, WEBKIT_CACHE_MODEL_DOCUMENT_VIEWER);
  const std::string folder = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "webprocess";
  webkit_web_context_set_web_extensions_directory(engine, folder.c_str());
  webkit_web_context_set_web_extensions_initialization_user_data(engine, g_variant_new_string(address.c_str()));
}

void PageRequest::Go(const std::map<Text, Text>& headers, const std::set<Text>& formerHeaders) {
  GVariantBuilder list;
  g_variant_builder_init(&list, G_VARIANT_TYPE("a{ss}"));
  // Former {A, B} and new {B: 2} send A with an empty value and B with 2.
  for (const Text& name : formerHeaders)
    if (!headers.contains(name)) g_variant_builder_add(&list, "{ss}", name.c_str(), "");
  for (const auto& [name, value] : headers) g_variant_builder_add(&list, "{ss}", name.c_str(), value.c_str());
  g_autoptr(GVariant) answer = g_variant_ref_sink(g_variant_new("(ba{ss})", TRUE, &list));
  GOutputStream* out = g_io_stream_get_output_stream(G_IO_STREAM(mAsker));
  g_output_stream_write_all(out, g_variant_get_data(answer), g_variant_get_size(answer), nullptr, nullptr, nullptr);
}

// A second handler for the same page replaces the first.
void HandleRequestsOf(uint64_t pageId, RequestHandler handler) { g_handlers[pageId] = std::move(handler); }

void IgnoreRequestsOf(uint64_t pageId) { g_handlers.erase(pageId); }

}  // namespace host
