#pragma once
// OAuth 1.0a with HMAC-SHA1 (RFC 5849).

#include "sharing/upload/forms.h"

struct OAuthToken {
  QString key, secret;
};

struct OAuthSignature {
  OAuthToken consumer, token;  // no token while the first one is asked for
  FormValues protocol;         // further "oauth_…" values for the header
  // Values in the body that count. The standard knows only those of a form-encoded body; some services want the texts
  // of a multipart body, too.
  FormValues body;
};

HttpRequest signedWith(const OAuthSignature& signature, HttpRequest request);  // its address has no query
