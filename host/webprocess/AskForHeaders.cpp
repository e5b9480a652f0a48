// Runs in the engine's web processes. Only there can a request be told from a frame's and be given headers, so each request
// of a page's main frame waits here until the client has decided (host/PageRequests.h).
#include <gio/gio.h>
#include <gio/gunixsocketaddress.h>
#include <webkit2/webkit-web-extension.h>

#include <string>

namespace {

std::string g_address;  // of the client

// To a host without encryption the engine does not say which frame's document it asks for. In a secure page it is the main
// frame's, because no other frame may go there. In a page that came without encryption, it is the main frame's if that has
// the request's address already: the address changes first.
bool IsOfMainFrame(WebKitWebPage* page, WebKitURIRequest* request, WebKitURIResponse* redirect) {
  SoupMessageHeaders* headers = webkit_uri_request_get_http_headers(request);
  if (!headers) return false;
  if (const char* purpose = soup_message_headers_get_one(headers, "Sec-Fetch-Dest")) return g_str_equal(purpose, "document");
  if (!g_str_has_prefix(webkit_uri_request_get_uri(request), "http:")) return false;  // a script's, after a redirect
  const char* accept = soup_message_headers_get_one(headers, "Accept");
  if (!accept || !g_str_has_prefix(accept, "text/html")) return false;
  const char* address = webkit_web_page_get_uri(page);
  if (!g_str_has_prefix(address, "http:")) return true;
  return g_str_equal(address, redirect ? webkit_uri_response_get_uri(redirect) : webkit_uri_request_get_uri(request));
}

// The headers of the request, as the client writes them; an empty value takes one away. Null: it is not to be sent.
GVariant* Ask(guint64 pageId, WebKitURIRequest* request, bool isRedirect) {
  g_autoptr(GSocketClient) client = g_socket_client_new();
  g_autoptr(GSocketAddress) address = g_unix_socket_address_new_with_type(
      g_address.c_str(), static_cast<int>(g_address.size()), G_UNIX_SOCKET_ADDRESS_ABSTRACT);
  g_autoptr(GSocketConnection) connection = g_socket_client_connect(client, G_SOCKET_CONNECTABLE(address), nullptr, nullptr);
  if (!connection) return nullptr;
  const std::string question = std::to_string(pageId) + (isRedirect ? " redirect " : " request ") +
                               webkit_uri_request_get_http_method(request) + " " + webkit_uri_request_get_uri(request) +
                               "\n";
  GOutputStream* out = g_io_stream_get_output_stream(G_IO_STREAM(connection));
  if (!g_output_stream_write_all(out, question.data(), question.size(), nullptr, nullptr, nullptr)) return nullptr;

  std::string answer;
  GInputStream* in = g_io_stream_get_input_stream(G_IO_STREAM(connection));
  char part[4096];
  for (gssize size; (size = g_input_stream_read(in, part, sizeof part, nullptr, nullptr)) > 0;) answer.append(part, size);
  if (answer.empty()) return nullptr;
  g_autoptr(GBytes) bytes = g_bytes_new(answer.data(), answer.size());
  g_autoptr(GVariant) read = g_variant_ref_sink(g_variant_new_from_bytes(G_VARIANT_TYPE("(ba{ss})"), bytes, FALSE));
  return g_variant_get_child_value(read, 1);
}

gboolean OnSendRequest(WebKitWebPage* page, WebKitURIRequest* request, WebKitURIResponse* redirect, gpointer) {
  if (!IsOfMainFrame(page, request, redirect)) return FALSE;
  g_autoptr(GVariant) answer = Ask(webkit_web_page_get_id(page), request, redirect != nullptr);
  if (!answer) {
    webkit_uri_request_set_uri(request, "refused:");  // fails, and the page stays; a cancelled request would leave it blank
    return FALSE;
  }
  SoupMessageHeaders* headers = webkit_uri_request_get_http_headers(request);
  GVariantIter each;
  g_variant_iter_init(&each, answer);
  for (const char *name, *value; g_variant_iter_next(&each, "{&s&s}", &name, &value);) {
    if (*value)
      soup_message_headers_replace(headers, name, value);
    else
      soup_message_headers_remove(headers, name);
  }
  return FALSE;
}

void OnPage(WebKitWebExtension*, WebKitWebPage* page, gpointer) {
  g_signal_connect(page, "send-request", G_CALLBACK(OnSendRequest), nullptr);
}

}  // namespace

extern "C" G_MODULE_EXPORT void webkit_web_extension_initialize_with_user_data(WebKitWebExtension* extension,
                                                                               GVariant* address) {
  g_address = g_variant_get_string(address, nullptr);
  g_signal_connect(extension, "page-created", G_CALLBACK(OnPage), nullptr);
}
