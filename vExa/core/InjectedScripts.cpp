// The scripts that are put into apps' pages.
#include "vExa/core/InjectedScripts.h"

namespace quol_apps {

// Reaches only the elements that are in the page's own document at that moment. Media inside its
// frames, or added later, plays on.
const char* const kPauseMediaScript =
    "document.querySelectorAll('video, audio').forEach(mediaElement => mediaElement.pause())";

// Replaces window.WebSocket with a subclass that checks each address before super() opens the
// connection; a refused one throws. The test at the top finds the subclass's own static method, so
// a second run does not wrap it again. @SKIP@ and @LIST@ stand bare and must be valid JavaScript
// expressions, while @DOMAIN@ stands inside quotes. The entry "*.example.com" lets through
// "a.example.com", which ends with ".example.com", and "example.com" itself, but not
// "badexample.com"; an entry without the star must equal the host name.
const char* const kWebSocketAllowListScript = R"js(
(function(){
if (typeof window.WebSocket.isInAllowHostList === 'function') {return; }
function whiteListedWebSocket(realWebSocket) {
  var realURL = URL;
  return class WebSocket extends realWebSocket {
  static isInAllowHostList(hostName) { 
  var bSkipDomainVerification = @SKIP@;
  if(bSkipDomainVerification) {
    if ((hostName != '@DOMAIN@') && !hostName.endsWith('.@DOMAIN@')) {
      return true;
    }
  }
  var allowed_domain_list = @LIST@;
  var ret = false;
  for(var domain of allowed_domain_list) {
    if ('*' == domain[0]) {
      if (hostName.endsWith(domain.substr(1)) || domain.substr(2) == hostName) {
      ret = true;
          break;
      }
    }
    else {
      if (hostName == domain){
        ret = true;
        break;
      }
    }
  }
  return ret;
  };
  constructor(url,protocol) {
    var URLObj = new realURL(url);
    if ('wss:'!= URLObj.protocol) {
      console.log('Protocol is not valid');
      throw 'Protocol is not valid';
    }
    var hostName = URLObj.hostname;
      if (!WebSocket.isInAllowHostList(hostName)) {
        console.log(hostName + ' is not in allowed domain list');
        throw 'URL is not valid';
      }
      super(url,protocol);
    }
  };
}
  window.WebSocket = whiteListedWebSocket(window.WebSocket);
})();)js";

// Only defines the functions, so the caller still has to call checkHasSound(). It looks at the
// page, then at its frames and the frames inside those, no deeper. An element counts whether it
// plays or not. Reading a frame of another origin fails; canAccessIFrame catches that, and the
// frame is passed over as if it had no media.
const char* const kCheckHasSoundScript = R"js(
function canAccessIFrame(iframe) {
    var html = null;
    try {
        var doc = iframe.contentDocument || iframe.contentWindow.document;
        html = doc.body.innerHTML;
    } catch(err) {
    }
    return (html !== null);
}

function checkDocumentHasSound(searchDocument) {
    var videos = searchDocument.getElementsByTagName('video');
    var len = videos.length;
    if (len > 0) {
        return true;
    }
    var audios = searchDocument.getElementsByTagName('audio');
    len = audios.length;
    return (len > 0);
}

function checkHasSound() {
    var hasSound = checkDocumentHasSound(document);
    if (hasSound) {
        return hasSound;
    }
    var frames = document.getElementsByTagName('iframe');
    var len = frames.length;
    for (var i = 0; i < len; i++) {
        if (canAccessIFrame(frames[i])) {
            var subFrames = frames[i].contentDocument.getElementsByTagName('iframe');
            var subLen = subFrames.length;
            for (var j = 0; j < subLen; j++) {
                if (canAccessIFrame(subFrames[j])) {
                    var subDocument = subFrames[j].contentDocument;
                    hasSound = checkDocumentHasSound(subDocument);
                    if (hasSound) {
                        return hasSound;
                    }
                }
            }
            var iframeDocument = frames[i].contentDocument;
            hasSound = checkDocumentHasSound(iframeDocument);
            if (hasSound) {
                return hasSound;
            }
        }
    }
    return hasSound;
})js";

// The work goes on after the script has returned, once the list of registrations arrives. The
// finally step runs even when that lookup failed, and from then on a page's call to register()
// throws, since null cannot be called.
const char* const kUnregisterServiceWorkersScript = R"js(
  if ('serviceWorker' in navigator) { 
    var promise = navigator.serviceWorker.getRegistrations();
    if (promise !== undefined) {
      promise.then((registrations) => { 
        for (let registration of registrations) { 
          registration.unregister(); 
        } 
      }).catch((err) => {
      }).finally(() => {
        navigator.serviceWorker.register = null; 
      });
    }
  }
)js";

}  // namespace quol_apps
